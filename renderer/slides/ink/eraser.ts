import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { clamp } from "../../../shared/index.ts";
import { outOfFrame, type Point } from "../editor/index.ts";
import { parseInkPayload, strokeBox } from "./stroke.ts";

/** A stroke at its present place. Its picture may have been moved, resized or turned since it was drawn. */
interface InkTrace {
  readonly sourceId: string;
  readonly width: number;
  readonly points: readonly Point[];
}

export function inkTraces(nodes: readonly RenderNode[]): InkTrace[] {
  return nodes.flatMap((node) => {
    const stroke = node.type === "picture" && !node.decoration && node.descr ? parseInkPayload(node.descr) : undefined;
    if (!stroke) return [];
    const drawn = strokeBox(stroke);
    const [scaleX, scaleY] = [node.box.w / drawn.w, node.box.h / drawn.h];
    const points = stroke.points.map(({ x, y }) => outOfFrame(node.box, { x: x * scaleX, y: y * scaleY }));
    return [{ sourceId: node.sourceId, width: stroke.width * Math.min(scaleX, scaleY), points }];
  });
}

function distanceToSegment(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const along = clamp(((point.x - from.x) * dx + (point.y - from.y) * dy) / (dx * dx + dy * dy || 1), 0, 1);
  return Math.hypot(point.x - from.x - along * dx, point.y - from.y - along * dy);
}

/** Tells whether an eraser of this radius touches a stroke on its way between two points, however fast it is moved. */
export function isRubbed({ points, width }: InkTrace, from: Point, to: Point, radius: number): boolean {
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / radius));
  for (let step = 0; step <= steps; step++) {
    const at = { x: from.x + ((to.x - from.x) * step) / steps, y: from.y + ((to.y - from.y) * step) / steps };
    const touches = (point: Point, index: number) =>
      distanceToSegment(at, points[index - 1] ?? point, point) <= radius + width / 2;
    if (points.some(touches)) return true;
  }
  return false;
}
