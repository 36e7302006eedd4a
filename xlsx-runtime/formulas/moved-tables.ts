/** Updates the area and the column names of a table after rows and columns were inserted, removed or moved. */
import { areaHolds, type CellArea, grownArea, readsAsCell, type TableGrowthSize } from "../../shared/workbook/index.ts";
import { type Shift, shiftArea, shiftIndex } from "./shifts.ts";

/** Returns the wanted name, or the first free one with a number. */
export function claimName(wanted: string, taken: Set<string>): string {
  return wanted === "" ? claimNumbered("Column", taken) : claimNumbered(wanted, taken, wanted);
}

/**
 * Like `claimName`, for a table. If a number would turn a short name into a cell address, an underscore is added before
 * it.
 */
export function claimTableName(wanted: string, taken: Set<string>): string {
  return claimNumbered(readsAsCell(`${wanted}2`) ? `${wanted}_` : wanted, taken, wanted);
}

function claimNumbered(word: string, taken: Set<string>, first = `${word}1`): string {
  let name = first;
  for (let number = 2; taken.has(name.toLowerCase()); number++) name = word + number;
  taken.add(name.toLowerCase());
  return name;
}

/**
 * The names of the columns in the new area. `moved` returns the new index of a column, or undefined if it was removed.
 */
function columnsAfter(
  names: readonly string[],
  before: CellArea,
  after: CellArea,
  moved: (column: number) => number | undefined,
): string[] {
  const placed = new Map(names.map((name, at) => [moved(before.startColumn + at), name]));
  const taken = new Set(names.map((name) => name.toLowerCase()));
  // The names of new columns are in the language of the others.
  const word = names.some((name) => /\p{Script=Han}/u.test(name)) ? "列" : "Column";
  return Array.from(
    { length: after.endColumn - after.startColumn + 1 },
    (_, at) => placed.get(after.startColumn + at) ?? claimNumbered(word, taken),
  );
}

export interface TableShape {
  readonly area: CellArea;
  readonly headerRows: number;
  readonly totalsRows: number;
  readonly columns: readonly string[];
}

/** The table after rows and columns were added at its end. */
export function grownTable<Table extends Pick<TableShape, "area" | "columns">>(
  table: Table,
  size: TableGrowthSize,
): Table {
  const area = grownArea(table.area, size);
  return { ...table, area, columns: columnsAfter(table.columns, table.area, area, (column) => column) };
}

/**
 * The rows of a table after rows were moved. Records above the header or below the totals no longer belong to it,
 * unless the table has no others.
 */
function rowsAfter({ area, headerRows, totalsRows }: TableShape, after: CellArea, shift: Shift) {
  const stays = (row: number) => "before" in shift && (row < shift.index || row >= shift.index + shift.count);
  const edge = (row: number, count: number) => (count > 0 && stays(row) ? shiftIndex(row, shift) : undefined);
  const startRow = edge(area.startRow, headerRows) ?? after.startRow;
  const endRow = edge(area.endRow, totalsRows) ?? after.endRow;
  return endRow - startRow >= headerRows + totalsRows ? { startRow, endRow } : after;
}

/** The table after a shift. Undefined if nothing is left of it. */
export function shiftTable<Table extends TableShape>(table: Table, shift: Shift): Table | undefined {
  const { area, columns } = table;
  const after = shiftArea(area, shift);
  if (!after) return undefined;
  if (shift.axis === "column")
    return { ...table, area: after, columns: columnsAfter(columns, area, after, (at) => shiftIndex(at, shift)) };
  const { startRow, endRow: lastRow } = rowsAfter(table, after, shift);
  // If the header was removed, the table no longer has one. Otherwise, the first record would be overwritten with the
  // names of the columns.
  const headerRows = shiftIndex(area.startRow, shift) === startRow ? table.headerRows : 0;
  const totalsRows = shiftIndex(area.endRow, shift) === lastRow ? table.totalsRows : 0;
  // A table has at least one row of data.
  const endRow = Math.max(lastRow, startRow + headerRows + totalsRows);
  return { ...table, headerRows, totalsRows, area: { ...after, startRow, endRow } };
}

/**
 * Shifts the source of a pivot table. If it covers all records of a table, it also includes new ones directly above the
 * totals.
 */
export function shiftSource(source: CellArea, shift: Shift, tables: readonly TableShape[]): CellArea | undefined {
  const table = tables.find(
    ({ area, totalsRows }) =>
      totalsRows > 0 &&
      source.startRow === area.startRow &&
      source.endRow === area.endRow - totalsRows &&
      areaHolds(area, source),
  );
  const after = table && shiftTable(table, shift);
  const moved = shiftArea(source, shift);
  return moved && after ? { ...moved, endRow: Math.max(moved.endRow, after.area.endRow - after.totalsRows) } : moved;
}
