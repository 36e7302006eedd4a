/** The faces of a prism as flat paths in painting order: either shaded, or as the lines of a wireframe. */
import { hexToRgb, PathB, rgbToHex } from "../../../ooxml/drawing/portable.ts";
import { compact, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { Scene3DModel } from "../../file/index.ts";
import { type ExtrusionFace, type RenderFill, rotToDeg, type ShapeRenderNode } from "../tree/index.ts";
import type { Camera } from "./camera.ts";
import { DEFAULT_RIG, LIGHT_RIGS, type LightRig, RIG_DIR_DEG } from "./light-rigs.ts";
import type { Prism } from "./prism.ts";
import { edgesOf } from "./rings.ts";
import { cameraMatrix, centroid, dot, normalize, rotZ, transform, transpose, type Vector } from "./vectors.ts";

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

type Paint = Pick<ShapeRenderNode, "fill" | "stroke">;
type Cap = "front" | "back";

const CAP_NORMALS: Record<Cap, Vector> = { front: [0, 0, 1], back: [0, 0, -1] };
const MIN_WIRE_PX = 0.75;
/** The minimum angle of a corner to get a line in a wireframe. Otherwise, curves would have too many lines. */
const MIN_WIRE_TURN_DEG = 20;

export function shadedFaces(
  prism: Prism,
  camera: Camera,
  scene: Scene3DModel,
  { fill, stroke }: Paint,
): ExtrusionFace[] {
  const rig = sceneLights(scene);
  const material = materialNamed(scene.material);
  const frontColor = mainColor(fill);
  const sideColor = scene.extrusionColor ?? stroke?.color ?? frontColor;
  const lit = (color: string, normal: Vector, surface = material) => {
    const viewNormal = camera.turn(normal);
    return shade(color, camera.legacy ? viewNormal : normal, viewNormal, rig, surface);
  };
  const capFaces = (cap: Cap, color: string, rest?: Partial<ExtrusionFace>): ExtrusionFace[] => {
    const rings = capRings(prism, cap);
    if (!camera.sees(rings[0] ?? [], camera.turn(CAP_NORMALS[cap]))) return [];
    return [
      { path: ringsPath(rings, camera), color: lit(color, CAP_NORMALS[cap], { ...material, specular: 0 }), ...rest },
    ];
  };

  const walls = prism.walls
    .filter(({ vertices, normal }) => camera.sees(vertices, camera.turn(normal)))
    .sort((a, b) => centroid(a.vertices)[2] - centroid(b.vertices)[2])
    .map(({ vertices, normal }) => ({ path: ringsPath([vertices], camera), color: lit(sideColor, normal) }));
  const outline = compact({ stroke: stroke?.color, strokeWidthPx: stroke?.widthPx });
  return [
    ...capFaces("back", camera.legacy ? sideColor : frontColor),
    ...walls,
    ...capFaces("front", frontColor, fill.kind === "solid" ? outline : { color: frontColor, front: true, ...outline }),
  ];
}

export function wireframeFaces(prism: Prism, camera: Camera, { stroke }: Paint): ExtrusionFace[] {
  const corners = prism.rings.flatMap((ring) =>
    edgesOf(ring).flatMap(([at, next], index) => {
      const previous = ring.at(index - 1) ?? at;
      return turnDeg(previous.front, at.front, next.front) >= MIN_WIRE_TURN_DEG ? [at] : [];
    }),
  );
  const paths = [
    ringsPath(capRings(prism, "back"), camera),
    ...corners.map(({ front, back }) => new PathB().polyline(camera.project(front), camera.project(back)).d()),
    ringsPath(capRings(prism, "front"), camera),
  ];
  const strokeWidthPx = Math.max(stroke?.widthPx ?? 1, MIN_WIRE_PX);
  return paths.map((path) => ({ path, color: "transparent", stroke: stroke?.color ?? "#000000", strokeWidthPx }));
}

function mainColor(fill: RenderFill): string {
  if (fill.kind === "solid") return fill.color;
  return (fill.kind === "gradient" && fill.stops[Math.floor(fill.stops.length / 2)]?.color) || "#FFFFFF";
}

function capRings({ rings }: Prism, cap: Cap): Vector[][] {
  return rings.map((ring) => ring.map((vertices) => vertices[cap]));
}

function ringsPath(rings: readonly (readonly Vector[])[], camera: Camera): string {
  return rings.reduce((path, ring) => path.polygon(...ring.map(camera.project)), new PathB()).d();
}

function turnDeg(from: Vector, at: Vector, to: Vector): number {
  const heading = (a: Vector, b: Vector) => Math.atan2(b[1] - a[1], b[0] - a[0]) / RADIANS_PER_DEGREE;
  const turn = Math.abs(heading(at, to) - heading(from, at));
  return Math.min(turn, 360 - turn);
}

/** The light rig of a scene after its rotation. The directions are unit vectors towards the lights. */
function sceneLights({ lightRig, lightRot, lightDir }: Scene3DModel): LightRig {
  const { ambient, lights } = LIGHT_RIGS.get(lightRig) ?? DEFAULT_RIG;
  const turn = lightRot
    ? transpose(cameraMatrix(rotToDeg(lightRot.lat), rotToDeg(lightRot.lon), 0))
    : rotZ(RIG_DIR_DEG.get(lightDir) ?? 0);
  // The axes of a rig are rotated by a quarter turn against those of the shape.
  const towardLight = ([x, y, z]: Vector) => normalize(transform(turn, [y, -x, -z]));
  return { ambient, lights: lights.map((light) => ({ ...light, direction: towardLight(light.direction) })) };
}

/** The single colour of a lit face. `normal` is in the space of the lights, `viewNormal` in that of the viewer. */
function shade(color: string, normal: Vector, viewNormal: Vector, rig: LightRig, material: Material): string {
  const { rim = 1 } = material;
  const rimFactor = rim + (1 - rim) * Math.min(1, Math.abs(viewNormal[2]));
  const gloss = glossOf(viewNormal, rig, material);
  const base = hexToRgb(color);
  const channel = (index: 0 | 1 | 2) => {
    let factor = rig.ambient * material.ambient;
    for (const { direction, intensity, diffuse } of rig.lights) {
      if (diffuse) factor += Math.max(0, dot(normal, direction)) * intensity[index] * material.diffuse;
    }
    return base[index] * factor * rimFactor + gloss * 255;
  };
  return rgbToHex(channel(0), channel(1), channel(2)).toLowerCase();
}

function glossOf(viewNormal: Vector, { lights }: LightRig, { specular, shininess }: Material): number {
  return lights.reduce((sum, { direction: [x, y, z], intensity }) => {
    const halfway = normalize([x, y, z + 1]);
    return sum + Math.max(0, dot(viewNormal, halfway)) ** shininess * specular * Math.max(...intensity);
  }, 0);
}

/** The preset materials of DrawingML. */
interface Material {
  /** The strength of highlights. */
  readonly specular: number;
  /** The exponent of highlights. */
  readonly shininess: number;
  readonly diffuse: number;
  readonly ambient: number;
  /** The brightness of a face seen edge-on. */
  readonly rim?: number;
}

function materialNamed(name: string | undefined): Material {
  return name ? (MATERIALS.get(name) ?? DEFAULT_MATERIAL) : LAMBERT;
}
