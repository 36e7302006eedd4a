import type { RenderGradient } from "../../render/portable.ts";
import { blendInLinearLight, formatColor, parseColor, type Rgba, toCanvasColor } from "../colors.ts";

export type Stops = Readonly<RenderGradient["stops"]>;

const SUBDIVISIONS = 8;
const MIN_SUBDIVIDED_SPAN = 0.02;

/**
 * Adds stops to a gradient. A canvas mixes colours in sRGB, which makes the middle look muddy; stops that were mixed in
 * linear light keep it clear. The result is sorted, with colours in the canvas's notation.
 */
export function expandGradientStops(stops: Stops): Stops {
  const sorted = recolorTransparentStops(stops.toSorted((one, other) => one.pos - other.pos));
  return sorted.flatMap(({ pos, color }, index) => {
    const own = { pos, color: toCanvasColor(color) };
    const next = sorted[index + 1];
    if (!next || next.color === color || next.pos - pos < MIN_SUBDIVIDED_SPAN) return [own];
    const [from, to] = [parseColor(color), parseColor(next.color)];
    if (!from || !to) return [own];
    const between = Array.from({ length: SUBDIVISIONS - 1 }, (_, step) => {
      const share = (step + 1) / SUBDIVISIONS;
      return { pos: pos + (next.pos - pos) * share, color: formatColor(blendInLinearLight(from, to, share)) };
    });
    return [own, ...between];
  });
}

/**
 * Gives transparent stops the hue of their visible neighbours, since their own would tint the transition. The stops
 * must be sorted.
 */
export function recolorTransparentStops(stops: Stops): Stops {
  const visible = parsedStops(stops).filter(({ rgba }) => rgba[3] > 0);
  if (visible.length < 2 || visible.length === stops.length) return stops;
  return stops.map((stop) => {
    if (parseColor(stop.color)?.[3] !== 0) return stop;
    const [red, green, blue] = colorAt(visible, stop.pos);
    return { pos: stop.pos, color: `rgba(${red},${green},${blue},0)` };
  });
}

interface ParsedStop {
  readonly pos: number;
  readonly rgba: Rgba;
}

export function parsedStops(stops: Stops): ParsedStop[] {
  return stops.flatMap(({ pos, color }) => {
    const rgba = parseColor(color);
    return rgba ? [{ pos, rgba }] : [];
  });
}

export function colorAt(sorted: readonly ParsedStop[], pos: number): Rgba {
  const index = sorted.findIndex((stop) => stop.pos >= pos);
  const [lower, upper] = [sorted[index - 1], sorted.at(index)];
  if (!lower || !upper) return upper?.rgba ?? [0, 0, 0, 0];
  return blendInLinearLight(lower.rgba, upper.rgba, (pos - lower.pos) / (upper.pos - lower.pos));
}
