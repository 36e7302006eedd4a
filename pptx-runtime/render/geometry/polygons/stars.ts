import { ADJUST_UNITS, ellipsePoint, type Point, type PresetFrame } from "../preset-frame.ts";
import { onGrid, type PolygonPreset, type PolygonPresets } from "./preset.ts";

/** A point on the box's ellipse shrunk by `factor`, `deg` clockwise from the top. */
function radial({ hc, vc }: PresetFrame, deg: number, factor: number): Point {
  return ellipsePoint(hc, vc, hc * factor, vc * factor, deg - 90);
}

/** `hf` and `vf` stretch the circle of the tips so that the star fills its box. */
function star(points: number, defaultAdjust: number, hf = ADJUST_UNITS, vf = ADJUST_UNITS): PolygonPreset {
  return ({ hc, vc, raw, frac }) => {
    const [rx, ry] = [(hc * raw("hf", hf)) / ADJUST_UNITS, (vc * raw("vf", vf)) / ADJUST_UNITS];
    const inner = Math.min(2 * frac("adj", defaultAdjust), 1);
    return Array.from({ length: 2 * points }, (_, i) => {
      const reach = i % 2 === 0 ? 1 : inner;
      return ellipsePoint(hc, ry, reach * rx, reach * ry, (i * 180) / points - 90);
    });
  };
}

function gear(teeth: number, defaultAdjust: number): PolygonPreset {
  const pitch = 360 / teeth;
  const halfTip = 0.16 * pitch;
  const halfRoot = 0.38 * pitch;
  return (frame) => {
    const inner = 1 - Math.min(2 * frame.frac("adj1", defaultAdjust), 0.6);
    return Array.from({ length: teeth }, (_, i) => i * pitch).flatMap((centre) => [
      radial(frame, centre - halfRoot, inner),
      radial(frame, centre - halfTip, 1),
      radial(frame, centre + halfTip, 1),
      radial(frame, centre + halfRoot, inner),
    ]);
  };
}

// biome-ignore format: vertices read best in rows
const IRREGULAR_SEAL_1: readonly Point[] = [
  [10800, 5800], [14522, 0], [14155, 5325], [18380, 4457], [16702, 7315], [21097, 8137],
  [17607, 10475], [21600, 13290], [16837, 12942], [18145, 18095], [14020, 14457], [13247, 19737],
  [10532, 14935], [8485, 21600], [7715, 15627], [4762, 17617], [5667, 13937], [135, 14587],
  [3722, 11775], [0, 8615], [4627, 7617], [370, 2295], [7312, 6320], [8352, 2295],
];

// biome-ignore format: vertices read best in rows
const IRREGULAR_SEAL_2: readonly Point[] = [
  [11462, 4342], [14790, 0], [14525, 5777], [18007, 3172], [16380, 6532], [21600, 6645], [16985, 9402],
  [18270, 11290], [16380, 12310], [18877, 15632], [14640, 14350], [14942, 17370], [12180, 15935], [11612, 18842],
  [9872, 17370], [8700, 19712], [7527, 18125], [4917, 21600], [4805, 18240], [1285, 17825], [3330, 15370],
  [0, 12877], [3935, 11592], [1172, 8270], [5372, 7817], [4502, 3625], [8550, 6382], [9722, 1887],
];

export const STAR_POLYGONS: PolygonPresets = {
  star4: star(4, 12500),
  star5: star(5, 19098, 105146, 110557),
  star6: star(6, 28868, 115470),
  star7: star(7, 34601, 102572, 105210),
  star8: star(8, 37500),
  star10: star(10, 42533, 105146),
  star12: star(12, 37500),
  star16: star(16, 37500),
  star24: star(24, 37500),
  star32: star(32, 37500),
  gear6: gear(6, 15000),
  gear9: gear(9, 10000),
  irregularSeal1: onGrid(IRREGULAR_SEAL_1),
  irregularSeal2: onGrid(IRREGULAR_SEAL_2),
};
