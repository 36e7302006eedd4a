import type { PathB, Placement } from "../path-builder.ts";
import type { PresetFrame } from "../preset-frame.ts";
import { DARKER, type Drawing, type PathPresets, pen } from "./preset.ts";

/** A band that hangs in front of its two notched tails, with a fold at either side. */
function ribbon({ w, h, hc, pin }: PresetFrame, place?: Placement): Drawing {
  const half = (w * pin("adj2", 50000, 0.75)) / 2;
  const top = h * pin("adj1", 16667, 1 / 3);
  const [rx, ry] = [w / 32, top / 4];
  const [left, right, tailBottom] = [hc - half, hc + half, h - top];
  const [foldLeft, foldRight] = [left + w / 8, right - w / 8];
  const folds = () =>
    // biome-ignore format: a line for each stretch of the outline
    [
      pen(place)
        .arc(foldLeft - rx, ry, rx, ry, 0, 90, "M").L(left + rx, 2 * ry)
        .arc(left + rx, 3 * ry, rx, ry, 270, -180).L(foldLeft, top).Z(),
      pen(place)
        .arc(foldRight + rx, ry, rx, ry, 180, -90, "M").L(right - rx, 2 * ry)
        .arc(right - rx, 3 * ry, rx, ry, 270, 180).L(foldRight, top).Z(),
    ];
  return {
    // biome-ignore format: a line for each stretch of the outline
    path: pen(place)
      .M(0, 0).L(foldLeft - rx, 0).arc(foldLeft - rx, ry, rx, ry, 270, 180)
      .L(left + rx, 2 * ry).arc(left + rx, 3 * ry, rx, ry, 270, -180)
      .L(right - rx, top).arc(right - rx, 3 * ry, rx, ry, 90, -180)
      .L(foldRight + rx, 2 * ry).arc(foldRight + rx, ry, rx, ry, 90, 180)
      .L(w, 0).L(w - w / 8, tailBottom / 2).L(w, tailBottom)
      .L(right, tailBottom).L(right, h - ry).arc(right - rx, h - ry, rx, ry, 0, 90)
      .L(left + rx, h).arc(left + rx, h - ry, rx, ry, 90, 90)
      .L(left, tailBottom).L(0, tailBottom).L(w / 8, tailBottom / 2).Z(),
    fillPath: pen().include(...folds()),
    strokePath: pen(place)
      .include(...folds())
      .polyline([left, tailBottom], [left, top - ry])
      .polyline([right, tailBottom], [right, top - ry]),
    shades: folds().map((path) => ({ path, light: DARKER })),
  };
}

/** How far the control points of a wave stand off its middle, in crest heights. */
const SWING = 10 / 3;

function waves({ w, h, pin }: PresetFrame, count: number, crestDefault: number): PathB {
  const crest = h * pin("adj1", crestDefault, 0.2 / count);
  const [swing, third] = [SWING * crest, w / count / 3];
  const path = pen().M(0, crest);
  for (let x = 0; x < count; x++) {
    const left = 3 * third * x;
    path.C(left + third, crest - swing, left + 2 * third, crest + swing, left + 3 * third, crest);
  }
  path.L(w, h - crest);
  for (let x = count; x > 0; x--) {
    const right = 3 * third * x;
    path.C(right - third, h - crest + swing, right - 2 * third, h - crest - swing, right - 3 * third, h - crest);
  }
  return path.Z();
}

export const BANNER_PATHS: PathPresets = {
  ribbon: (frame) => ribbon(frame),
  ribbon2: (frame) => ribbon(frame, (x, y) => [x, frame.h - y]),
  wave: (frame) => ({ path: waves(frame, 1, 12500) }),
  doubleWave: (frame) => ({ path: waves(frame, 2, 6250) }),
};
