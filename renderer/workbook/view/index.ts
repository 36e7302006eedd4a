/** The shown workbook: what is known about its file, the tasks that use it, and the context for commands. */

export { asPendingChange, untilChangesArrived } from "./coming-changes.ts";
export { commandContext, type ViewCommandContext } from "./command-context.ts";
export { type CommandHandler, gridCommand, onSelection } from "./command-handlers.ts";
export {
  type FilePivot,
  filePivotAt,
  filePivots,
  hasNoFields,
  lacksRowLines,
  type PivotSource,
  pivotAreas,
  pivotCells,
  pivotsOn,
  sessionPivotAt,
  sourceOf,
  touchesPivot,
} from "./file-pivots.ts";
export { createFormulaIndex, type FormulaIdentity, type FormulaIndex } from "./formula-index.ts";
export { activeCellOf, coversColumns, type GridTarget, gridTarget } from "./grid-target.ts";
export { hostResults } from "./host-results.ts";
export { fileForGrid, forHost, hostSheetId, type SaveRecords } from "./host-sheet-ids.ts";
export {
  type ComputedCell,
  createLazyWorkbook,
  keepUnit,
  type LazyWorkbook,
  type PageBreaks,
  type ProtectedRange,
  unitIdOf,
} from "./lazy-workbook.ts";
export {
  afterLongWork,
  doLongWork,
  holdInputAtLongWork,
  holdInputForNow,
  isAtLongWork,
  type LongWork,
  nextTask,
  runWithoutPauses,
} from "./long-work.tsx";
export { readyToOpen } from "./ready-to-open.ts";
export { mayFill, mayReplaceCells } from "./replace-question.ts";
export { sheetExtent, worksheetOf } from "./sheet-extent.ts";
export { rememberShownWorkbook } from "./shown-workbook.ts";
export {
  growStoredTable,
  knownSheetIds,
  placeTable,
  removeStoredTable,
  storedTables,
  type TablePlace,
  takeOutTables,
} from "./stored-tables.ts";
export { storedVisuals } from "./stored-visuals.ts";
export { isWorkbookBusy, runWorkbookTask, untilFree, untilIdle } from "./tasks.ts";
export { windowTexts } from "./texts.ts";
export { view } from "./view.ts";
export type { MessageSink, Ref, ViewContext, WorkbookTask } from "./view-context.ts";
export {
  setMessage,
  setPendingEdits,
  setRefusal,
  type Underway,
  untilOpened,
  useWindow,
  warn,
} from "./window-store.ts";
export { isBeingWritten, untilWritten, whileWriting } from "./writing.ts";
