/** The ends of lines, and the places on shapes where they stick. */
import { connectorBezier, connectorPoints } from "../../../../ooxml/drawing/portable.ts";
import { connectionSitesOf } from "../../../../pptx-runtime/file/portable.ts";
import type { RenderSlide, ShapeRenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import { isLine } from "../../arrange/index.ts";
import { boundsOfPoints, centerOf, isShape, outOfFrame, type Point } from "../../editor/index.ts";
import { nearest } from "./snapping.ts";

export interface Site extends Point {
  readonly targetId: string;
  readonly idx: number;
}

function connectionSites(slide: RenderSlide): Site[] {
  return slide.nodes
    .filter((node) => !node.decoration && node.type !== "placeholder-chip" && !isLine(node))
    .flatMap((node) => {
      const { sourceId: targetId, box } = node;
      const sites = connectionSitesOf(isShape(node) ? node.presetGeometry : undefined);
      return sites.map(({ idx, x, y }) => ({ targetId, idx, x: box.x + x * box.w, y: box.y + y * box.h }));
    });
}

/** The site to which a line's end sticks at this point, and the sites of all shapes near it. */
export function sitesAround(slide: RenderSlide, { x, y }: Point, reach: number) {
  const isNear = (start: number, length: number, at: number) =>
    at > start - 2 * reach && at < start + length + 2 * reach;
  const nodes = slide.nodes.filter(({ box }) => isNear(box.x, box.w, x) && isNear(box.y, box.h, y));
  const sites = connectionSites({ ...slide, nodes });
  return { sites, gluedTo: nearest(sites.toReversed(), (site) => Math.hypot(site.x - x, site.y - y), reach) };
}

export function glueOf(site: Site | undefined) {
  return site ? { targetId: site.targetId, idx: site.idx } : null;
}

/** The ends of a line, in the space of its parent. */
export function endsOf({ box, line }: ShapeRenderNode): [start: Point, end: Point] {
  const end = (at: number) => outOfFrame(box, { x: line?.points.at(at) ?? 0, y: line?.points.at(at + 1) ?? 0 });
  return [end(0), end(-2)];
}

/** The line between two points. Its flips belong to its route, and not to its box. */
export function lineBetween(node: ShapeRenderNode, start: Point, end: Point): ShapeRenderNode {
  const { presetGeometry: preset = "line", adjust } = node;
  const rect = boundsOfPoints([start, end]);
  const center = centerOf(rect);
  const points = connectorPoints(preset, rect.w, rect.h, start.x > end.x, start.y > end.y, adjust);
  const bezier = preset.startsWith("curved") ? connectorBezier(points) : undefined;
  return {
    ...node,
    box: { ...rect, rotationDeg: 0, flipH: false, flipV: false, centerX: center.x, centerY: center.y },
    line: compact({ ...node.line, points, bezier }),
  };
}

/** Turns the end of a line about its start, to the nearest multiple of 45°. */
export function snappedTo45Degrees(start: Point, end: Point): Point {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const angle = Math.round(Math.atan2(dy, dx) / (Math.PI / 4)) * (Math.PI / 4);
  const length = Math.hypot(dx, dy);
  return { x: start.x + Math.round(length * Math.cos(angle)), y: start.y + Math.round(length * Math.sin(angle)) };
}
