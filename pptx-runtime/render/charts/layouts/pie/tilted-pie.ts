/** A 3D pie: an ellipse with the front half of its rim below it. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { clamp, RADIANS_PER_DEGREE } from "../../../../../shared/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { type Disc, discOf, discPoint, middleDeg, type Slice } from "./slices.ts";

/** The height of the rim, in vertical radii. */
const DEPTH_K = 0.38;
/** The maximum height of the pie with its rim, relative to the plot. */
const MAX_HEIGHT = 0.81;
const FULL_TURN_DEG = 359.999;

/**
 * The disc of a 3D pie. `spread` is the size of the pie including slices that are pulled out, relative to its own size.
 */
export function tiltedDisc(plot: PxRect, spread: number, tiltDeg = 30): Disc {
  const squash = clamp(Math.sin(tiltDeg * RADIANS_PER_DEGREE), 0.35, 0.9);
  const height = 2 + DEPTH_K;
  const rx = Math.max(Math.min(plot.w / 2, (MAX_HEIGHT * plot.h) / (squash * height)), 5) / spread;
  const ry = squash * rx;
  return { cx: plot.x + plot.w / 2, cy: plot.y + (plot.h - height * ry) / 2 + ry, rx, ry };
}

export function drawTiltedSlices(canvas: ChartCanvas, slices: readonly Slice[], disc: Disc): void {
  const depthOf = (slice: Slice) => Math.sin(middleDeg(slice) * RADIANS_PER_DEGREE);
  const backFirst = slices.toSorted((a, b) => depthOf(a) - depthOf(b));
  for (const slice of backFirst) {
    const own = discOf(slice, disc);
    for (const d of cutFaces(slice, own)) canvas.path({ d, fill: shade(slice.color, 0.6) });
    for (const d of rimFaces(slice, own)) canvas.path({ d, fill: shade(slice.color, 0.72) });
    canvas.path({ d: topFace(slice, own), fill: slice.color, stroke: "#ffffff" });
  }
}

/** The faces along both edges of a slice that is pulled out. The top covers the one that looks away. */
function cutFaces({ startDeg, sweepDeg, explosion }: Slice, disc: Disc): string[] {
  if (explosion === 0 || sweepDeg >= FULL_TURN_DEG) return [];
  const { cx, cy, ry } = disc;
  const drop = DEPTH_K * ry;
  return [startDeg, startDeg + sweepDeg].map((deg) => {
    const [x, y] = discPoint(disc, deg);
    return `M ${cx} ${cy} L ${x} ${y} L ${x} ${y + drop} L ${cx} ${cy + drop} Z`;
  });
}

/**
 * The visible faces of a slice's rim. Only the part from 0 to 180 degrees is visible, and a slice can cover two pieces
 * of it.
 */
function rimFaces({ startDeg, sweepDeg }: Slice, disc: Disc): string[] {
  const underside = { ...disc, cy: disc.cy + DEPTH_K * disc.ry };
  return [-360, 0, 360].flatMap((turn) => {
    const from = Math.max(startDeg + turn, 0);
    const to = Math.min(startDeg + turn + sweepDeg, 180);
    if (to <= from) return [];
    const upperEdge = `M ${xy(discPoint(disc, from))} ${arcTo(disc, to)}`;
    return `${upperEdge} L ${xy(discPoint(underside, to))} ${arcTo(underside, from, { backward: true })} Z`;
  });
}

function topFace({ startDeg, sweepDeg }: Slice, disc: Disc): string {
  const start = xy(discPoint(disc, startDeg));
  if (sweepDeg >= FULL_TURN_DEG) {
    return `M ${start} ${arcTo(disc, startDeg + 180, { large: true })} ${arcTo(disc, startDeg, { large: true })} Z`;
  }
  return `M ${disc.cx} ${disc.cy} L ${start} ${arcTo(disc, startDeg + sweepDeg, { large: sweepDeg > 180 })} Z`;
}

function arcTo(disc: Disc, deg: number, { large = false, backward = false } = {}): string {
  return `A ${disc.rx} ${disc.ry} 0 ${large ? 1 : 0} ${backward ? 0 : 1} ${xy(discPoint(disc, deg))}`;
}

function xy(point: Point): string {
  return point.join(" ");
}
