/** Fills the gap that a removed card or step has left in a grid of equal ones. */
import { centreInside, type NodeInfo, RIGHT_TO_LEFT, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import { EVEN_PX } from "./row-room.ts";

export interface FilledGrid {
  /** The cards in reading order, each with its new place. */
  readonly cards: readonly NodeInfo[];
  readonly places: readonly PxRect[];
}

/**
 * Finds a grid of equal cards from which at most one was removed. The others move up in reading order, so that only the
 * end of the grid is empty. `parts` move with the cards. Undefined if there is anything else between the cards.
 */
export function gridWithGap(
  topLevel: readonly NodeInfo[],
  cards: readonly NodeInfo[],
  parts: readonly NodeInfo[] = [],
): FilledGrid | undefined {
  const [first] = cards;
  const bounds = unionRect(cards);
  if (!first || !bounds) return undefined;
  const isEqual = ({ w, h }: PxRect) => Math.max(Math.abs(w - first.w), Math.abs(h - first.h)) <= EVEN_PX;
  const starts = (side: "x" | "y") =>
    cards
      .map((card) => card[side])
      .sort((a, b) => a - b)
      .filter((start, at, all) => at === 0 || start - (all[at - 1] ?? 0) > EVEN_PX);
  const isRightToLeft = topLevel.some(({ text }) => RIGHT_TO_LEFT.test(text));
  const columns = isRightToLeft ? starts("x").reverse() : starts("x");
  const places = starts("y").flatMap((y) => columns.map((x) => ({ x, y, w: first.w, h: first.h })));
  const inOrder = places.map((place) => cards.find((card) => centreInside(card, place)));
  const isGrid = columns.length > 1 && places.length > columns.length && cards.every(isEqual);
  const hasOtherThings = topLevel.some(
    (info) =>
      centreInside(info, bounds) &&
      !parts.includes(info) &&
      !cards.some((card) => card === info || centreInside(info, card)),
  );
  if (!isGrid || cards.length < places.length - 1 || hasOtherThings) return undefined;
  return { cards: inOrder.flatMap((card) => card ?? []), places };
}
