import { Path2D, type SKRSContext2D } from "@napi-rs/canvas";
import type {
  RenderArrowEnd,
  RenderExtrusion,
  RenderLine,
  RenderStroke,
  ShapeRenderNode,
} from "../../pptx-render/index.ts";
import { castShadow, paintFill, paintStroke } from "./paint.ts";
import { curvePath, ellipsePath, outlinePath, polygonPath, polylinePath, rectPath } from "./paths.ts";
import { isolated, type Size, type Surface } from "./surface.ts";

/** All of a shape but its text. */
export function paintShape(surface: Surface, shape: ShapeRenderNode): void {
  const { ctx } = surface;
  if (shape.extrusion) paintExtrusion(surface, shape.extrusion, shape);
  else if (!shape.line) paintOutlined(surface, shape);
  else if (shape.stroke) paintConnector(ctx, shape.line, shape.stroke, shape.box);
}

function paintOutlined(surface: Surface, shape: ShapeRenderNode): void {
  const { ctx } = surface;
  const { box, fillPathData, strokePathData } = shape;
  const fromBox = shape.presetGeometry === "ellipse" ? ellipsePath(box) : rectPath(box);
  const outline = outlinePath(shape, box) ?? (fillPathData || strokePathData ? new Path2D() : fromBox);
  for (const area of [new Path2D(fillPathData ?? ""), outline]) {
    isolated(ctx, () => {
      castShadow(ctx, shape);
      paintFill(surface, area, shape.fill, box);
    });
    isolated(ctx, () => {
      ctx.globalCompositeOperation = "multiply";
      paintFill(surface, area, shape.fillOverlay, box);
    });
  }
  for (const edge of [outline, new Path2D(strokePathData ?? "")]) paintStroke(ctx, edge, shape.stroke, box);
}

function paintExtrusion(surface: Surface, { faces }: RenderExtrusion, { fill, box }: ShapeRenderNode): void {
  for (const { path, color, front, stroke, strokeWidthPx = 1 } of faces) {
    const face = new Path2D(path);
    paintFill(surface, face, front ? fill : { kind: "solid", color }, box);
    if (stroke) paintStroke(surface.ctx, face, { color: stroke, widthPx: strokeWidthPx }, box);
  }
}

function paintConnector(ctx: SKRSContext2D, line: RenderLine, stroke: RenderStroke, size: Size): void {
  const { points, bezier, headEnd, tailEnd } = line;
  paintStroke(ctx, bezier ? curvePath(points, bezier) : polylinePath(points), stroke, size);
  if (headEnd) paintArrowEnd(ctx, headEnd, points.slice(0, 2), points.slice(2, 4), stroke);
  if (tailEnd) paintArrowEnd(ctx, tailEnd, points.slice(-2), points.slice(-4, -2), stroke);
}

function paintArrowEnd(
  ctx: SKRSContext2D,
  end: RenderArrowEnd,
  [tipX = 0, tipY = 0]: number[],
  [fromX = 0, fromY = 0]: number[],
  { color, widthPx }: RenderStroke,
): void {
  isolated(ctx, () => {
    ctx.translate(tipX, tipY);
    ctx.rotate(Math.atan2(tipY - fromY, tipX - fromX));
    ctx.fillStyle = color;
    const path = arrowEndPath(end);
    if (end.type === "arrow") paintStroke(ctx, path, { color, widthPx }, { w: end.lengthPx, h: end.widthPx });
    else ctx.fill(path);
  });
}

/** Pointing right, at the origin. */
function arrowEndPath({ type, widthPx, lengthPx: length }: RenderArrowEnd): Path2D {
  const half = widthPx / 2;
  const barbs = [-length, -half, 0, 0, -length, half];
  if (type === "oval") return ellipsePath({ w: length, h: widthPx }, 0, 0);
  if (type === "diamond") return polygonPath([length / 2, 0, 0, half, -length / 2, 0, 0, -half]);
  return type === "stealth" ? polygonPath([...barbs, -0.7 * length, 0]) : polylinePath(barbs);
}
