/** Finds the lists to which selected cells belong. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { wholeNumbers } from "../../../shared/index.ts";
import { areaContains, areaHolds, areasTouch, type CellArea, cellArea } from "../../../shared/workbook/index.ts";
import type { FormulaTable } from "../../../xlsx-runtime/formulas/index.ts";
import { addsUpTable, isNameOfTotal, recordsOf, tablesOf, withoutTotals, withRecordsBelow } from "../formulas/index.ts";
import { contentsOf, hasContent } from "../grid/index.ts";
import { isSheetWhole } from "../reading/index.ts";
import { type LazyWorkbook, touchesPivot } from "../view/index.ts";

interface Filling {
  /** A row with a record, which shows how records are merged. By default, the first row of the area. */
  readonly record?: number;
  /** The number of cells in the column that must be filled. */
  readonly minFilled?: number;
}

/** Whether enough cells of a column beside the area are filled. */
function isFilledBeside(
  sheet: FWorksheet,
  { startRow, endRow }: Pick<CellArea, "startRow" | "endRow">,
  column: number,
  { record = startRow, minFilled = 1 }: Filling = {},
): boolean {
  const model = sheet.getSheet();
  // If records have merged cells, only the first column of these has contents.
  const merged = model.getMergedCell(record, column);
  if (merged && merged.startColumn < column) return true;
  const contentAt = contentsOf(sheet);
  let filled = 0;
  for (let row = startRow; row <= endRow && filled < minFilled; row++) if (hasContent(contentAt(row, column))) filled++;
  return filled >= minFilled;
}

/** The region of filled cells around an area. Undefined for an empty cell, and for a single row. */
function growDataRegion(sheet: FWorksheet, start: CellArea): CellArea | undefined {
  const contentAt = contentsOf(sheet);
  const isFilled = (row: number, column: number) => hasContent(contentAt(row, column));
  const { startRow, startColumn } = start;
  if (!isFilled(startRow, startColumn)) return undefined;
  const area = { ...start };
  const rowFilled = (row: number) => {
    for (let column = area.startColumn; column <= area.endColumn; column++) if (isFilled(row, column)) return true;
    return false;
  };
  const columnFilled = (column: number) => isFilledBeside(sheet, area, column, { record: startRow });
  for (let grown = true; grown; ) {
    const before = { ...area };
    // The region is first extended by rows, since checking a column is slow in a long table.
    while (area.startRow > 0 && rowFilled(area.startRow - 1)) area.startRow--;
    while (rowFilled(area.endRow + 1)) area.endRow++;
    if (area.startColumn > 0 && columnFilled(area.startColumn - 1)) area.startColumn--;
    if (columnFilled(area.endColumn + 1)) area.endColumn++;
    grown = (Object.keys(area) as (keyof CellArea)[]).some((edge) => area[edge] !== before[edge]);
  }
  return area.endRow > area.startRow ? area : undefined;
}

/** The most rows, such as titles, that can be above the headings of a list. */
const LINES_ABOVE = 8;

/** The area without the rows above the headings, such as a title or author. These have far fewer filled cells. */
function withoutTitles(sheet: FWorksheet, area: CellArea): CellArea {
  const contentAt = contentsOf(sheet);
  const { startRow, startColumn, endRow, endColumn } = area;
  const columns = wholeNumbers(startColumn, endColumn);
  const filledIn = (row: number) => columns.filter((column) => hasContent(contentAt(row, column)));
  // If the rows above are filled, the area begins within a list, and its first row may be a record with empty cells.
  if (startRow > 0 && filledIn(startRow - 1).length > 0) return area;
  const lines = Array.from({ length: Math.min(LINES_ABOVE, endRow - startRow) + 1 }, (_, at) =>
    filledIn(startRow + at),
  );
  const most = Math.max(...lines.map(({ length }) => length));
  const titles = lines.findIndex((filled, at) => {
    // In a small list, the corner of the headings may be empty.
    const isShort = filled.length * 2 < most || (filled.length * 2 === most && filled[0] === startColumn);
    const isHeadOfTwoRows = columns.some((column) => {
      const merged = sheet.getSheet().getMergedCell(startRow + at, column);
      const isTitle = merged && merged.startColumn <= startColumn && merged.endColumn >= endColumn;
      return merged && merged.endRow > merged.startRow && !isTitle;
    });
    return !isShort || isHeadOfTwoRows;
  });
  return titles > 0 ? { ...area, startRow: startRow + titles } : area;
}

/** The tables of a sheet in their present places. */
function tablesOn(state: LazyWorkbook | undefined, sheet: FWorksheet): FormulaTable[] {
  const sheetName = sheet.getSheetName();
  return state ? tablesOf(state).filter((table) => table.sheetName === sheetName) : [];
}

export const tableAt = (
  state: LazyWorkbook | undefined,
  sheet: FWorksheet,
  row: number,
  column: number,
): FormulaTable | undefined => tablesOn(state, sheet).find(({ area }) => areaContains(area, row, column));

/** The table to which these rows belong, if they have all its columns. */
export const tableOfRecords = (
  state: LazyWorkbook | undefined,
  sheet: FWorksheet,
  { startRow, endRow, startColumn, endColumn }: CellArea,
): FormulaTable | undefined =>
  tablesOn(state, sheet).find((table) => {
    const records = recordsOf(table);
    const hasRows = startRow >= records.startRow && endRow <= records.endRow;
    return hasRows && startColumn <= records.startColumn && endColumn >= records.endColumn;
  });

/** Extends selected cells to the complete records of their table. Other cells are returned as they are. */
export function recordsOfCells(state: LazyWorkbook | undefined, sheet: FWorksheet, cells: CellArea): CellArea {
  const table = tablesOn(state, sheet).find((one) => areaHolds(recordsOf(one), cells));
  return table ? { ...cells, startColumn: table.area.startColumn, endColumn: table.area.endColumn } : cells;
}

const withoutTableTotals = ({ area, totalsRows }: FormulaTable): CellArea => ({
  ...area,
  endRow: area.endRow - totalsRows,
});

/** Whether cells beside a table are separate from its records: another list, or totals of the table. */
function isApart(sheet: FWorksheet, table: FormulaTable, beside: CellArea, state: LazyWorkbook): boolean {
  const model = sheet.getSheet();
  const { startRow, endRow, startColumn, endColumn } = beside;
  if (movesAlone(state, sheet, beside)) return true;
  const columns = wholeNumbers(startColumn, endColumn);
  const isFilled = (row: number, column: number) => hasContent(model.getCellRaw(row, column));
  for (let row = startRow; row <= endRow; row++) {
    const cells = columns.map((column) => model.getCellRaw(row, column));
    if (cells.some(isNameOfTotal)) return true;
    for (const [at, cell] of cells.entries())
      if ((cell?.f || cell?.si) && addsUpTable(table, row, sheet.getRange(row, startColumn + at).getFormula()))
        return true;
  }
  return columns.some((column) => isFilled(endRow, column) && isFilled(endRow + 1, column));
}

function movesAlone(state: LazyWorkbook, sheet: FWorksheet, cells: CellArea): boolean {
  return (
    tablesOn(state, sheet).some(({ area }) => areasTouch(area, cells)) ||
    touchesPivot(state, sheet.getSheetId(), cells) ||
    sheet
      .getSheet()
      .getMergeData()
      .some((merged) => merged.endRow > merged.startRow && areasTouch(merged, cells))
  );
}

/** The records of a table with the cells directly beside them, such as notes outside the table. */
function withNotesBeside(sheet: FWorksheet, table: FormulaTable, state: LazyWorkbook): CellArea {
  const list = { ...withoutTableTotals(table) };
  const lastColumn = sheet.getMaxColumns() - 1;
  let [first, last] = [list.startColumn, list.endColumn];
  while (first > 0 && isFilledBeside(sheet, list, first - 1)) first--;
  while (last < lastColumn && isFilledBeside(sheet, list, last + 1)) last++;
  const [before, after] = [
    { ...list, startColumn: first, endColumn: list.startColumn - 1 },
    { ...list, startColumn: list.endColumn + 1, endColumn: last },
  ];
  if (first < list.startColumn && !isApart(sheet, table, before, state)) list.startColumn = first;
  if (last > list.endColumn && !isApart(sheet, table, after, state)) list.endColumn = last;
  return list;
}

/**
 * The tables that move when these cells are inserted or removed, with all cells below or to the right. Undefined if a
 * table would be split. The table to which the cells belong changes its size instead, and isn't included.
 */
export function tablesMoved(
  state: LazyWorkbook | undefined,
  sheet: FWorksheet,
  cells: CellArea,
  towards: "below" | "right",
): FormulaTable[] | undefined {
  const { startRow, startColumn, endRow, endColumn } = cells;
  const isBelow = towards === "below";
  const own = isBelow ? tableOfRecords(state, sheet, cells)?.name : undefined;
  const edge = Number.POSITIVE_INFINITY;
  const moved = isBelow
    ? { startRow, startColumn, endRow: edge, endColumn }
    : { startRow, startColumn, endRow, endColumn: edge };
  const touched = tablesOn(state, sheet).filter(({ area, name }) => name !== own && areasTouch(area, moved));
  const isWhole = ({ area }: FormulaTable) => isBelow && areaHolds({ ...moved, startRow: endRow + 1 }, area);
  return touched.every(isWhole) ? touched : undefined;
}

/** The list without empty rows at the end of a filter, which remain, for example, when duplicates are removed. */
function withoutEmptyEnd(sheet: FWorksheet, area: CellArea): CellArea {
  const contentAt = contentsOf(sheet);
  const isEmptyRow = (row: number) => {
    for (let column = area.startColumn; column <= area.endColumn; column++)
      if (hasContent(contentAt(row, column))) return false;
    return true;
  };
  let { endRow } = area;
  while (endRow > area.startRow && isEmptyRow(endRow)) endRow--;
  return { ...area, endRow };
}

/**
 * The list of the sheet's filter: its headings and records, without totals below. The filter may cover only some of its
 * columns. Neighbouring columns belong to the list unless they have no heading or few values, as with a sum or another
 * list.
 */
function filteredList(sheet: FWorksheet): CellArea | undefined {
  const range = sheet.getFilter()?.getRange();
  if (!range) return undefined;
  const list = { ...withRecordsBelow(sheet, withoutTotals(sheet, withoutEmptyEnd(sheet, range.getRange()))) };
  const { startRow, endRow } = list;
  // A heading may be merged with the row above.
  const headingOf = (column: number) => ({
    startRow: sheet.getSheet().getMergedCell(startRow, column)?.startRow ?? startRow,
    endRow: startRow,
  });
  const belongs = (column: number) =>
    isFilledBeside(sheet, headingOf(column), column) &&
    isFilledBeside(sheet, list, column, { record: endRow, minFilled: Math.floor((endRow - startRow) / 2) + 1 });
  while (list.startColumn > 0 && belongs(list.startColumn - 1)) list.startColumn--;
  while (belongs(list.endColumn + 1)) list.endColumn++;
  return list;
}

/** Whether the area begins with the headings of a table or filter. */
export function hasOwnHeadings(sheet: FWorksheet, area: CellArea, state: LazyWorkbook | undefined): boolean {
  // There may be notes on both sides of a table.
  const tables = tablesOn(state, sheet).filter((table) => table.headerRows > 0 && areasTouch(table.area, area));
  const filtered = filteredList(sheet);
  return (
    tables.some((table) => table.area.startRow === area.startRow) ||
    (filtered?.startRow === area.startRow && areaContains(filtered, area.startRow, area.startColumn))
  );
}

/** The list of a cell: its table without totals, the filtered list, or the region of filled cells around it. */
function listAt(sheet: FWorksheet, row: number, column: number, state: LazyWorkbook | undefined): CellArea | undefined {
  const table = tableAt(state, sheet, row, column);
  if (table) {
    const data = withoutTableTotals(table);
    return table.headerRows === 1 && data.endRow > data.startRow ? data : undefined;
  }
  const list = filteredList(sheet);
  if (list && areaContains(list, row, column)) return list;
  const region = growDataRegion(sheet, cellArea(row, column));
  return region && withoutTotals(sheet, withoutTitles(sheet, region));
}

/**
 * The cells meant by a selection. A single cell means its whole list, and several cells the part of the list that they
 * cover.
 */
export function tableAwareRange(sheet: FWorksheet, selection: CellArea, state: LazyWorkbook | undefined): CellArea {
  const { startRow: row, startColumn: column } = selection;
  const isOneCell = selection.endRow === row && selection.endColumn === column;
  // In a partly loaded file, the region would end with the loaded cells.
  if (state && !isSheetWhole(state, sheet.getSheetId())) return selection;
  return isOneCell ? (listAt(sheet, row, column, state) ?? selection) : withoutTitles(sheet, selection);
}

/** The longest of the lists within the selected cells. Others may be a few rows with remarks above it. */
function longestListIn(sheet: FWorksheet, selected: CellArea, state: LazyWorkbook | undefined): CellArea | undefined {
  const contentAt = contentsOf(sheet);
  const filledColumn = (row: number) => {
    for (let column = selected.startColumn; column <= selected.endColumn; column++)
      if (hasContent(contentAt(row, column))) return column;
    return undefined;
  };
  const lists = state ? tablesOn(state, sheet).map((table) => withNotesBeside(sheet, table, state)) : [];
  const filtered = filteredList(sheet);
  if (filtered && !lists.some((table) => areasTouch(table, filtered))) lists.push(filtered);
  const own = lists.filter((list) => areasTouch(list, selected));
  const found = [...own];
  for (let row = selected.startRow; row <= selected.endRow; row++) {
    const column = filledColumn(row);
    if (column === undefined) continue;
    const list = listAt(sheet, row, column, state);
    // A title directly above a table or filter isn't a list of its own.
    if (list && !own.some((one) => areasTouch(one, list))) found.push(list);
    row = Math.max(row, list?.endRow ?? row);
    while (row < selected.endRow && filledColumn(row + 1) !== undefined) row++;
  }
  const [longest] = found.sort((a, b) => b.endRow - b.startRow - (a.endRow - a.startRow));
  return longest;
}

/**
 * The selected cells extended to complete records. If a column were sorted alone, its values would be assigned to other
 * records.
 */
export function wholeRecords(sheet: FWorksheet, selected: CellArea, state: LazyWorkbook | undefined): CellArea {
  const list = longestListIn(sheet, selected, state);
  if (!list || (selected.startColumn <= list.startColumn && selected.endColumn >= list.endColumn)) return selected;
  const startRow = Math.max(selected.startRow, list.startRow);
  const endRow = Math.min(selected.endRow, list.endRow);
  let startColumn = Math.min(selected.startColumn, list.startColumn);
  // A merged cell beside all of these rows is the name of their group, and doesn't belong to the records.
  while (startColumn < selected.startColumn && endRow > startRow) {
    const merged = sheet.getSheet().getMergedCell(startRow, startColumn);
    if (!merged || merged.endRow < endRow) break;
    startColumn = Math.min(merged.endColumn + 1, selected.startColumn);
  }
  return { startRow, endRow, startColumn, endColumn: Math.max(selected.endColumn, list.endColumn) };
}
