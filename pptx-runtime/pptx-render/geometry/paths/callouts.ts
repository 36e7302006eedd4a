import { calloutTip, calloutWedge } from "../callout-wedge.ts";
import { type PathB, parametricAngle } from "../path-builder.ts";
import { D2R, ellipsePoint, type Point, type PresetFrame } from "../preset-frame.ts";
import { mixedCornerRect, round } from "./corners.ts";
import { type PathPresets, pen } from "./preset.ts";

/** The cloud's puffs on a square grid: each an arc of these radii, from an angle through a sweep in degrees. */
const CLOUD_GRID = 43200;
const CLOUD_START = [3900, 14370] as const;
const CLOUD_ARCS = [
  [6753, 9190, -190.488, 123.781],
  [5333, 7267, -144.102, 89.945],
  [4365, 5945, -145.808, 99.723],
  [4857, 6595, -130.986, 117.242],
  [5333, 7273, -78.709, 109.027],
  [6775, 9220, -46.267, 130.269],
  [5785, 7867, 0.625, 114.033],
  [6752, 9215, 22.452, 115.173],
  [7720, 10543, 66.243, 75.711],
  [4360, 5918, -274.942, 146.736],
  [4345, 5945, -246.829, 152.519],
] as const;

/** How far toward the tip each bubble of a thought lies, and its radius as a fraction of the shorter side. */
const THOUGHT_BUBBLES = [
  { way: 0.72, radius: 0.075 },
  { way: 0.92, radius: 0.045 },
];

const ELLIPSE_WEDGE_HALF_BASE_DEG = 11;

function cloudBlob({ w, h }: PresetFrame): PathB {
  const path = pen((x, y) => [(x * w) / CLOUD_GRID, (y * h) / CLOUD_GRID]).M(...CLOUD_START);
  let [x, y]: Point = CLOUD_START;
  for (const [rx, ry, start, sweep] of CLOUD_ARCS) {
    path.arcFrom(x, y, rx, ry, start, sweep);
    const [fromX, fromY] = ellipsePoint(0, 0, rx, ry, parametricAngle(start, rx, ry));
    const [toX, toY] = ellipsePoint(0, 0, rx, ry, parametricAngle(start + sweep, rx, ry));
    [x, y] = [x + toX - fromX, y + toY - fromY];
  }
  return path.Z();
}

export const CALLOUT_PATHS: PathPresets = {
  cloud: (frame) => ({ path: cloudBlob(frame) }),
  cloudCallout(frame) {
    const { ss, hc, vc } = frame;
    const [tipX, tipY] = calloutTip(frame);
    const path = cloudBlob(frame);
    const bubbles = pen();
    for (const { way, radius } of THOUGHT_BUBBLES) {
      bubbles.ellipse(hc + way * (tipX - hc), vc + way * (tipY - vc), radius * ss, radius * ss);
    }
    return { path: path.include(bubbles) };
  },
  wedgeRoundRectCallout(frame) {
    const corner = round(frame.ss * frame.frac("adj3", 16667));
    const { from, tip, to } = calloutWedge(frame);
    return { path: mixedCornerRect(frame, corner, corner, corner, corner).polygon(from, tip, to) };
  },
  wedgeEllipseCallout(frame) {
    const { hc, vc } = frame;
    const tip = calloutTip(frame);
    const toward = Math.atan2((tip[1] - vc) * hc, (tip[0] - hc) * vc) / D2R;
    return {
      path: pen()
        .M(...tip)
        .arc(hc, vc, hc, vc, toward + ELLIPSE_WEDGE_HALF_BASE_DEG, 360 - 2 * ELLIPSE_WEDGE_HALF_BASE_DEG, "L")
        .Z(),
    };
  },
};
