/**
 * Keeps the elements that link the cards or steps of a row in their places: arrows and short lines in the gaps between
 * them, and a long line that spans the row, as in an organisation chart.
 */
import { groupBy } from "../../../shared/index.ts";
import { bestBy, bottomOf, hasText, type NodeInfo, neighbours, rightOf, unionRect } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import { moveOp, nodeOp, type PageAt } from "../node-ops.ts";
import { distanceIn, EVEN_PX, middleOf } from "./row-room.ts";

/** The links of a row: equal elements without text in its gaps, and at its ends if a card was removed there. */
export function linksIn(topLevel: readonly NodeInfo[], row: readonly NodeInfo[]): NodeInfo[] {
  const distance = distanceIn(row);
  const bounds = unionRect(row);
  if (!bounds || row.length < 2) return [];
  const isInGap = (info: NodeInfo) => {
    const [x, y] = [middleOf(info), info.y + info.h / 2];
    const isNear = x > bounds.x - distance && x < rightOf(bounds) + distance && y > bounds.y && y < bottomOf(bounds);
    return isNear && info.w <= distance + EVEN_PX && !row.some((card) => x >= card.x && x <= rightOf(card));
  };
  const between = topLevel.filter((info) => !row.includes(info) && !hasText(info) && isInGap(info));
  const alike = groupBy(between, ({ y, w, h }) => [y, w, h].map(Math.round).join(" "));
  return (bestBy(alike.values(), ({ length }) => length) ?? []).sort((a, b) => a.x - b.x);
}

/** Moves links along with their row. Those of removed cards are deleted. */
export function linkOps(
  page: PageAt,
  links: readonly NodeInfo[],
  row: readonly NodeInfo[],
  places: readonly PxRect[],
): OpRecord[] {
  const [first] = row;
  const usualGap = distanceIn(row) - (first?.w ?? 0);
  const gaps = neighbours(places).map(([place, next]) => ({
    x: rightOf(place),
    w: next.x - rightOf(place),
    y: place.y,
  }));
  return links.flatMap((link, at) => {
    const gap = gaps[at];
    if (!gap) return nodeOp("deleteElement", page.slideIndex, link, {});
    const isLine = link.h <= EVEN_PX || link.w >= usualGap;
    const w = isLine ? link.w + gap.w - usualGap : Math.min(link.w, gap.w);
    return moveOp(page, link, { x: gap.x + (gap.w - w) / 2, w, y: link.y + gap.y - (first?.y ?? gap.y) });
  });
}

/**
 * Draws a line that begins or ends at the middle of a card, and reaches another one's, from the first card to the last.
 * One of its ends may be where a card was removed.
 */
export function trunkOps(
  page: PageAt,
  topLevel: readonly NodeInfo[],
  row: readonly NodeInfo[],
  places: readonly PxRect[],
): OpRecord[] {
  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last || row.length < 2) return [];
  const links = linksIn(topLevel, row);
  const isAtMiddle = (x: number) => row.some((card) => Math.abs(middleOf(card) - x) <= EVEN_PX);
  const trunks = topLevel.filter(
    (info) =>
      info.h <= EVEN_PX &&
      info.w >= distanceIn(row) - EVEN_PX &&
      !links.includes(info) &&
      (isAtMiddle(info.x) || isAtMiddle(rightOf(info))),
  );
  return trunks.map((trunk) => moveOp(page, trunk, { x: middleOf(first), w: middleOf(last) - middleOf(first) }));
}
