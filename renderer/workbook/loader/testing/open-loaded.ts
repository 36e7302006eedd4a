/** A workbook file in a grid without a page, read and recorded as the page does it. */
import { IUniverInstanceService } from "@univerjs/core";
import { AutoHeightController } from "@univerjs/sheets-ui";
import { vi } from "vitest";
import { pack, type WorkbookBridge } from "../../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes, saveWorkbookFile } from "../../../../xlsx-runtime/file/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import { journalCellEdits } from "../../journal/index.ts";
import { recordGridChanges } from "../../recording/record-grid-changes.ts";
import { buildSavePayload } from "../../saving/payload.ts";
import { createLazyWorkbook, type LazyWorkbook } from "../../view/lazy-workbook.ts";
import { adoptFirstWindow } from "../adoption.ts";
import { runSheetLoadTask } from "../visible-window.ts";
import { loadWholeWorkbook } from "../whole-workbook.ts";

/**
 * Opens a file. The test has to remove the globals that this sets. `teach` is called before the grid has its workbook,
 * as on the page.
 */
export async function openLoaded(
  bytes: Uint8Array,
  teach: (runtime: GridRuntime, ref: { readonly current: LazyWorkbook }) => void = () => {},
  given?: OpenedWorkbook,
) {
  const opened = given ?? (await openWorkbookBytes(bytes, "a.xlsx"));
  const host: Pick<WorkbookBridge, "readWorkbookRange" | "readWorkbookRanges"> = {
    readWorkbookRange: async ({ sessionId: _, ...request }) => opened.readRange(request),
    readWorkbookRanges: async (requests) =>
      requests.map(({ sessionId: _, ...request }) => pack(opened.readRange(request))),
  };
  vi.stubGlobal("window", { workbookHost: host, addEventListener() {}, removeEventListener() {} });
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  // Without a page, no text is measured.
  const heights = { getUndoRedoParamsOfAutoHeight: () => ({ redos: [], undos: [] }) };
  runtime.univer.__getInjector().add([AutoHeightController, { useValue: heights as never }]);
  const state = createLazyWorkbook(opened.file, true);
  const lazyWorkbookRef = { current: state };
  teach(runtime, lazyWorkbookRef);
  const refused: string[] = [];
  recordGridChanges(runtime, { lazyWorkbookRef, onChange() {}, onRefused: (reason) => refused.push(reason) });
  await adoptFirstWindow({ gridRef: { current: runtime }, lazyWorkbookRef }, state);
  const workbook = runtime.api.getActiveWorkbook();
  if (!workbook) throw new Error("The workbook is not shown.");
  runtime.univer.__getInjector().get(IUniverInstanceService).focusUnit(workbook.getId());
  const sheet = workbook.getActiveSheet();
  await runSheetLoadTask(runtime, lazyWorkbookRef, sheet, loadWholeWorkbook);
  return {
    runtime,
    state,
    workbook,
    sheet,
    /** The messages that people get when a change is refused. */
    refused,
    /** The saved file, opened again. */
    async save(withResults = false) {
      const edits = [...journalCellEdits(state.editJournal)];
      const records = { ...buildSavePayload(runtime, state, { withResults }), edits };
      const { bytes } = await saveWorkbookFile(opened, records);
      return { ...(await openWorkbookBytes(bytes, "a.xlsx")), bytes };
    },
  };
}
