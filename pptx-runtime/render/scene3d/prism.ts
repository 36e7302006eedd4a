/** An outline that is extruded, and converted to view space. */
import type { Point } from "../../../ooxml/drawing/portable.ts";
import type { Camera } from "./camera.ts";
import { edgesOf, insideRings, type Ring } from "./rings.ts";
import type { Vector } from "./vectors.ts";

export interface Prism {
  /** The front and back point of each point of each ring. */
  readonly rings: readonly (readonly { front: Vector; back: Vector }[])[];
  readonly walls: readonly Wall[];
}

interface Wall {
  readonly vertices: readonly Vector[];
  /** The normal, which points outwards in shape space. */
  readonly normal: Vector;
}

interface PrismSize {
  readonly w: number;
  readonly h: number;
  readonly depthPx: number;
  /** The distance of the front toward the viewer. */
  readonly zPx: number;
}

const MIN_EDGE_PX = 0.000001;
/** The distance from an edge at which a point is tested to find the inside. */
const PROBE_PX = 0.75;

export function buildPrism(outline: readonly Ring[], { w, h, depthPx, zPx }: PrismSize, camera: Camera): Prism {
  const rings = outline.map((ring) =>
    ring.map((point) => {
      const at = (z: number) => camera.turn([point[0] - w / 2, point[1] - h / 2, z]);
      return { point, front: at(zPx), back: at(zPx - depthPx) };
    }),
  );
  if (depthPx === 0) return { rings, walls: [] };
  const walls = rings.flatMap(edgesOf).flatMap(([from, to]) => {
    const normal = outwardNormal(from.point, to.point, outline);
    return normal ? [{ vertices: [from.front, to.front, to.back, from.back], normal }] : [];
  });
  return { rings, walls };
}

function outwardNormal([x0, y0]: Point, [x1, y1]: Point, outline: readonly Ring[]): Vector | undefined {
  const length = Math.hypot(x1 - x0, y1 - y0);
  if (length < MIN_EDGE_PX) return undefined;
  const [x, y] = [(y1 - y0) / length, (x0 - x1) / length];
  const inward = insideRings(outline, (x0 + x1) / 2 + x * PROBE_PX, (y0 + y1) / 2 + y * PROBE_PX);
  return inward ? [-x, -y, 0] : [x, y, 0];
}
