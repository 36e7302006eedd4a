/** Rotates photos upright on the slide if the camera has stored them sideways. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, photoOrientation } from "../../../../shared/index.ts";
import type { ElementTransform, EmuRect } from "../../model/index.ts";

interface Turn {
  /** The number of quarter turns to the right, which follow the flip. */
  readonly quarters: number;
  readonly flipH: boolean;
}

const AS_STORED: Turn = { quarters: 0, flipH: false };
const QUARTER_TURN = 90 * ANGLE_UNITS_PER_DEGREE;
/** The rotations and flips by the photo's orientation. */
const TURNS: readonly Turn[] = [
  AS_STORED,
  AS_STORED,
  { quarters: 0, flipH: true },
  { quarters: 2, flipH: false },
  { quarters: 2, flipH: true },
  { quarters: 3, flipH: true },
  { quarters: 1, flipH: false },
  { quarters: 1, flipH: true },
  { quarters: 3, flipH: false },
];

const turnOf = (photo: Uint8Array) => TURNS[photoOrientation(photo)] ?? AS_STORED;

/** The transform of a photo. `place` is its visible position. */
export function transformOfPhoto(photo: Uint8Array, place: EmuRect): ElementTransform {
  const { quarters, flipH } = turnOf(photo);
  return { offset: turned(place, quarters), rot: quarters * QUARTER_TURN, flipH, flipV: false };
}

/**
 * The transform for another photo in the same place. Undefined if it needs no other rotation, or the picture was
 * rotated by hand.
 */
export function transformOfNextPhoto(
  { offset, rot, flipH, flipV }: ElementTransform,
  photo: Uint8Array,
  next: Uint8Array,
): ElementTransform | undefined {
  const turn = turnOf(photo);
  const isUpright = rot === turn.quarters * QUARTER_TURN && flipH === turn.flipH && !flipV;
  if (!isUpright || turnOf(next) === turn) return undefined;
  return transformOfPhoto(next, turned(offset, turn.quarters));
}

/** Converts a crop of the visible photo to one of its stored pixels. */
export function cropOfPhoto(photo: Uint8Array, seen: Partial<Sides>): Sides {
  const { quarters, flipH } = turnOf(photo);
  let { l = 0, t = 0, r = 0, b = 0 } = seen;
  for (let quarter = 0; quarter < quarters; quarter++) [l, t, r, b] = [t, r, b, l];
  return flipH ? { l: r, t, r: l, b } : { l, t, r, b };
}

/** Rotates a rectangle by quarter turns around its centre. */
function turned({ x, y, cx, cy }: EmuRect, quarters: number): EmuRect {
  if (quarters % 2 === 0) return { x, y, cx, cy };
  return { x: Math.round(x + (cx - cy) / 2), y: Math.round(y + (cy - cx) / 2), cx: cy, cy: cx };
}
