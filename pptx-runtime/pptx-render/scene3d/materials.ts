/** The preset materials of DrawingML. */

export interface Material {
  /** The strength of highlights, and their exponent. */
  readonly spec: number;
  readonly shin: number;
  readonly diffuse: number;
  readonly ambient: number;
  /** The brightness of a face seen edge-on. */
  readonly rim?: number;
}

const LAMBERT: Material = { spec: 0, shin: 1, diffuse: 1, ambient: 1 };
const DEFAULT_MATERIAL: Material = { spec: 0.5, shin: 3, diffuse: 1, ambient: 1 };

const MATERIALS = new Map<string, Material>([
  ["warmMatte", DEFAULT_MATERIAL],
  ["matte", LAMBERT],
  ["flat", LAMBERT],
  ["legacyMatte", LAMBERT],
  ["plastic", { spec: 0.6, shin: 6, diffuse: 1, ambient: 1 }],
  ["legacyPlastic", { spec: 0.8, shin: 4, diffuse: 1, ambient: 1 }],
  ["metal", { spec: 0.9, shin: 4, diffuse: 1.05, ambient: 1 }],
  ["legacyMetal", { spec: 0.9, shin: 5, diffuse: 0.55, ambient: 0.6 }],
  ["softmetal", { spec: 0.6, shin: 4, diffuse: 1, ambient: 1 }],
  ["dkEdge", { spec: 0.8, shin: 5, diffuse: 1, ambient: 1, rim: 0.45 }],
  ["softEdge", { spec: 0.4, shin: 4, diffuse: 1, ambient: 1 }],
  ["clear", { spec: 0.8, shin: 5, diffuse: 1, ambient: 1 }],
  ["powder", { spec: 0.3, shin: 3, diffuse: 1, ambient: 1 }],
  ["translucentPowder", { spec: 0.3, shin: 3, diffuse: 1, ambient: 1 }],
]);

export function materialNamed(name: string | undefined): Material {
  return name ? (MATERIALS.get(name) ?? DEFAULT_MATERIAL) : LAMBERT;
}
