/** Adjusts maps by cell after rows and columns have moved. */
import { cellAddress, parseCell } from "../../../../shared/workbook/index.ts";
import { indexAfter } from "../../../../xlsx-runtime/formulas/index.ts";
import { type CellKey, cellKey, placeOfKey, type StructuralOp } from "../edit-journal.ts";
import { shiftsOf } from "./coordinates.ts";
import { movedPosition } from "./moved-records.ts";
import { type PlannedShift, planOpShift } from "./plan-shifts.ts";

/** Moves the entries with their cells, and drops those of removed cells. */
export function shiftCellMap<Value>(
  cells: ReadonlyMap<CellKey, Value>,
  ops: readonly StructuralOp[],
): Map<CellKey, Value> {
  const shifts = shiftsOf(ops);
  if (shifts.length === 0) return new Map(cells);
  return new Map(
    [...cells].flatMap(([key, value]) => {
      const inFile = placeOfKey(key);
      const [row, column] = [indexAfter(shifts, "row", inFile.row), indexAfter(shifts, "column", inFile.column)];
      return row === undefined || column === undefined ? [] : [[cellKey(row, column), value] as const];
    }),
  );
}

/** Like `shiftCellMap`, for a map by addresses such as B7. */
export function shiftA1CellMap<Value>(cells: ReadonlyMap<string, Value>, op: PlannedShift): Map<string, Value> {
  const shift = planOpShift(op);
  return new Map(
    [...cells].flatMap(([address, value]) => {
      const cell = parseCell(address);
      const to = cell && movedPosition([cell.row, cell.column], shift);
      return to ? [[cellAddress(...to), value] as const] : [];
    }),
  );
}
