/** Follows cells through a plan, such as the one in which a person is typing. */
import { areaContains, type CellArea, type WorkbookOperation } from "../../../shared/workbook/index.ts";
import { type Shift, shiftArea, shiftIndex } from "../../../xlsx-runtime/formulas/index.ts";
import { planOpShift } from "../journal/index.ts";
import { areaFrom, areaOf, checkSetRange, copyDestination, sizeOf } from "./range-checks.ts";
import { sheetIdOf } from "./sheet-names.ts";

/** Operations that move cells, so that an address may mean another cell afterwards. */
export const MOVES_CELLS = /^(insert|delete)_(rows|cols)$|^(add|delete)_table_(row|column)$|^sort_range$/;

export interface CellPlace {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
}

interface Table {
  readonly name: string;
  readonly area: CellArea;
}

interface Surroundings {
  readonly sheets: readonly { readonly id: string; readonly name: string }[];
  readonly tables: readonly Table[];
}

/** The rows or columns that an operation inserts or removes. */
function shiftOf(op: WorkbookOperation, tables: readonly Table[]): Shift | undefined {
  if (op.op === "insert_rows" || op.op === "delete_rows" || op.op === "insert_cols" || op.op === "delete_cols")
    return planOpShift(op);
  if (!("tableName" in op) || !("count" in op)) return undefined;
  const table = tables.find(({ name }) => name.toLowerCase() === op.tableName.toLowerCase());
  if (!table) return undefined;
  const { startRow, startColumn } = table.area;
  const { rows, columns } = sizeOf(table.area);
  const delta = op.op.startsWith("add") ? op.count : -op.count;
  return op.op === "add_table_row" || op.op === "delete_table_row"
    ? { axis: "row", start: startRow + (op.row ?? rows), delta }
    : { axis: "column", start: startColumn + (op.column ?? columns + 1) - 1, delta };
}

/** The cells whose contents an operation replaces, or sorts. */
export function replacedArea(op: WorkbookOperation): CellArea | undefined {
  switch (op.op) {
    case "set_cell":
    case "set_formula":
    case "clear_cell":
      return areaOf(op.address);
    case "set_range": {
      const { startRow, startColumn } = checkSetRange(op);
      return areaFrom(startRow, startColumn, op.values.length, op.values[0]?.length ?? 0);
    }
    case "clear_range":
    case "sort_range":
      return areaOf(op.range);
    case "fill_range":
      return areaOf(op.target);
    case "copy_range":
      return copyDestination(op);
    default:
      return undefined;
  }
}

/** Tells which cells an operation replaces, or sorts so that their new places are unknown. */
function replacedBy(op: WorkbookOperation): ((row: number, column: number) => boolean) | undefined {
  if (op.op === "delete_sheet") return () => true;
  if (op.op === "merge_cells") {
    const area = areaOf(op.range);
    const isKept = (row: number, column: number) => row === area.startRow && column === area.startColumn;
    return (row, column) => areaContains(area, row, column) && !isKept(row, column);
  }
  const area = replacedArea(op);
  return area && ((row, column) => areaContains(area, row, column));
}

/** The place of each cell's content after the plan. Undefined if the content is replaced or removed. */
export function placesAfter(
  operations: readonly WorkbookOperation[],
  cells: readonly CellPlace[],
  { sheets, tables: tablesBefore }: Surroundings,
): (CellPlace | undefined)[] {
  let tables = tablesBefore;
  let places: (CellPlace | undefined)[] = [...cells];
  for (const op of operations) {
    if (!("sheetId" in op)) continue;
    const sheetId = sheetIdOf(sheets, op.sheetId);
    const shift = shiftOf(op, tables);
    const isReplaced = replacedBy(op);
    if (!shift && !isReplaced) continue;
    places = places.map((place) => {
      if (place?.sheetId !== sheetId) return place;
      if (!shift) return isReplaced?.(place.row, place.column) ? undefined : place;
      const to = shiftIndex(place[shift.axis], shift);
      return to === undefined ? undefined : { ...place, [shift.axis]: to };
    });
    if (shift) tables = tables.map((table) => ({ ...table, area: shiftArea(table.area, shift) ?? table.area }));
  }
  return places;
}
