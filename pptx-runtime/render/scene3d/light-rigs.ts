/** The preset light rigs of DrawingML. */
import type { Vector } from "./vectors.ts";

export interface RigLight {
  /** Red, green and blue as factors, which may exceed 1 or be negative. */
  readonly intensity: Vector;
  /** The light's direction in the rig's own axes. */
  readonly direction: Vector;
  /** Whether the light also adds diffuse light. Otherwise, it only adds a highlight. */
  readonly diffuse: boolean;
}

export interface LightRig {
  readonly ambient: number;
  readonly lights: readonly RigLight[];
}

const light = (intensity: Vector, direction: Vector): RigLight => ({ intensity, direction, diffuse: true });
const highlight = (intensity: Vector, direction: Vector): RigLight => ({ intensity, direction, diffuse: false });
const rig = (ambient: number, ...lights: RigLight[]): LightRig => ({ ambient, lights });

export const DEFAULT_RIG = rig(
  0,
  light([1.141, 1.141, 1.141], [-0.6515, -0.2693, -0.7093]),
  light([0.5, 0.5, 0.5], [0.8482, 0.2469, -0.4686]),
  light([1, 1, 1], [0.5634, -0.2812, 0.7769]),
);

const RIGS = {
  balanced: rig(
    0.13,
    light([1.05, 1.05, 1.05], [0.5263, -0.4092, -0.7453]),
    light([1, 1, 1], [-0.9386, 0.3426, -0.041]),
    light([0.5, 0.5, 0.5], [0.0934, 0.763, 0.6396]),
  ),
  brightRoom: rig(
    1.5,
    light([1, 1, 1], [0, -1, 0]),
    highlight([1, 1, 1], [0.8227, -0.1882, -0.5364]),
    light([-0.5, -0.5, -0.5], [0, 0, -1]),
    light([0.5, 0.5, 0.5], [0, 1, 0]),
  ),
  chilly: rig(
    0.11,
    light([0.31, 0.32, 0.32], [0.6574, -0.7316, -0.1806]),
    light([0.45, 0.45, 0.45], [-0.3539, -0.1505, -0.9231]),
    light([1.03, 1.02, 1.15], [0.672, -0.6185, -0.4073]),
    light([0.41, 0.45, 0.48], [-0.5781, 0.7976, 0.1722]),
  ),
  contrasting: rig(1, highlight([1, 1, 1], [0, -1, 0]), highlight([1, 1, 1], [0, 1, 0])),
  flat: rig(
    1,
    highlight([0.821, 0.821, 0.821], [-0.9546, -0.1619, -0.2502]),
    highlight([2.072, 2.54, 2.91], [0.0009, 0.8605, 0.5095]),
    highlight([3.843, 3.843, 3.843], [0.6574, -0.7316, -0.1806]),
  ),
  flood: rig(
    0.13,
    light([1.1, 1.1, 1.1], [0.5685, -0.7651, -0.3022]),
    light([1.1, 1.1, 1.1], [-0.2366, -0.9595, -0.1531]),
    light([0.55, 0.55, 0.55], [-0.8982, 0.1386, -0.4171]),
  ),
  freezing: rig(
    0,
    light([0.53, 0.567, 0.661], [0.6574, -0.7316, -0.1806]),
    light([0.37, 0.461, 0.461], [-0.2781, -0.4509, -0.8482]),
    light([0.649, 0.638, 0.904], [0.672, -0.6185, -0.4073]),
    light([0.971, 1.19, 1.363], [-0.1825, 0.968, 0.1722]),
  ),
  glow: rig(1, light([1, 1, 1], [0, -1, 0]), light([0.7, 0.7, 0.7], [0, 1, 0])),
  harsh: rig(
    0.28,
    light([0.88, 0.88, 0.88], [0.6689, -0.6755, -0.3104]),
    light([0.88, 0.88, 0.88], [-0.592, -0.7371, -0.326]),
  ),
  legacyFlat1: rig(0.305, light([0.58, 0.58, 0.58], [0, 0, -0.2]), light([0.29, 0.29, 0.29], [0, 0, -0.2])),
  legacyFlat2: rig(0.305, light([0.58, 0.58, 0.58], [-1, -1, -0.2]), light([0.29, 0.29, 0.29], [0, 1, -0.2])),
  legacyFlat3: rig(0.305, light([0.58, 0.58, 0.58], [0, -1, -0.2]), light([0.29, 0.29, 0.29], [0, 1, -0.2])),
  legacyFlat4: rig(0.305, light([0.58, 0.58, 0.58], [1, -1, -0.2]), light([0.29, 0.29, 0.29], [0, 1, -0.2])),
  legacyHarsh1: rig(0.061, light([0.793, 0.793, 0.793], [0, 0, -0.2]), light([0.214, 0.214, 0.214], [0, 0, -0.2])),
  legacyHarsh2: rig(0.061, light([0.793, 0.793, 0.793], [-1, -1, -0.2]), light([0.214, 0.214, 0.214], [0, 1, -0.2])),
  legacyHarsh3: rig(0.061, light([0.793, 0.793, 0.793], [0, -1, -0.2]), light([0.214, 0.214, 0.214], [0, 1, -0.2])),
  legacyHarsh4: rig(0.061, light([0.793, 0.793, 0.793], [1, -1, -0.2]), light([0.214, 0.214, 0.214], [0, 1, -0.2])),
  legacyNormal1: rig(0.153, light([0.671, 0.671, 0.671], [0, 0, -0.2]), light([0.183, 0.183, 0.183], [0, 0, -0.2])),
  legacyNormal2: rig(0.153, light([0.671, 0.671, 0.671], [-1, -1, -0.2]), light([0.183, 0.183, 0.183], [0, 1, -0.2])),
  legacyNormal3: rig(0.153, light([0.671, 0.671, 0.671], [0, -1, -0.2]), light([0.183, 0.183, 0.183], [0, 1, -0.2])),
  legacyNormal4: rig(0.153, light([0.671, 0.671, 0.671], [1, -1, -0.2]), light([0.183, 0.183, 0.183], [0, 1, -0.2])),
  morning: rig(
    0,
    light([0.669, 0.648, 0.596], [0.6574, -0.7316, -0.1806]),
    light([0.459, 0.454, 0.385], [-0.2781, -0.4509, -0.8482]),
    light([0.9, 0.86, 0.83], [0.672, -0.6185, -0.4073]),
    light([0.911, 0.846, 0.728], [-0.1825, 0.968, 0.1722]),
  ),
  soft: rig(0.3, light([0.8, 0.8, 0.8], [-0.6897, 0.2484, -0.6802])),
  sunrise: rig(
    0,
    light([0.667, 0.63, 0.527], [0.6574, -0.7316, -0.1806]),
    light([0.459, 0.459, 0.371], [-0.2781, -0.4509, -0.8482]),
    light([0.826, 0.712, 0.638], [0.672, -0.6185, -0.4073]),
    light([1.511, 1.319, 0.994], [-0.1825, 0.968, 0.1722]),
  ),
  sunset: rig(
    0,
    light([0.672, 0.169, 0.169], [0.6574, -0.7316, -0.1806]),
    light([0.459, 0.448, 0.327], [0.0922, -0.3551, -0.9303]),
    light([0.775, 0.612, 0.502], [0.672, -0.6185, -0.4073]),
    light([0.761, 0.69, 0.397], [-0.424, 0.8891, 0.1722]),
  ),
  threePt: DEFAULT_RIG,
  twoPt: rig(
    0.25,
    light([0.84, 0.84, 0.84], [0.5266, -0.4089, -0.7454]),
    light([0.3, 0.3, 0.3], [-0.8983, 0.2365, -0.3704]),
  ),
};

export const LIGHT_RIGS: ReadonlyMap<string | undefined, LightRig> = new Map(Object.entries(RIGS));

/** The rotation of a rig that shines from a direction, in degrees. */
export const RIG_DIR_DEG: ReadonlyMap<string | undefined, number> = new Map(
  Object.entries({ t: 0, tr: 45, r: 90, br: 135, b: 180, bl: 225, l: 270, tl: 315 }),
);
