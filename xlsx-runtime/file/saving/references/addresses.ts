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

/** Absent when all of the area is removed. */
export function shiftedAddress(address: string | undefined, shifts: readonly Shift[]): string | undefined {
  const before = parseArea(address);
  if (!before) return address;
  const after = shifts.reduce<CellArea | undefined>((area, shift) => area && shiftArea(area, shift), before);
  return after && (areaAddress(after) === areaAddress(before) ? address : areaAddress(after));
}

/** For a list such as "A1:B2 D4"; empty when nothing is left of it. */
export function shiftedAddresses(list: string, shift: Shift): string {
  const before = parseAreas(list);
  const after = addressesOf(before.flatMap((area) => shiftAreaPieces(area, shift)));
  return after === addressesOf(before) ? list : after;
}

/** The addresses of a record's areas, whose checks leave order and bounds to us. */
export function addressesOf(areas: readonly CellArea[]): string {
  if (areas.some((area) => !isInOrder(area) || area.endRow > FORMULA_MAX_ROW || area.endColumn > FORMULA_MAX_COLUMN))
    refuse("An area is reversed or lies outside the sheet.");
  return areas.map(areaAddress).join(" ");
}

/** Moves an element with its `ref`, or removes it with its cells. Says whether it is still there. */
export function shiftRef(node: XmlNode, shift: Shift): boolean {
  const ref = shiftedAddress(node.attr("ref"), [shift]);
  if (ref) node.set({ ref });
  else node.prune();
  return ref !== undefined;
}
