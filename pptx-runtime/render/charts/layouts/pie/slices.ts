/** The slices of a pie, and its disc. */
import { ellipsePoint, type Point } from "../../../../../ooxml/drawing/portable.ts";
import { compact, RADIANS_PER_DEGREE, sumOf } from "../../../../../shared/index.ts";
import type { ChartModel, ChartSeriesModel } from "../../../../file/index.ts";
import type { ChartWedge } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { paletteColor, pointFill, pointOutline, TRANSPARENT } from "../../defaults.ts";

export interface Slice {
  at: number;
  value: number;
  /** The slice's share of the whole, from 0 to 1. */
  share: number;
  startDeg: number;
  sweepDeg: number;
  /** How far the slice is pulled out, in radii. */
  explosion: number;
  color: string;
}

/** A circle, or the ellipse of a tilted pie. */
export interface Disc {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
}

/** The part of a disc that a series takes, in radii. */
export interface Ring {
  seriesIndex: number;
  series: ChartSeriesModel;
  slices: readonly Slice[];
  inner: number;
  outer: number;
}

export function ringWedges(canvas: ChartCanvas, { series, slices, inner, outer }: Ring, disc: Disc): ChartWedge[] {
  return slices.map((slice) => {
    const { cx, cy, rx } = discOf(slice, disc);
    const { startDeg, sweepDeg, color } = slice;
    const fill = canvas.markFill(pointFill(series, slice.at));
    const edge = pointOutline(series, slice.at);
    const outline = edge && { color: edge.color, widthPx: canvas.emu(edge.widthEmu) };
    return compact({ cx, cy, outerR: outer * rx, innerR: inner * rx, startDeg, sweepDeg, color, fill, outline });
  });
}

/** The settings that each of several combined pies has separately. */
export type PieSettings = Pick<ChartModel, "holePct" | "firstSliceAngDeg" | "varyColors">;

export function sliceColor(
  model: ChartModel,
  series: ChartSeriesModel,
  at: number,
  { varyColors }: PieSettings = model,
): string {
  if (series.invisiblePoints?.includes(at)) return TRANSPARENT;
  const automatic = varyColors === false ? (series.color ?? paletteColor(model, 0)) : paletteColor(model, at);
  return series.pointColors?.[at] ?? automatic;
}

/** Divides a pie into slices. Only positive values get one. */
export function cutSlices(model: ChartModel, series: ChartSeriesModel, settings: PieSettings = model): Slice[] {
  const points = series.values.flatMap((value = 0, at) => (value > 0 ? { at, value } : []));
  const total = sumOf(points.map(({ value }) => value));
  let nextDeg = -90 + (settings.firstSliceAngDeg ?? 0);
  return points.map(({ at, value }) => {
    const share = value / total;
    const startDeg = nextDeg;
    nextDeg += share * 360;
    const explosion = Math.max(series.pointExplosionPct?.[at] ?? series.explosionPct ?? 0, 0) / 100;
    return {
      at,
      value,
      share,
      startDeg,
      sweepDeg: share * 360,
      explosion,
      color: sliceColor(model, series, at, settings),
    };
  });
}

export function middleDeg({ startDeg, sweepDeg }: Slice): number {
  return startDeg + sweepDeg / 2;
}

/** The point at an angle, `reach` radii from the centre. */
export function discPoint({ cx, cy, rx, ry }: Disc, deg: number, reach = 1): Point {
  return ellipsePoint(cx, cy, reach * rx, reach * ry, deg);
}

/** The disc moved to where a slice is pulled out. */
export function discOf(slice: Slice, disc: Disc): Disc {
  const [cx, cy] = discPoint(disc, middleDeg(slice), slice.explosion);
  return { ...disc, cx, cy };
}

/** Whether a point is on a slice. The slice must not be pulled out. */
export function holds({ startDeg, sweepDeg }: Slice, { cx, cy, rx, ry }: Disc, [x, y]: Point): boolean {
  const [across, down] = [(x - cx) / rx, (y - cy) / ry];
  const turn = (((Math.atan2(down, across) / RADIANS_PER_DEGREE - startDeg) % 360) + 360) % 360;
  return Math.hypot(across, down) <= 1 && turn <= sweepDeg;
}
