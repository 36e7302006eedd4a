import { clamp } from "../../../shared/index.ts";
import type { Point, PresetFrame } from "./preset-frame.ts";

/** The pointer of a speech callout. `from` precedes `to` along the edge's own axis. */
export interface CalloutWedge {
  readonly side: "top" | "right" | "bottom" | "left";
  readonly from: Point;
  readonly tip: Point;
  readonly to: Point;
}

export function calloutTip({ w, h, hc, vc, adjRaw }: PresetFrame): Point {
  return [hc + w * adjRaw("adj1", -20833), vc + h * adjRaw("adj2", 62500)];
}

/** The wedge leaves the edge that faces the tip, and its base keeps clear of the corners. */
export function calloutWedge(frame: PresetFrame): CalloutWedge {
  const { w, h, ss, hc, vc } = frame;
  const tip = calloutTip(frame);
  const halfBase = 0.1 * ss;
  const nx = (tip[0] - hc) / w;
  const ny = (tip[1] - vc) / h;
  if (Math.abs(ny) >= Math.abs(nx)) {
    const x = clamp(tip[0], 2 * halfBase, w - 2 * halfBase);
    const y = ny >= 0 ? h : 0;
    return { side: ny >= 0 ? "bottom" : "top", from: [x - halfBase, y], tip, to: [x + halfBase, y] };
  }
  const x = nx >= 0 ? w : 0;
  const y = clamp(tip[1], 2 * halfBase, h - 2 * halfBase);
  return { side: nx >= 0 ? "right" : "left", from: [x, y - halfBase], tip, to: [x, y + halfBase] };
}
