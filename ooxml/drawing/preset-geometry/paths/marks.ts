/** Lines across the box, and tabs in its corners. */
import type { PathB } from "../path-builder.ts";
import type { PresetFrame } from "../preset-frame.ts";
import { boxOutline, type Drawing, type PathPresets, pen } from "./preset.ts";

function diagonals({ w, h }: PresetFrame): PathB {
  return pen().M(0, 0).L(w, h).M(0, h).L(w, 0);
}

/** `tab` draws the tab of the top-left corner, which is one unit in size. It is rotated for the other corners. */
function tabs(tab: (path: PathB) => PathB): (frame: PresetFrame) => Drawing {
  return ({ w, h }) => {
    const size = Math.hypot(w, h) / 20;
    const corners = [
      pen((x, y) => [x * size, y * size]),
      pen((x, y) => [w - y * size, x * size]),
      pen((x, y) => [w - x * size, h - y * size]),
      pen((x, y) => [y * size, h - x * size]),
    ];
    return { path: pen().include(...corners.map(tab)) };
  };
}

// biome-ignore format: a line for each stretch of the outline
export const MARK_PATHS: PathPresets = {
  lineInv: ({ w, h }) => ({ strokePath: pen().M(0, h).L(w, 0) }),
  chartX: (frame) => ({ fillPath: boxOutline(frame), strokePath: diagonals(frame) }),
  chartStar(frame) {
    const { h, hc } = frame;
    return { fillPath: boxOutline(frame), strokePath: diagonals(frame).M(hc, 0).L(hc, h) };
  },
  chartPlus(frame) {
    const { w, h, hc, vc } = frame;
    return { fillPath: boxOutline(frame), strokePath: pen().M(hc, 0).L(hc, h).M(0, vc).L(w, vc) };
  },
  cornerTabs: tabs((tab) => tab.polygon([0, 0], [1, 0], [0, 1])),
  squareTabs: tabs((tab) => tab.polygon([0, 0], [1, 0], [1, 1], [0, 1])),
  plaqueTabs: tabs((tab) => tab.M(0, 0).arc(0, 0, 1, 1, 0, 90, "L").Z()),
};
