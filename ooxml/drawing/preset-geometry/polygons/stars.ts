import { ADJUST_UNITS, D2R, ellipsePoint, type Point } from "../preset-frame.ts";
import { onGrid, type PolygonPreset, type PolygonPresets } from "./preset.ts";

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

/** The shape of a gear, relative to its shorter side. The default values are in the file's units. */
interface GearLook {
  /** The height of the teeth. */
  depth: number;
  /** The difference between the widths of a tooth at its base and its tip, on each side. */
  slope: number;
  steepest: number;
}

const MAX_TOOTH_DEPTH = 0.2;
const GEAR_STEPS = 6;

/** Teeth of one size around a disc, the first one upright. */
function gear(teeth: number, { depth: defaultDepth, slope: defaultSlope, steepest }: GearLook): PolygonPreset {
  const pitch = 360 / teeth;
  return ({ hc, vc, ss, pin }) => {
    const depth = ss * pin("adj1", defaultDepth, MAX_TOOTH_DEPTH);
    const slope = ss * pin("adj2", defaultSlope, steepest);
    const [rx, ry] = [hc - depth, vc - depth];
    const half = Math.atan2((depth + slope) / 2, Math.max(rx, ry)) / D2R;
    const onDisc = (deg: number) => ellipsePoint(hc, vc, rx, ry, deg);
    return Array.from({ length: teeth }, (_, at) => at * pitch - 90).flatMap((middle) => {
      const [start, end] = [onDisc(middle - half), onDisc(middle + half)];
      const [dx, dy] = [end[0] - start[0], end[1] - start[1]];
      const length = Math.hypot(dx, dy) || 1;
      const [along, across] = [dx / length, dy / length];
      const rise: Point = [across * depth, -along * depth];
      const gap = pitch - 2 * half;
      return [
        start,
        [start[0] + along * slope + rise[0], start[1] + across * slope + rise[1]],
        [end[0] - along * slope + rise[0], end[1] - across * slope + rise[1]],
        ...Array.from({ length: GEAR_STEPS }, (_, step) => onDisc(middle + half + (gap * step) / GEAR_STEPS)),
      ] satisfies Point[];
    });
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
  gear6: gear(6, { depth: 15000, slope: 3526, steepest: 0.05358 }),
  gear9: gear(9, { depth: 10000, slope: 1763, steepest: 0.02679 }),
  irregularSeal1: onGrid(IRREGULAR_SEAL_1),
  irregularSeal2: onGrid(IRREGULAR_SEAL_2),
};
