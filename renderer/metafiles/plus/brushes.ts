import type { Context2D } from "../../../pptx-runtime/paint/index.ts";
import { clamp, maxOf, readIfComplete } from "../../../shared/index.ts";
import { IDENTITY, type Matrix, readMatrix } from "../matrix.ts";
import type { Reader } from "../reader.ts";
import { emfPlusColor, parseEmfPlusPath, readPoints, readRect } from "./values.ts";

interface Stop {
  readonly offset: number;
  readonly argb: number;
}

type Gradient = { readonly stops: readonly Stop[]; readonly transform: Matrix } & (
  | { readonly type: "linear"; readonly x1: number; readonly x2: number; readonly y: number }
  | { readonly type: "radial"; readonly cx: number; readonly cy: number; readonly r: number }
);

export interface PlusBrush {
  readonly kind: "plus-brush";
  readonly color: string;
  readonly gradient?: Gradient;
}

export interface PlusPen {
  readonly kind: "plus-pen";
  readonly color: string;
  /** The width in world units. */
  readonly width: number;
  /** The lengths of dashes and gaps in pen widths. */
  readonly dashes: readonly number[];
  readonly cap: CanvasLineCap;
  readonly join: CanvasLineJoin;
}

const FALLBACK = solidBrush(0xff000000);
const MAX_STOPS = 1024;
const [HAS_PATH, HAS_TRANSFORM, HAS_PRESET_COLORS, HAS_BLEND_FACTORS] = [0x1, 0x2, 0x4, 0x8];
const DASH_STYLES = [[], [3, 1], [1, 1], [3, 1, 1, 1], [3, 1, 1, 1, 1, 1]];
const CAPS = ["butt", "square", "round"] as const;
const JOINS = ["miter", "bevel", "round"] as const;

export function solidBrush(argb: number): PlusBrush {
  return { kind: "plus-brush", color: emfPlusColor(argb) };
}

/** A hatch is drawn in its foreground colour. */
export function parseEmfPlusBrushObject(data: Reader): PlusBrush {
  const first = data.u32();
  const type = isVersionWord(first) ? data.u32() : first;
  if (type === 0) return solidBrush(data.u32());
  const parse = { 1: () => solidBrush(data.skip(4).u32()), 3: () => pathGradient(data), 4: () => linearGradient(data) }[
    type
  ];
  return (parse && readIfComplete(parse)) ?? FALLBACK;
}

function isVersionWord(word: number): boolean {
  return word >>> 12 === 0xdbc01;
}

function linearGradient(data: Reader): PlusBrush {
  const [flags, { x, y, w, h }] = [data.u32(), readRect(data.skip(4))];
  const [start = 0, end = 0] = data.list("u32", 4);
  const transform = flags & HAS_TRANSFORM ? readMatrix(data) : IDENTITY;
  const stops = readStops(data, flags, start, end);
  return { ...solidBrush(start), gradient: { type: "linear", x1: x, x2: x + w, y: y + h / 2, stops, transform } };
}

/** Reads a path gradient. It is drawn as a circular one, whose radius reaches the farthest point of the path. */
function pathGradient(data: Reader): PlusBrush {
  const [flags = 0, , center = 0] = data.list("u32", 3);
  const [cx = 0, cy = 0] = readPoints(data, 1);
  const [rim = center] = data.list("u32", data.u32());
  const boundary =
    flags & HAS_PATH
      ? parseEmfPlusPath(data.part(data.u32())).flatMap(({ points }) => points)
      : readPoints(data, data.u32());
  const r = maxOf(
    boundary.map((x, at) => (at % 2 === 0 ? Math.hypot(x - cx, (boundary[at + 1] ?? 0) - cy) : 0)),
    0,
  );
  const transform = flags & HAS_TRANSFORM ? readMatrix(data) : IDENTITY;
  // The positions are measured from the edge to the centre.
  const stops = readStops(data, flags, rim, center).map(({ offset, argb }) => ({ offset: 1 - offset, argb }));
  return { ...solidBrush(center), gradient: { type: "radial", cx, cy, r, stops: stops.reverse(), transform } };
}

function readStops(data: Reader, flags: number, start: number, end: number): Stop[] {
  const blend = () => {
    const count = data.u32();
    if (count === 0 || count > MAX_STOPS) return undefined;
    const offsets = data.list("f32", count);
    const colors =
      flags & HAS_PRESET_COLORS
        ? data.list("u32", count)
        : data.list("f32", count).map((share) => mixed(start, end, share));
    return colors.map((argb, index) => ({ offset: clamp(offsets[index] ?? 0, 0, 1), argb }));
  };
  const stops = flags & (HAS_PRESET_COLORS | HAS_BLEND_FACTORS) ? readIfComplete(blend) : undefined;
  return (
    stops?.sort((one, other) => one.offset - other.offset) ?? [
      { offset: 0, argb: start },
      { offset: 1, argb: end },
    ]
  );
}

function mixed(start: number, end: number, share: number): number {
  const channel = (shift: number) => {
    const [from, to] = [(start >>> shift) & 0xff, (end >>> shift) & 0xff];
    return Math.round(from + (to - from) * clamp(share, 0, 1)) << shift;
  };
  return channel(24) | channel(16) | channel(8) | channel(0);
}

/** Sets the brush as the fill of a context with world coordinates. For a gradient, this also applies its transform. */
export function applyPlusBrush(ctx: Context2D, { color, gradient }: PlusBrush): void {
  ctx.fillStyle = color;
  if (!gradient || (gradient.type === "linear" ? gradient.x1 === gradient.x2 : gradient.r === 0)) return;
  const style =
    gradient.type === "linear"
      ? ctx.createLinearGradient(gradient.x1, gradient.y, gradient.x2, gradient.y)
      : ctx.createRadialGradient(gradient.cx, gradient.cy, 0, gradient.cx, gradient.cy, gradient.r);
  for (const { offset, argb } of gradient.stops) style.addColorStop(offset, emfPlusColor(argb));
  ctx.transform(...gradient.transform);
  ctx.fillStyle = style;
}

export function parseEmfPlusPen(data: Reader): PlusPen {
  const [first = 0, second = 0, third = 0] = data.list("u32", 4);
  const flags = isVersionWord(first) ? third : second;
  const width = data.f32() || 1;
  const word = (flag: number) => (flags & flag ? data.u32() : 0);
  // The optional fields are in the order of their flags.
  if (flags & 0x1) data.skip(24);
  const [cap = 0, , join = 0, , style = 0] = [0x2, 0x4, 0x8, 0x10, 0x20, 0x40, 0x80].map(word);
  const custom = data.list("f32", word(0x100));
  word(0x200);
  data.skip(4 * word(0x400));
  data.skip(word(0x800));
  data.skip(word(0x1000));
  const { color } = readIfComplete(() => parseEmfPlusBrushObject(data)) ?? FALLBACK;
  const dashes = custom.length > 0 ? custom : (DASH_STYLES[style] ?? []);
  return { kind: "plus-pen", color, width, dashes, cap: CAPS[cap] ?? "butt", join: JOINS[join] ?? "miter" };
}
