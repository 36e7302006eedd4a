import { calloutTip, calloutWedge } from "../callout-wedge.ts";
import type { ArcStep, PathB } from "../path-builder.ts";
import { D2R, type PresetFrame } from "../preset-frame.ts";
import { mixedCornerRect, round } from "./corners.ts";
import { type PathPresets, pen } from "./preset.ts";

/** The cloud lies in a square grid of this many units. */
const CLOUD_GRID = 43200;

/** The arcs of the cloud's outline, each from the end of the last one: the radii, the start angle and the sweep. */
const CLOUD_ARCS: readonly ArcStep[] = [
  [6753, 9190, -11429249, 7426832],
  [5333, 7267, -8646143, 5396714],
  [4365, 5945, -8748475, 5983381],
  [4857, 6595, -7859164, 7034504],
  [5333, 7273, -4722533, 6541615],
  [6775, 9220, -2776035, 7816140],
  [5785, 7867, 37501, 6842000],
  [6752, 9215, 1347096, 6910353],
  [7720, 10543, 3974558, 4542661],
  [4360, 5918, -16496525, 8804134],
  [4345, 5945, -14809710, 9151131],
];

/** The places where a billow reaches into the cloud: a point, and an arc from there. */
const CLOUD_FOLDS: readonly (readonly [x: number, y: number, arc: ArcStep])[] = [
  [4693, 26177, [4345, 5945, 5204520, 1585770]],
  [6928, 34899, [4360, 5918, 4416628, 686848]],
  [16478, 39090, [6752, 9215, 8257449, 844866]],
  [28827, 34751, [6752, 9215, 387196, 959901]],
  [34129, 22954, [5785, 7867, -4217541, 4255042]],
  [41798, 15354, [5333, 7273, 1819082, 1665090]],
  [38324, 5426, [4857, 6595, -824660, 891534]],
  [29078, 3952, [4857, 6595, -8950887, 1091722]],
  [22141, 4720, [4365, 5945, -9809656, 1061181]],
  [14000, 5192, [6753, 9190, -4002417, 739161]],
  [4127, 15789, [6753, 9190, 9459261, 711490]],
];

/**
 * The bubbles of a thought from the tip on: the radius of each and its distance from the tip, both in shares of the
 * shorter side. The distance is a third of the gap between the tip's bubble and the cloud.
 */
const THOUGHT_BUBBLES = [
  { radius: 600 / 21_600, from: 0, gaps: 0 },
  { radius: 1200 / 21_600, from: 1800 / 21_600, gaps: 1 },
  { radius: 1800 / 21_600, from: 4800 / 21_600, gaps: 2 },
];
/** The bubbles' share of the way from the tip to the cloud. */
const BUBBLES_LENGTH = 6600 / 21_600;

const ELLIPSE_WEDGE_HALF_BASE_DEG = 11;

function cloud({ w, h }: PresetFrame): { path: PathB; strokePath: PathB } {
  const onGrid = () => pen((x, y) => [(x * w) / CLOUD_GRID, (y * h) / CLOUD_GRID]);
  const [path, strokePath] = [onGrid().M(3900, 14370), onGrid()];
  path.arcsFrom(3900, 14370, CLOUD_ARCS).Z();
  for (const [x, y, arc] of CLOUD_FOLDS) strokePath.M(x, y).arcsFrom(x, y, [arc]);
  return { path, strokePath };
}

export const CALLOUT_PATHS: PathPresets = {
  cloud,
  cloudCallout(frame) {
    const { ss, hc, vc } = frame;
    const [tipX, tipY] = calloutTip(frame);
    const { path, strokePath } = cloud(frame);
    // The direction in which the line to the tip leaves the ellipse around the cloud.
    const toward = Math.atan2((tipY - vc) * hc, (tipX - hc) * vc);
    const [dx, dy] = [hc + hc * Math.cos(toward) - tipX, vc + vc * Math.sin(toward) - tipY];
    const distance = Math.hypot(dx, dy) || 1;
    const gap = (distance - ss * BUBBLES_LENGTH) / 3;
    const bubbles = pen();
    for (const { radius, from, gaps } of THOUGHT_BUBBLES) {
      const way = (ss * from + gap * gaps) / distance;
      bubbles.ellipse(tipX + way * dx, tipY + way * dy, radius * ss, radius * ss);
    }
    return { path: path.include(bubbles), strokePath };
  },
  wedgeRoundRectCallout(frame) {
    const corner = round(frame.ss * frame.frac("adj3", 16667));
    const { side, from, tip, to } = calloutWedge(frame);
    // The outline runs clockwise, so it meets the lower and the left edge from their far ends.
    const pointer = side === "bottom" || side === "left" ? [to, tip, from] : [from, tip, to];
    return { path: mixedCornerRect(frame, corner, corner, corner, corner, { [side]: pointer }) };
  },
  wedgeEllipseCallout(frame) {
    const { hc, vc } = frame;
    const tip = calloutTip(frame);
    const toward = Math.atan2((tip[1] - vc) * frame.w, (tip[0] - hc) * frame.h) / D2R;
    const start = toward + ELLIPSE_WEDGE_HALF_BASE_DEG;
    const path = pen().M(...tip);
    return { path: path.arc(hc, vc, hc, vc, start, 360 - 2 * ELLIPSE_WEDGE_HALF_BASE_DEG, "L").Z() };
  },
};
