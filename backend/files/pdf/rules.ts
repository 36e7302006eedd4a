/** Joins the pieces of ruling lines, which many programs draw cell by cell. */
import { getOrCreate } from "../../../shared/index.ts";
import type { Box } from "./geometry.ts";

/** In points: the maximum distance at which two ruling lines count as one, or as touching. */
export const NEAR = 3;

/** A horizontal or vertical ruling line: `at` is its position, and it reaches from `from` to `to`. */
export interface Rule {
  readonly at: number;
  readonly from: number;
  readonly to: number;
  /** The positions where the pieces of the line begin and end. */
  readonly starts: readonly number[];
  readonly ends: readonly number[];
}

/** Joins pieces to ruling lines if they are no further apart than `gap`. */
export function rulesOf(boxes: readonly Box[], gap = NEAR): { readonly rows: Rule[]; readonly columns: Rule[] } {
  const isFlat = ({ left, top, right, bottom }: Box) => right - left > bottom - top;
  return {
    rows: merged(
      boxes.filter(isFlat).map(({ left, top, right, bottom }) => ({ at: (top + bottom) / 2, from: left, to: right })),
      gap,
    ),
    columns: merged(
      boxes
        .filter((box) => !isFlat(box))
        .map(({ left, top, right, bottom }) => ({ at: (left + right) / 2, from: top, to: bottom })),
      gap,
    ),
  };
}

export function reaches({ from, to }: Rule, at: number): boolean {
  return from - NEAR <= at && at <= to + NEAR;
}

type Piece = Pick<Rule, "at" | "from" | "to">;

/** Joins pieces that a program has drawn cell by cell, or twice. */
function merged(pieces: readonly Piece[], gap: number): Rule[] {
  const lanes = placesOf(
    pieces.map(({ at }) => at),
    gap,
  );
  const byLane = new Map<number, Piece[]>();
  for (const piece of pieces) {
    const lane = lanes.findLast((place) => place <= piece.at + gap / 100) ?? piece.at;
    getOrCreate(byLane, lane, () => []).push(piece);
  }
  return [...byLane].flatMap(([at, all]) => {
    const long: (Piece & { to: number; readonly starts: number[]; readonly ends: number[] })[] = [];
    for (const { from, to } of all.sort((one, other) => one.from - other.from)) {
      const last = long.at(-1);
      if (last && from <= last.to + gap) {
        last.to = Math.max(last.to, to);
        last.starts.push(from);
        last.ends.push(to);
      } else long.push({ at, from, to, starts: [from], ends: [to] });
    }
    return long;
  });
}

/** The distinct positions in ascending order. Positions that are no further apart than `gap` count as one. */
export function placesOf(values: readonly number[], gap = NEAR): number[] {
  const places: number[] = [];
  for (const value of [...values].sort((one, other) => one - other)) {
    if (value - (places.at(-1) ?? Number.NEGATIVE_INFINITY) > gap) places.push(value);
  }
  return places;
}
