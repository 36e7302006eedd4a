import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import { gapAfter, LAST_INDEX, type Shift, shiftIndex } from "../../../../xlsx-runtime/formulas/index.ts";

/**
 * Adjusts the anchor of an object to moved rows or columns. It moves only if all of its cells do. If the cell of a
 * corner is removed, the corner goes to the edge of the gap.
 */
export function shiftAnchor(anchor: DrawingAnchor, shift: Shift, editAs?: VisualObject["editAs"]): DrawingAnchor {
  if (editAs === "absolute") return anchor;
  const lines = shift.axis === "row" ? (["fromRow", "toRow"] as const) : (["fromColumn", "toColumn"] as const);
  const [from, to] = lines;
  const [first, last] = [shiftIndex(anchor[from], shift), shiftIndex(anchor[to], shift)];
  const length = anchor[to] - anchor[from];
  if ("before" in shift)
    return first !== undefined && last !== undefined && last - first === length
      ? { ...anchor, [from]: first, [to]: last }
      : anchor;
  const edgeAt = (index: number) => (shift.delta < 0 ? gapAfter(index, shift) : LAST_INDEX[shift.axis]);
  const start = first ?? edgeAt(anchor[from]);
  if (editAs === "oneCell") return { ...anchor, [from]: start, [to]: Math.min(start + length, LAST_INDEX[shift.axis]) };
  return {
    ...anchor,
    [from]: start,
    [to]: last ?? edgeAt(anchor[to]),
    ...(first === undefined && { [`${from}Offset`]: 0 }),
    ...(last === undefined && { [`${to}Offset`]: 0 }),
  };
}
