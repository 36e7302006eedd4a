/** Saves a workbook like Ctrl+S, after which the page continues with the saved file. */
import type { WorkbookBridge } from "../../../../shared/workbook/index.ts";
import type { TestHost } from "../../testing/host.ts";
import type { ViewContext } from "../../view/index.ts";
import { registerSaveBaseline } from "../baseline.ts";
import { saveWorkbook } from "../saving.ts";
import type { openInGrid } from "./file-in-grid.ts";

type ShownBook = Pick<Awaited<ReturnType<typeof openInGrid>>, "runtime" | "state" | "workbook">;

/** The host's functions as the page sees them. All of them return promises. */
export const bridgeTo = ({ answers }: TestHost) =>
  Object.fromEntries(
    Object.entries(answers).map(([name, answer]) => [name, async (...given: never[]) => answer(...given)]),
  ) as unknown as WorkbookBridge;

/** Returns a function that saves the workbook. The host must have opened the file before. */
export function savesOf(host: TestHost, { runtime, state, workbook }: ShownBook): () => Promise<void> {
  Object.assign(Object.getPrototypeOf(workbook), { isCellEditing: () => false });
  registerSaveBaseline(runtime, state, workbook);
  const view: ViewContext = { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } };
  let told = "";
  const setMessage = (message: string) => {
    told = message;
  };
  const saving = { view, setMessage, setPendingEdits() {}, reopen: async () => {}, onSaved() {} };
  return async () => {
    if (!(await saveWorkbook(saving, "save", bridgeTo(host)))) throw new Error(`The workbook was not saved: ${told}`);
  };
}
