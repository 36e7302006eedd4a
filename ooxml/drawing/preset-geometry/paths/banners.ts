import type { Placement } from "../path-builder.ts";
import type { PresetFrame } from "../preset-frame.ts";
import { type Drawing, type PathPresets, pen } from "./preset.ts";

/** A band that stands higher than the notched tails into which it folds at either side. */
function ribbon({ w, h, hc, pin }: PresetFrame, place?: Placement): Drawing {
  const rise = h * pin("adj1", 16667, 0.33333);
  const half = (w * Math.max(pin("adj2", 50000, 0.75), 0.25)) / 2;
  const [rx, ry] = [w / 32, rise / 4];
  const [left, right] = [hc - half, hc + half];
  // The ends of the folds: behind the band, and at the edge of the tails.
  const [foldLeft, foldRight] = [left + w / 8, right - w / 8];
  const [bandEnd, foldTop] = [h - rise, h - rise / 2];
  const notch = (rise + h) / 2;
  // biome-ignore format: a line for each stretch of the outline
  const folds = pen(place)
    .M(foldLeft, h - ry).arc(foldLeft - rx, h - ry, rx, ry, 0, -90)
    .L(left + rx, foldTop).arc(left + rx, foldTop - ry, rx, ry, 90, 180).L(foldLeft, bandEnd).Z()
    .M(foldRight, h - ry).arc(foldRight + rx, h - ry, rx, ry, 180, 90)
    .L(right - rx, foldTop).arc(right - rx, foldTop - ry, rx, ry, 90, -180).L(foldRight, bandEnd).Z();
  // biome-ignore format: a line for each stretch of the outline
  return {
    fillPath: folds,
    path: pen(place)
      .M(0, h).L(w / 8, notch).L(0, rise).L(left, rise)
      .L(left, ry).arc(left + rx, ry, rx, ry, 180, 90).L(right - rx, 0).arc(right - rx, ry, rx, ry, 270, 90)
      .L(right, rise).L(w, rise).L(w - w / 8, notch).L(w, h)
      .L(foldRight + rx, h).arc(foldRight + rx, h - ry, rx, ry, 90, 180)
      .L(right - rx, foldTop).arc(right - rx, foldTop - ry, rx, ry, 90, -180)
      .L(left + rx, bandEnd).arc(left + rx, foldTop - ry, rx, ry, 270, -180)
      .L(foldLeft - rx, foldTop).arc(foldLeft - rx, h - ry, rx, ry, 270, 180).Z(),
    strokePath: pen(place)
      .M(foldLeft, bandEnd).L(foldLeft, h - ry).M(foldRight, bandEnd).L(foldRight, h - ry)
      .M(left, foldTop - ry).L(left, rise).M(right, foldTop - ry).L(right, rise),
    shadedPath: folds,
  };
}

export const BANNER_PATHS: PathPresets = {
  ribbon: (frame) => ribbon(frame, (x, y) => [x, frame.h - y]),
  ribbon2: (frame) => ribbon(frame),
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
