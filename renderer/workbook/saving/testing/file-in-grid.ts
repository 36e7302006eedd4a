/** Opens a workbook file in a grid without a page. Changes are recorded and saved as on the page. */
import { IUniverInstanceService } from "@univerjs/core";
import { type WorkbookSavePayload, workbookSavePayloadSchema } from "../../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes, saveWorkbookFile } from "../../../../xlsx-runtime/file/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { gridDataOf } from "../../formulas/testing/file-in-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import { countPendingEdits, journalCellEdits } from "../../journal/index.ts";
import { recordGridChanges } from "../../recording/record-grid-changes.ts";
import { createLazyWorkbook, type LazyWorkbook } from "../../view/lazy-workbook.ts";
import { buildSavePayload } from "../payload.ts";

/** Opens a file. `teach` is called before the workbook is created in the grid, as on the page. */
export async function openInGrid(
  bytes: Uint8Array,
  given?: OpenedWorkbook,
  teach: (runtime: GridRuntime, ref: { readonly current: LazyWorkbook }) => void = () => {},
) {
  const opened = given ?? (await openWorkbookBytes(bytes, "a.xlsx"));
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const state = createLazyWorkbook(opened.file, true);
  state.flags.preloadComplete = true;
  teach(runtime, { current: state });
  const { data } = gridDataOf(opened);
  for (const sheet of Object.values(data.sheets)) {
    sheet.rowCount = Math.max(40, sheet.rowCount ?? 0);
    sheet.columnCount = Math.max(12, sheet.columnCount ?? 0);
  }
  const workbook = runtime.api.createWorkbook(data);
  runtime.univer.__getInjector().get(IUniverInstanceService).focusUnit(workbook.getId());
  recordGridChanges(runtime, { lazyWorkbookRef: { current: state }, onChange: () => {} });
  const payload = (): WorkbookSavePayload =>
    workbookSavePayloadSchema.parse({
      ...buildSavePayload(runtime, state, { withResults: false }),
      edits: [...journalCellEdits(state.editJournal)],
    });
  return {
    runtime,
    state,
    opened,
    workbook,
    sheet: workbook.getActiveSheet(),
    pending: () => countPendingEdits(state.editJournal),
    payload,
    /** Saves the workbook and opens the saved file. */
    async save() {
      const saved = await saveWorkbookFile(opened, payload());
      return { ...saved, ...(await openWorkbookBytes(saved.bytes, "a.xlsx")) };
    },
  };
}
