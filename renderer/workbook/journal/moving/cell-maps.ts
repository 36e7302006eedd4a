/** Records that the view keeps by cell, after rows and columns have moved. */
import { cellAddress, parseCell } from "../../../../shared/workbook/index.ts";
import { type Shift, shiftIndex, shiftOfOp } from "../../../../xlsx-runtime/formulas/index.ts";
import { type CellKey, cellKeyOf, type StructuralOp } from "../edit-journal.ts";
import { type PlannedShift, planOpShift } from "./plan-shifts.ts";

/** What sat on removed cells is dropped. */
export function shiftCellMap<Value>(cells: ReadonlyMap<CellKey, Value>, op: StructuralOp): Map<CellKey, Value> {
  const shift = shiftOfOp(op);
  if (!shift) return new Map(cells);
  return new Map(
    [...cells].flatMap(([key, value]) => {
      const [row = 0, column = 0] = key.split(":").map(Number);
      const to = shiftCell(row, column, shift);
      return to ? [[cellKeyOf(...to), value] as const] : [];
    }),
  );
}

/** The same for a map by addresses such as B7. */
export function shiftA1CellMap<Value>(cells: ReadonlyMap<string, Value>, op: PlannedShift): Map<string, Value> {
  const shift = planOpShift(op);
  return new Map(
    [...cells].flatMap(([address, value]) => {
      const cell = parseCell(address);
      const to = cell && shiftCell(cell.row, cell.column, shift);
      return to ? [[cellAddress(...to), value] as const] : [];
    }),
  );
}

function shiftCell(row: number, column: number, shift: Shift): [row: number, column: number] | undefined {
  const to = shiftIndex(shift.axis === "row" ? row : column, shift);
  if (to === undefined) return undefined;
  return shift.axis === "row" ? [to, column] : [row, to];
}
