/** Saves that the page goes on from, as it does after Ctrl+S. */
import type { WorkbookBridge } from "../../../../shared/workbook/index.ts";
import type { TestHost } from "../../testing/host.ts";
import type { ViewContext } from "../../view/index.ts";
import { registerSaveBaseline } from "../baseline.ts";
import { saveWorkbook } from "../saving.ts";
import type { openInGrid } from "./file-in-grid.ts";

type ShownBook = Pick<Awaited<ReturnType<typeof openInGrid>>, "runtime" | "state" | "workbook">;

/** On its way to the page, each answer becomes a promise. */
export const bridgeTo = ({ answers }: TestHost) =>
  Object.fromEntries(
    Object.entries(answers).map(([name, answer]) => [name, async (...given: never[]) => answer(...given)]),
  ) as unknown as WorkbookBridge;

/** The host has to have opened the workbook. */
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
