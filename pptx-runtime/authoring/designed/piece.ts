/** A block that knows how much height it wants, so that several can share a page without leaving half of it empty. */
import { clamp, sumOf } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";

/** For a given width, in px. */
export interface Piece {
  /** With its smallest type. */
  readonly least: number;
  readonly ideal: number;
  /** Higher, it would fall apart. */
  readonly most: number;
  draw(room: PxRect): OpRecord[];
}

export const GAP = 24;
/** What can't fill its page stands a little lower on it. */
const MOST_DROP = 40;

/** Below each other. What is over goes to those that can use it; what lacks is taken from all that can give. */
export function stacked(pieces: readonly Piece[], room: PxRect): OpRecord[] {
  const free = room.h - GAP * (pieces.length - 1);
  const spare = free - sumOf(pieces.map(({ ideal }) => ideal));
  const reach = pieces.map(({ least, ideal, most }) => (spare > 0 ? most - ideal : ideal - least));
  const share = clamp(spare / Math.max(1, sumOf(reach)), -1, 1);
  const left = spare - sumOf(reach.map((reached) => share * reached));
  let y = room.y + clamp(left / 2, 0, MOST_DROP);
  return pieces.flatMap((piece, index) => {
    const h = piece.ideal + share * (reach[index] ?? 0);
    const place = { ...room, y, h };
    y += h + GAP;
    return piece.draw(place);
  });
}

export function leastHeight(pieces: readonly Piece[]): number {
  return sumOf(pieces.map(({ least }) => least)) + GAP * Math.max(0, pieces.length - 1);
}
