/**
 * The opened workbook's unsaved edits. All that changes the grid comes into the journal by itself (`recording/`); what the
 * grid knows nothing of is written with the functions here.
 */
export {
  gridStyleToEdit,
  hexColor,
  styleEditToGridStyle,
} from "./cells/grid-formats.ts";
export { mergeCellJson } from "./cells/merge-cell.ts";
export { type NumberFormatCategory, numberFormatCategory } from "./cells/number-format-category.ts";
export { plainTextOf, richRunsFromText } from "./cells/rich-text.ts";
export { type StyleSnapshot, sameStyleSnapshot, styleSnapshot } from "./cells/style-snapshot.ts";
export { mergeChartEdit, mergeVisualEdit, setVisualJournalEntries } from "./drawings.ts";
export {
  type AddedSheet,
  type AddedTable,
  type AddedVisual,
  type CellKey,
  type ChartEdit,
  cellKeyOf,
  createEditJournal,
  type EditJournal,
  type JournalCell,
  type PageSetup,
  type PivotRefreshUpdate,
  type SheetId,
  type SparklineChange,
  type StructuralOp,
  type VisualEdit,
} from "./edit-journal.ts";
export { type JournalChange, type JournaledWorkbook, joined, sheetNames } from "./journal-change.ts";
export { normalizeLinkTarget } from "./link-targets.ts";
export { countPendingEdits, journalCellEdits } from "./pending-edits.ts";
export {
  pairSparklineCells,
  resolveSparklineRange,
  type SparklinePairing,
  sparklineGroupRefs,
} from "./ranges/sparkline-ranges.ts";
export { keepRemovedSheet, removedVisuals } from "./removed-sheets.ts";
export { acrossSaves, type ChangedSince, captureJournal, settleJournal } from "./settling.ts";
export { buildSheetOps, recordSheetAdded } from "./sheets.ts";
export { changeSparklines, effectiveSparklineGroups, type ShownSparklineGroup } from "./sparklines.ts";
export { appendStructuralOp } from "./structure/structural-ops.ts";
export { attachUndoHook, isUndoHook, outlivesSaves, pushUndoHook } from "./undo-hooks.ts";
