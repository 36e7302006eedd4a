/**
 * The journal of unsaved edits. Changes of the grid are recorded automatically (`recording/`). Changes that the grid
 * doesn't know, such as those of charts, are recorded with the functions here.
 */
export { CellEdits } from "./cell-edits.ts";
export { gridStyleToEdit, hexColor, styleEditToGridStyle } from "./cells/grid-formats.ts";
export { type GridStyle, INDENT_STEP, toCoveringStyle, toGridBorderStyle, toGridStyle } from "./cells/grid-style.ts";
export { cellsOfMatrix, mergeCellJson } from "./cells/merge-cell.ts";
export { richRunsFromText } from "./cells/rich-text.ts";
export { type StyleSnapshot, sameStyleSnapshot, styleSnapshot } from "./cells/style-snapshot.ts";
export { followInClipboard } from "./clipboard.ts";
export { originalVisualId, remainingChartEdits, visualOfCopy } from "./copied-visuals.ts";
export { mergeChartEdit, mergeVisualEdit, rewrittenSeries, setVisualJournalEntries } from "./drawings.ts";
export {
  type AddedTable,
  type AddedVisual,
  type CellKey,
  type ChartEdit,
  cellKey,
  createEditJournal,
  type EditJournal,
  type JournalCell,
  type PageSetup,
  type PivotRefreshUpdate,
  placeOfKey,
  type SheetId,
  type StructuralOp,
  type TableGrowth,
  type VisualEdit,
} from "./edit-journal.ts";
export { changedFilterColumns, markFilterChange, restingFilters, type TableFilter } from "./filter-changes.ts";
export { addTo, changeOf, type JournalChange, joined, setEntry, sheetNames } from "./journal-change.ts";
export { normalizeLinkTarget } from "./link-targets.ts";
export { shiftAnchor } from "./moving/anchors.ts";
export { shiftA1CellMap, shiftCellMap } from "./moving/cell-maps.ts";
export {
  currentArea,
  type EarlierArea,
  followMoves,
  keepArea,
  type LoadedScreen,
  mapAreaToCurrent,
  mapRangeToCurrent,
  mapScreenToCurrent,
  shiftsOf,
  tableAfter,
  toCurrentIndex,
  toFileIndex,
} from "./moving/coordinates.ts";
export { currentReference } from "./moving/current-reference.ts";
export {
  addedLook,
  addedShape,
  followedAreas,
  followedChart,
  followedVisual,
  movedAddedVisual,
  shapeOfAdded,
} from "./moving/moved-records.ts";
export { type PlannedShift, planOpShift } from "./moving/plan-shifts.ts";
export { shiftA1Range } from "./moving/sheet-references.ts";
export { appendStructuralOps } from "./moving/structural-ops.ts";
export { countPendingEdits, hasNewInputs, journalCellEdits, sheetsWithEdits } from "./pending-edits.ts";
export { pairSparklineCells, sparklineGroupRefs } from "./ranges/sparkline-ranges.ts";
export { keepRemovedSheet, removedSheet, removedVisuals, restoreEntries } from "./removed-sheets.ts";
export { acrossSaves, type ChangedSince, captureCount, captureJournal, settleJournal } from "./settling.ts";
export { moveSheetName, ownNamesOfSheets, sheetNameKey } from "./sheet-names.ts";
export {
  buildSheetOps,
  type CopiedTableNames,
  namesInFormulas,
  recordSheetAdded,
  sheetInFile,
  sourceInFile,
} from "./sheets.ts";
export {
  changeSparklines,
  effectiveSparklineGroups,
  putSparklines,
  type ShownSparklineGroup,
} from "./sparklines.ts";
export { growPivotSources, movePivotSources, recordTableGrowth, shrinking } from "./table-growths.ts";
export { t as journalTexts } from "./texts.ts";
export { attachUndoHook, hooksFor, isUndoHook, isUndoneLast, outlivesSaves, pushUndoHook } from "./undo-hooks.ts";
