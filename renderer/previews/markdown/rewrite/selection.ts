/** From a selection on the page to bytes of the file. */
import type { MappedSelection } from "../../../../shared/reports/index.ts";
import { passageAt } from "./passage.ts";
import type { ReportSourceMap } from "./records.ts";

const PIECES = "[data-deepresearch-slot-id], [data-deepresearch-protected-kind=citation]";

type Edge = "start" | "end";

/** How much of a piece's text lies before an edge of the range. */
function textOffsetWithin(piece: Element, range: Range, edge: Edge): number {
  const before = new Range();
  before.selectNodeContents(piece);
  const point = [range[`${edge}Container`], range[`${edge}Offset`]] as const;
  const side = before.comparePoint(...point);
  if (side === 0) before.setEnd(...point);
  return side < 0 ? 0 : before.toString().length;
}

function selectionEndpointToByte(piece: HTMLElement, range: Range, edge: Edge, map: ReportSourceMap) {
  const { deepresearchSlotId, deepresearchProtectedStartByte, deepresearchProtectedEndByte } = piece.dataset;
  const slot = map.slots.find(({ slotId }) => slotId === deepresearchSlotId);
  if (slot) return slot.utf16BoundaryToUtf8Byte[textOffsetWithin(piece, range, edge)];
  return Number(edge === "start" ? deepresearchProtectedStartByte : deepresearchProtectedEndByte);
}

/** `root` holds the report as drawn from `map`. */
export function mapSelectionToSource(root: Element, range: Range, map: ReportSourceMap): MappedSelection | undefined {
  if (range.collapsed) return undefined;
  // A triple click ends at the start of the next block, and takes nothing of it.
  const isSelected = (piece: Element) =>
    range.intersectsNode(piece) && textOffsetWithin(piece, range, "start") < textOffsetWithin(piece, range, "end");
  const pieces = [...root.querySelectorAll<HTMLElement>(PIECES)];
  const [first, last] = [pieces.find(isSelected), pieces.findLast(isSelected)];
  const startByte = first && selectionEndpointToByte(first, range, "start", map);
  const endByte = last && selectionEndpointToByte(last, range, "end", map);
  if (startByte === undefined || endByte === undefined) return undefined;
  return passageAt(map, { startByte, endByte }, range.toString());
}
