/** Makes the written file the new base of the view after a save. The grid's cells, selection and undo history stay. */
import { getOrCreate, isSameJson } from "../../../shared/index.ts";
import type { SavedCandidate } from "../../../shared/workbook/index.ts";
import { forgetLiveSeries, keepVisualIds } from "../drawings/index.ts";
import {
  followedLink,
  followSavedRules,
  readBackConditionalFormats,
  readBackDataValidations,
  readBackDefinedNames,
  readBackFilters,
  readBackNotes,
} from "../features/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import {
  type CellKey,
  type ChangedSince,
  cellKey,
  type EditJournal,
  mapAreaToCurrent,
  type SheetId,
  type StructuralOp,
  settleJournal,
  shiftCellMap,
  toCurrentIndex,
} from "../journal/index.ts";
import { rememberSavedInputs } from "../loader/index.ts";
import {
  fileForGrid,
  growStoredTable,
  keepUnit,
  type LazyWorkbook,
  type SaveRecords,
  takeOutTables,
} from "../view/index.ts";
import { changedAdditions, changeWritten } from "./changed-additions.ts";
import { clearHistory, pruneHistory } from "./steps-after-save.ts";

export interface WrittenSave {
  readonly payload: SaveRecords;
  /** The journal from which the payload was made. */
  readonly journal: EditJournal;
}

function changedSince(runtime: GridRuntime, state: LazyWorkbook, { payload, journal }: WrittenSave): ChangedSince {
  const compare = <State extends { readonly sheetId: string }>(written: readonly State[], now: readonly State[]) => {
    const on = (states: readonly State[], sheetId: string) => states.filter((one) => one.sheetId === sheetId);
    return (sheetId: string) => !isSameJson(on(written, sheetId), on(now, sheetId));
  };
  const order = runtime.api
    .getActiveWorkbook()
    ?.getSheets()
    .map((sheet) => sheet.getSheetId());
  const ranges = new Map(payload.protectedRangeStates.map((one) => [one.sheetId, one.ranges]));
  return {
    filter: compare(payload.filterStates, readBackFilters(runtime, state)),
    conditionalFormats: compare(payload.cfStates, readBackConditionalFormats(runtime, state)),
    validations: compare(payload.dvStates, readBackDataValidations(runtime, state)),
    notes: compare(payload.noteStates, readBackNotes(runtime, state)),
    protectedRanges: (sheetId) =>
      !isSameJson(
        ranges.get(sheetId),
        state.sheetProtectedRanges.get(sheetId)?.map(({ name, sqref }) => ({ name, sqref })),
      ),
    names: () => !isSameJson(payload.definedNamesState, readBackDefinedNames(runtime, state)),
    order: () => !journal.sheets.orderDirty || !isSameJson(payload.sheetOrder, order),
  };
}

function shiftCells<Value>(
  sheets: Map<SheetId, Map<CellKey, Value>>,
  sheetId: SheetId,
  ops: readonly StructuralOp[],
): void {
  const cells = sheets.get(sheetId);
  if (cells) sheets.set(sheetId, shiftCellMap(cells, ops));
}

/** Updates what the view knows about the file's sheets to the changes of the save. */
function followFile(state: LazyWorkbook, { payload, journal }: WrittenSave): void {
  for (const [sheetId, ops] of journal.structuralOps) {
    shiftCells(state.cachedFormulaValues, sheetId, ops);
    shiftCells(state.formulasOfFile, sheetId, ops);
    shiftCells(state.recalc.overlay, sheetId, ops);
    const breaks = state.sheetPageBreaks.get(sheetId);
    const moved = (axis: "row" | "column", lines: readonly number[]) =>
      lines.flatMap((line) => toCurrentIndex(ops, axis, line) || []);
    if (breaks)
      state.sheetPageBreaks.set(sheetId, {
        rowBreaks: moved("row", breaks.rowBreaks),
        colBreaks: moved("column", breaks.colBreaks),
      });
    const filter = state.filterOrigins.get(sheetId);
    const range = filter && mapAreaToCurrent(ops, filter.range);
    if (range) state.filterOrigins.set(sheetId, { ...filter, range });
  }
  for (const [sheetId, cells] of journal.cells)
    for (const known of [state.cachedFormulaValues.get(sheetId), state.formulasOfFile.get(sheetId)])
      for (const key of known?.keys() ?? []) if (cells.get(key)?.hasValue) known?.delete(key);
  for (const { sheetId, row, column, value } of payload.formulaValues) {
    const results = getOrCreate(state.cachedFormulaValues, sheetId, () => new Map());
    if (value === null) results.delete(cellKey(row, column));
    else results.set(cellKey(row, column), value);
  }
  for (const [sheetId, { rowBreaks, colBreaks }] of journal.pageSetup) {
    const before = state.sheetPageBreaks.get(sheetId);
    state.sheetPageBreaks.set(sheetId, {
      rowBreaks: rowBreaks ?? before?.rowBreaks ?? [],
      colBreaks: colBreaks ?? before?.colBreaks ?? [],
    });
  }
  for (const [sheetId, wanted] of journal.sheetProtection)
    state.sheetProtections.set(sheetId, { ...state.sheetProtections.get(sheetId), ...wanted, hasPassword: false });
  for (const targets of state.hyperlinkTargets.values())
    for (const [key, target] of targets)
      targets.set(key, followedLink({ file: state.file, editJournal: journal }, target));
  for (const [sheetId, links] of state.editJournal.hyperlinks)
    for (const [key, target] of links) {
      const targets = getOrCreate(state.hyperlinkTargets, sheetId, () => new Map());
      if (target === null) targets.delete(key);
      else targets.set(key, target);
    }
  for (const { sheetId, filter } of payload.filterStates) {
    const before = state.filterOrigins.get(sheetId);
    const origin = filter?.changedColumns ? before?.origin : undefined;
    if (filter) state.filterOrigins.set(sheetId, { origin: origin ?? "worksheet", range: filter.range });
    else state.filterOrigins.delete(sheetId);
  }
  for (const [chartPath, edit] of journal.chartEdits) forgetLiveSeries(state, chartPath, edit);
  followSavedRules(state, payload.cfStates);
  // Added sheets are now in the file, but their contents don't have to be loaded, since the grid has them.
  for (const sheetId of journal.sheets.added.keys())
    for (const applied of [state.appliedFilterSheets, state.appliedDvSheets, state.appliedCfSheets])
      applied.add(sheetId);
  state.formulaText.clear();
  state.formulaIndexes.clear();
  state.pivotDefinitions.clear();
}

export function adoptSaved(
  runtime: GridRuntime,
  state: LazyWorkbook,
  written: WrittenSave,
  candidate: SavedCandidate,
): void {
  const changed = changedSince(runtime, state, written);
  const additions = changedAdditions(state, written.journal);
  rememberSavedInputs(state, written.journal);
  followFile(state, written);
  settleJournal(state.editJournal, written.journal, changed);
  pruneHistory(runtime, state, written.journal);
  const read = fileForGrid(state, candidate);
  const file = keepVisualIds(state, written.journal, read);
  if (!file) clearHistory(runtime, state);
  keepUnit(file ?? read, state.file);
  state.file = file ?? read;
  takeOutTables(state);
  // Tables may have grown during the save.
  for (const growth of state.editJournal.tableGrowths.values()) growStoredTable(state, growth);
  changeWritten(state, additions);
  state.generation++;
}
