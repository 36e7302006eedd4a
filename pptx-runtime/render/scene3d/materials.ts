/** The preset materials of DrawingML. */

export interface Material {
  /** The strength of highlights. */
  readonly specular: number;
  /** Their exponent. */
  readonly shininess: number;
  readonly diffuse: number;
  readonly ambient: number;
  /** The brightness of a face seen edge-on. */
  readonly rim?: number;
}

const LAMBERT: Material = { specular: 0, shininess: 1, diffuse: 1, ambient: 1 };
const DEFAULT_MATERIAL: Material = { specular: 0.5, shininess: 3, diffuse: 1, ambient: 1 };

const MATERIALS = new Map<string, Material>([
  ["warmMatte", DEFAULT_MATERIAL],
  ["matte", LAMBERT],
  ["flat", LAMBERT],
  ["legacyMatte", LAMBERT],
  ["plastic", { specular: 0.6, shininess: 6, diffuse: 1, ambient: 1 }],
  ["legacyPlastic", { specular: 0.8, shininess: 4, diffuse: 1, ambient: 1 }],
  ["metal", { specular: 0.9, shininess: 4, diffuse: 1.05, ambient: 1 }],
  ["legacyMetal", { specular: 0.9, shininess: 5, diffuse: 0.55, ambient: 0.6 }],
  ["softmetal", { specular: 0.6, shininess: 4, diffuse: 1, ambient: 1 }],
  ["dkEdge", { specular: 0.8, shininess: 5, diffuse: 1, ambient: 1, rim: 0.45 }],
  ["softEdge", { specular: 0.4, shininess: 4, diffuse: 1, ambient: 1 }],
  ["clear", { specular: 0.8, shininess: 5, diffuse: 1, ambient: 1 }],
  ["powder", { specular: 0.3, shininess: 3, diffuse: 1, ambient: 1 }],
  ["translucentPowder", { specular: 0.3, shininess: 3, diffuse: 1, ambient: 1 }],
]);

export function materialNamed(name: string | undefined): Material {
  return name ? (MATERIALS.get(name) ?? DEFAULT_MATERIAL) : LAMBERT;
}
