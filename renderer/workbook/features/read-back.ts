/**
 * Reads filters, rules, notes and names from the grid for a save. For each sheet with changes, all of them are read.
 */
import { BooleanNumber, DataValidationType, type IRange } from "@univerjs/core";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import type { IColorFilters } from "@univerjs/sheets-filter";
import { compact } from "../../../shared/index.ts";
import {
  areasTouch,
  type CellArea,
  type FilterColumnState,
  FORMULA_MAX_COLUMN,
  type WorkbookCfState,
  type WorkbookDvState,
  type WorkbookFilterState,
  type WorkbookNoteState,
  type WorkbookSavePayload,
} from "../../../shared/workbook/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import {
  changedFilterColumns,
  hexColor,
  mapAreaToCurrent,
  ownNamesOfSheets,
  restingFilters,
  sheetNameKey,
} from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { savedRule, withUnshownRules } from "./conditional-formats/stored-rules.ts";
import { filteredTable } from "./filters/filtered-table.ts";
import type { RuledColumn } from "./filters/ruled-columns.ts";
import { filterAreaOf, filterColumnsOfTable, tablesWithHeadings } from "./filters/table-filters.ts";
import { isHiddenName } from "./names.ts";
import { t } from "./texts.ts";

/** The area for a range of the grid. Ranges of whole rows and columns may lack some of their ends there. */
function areaOf(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: IRange): CellArea {
  return {
    startRow: startRow || 0,
    startColumn: startColumn || 0,
    endRow: Number.isNaN(endRow) ? sheet.getMaxRows() - 1 : endRow,
    endColumn: Number.isNaN(endColumn) ? sheet.getMaxColumns() - 1 : endColumn,
  };
}

/** The states of the changed sheets, without removed ones and those that aren't in the grid. */
function statesOf<State>(
  { api }: GridRuntime,
  { editJournal }: LazyWorkbook,
  sheetIds: ReadonlySet<string>,
  stateOf: (sheet: FWorksheet, sheetId: string) => State,
): State[] {
  const workbook = api.getActiveWorkbook();
  return [...sheetIds].flatMap((sheetId) => {
    const sheet = editJournal.sheets.removed.has(sheetId) ? null : workbook?.getSheetBySheetId(sheetId);
    return sheet ? [stateOf(sheet, sheetId)] : [];
  });
}

/**
 * Throws if the rules of a sheet weren't loaded yet, since a save would remove them. In a large file, they are loaded
 * when the sheet is first shown.
 */
function needRules({ file, flags }: LazyWorkbook, sheet: FWorksheet, inGrid: ReadonlySet<string>): void {
  const sheetId = sheet.getSheetId();
  if (flags.preloadComplete || inGrid.has(sheetId) || !file.sheets.some(({ id }) => id === sheetId)) return;
  throw new UserError(t.appSaveNeedsSheet({ name: sheet.getSheetName() }));
}

export function readBackConditionalFormats(runtime: GridRuntime, state: LazyWorkbook): WorkbookCfState[] {
  return statesOf(runtime, state, state.editJournal.cfDirty, (sheet, sheetId) => {
    needRules(state, sheet, state.appliedCfSheets);
    const rules = sheet.getConditionalFormattingRules().map((shown) => ({
      ranges: shown.ranges.map((range) => areaOf(sheet, range)),
      stopIfTrue: shown.stopIfTrue === true,
      rule: savedRule(state, sheetId, shown),
    }));
    return { sheetId, rules: withUnshownRules(state, sheetId, rules) };
  });
}

/**
 * The sheets with checkboxes whose rows or columns have changed. Checkboxes are formats in the file, which inserted
 * rows take from their neighbours, even if the rule in the grid ends there.
 */
function sheetsWithMovedBoxes({ api }: GridRuntime, { editJournal }: LazyWorkbook): string[] {
  const workbook = api.getActiveWorkbook();
  return [...editJournal.structuralOps.keys()].filter((sheetId) =>
    workbook
      ?.getSheetBySheetId(sheetId)
      ?.getDataValidations()
      .some(({ rule }) => rule.type === DataValidationType.CHECKBOX),
  );
}

export function readBackDataValidations(runtime: GridRuntime, state: LazyWorkbook): WorkbookDvState[] {
  const changed = new Set([...state.editJournal.dvDirty, ...sheetsWithMovedBoxes(runtime, state)]);
  return statesOf(runtime, state, changed, (sheet, sheetId) => {
    needRules(state, sheet, state.appliedDvSheets);
    const rules = sheet.getDataValidations().map(({ rule: { ranges, ...rule } }) => ({
      ranges: ranges.map((range: IRange) => areaOf(sheet, range)),
      rule: compact(rule),
    }));
    return { sheetId, rules };
  });
}

const NOTE_WITH_AUTHOR = /^([^\n:]{1,60}):\n(.*)$/s;

export function readBackNotes(runtime: GridRuntime, state: LazyWorkbook): WorkbookNoteState[] {
  return statesOf(runtime, state, state.editJournal.noteDirty, (sheet, sheetId) => ({
    sheetId,
    notes: sheet.getNotes().map(({ row, col, note }) => {
      const [, author = "", text = note] = NOTE_WITH_AUTHOR.exec(note) ?? [];
      return { row, column: col, author, text };
    }),
  }));
}

/** The criteria for filtering by colour. Undefined for several colours, which files don't support. */
function colorState({ cellFillColors, cellTextColors }: IColorFilters): FilterColumnState["color"] {
  const [first, ...others] = cellFillColors ?? cellTextColors ?? [];
  if (first === undefined || others.length > 0) return undefined;
  return { of: cellFillColors ? "fill" : "font", value: hexColor(first ? { rgb: first } : null) };
}

function columnState(
  colId: number,
  { filters, customFilters, colorFilters, rule }: RuledColumn,
): FilterColumnState | undefined {
  if (rule) return { colId, rule };
  const color = colorFilters && colorState(colorFilters);
  if (color) return { colId, color };
  if (customFilters)
    return {
      colId,
      customs: {
        ...(customFilters.and === BooleanNumber.TRUE && { and: true }),
        filters: customFilters.customFilters.map(({ val, operator }) => compact({ val, operator })),
      },
    };
  if (!filters) return undefined;
  return {
    colId,
    ...(filters.filters && { values: filters.filters.map(String) }),
    ...((filters.blank || !filters.filters) && { blank: filters.blank ?? false }),
  };
}

/** The present place of the filter that the file has. This may be that of a table, also of a new one. */
function formerFilter(state: LazyWorkbook, sheetId: string): CellArea | undefined {
  const { filterOrigins, editJournal } = state;
  const inFile = filterOrigins.get(sheetId)?.range ?? filteredTable(state, sheetId)?.range;
  if (!inFile) return editJournal.tableAdds.find((table) => table.sheetId === sheetId)?.area;
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const area = mapAreaToCurrent(ops, inFile);
  if (area) return area;
  // The filter's columns were removed, but its rows have to be shown again. The last column stands for them, since no
  // table is there.
  const rows = mapAreaToCurrent(ops, { ...inFile, startColumn: 0, endColumn: FORMULA_MAX_COLUMN });
  return rows && { ...rows, startColumn: FORMULA_MAX_COLUMN, endColumn: FORMULA_MAX_COLUMN };
}

function hiddenRowsIn(sheet: FWorksheet, { startRow, endRow }: CellArea): number[] {
  const rows = sheet.getSheet();
  const hidden: number[] = [];
  for (let row = startRow; row <= endRow; row++)
    if (rows.getRowFiltered(row) || !rows.getRowRawVisible(row)) hidden.push(row);
  return hidden;
}

/** The filters of tables that had the grid's filter before it moved to another one. */
function otherFilters(state: LazyWorkbook, sheet: FWorksheet, shown: CellArea | undefined): WorkbookFilterState[] {
  const sheetId = sheet.getSheetId();
  const resting = restingFilters(state.editJournal, sheetId);
  return tablesWithHeadings(state, sheet).flatMap((table) => {
    const range = filterAreaOf(table);
    if (!resting.has(table.name) || (shown && areasTouch(shown, range))) return [];
    // If the sheet has no filter at all, none of its tables has one.
    const filter = shown ? { range, columns: filterColumnsOfTable(state, sheetId, table) } : null;
    return { sheetId, filter, hiddenRows: hiddenRowsIn(sheet, range), visibilityRange: range };
  });
}

/** The criteria of the grid's filter, for all of its columns or for some. */
export function filterColumnsOf(sheet: FWorksheet, isMeant = (_column: number, _asked: RuledColumn) => true) {
  const filter = sheet.getFilter();
  if (!filter) return [];
  const { startColumn, endColumn } = areaOf(sheet, filter.getRange().getRange());
  const columns: FilterColumnState[] = [];
  for (let column = startColumn; column <= endColumn; column++) {
    const asked = (filter.getColumnFilterCriteria(column) ?? undefined) as RuledColumn | undefined;
    const one = asked && isMeant(column, asked) && columnState(column - startColumn, asked);
    if (one) columns.push(one);
  }
  return columns;
}

export function readBackFilters(runtime: GridRuntime, state: LazyWorkbook): WorkbookFilterState[] {
  const states = statesOf(runtime, state, state.editJournal.filterDirty, (sheet, sheetId) => {
    const filter = sheet.getFilter();
    const range = filter ? areaOf(sheet, filter.getRange().getRange()) : undefined;
    const changed = [...changedFilterColumns(state.editJournal, sheetId)];
    const isFilesOwn = !changed.includes("whole filter");
    // Unchanged criteria stay as they are in the file. Rules are always sent, since their limits may have changed.
    const columns = filterColumnsOf(
      sheet,
      (column, { rule }) => !isFilesOwn || changed.includes(column) || rule !== undefined,
    );
    const changedColumns = changed.flatMap((column) =>
      range && column !== "whole filter" && column >= range.startColumn ? column - range.startColumn : [],
    );
    const wanted = range && { range, columns, ...(isFilesOwn && { changedColumns }) };
    const stateOn = (visibilityRange: CellArea, filter: WorkbookFilterState["filter"]) => ({
      sheetId,
      filter,
      visibilityRange,
      hiddenRows: hiddenRowsIn(sheet, visibilityRange),
    });
    const before = formerFilter(state, sheetId);
    const others = otherFilters(state, sheet, range);
    if (!range || !before || areasTouch(range, before)) {
      const area = range ?? before ?? { startRow: 0, startColumn: 0, endRow: 0, endColumn: 0 };
      // The rows of both the old and the new range are included, so that rows hidden before are shown again.
      const startRow = Math.min(area.startRow, before?.startRow ?? area.startRow);
      const endRow = Math.max(area.endRow, before?.endRow ?? area.endRow);
      return [...others, stateOn({ ...area, startRow, endRow }, wanted ?? null)];
    }
    const isOfTable = tablesWithHeadings(state, sheet).some(({ area }) => areasTouch(area, before));
    return [...others, ...(isOfTable ? [] : [stateOn(before, null)]), stateOn(range, wanted ?? null)];
  });
  return states.flat();
}

type NamesState = NonNullable<WorkbookSavePayload["definedNamesState"]>;

/**
 * The defined names for a save. Names that the grid doesn't accept are only listed, and stay as they are in the file.
 * The same applies to sheets' own names, unless their cells were moved.
 */
export function readBackDefinedNames(runtime: GridRuntime, state: LazyWorkbook): NamesState | null {
  if (!state.editJournal.definedNames.dirty) return null;
  const workbook: FWorkbook | null = runtime.api.getActiveWorkbook();
  if (!workbook) throw new Error("Defined names cannot be saved without the active workbook.");
  const order = workbook.getSheets().map((sheet) => sheet.getSheetId());
  const { moved } = state.editJournal.definedNames;
  if (state.file.definedNames.some(({ sheetIndex = 0 }) => !state.file.sheets[sheetIndex]))
    throw new Error("Defined-name scope index is outside the source workbook.");
  const ofSheets = ownNamesOfSheets(state).flatMap(({ sheetId, name, hidden }) => {
    const position = order.indexOf(sheetId);
    const formula = moved.get(sheetNameKey(sheetId, name));
    return position < 0 ? [] : [{ place: { name, sheetIndex: position }, formula, hidden }];
  });
  const movedNames = ofSheets.flatMap(({ place, formula, hidden }) =>
    formula === undefined ? [] : [compact({ ...place, formula, hidden })],
  );
  const others = ofSheets.flatMap(({ place, formula }) => (formula === undefined ? [place] : []));
  return {
    names: [
      ...workbook
        .getDefinedNames()
        .filter((name) => name.isWorkbookScope())
        .map((name) =>
          compact({
            name: name.getName(),
            formula: name.getFormulaOrRefString().replace(/^=/, ""),
            hidden: isHiddenName(runtime, workbook.getId(), name.getName()) || undefined,
          }),
        ),
      ...movedNames,
    ],
    preserveNames: [],
    preserveEntries: [...[...state.uninstalledDefinedNames].map((name) => ({ name })), ...others],
  };
}
