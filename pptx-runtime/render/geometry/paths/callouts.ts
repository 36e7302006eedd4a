import { calloutTip, calloutWedge } from "../callout-wedge.ts";
import type { PathB } from "../path-builder.ts";
import { D2R, type PresetFrame } from "../preset-frame.ts";
import { mixedCornerRect, round } from "./corners.ts";
import { type PathPresets, pen } from "./preset.ts";

/** The cubic segments of the cloud in fractions of the box; the last ends where the first begins. */
const CLOUD_CURVES = [
  [0.06, 0.86, 0, 0.72, 0.02, 0.59],
  [0.03, 0.47, 0.11, 0.39, 0.2, 0.42],
  [0.19, 0.26, 0.29, 0.14, 0.4, 0.2],
  [0.45, 0.07, 0.6, 0.04, 0.67, 0.14],
  [0.76, 0.04, 0.91, 0.1, 0.92, 0.26],
  [0.99, 0.31, 1, 0.46, 0.97, 0.56],
  [1, 0.69, 0.94, 0.81, 0.85, 0.82],
  [0.83, 0.94, 0.72, 0.98, 0.65, 0.91],
  [0.58, 1, 0.45, 1, 0.39, 0.91],
  [0.33, 0.98, 0.23, 0.95, 0.2, 0.85],
] as const;

/** How far toward the tip each bubble of a thought lies, and its radius as a fraction of the shorter side. */
const THOUGHT_BUBBLES = [
  { way: 0.72, radius: 0.075 },
  { way: 0.92, radius: 0.045 },
];

const ELLIPSE_WEDGE_HALF_BASE_DEG = 11;

function cloudBlob({ w, h }: PresetFrame): PathB {
  const path = pen().M(0.2 * w, 0.85 * h);
  for (const [x1, y1, x2, y2, x, y] of CLOUD_CURVES) path.C(x1 * w, y1 * h, x2 * w, y2 * h, x * w, y * h);
  return path.Z();
}

export const CALLOUT_PATHS: PathPresets = {
  cloud: (frame) => ({ path: cloudBlob(frame) }),
  cloudCallout(frame) {
    const { ss, hc, vc } = frame;
    const [tipX, tipY] = calloutTip(frame);
    const path = cloudBlob(frame);
    for (const { way, radius } of THOUGHT_BUBBLES) {
      path.ellipse(hc + way * (tipX - hc), vc + way * (tipY - vc), radius * ss, radius * ss);
    }
    return { path };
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
