import type { DrawingAnchor } from "../../../../shared/workbook/index.ts";
import { LAST_INDEX, type Shift, shiftIndex } from "../../../../xlsx-runtime/formulas/index.ts";

/** A drawing goes with moved rows only when all of it does; a corner whose cell is removed goes to the gap's edge. */
export function shiftAnchor(anchor: DrawingAnchor, shift: Shift): DrawingAnchor {
  if ("before" in shift) {
    const fromRow = shiftIndex(anchor.fromRow, shift) ?? anchor.fromRow;
    const toRow = shiftIndex(anchor.toRow, shift) ?? anchor.toRow;
    return toRow - fromRow === anchor.toRow - anchor.fromRow ? { ...anchor, fromRow, toRow } : anchor;
  }
  const edge = shift.delta < 0 ? shift.start : LAST_INDEX[shift.axis];
  const corner = (index: number, offset: number): [index: number, offset: number] => {
    const to = shiftIndex(index, shift);
    return to === undefined ? [edge, 0] : [to, offset];
  };
  if (shift.axis === "row") {
    const [fromRow, fromRowOffset] = corner(anchor.fromRow, anchor.fromRowOffset);
    const [toRow, toRowOffset] = corner(anchor.toRow, anchor.toRowOffset);
    return { ...anchor, fromRow, fromRowOffset, toRow, toRowOffset };
  }
  const [fromColumn, fromColumnOffset] = corner(anchor.fromColumn, anchor.fromColumnOffset);
  const [toColumn, toColumnOffset] = corner(anchor.toColumn, anchor.toColumnOffset);
  return { ...anchor, fromColumn, fromColumnOffset, toColumn, toColumnOffset };
}
