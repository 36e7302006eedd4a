/** Blocks that declare how much height they need, so that several can share a page without leaving half of it empty. */
import { clamp, sumOf } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";

/** A block's heights in px, for a given width. */
export interface Piece {
  /** The height with the smallest type. */
  readonly least: number;
  readonly ideal: number;
  /** The maximum useful height. If the block was higher, its parts would be too far apart. */
  readonly most: number;
  draw(room: PxRect): OpRecord[];
}

export const GAP = 24;
/** In px: content that can't fill its page moves down by up to this much. */
const MAX_DROP = 40;

/**
 * Stacks blocks in a room. Blocks that can grow share the height that is left over, and blocks that can shrink share
 * what is missing.
 */
export function stacked(pieces: readonly Piece[], room: PxRect): OpRecord[] {
  const free = room.h - GAP * (pieces.length - 1);
  const spare = free - sumOf(pieces.map(({ ideal }) => ideal));
  const reach = pieces.map(({ least, ideal, most }) => (spare > 0 ? most - ideal : ideal - least));
  const share = clamp(spare / Math.max(1, sumOf(reach)), -1, 1);
  const left = spare - sumOf(reach.map((reached) => share * reached));
  let y = room.y + clamp(left / 2, 0, MAX_DROP);
  return pieces.flatMap((piece, index) => {
    const h = piece.ideal + share * (reach[index] ?? 0);
    const place = { ...room, y, h };
    y += h + GAP;
    return piece.draw(place);
  });
}

export function minHeight(pieces: readonly Piece[]): number {
  return sumOf(pieces.map(({ least }) => least)) + GAP * Math.max(0, pieces.length - 1);
}
