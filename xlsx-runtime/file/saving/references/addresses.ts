import {
  areaAddress,
  type CellArea,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  isInOrder,
  parseArea,
  parseAreas,
} from "../../../../shared/workbook/index.ts";
import { type Shift, shiftArea, shiftAreaPieces } from "../../../formulas/index.ts";
import { refuse } from "../draft/errors.ts";
import type { XmlNode } from "../draft/node.ts";

/** The address after rows or columns have moved. Undefined if the whole area was removed. */
export function shiftedAddress(address: string | undefined, shifts: readonly Shift[]): string | undefined {
  const before = parseArea(address);
  if (!before) return address;
  const after = shifts.reduce<CellArea | undefined>((area, shift) => area && shiftArea(area, shift), before);
  return after && (areaAddress(after) === areaAddress(before) ? address : areaAddress(after));
}

/** Like `shiftedAddress`, for a list such as "A1:B2 D4". Empty if nothing is left. */
export function shiftedAddresses(list: string, shift: Shift): string {
  const before = parseAreas(list);
  const after = addressesOf(before.flatMap((area) => shiftAreaPieces(area, shift)));
  return after === addressesOf(before) ? list : after;
}

/** The addresses of a record's areas. Their order and bounds are checked here, since the schema doesn't. */
export function addressesOf(areas: readonly CellArea[]): string {
  if (areas.some((area) => !isInOrder(area) || area.endRow > FORMULA_MAX_ROW || area.endColumn > FORMULA_MAX_COLUMN))
    refuse("An area is reversed or lies outside the sheet.");
  return areas.map(areaAddress).join(" ");
}

/** Adjusts the `ref` of an element, or removes the element with its cells. Returns whether it still exists. */
export function shiftRef(node: XmlNode, shift: Shift): boolean {
  const ref = shiftedAddress(node.attr("ref"), [shift]);
  if (ref) node.set({ ref });
  else node.prune();
  return ref !== undefined;
}
