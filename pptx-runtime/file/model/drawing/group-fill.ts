/**
 * Applies the fill of a group, which covers the whole group. Each shape with this fill shows the part that it covers.
 */
import { channelToHex, mixColors, type Sides } from "../../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, compact, deepCopy, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { EmuRect } from "../records/geometry.ts";
import type { FillModel, GradientFill, GradientStop, GroupFill } from "../records/paint.ts";

/**
 * The fill in the coordinates of an inner group. `place` is its position, and `space` the coordinates of its children.
 */
export function throughGroup({ fill, box }: GroupFill, place: EmuRect, space: EmuRect): GroupFill {
  if (!hasArea(place) || !hasArea(space)) return { fill, box };
  const [scaleX, scaleY] = [space.cx / place.cx, space.cy / place.cy];
  const moved = {
    x: space.x + (box.x - place.x) * scaleX,
    y: space.y + (box.y - place.y) * scaleY,
    cx: box.cx * scaleX,
    cy: box.cy * scaleY,
  };
  return { fill, box: moved };
}

/** The part of the fill that a shape covers. Path gradients and tiled pictures fill each shape separately. */
export function partOfGroupFill({ fill, box }: GroupFill, shape: EmuRect | undefined): FillModel {
  const own = deepCopy(fill);
  if (!shape || !hasArea(shape) || !hasArea(box)) return own;
  if (own.type === "gradient" && !own.path) return { ...own, stops: coveredStops(own, box, shape) };
  if (own.type !== "image" || own.mode !== "stretch") return own;
  const { l, t, r, b } = own.fillRect ?? { l: 0, t: 0, r: 0, b: 0 };
  const fillRect: Sides = {
    l: (box.x + l * box.cx - shape.x) / shape.cx,
    t: (box.y + t * box.cy - shape.y) / shape.cy,
    r: (shape.x + shape.cx - box.x - (1 - r) * box.cx) / shape.cx,
    b: (shape.y + shape.cy - box.y - (1 - b) * box.cy) / shape.cy,
  };
  return compact({ ...own, fillRect: Object.values(fillRect).some((side) => side !== 0) ? fillRect : undefined });
}

function hasArea({ cx, cy }: EmuRect): boolean {
  return cx > 0 && cy > 0;
}

function coveredStops({ stops, angle = 0 }: GradientFill, box: EmuRect, shape: EmuRect): GradientStop[] {
  const radians = (angle / ANGLE_UNITS_PER_DEGREE) * RADIANS_PER_DEGREE;
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)];
  const lengthIn = ({ cx, cy }: EmuRect) => Math.abs(cx * cos) + Math.abs(cy * sin);
  const middleOf = ({ x, y, cx, cy }: EmuRect) => (x + cx / 2) * cos + (y + cy / 2) * sin;
  const seen = stops.map(({ pos, color }) => {
    const along = middleOf(box) + (pos - 0.5) * lengthIn(box);
    return { pos: (along - middleOf(shape)) / lengthIn(shape) + 0.5, color };
  });
  const end = (pos: number) => ({ pos, color: colorAt(seen, pos) });
  return [end(0), ...seen.filter(({ pos }) => pos > 0 && pos < 1), end(1)];
}

function colorAt(stops: readonly GradientStop[], pos: number): string {
  const sorted = stops.toSorted((a, b) => a.pos - b.pos);
  const next = sorted.findIndex((stop) => stop.pos >= pos);
  const [lower, upper] = [sorted[next - 1], sorted.at(next)];
  if (!lower || !upper || next < 0) return (upper ?? lower)?.color ?? "#000000";
  const share = (upper.pos - pos) / (upper.pos - lower.pos);
  const alphaOf = ({ color }: GradientStop) => Number.parseInt(color.slice(7, 9) || "FF", 16);
  const alpha = channelToHex(alphaOf(lower) * share + alphaOf(upper) * (1 - share));
  return mixColors(lower.color, share, upper.color) + (alpha === "FF" ? "" : alpha);
}
