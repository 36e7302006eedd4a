import type { PresetFrame } from "../preset-frame.ts";
import { type Drawing, type PathPresets, pen } from "./preset.ts";

/**
 * Two notched tails and a band, all wound the same way so that their overlaps are filled. `y` places a fraction of
 * the height, counted from the band's outer edge.
 */
function ribbon({ w }: PresetFrame, y: (fraction: number) => number): Drawing {
  return {
    // biome-ignore format: a line for each stretch of the outline
    path: pen()
      .M(0, y(0.25)).L(0.25 * w, y(0.25)).L(0.25 * w, y(1)).L(0, y(1)).L(0.0833 * w, y(0.625)).Z()
      .M(w, y(0.25)).L(0.9167 * w, y(0.625)).L(w, y(1)).L(0.75 * w, y(1)).L(0.75 * w, y(0.25)).Z()
      .M(0.125 * w, y(0)).L(0.875 * w, y(0)).L(0.875 * w, y(0.75)).L(0.125 * w, y(0.75)).Z(),
  };
}

export const BANNER_PATHS: PathPresets = {
  ribbon: (frame) => ribbon(frame, (fraction) => fraction * frame.h),
  ribbon2: (frame) => ribbon(frame, (fraction) => (1 - fraction) * frame.h),
  wave({ w, h, frac }) {
    const a = h * Math.min(frac("adj1", 12500), 0.25);
    return {
      path: pen()
        .M(0, a)
        .C(w / 6, 0, w / 3, 0, w / 2, a)
        .C((2 * w) / 3, 2 * a, (5 * w) / 6, 2 * a, w, a)
        .L(w, h - a)
        .C((5 * w) / 6, h, (2 * w) / 3, h, w / 2, h - a)
        .C(w / 3, h - 2 * a, w / 6, h - 2 * a, 0, h - a)
        .Z(),
    };
  },
  doubleWave({ w, h, frac }) {
    const a = h * Math.min(frac("adj1", 6250), 0.2);
    const x = (twelfths: number) => (twelfths * w) / 12;
    return {
      path: pen()
        .M(0, a)
        .C(x(1), 0, x(2), 0, x(3), a)
        .C(x(4), 2 * a, x(5), 2 * a, x(6), a)
        .C(x(7), 0, x(8), 0, x(9), a)
        .C(x(10), 2 * a, x(11), 2 * a, w, a)
        .L(w, h - a)
        .C(x(11), h, x(10), h, x(9), h - a)
        .C(x(8), h - 2 * a, x(7), h - 2 * a, x(6), h - a)
        .C(x(5), h, x(4), h, x(3), h - a)
        .C(x(2), h - 2 * a, x(1), h - 2 * a, 0, h - a)
        .Z(),
    };
  },
};
