/** A prism as flat paths in painting order: shaded faces, or the lines of a wireframe. */
import { compact } from "../../../shared/index.ts";
import type { Scene3DModel } from "../../file/index.ts";
import { D2R, PathB } from "../geometry/index.ts";
import type { ExtrusionFace, RenderFill, ShapeRenderNode } from "../tree/index.ts";
import type { Camera } from "./camera.ts";
import { materialNamed } from "./materials.ts";
import type { Prism } from "./prism.ts";
import { edgesOf } from "./rings.ts";
import { sceneLights, shade } from "./shading.ts";
import { centroid, type Vector } from "./vectors.ts";

type Paint = Pick<ShapeRenderNode, "fill" | "stroke">;
type Cap = "front" | "back";

const CAP_NORMALS: Record<Cap, Vector> = { front: [0, 0, 1], back: [0, 0, -1] };
const MIN_WIRE_PX = 0.75;
/** A wire joins the caps only where the outline turns by this much, so that curves stay clear. */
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
  const heading = (a: Vector, b: Vector) => Math.atan2(b[1] - a[1], b[0] - a[0]) / D2R;
  const turn = Math.abs(heading(at, to) - heading(from, at));
  return Math.min(turn, 360 - turn);
}
