import type { RenderExtrusion, RenderFill, ShapeRenderNode, TextLine } from "../../render/portable.ts";
import { inflated, unionOf } from "../bounds.ts";
import { hasEffects, paintBackEffects, paintInnerShadow, type Subject } from "../effects/effects.ts";
import { drawLayer, paintLayer } from "../effects/layer.ts";
import { paintSoftEdged } from "../effects/soft-edge.ts";
import { type Figure, svgFigure } from "../figures.ts";
import { paintFill, solid } from "../fills/fill.ts";
import { paintStroke } from "../stroke.ts";
import { isolated, type Size, type Surface } from "../surface.ts";
import { paragraphsOf, textBounds } from "../text/paragraphs.ts";
import { paintPrompt } from "../text/prompt.ts";
import { paintText } from "../text/text.ts";
import { paintWarpedText } from "../text/warp.ts";
import { paintArrowedPath, paintConnector } from "./connector.ts";
import type { PaintOptions } from "./options.ts";
import { isRound, shapeFigures } from "./shape-figures.ts";

/** The distance that arrow heads and mitred corners can extend beyond a line, in line widths. */
const STROKE_REACH = 3;
/** The colours that are painted over the lit and the shaded faces of a solid shape. */
const LIGHT = solid("#FFFFFF4D");
const SHADE = solid("#00000033");

export function paintShape(surface: Surface, shape: ShapeRenderNode, mirrored: boolean, options: PaintOptions): void {
  const isEdited = options.editedText?.sourceId === shape.sourceId;
  const prompt = isEdited ? undefined : options.promptOf?.(shape);
  const lines = isEdited || prompt ? [] : shownLines(shape, options);
  const subject = hasEffects(shape) ? effectSubject(surface, shape, lines, mirrored) : undefined;
  if (subject) paintBackEffects(surface, shape, subject);
  paintBody(surface, shape);
  if (subject && shape.shadow?.inner) {
    paintInnerShadow(surface, shape.shadow, { ...subject, paint: (inner) => paintAreas(inner, shape) });
    if (!shape.extrusion && !shape.line) paintEdges(surface, shape);
  }
  paintShapeText(surface, shape, lines, mirrored);
  if (prompt) upright(surface, shape, mirrored, () => paintPrompt(surface, shape, prompt));
}

export function paintShapeText(
  surface: Surface,
  shape: ShapeRenderNode,
  lines: readonly TextLine[],
  mirrored: boolean,
) {
  const { text } = shape;
  if (!text || lines.length === 0) return;
  upright(surface, shape, mirrored, () => {
    if (!paintWarpedText(surface, text, lines, shape.box)) paintText(surface, text, lines);
  });
}

/** Paints text, which is rotated with its shape but never mirrored. */
function upright({ ctx }: Surface, { box }: ShapeRenderNode, mirrored: boolean, paint: () => void): void {
  isolated(ctx, () => {
    if (mirrored) ctx.transform(-1, 0, 0, 1, box.w, 0);
    paint();
  });
}

function shownLines(shape: ShapeRenderNode, { showsParagraph }: PaintOptions): readonly TextLine[] {
  if (!shape.text || !showsParagraph) return shape.text?.lines ?? [];
  return paragraphsOf(shape.text).flatMap((lines, index) => (showsParagraph(shape, index) ? lines : []));
}

/** The subject of a shape's effects. Without a fill, the text casts the shadow. */
function effectSubject(
  surface: Surface,
  shape: ShapeRenderNode,
  lines: readonly TextLine[],
  mirrored: boolean,
): Subject {
  const { platform } = surface;
  const { box, text, stroke, extrusion } = shape;
  const { filled, stroked } = shapeFigures(platform, shape);
  const faces = extrusion?.faces.map(({ path }) => svgFigure(platform, path, box)) ?? [];
  const outline = unionOf([...new Set([...filled, ...stroked]), ...faces].map((figure) => figure.bounds()));
  const written = text && (shape.fill.kind === "none" || shape.reflection) ? textBounds(text, lines) : undefined;
  const writtenAt = written && mirrored ? { ...written, x: box.w - written.x - written.w } : written;
  const inked = inflated(outline, STROKE_REACH * (stroke?.widthPx ?? 0) + 2);
  return {
    edges: outline,
    bounds: writtenAt ? unionOf([inked, inflated(writtenAt, 0.25 * Math.min(writtenAt.w, writtenAt.h))]) : inked,
    paint(inner) {
      paintBody(inner, shape);
      if (written) paintShapeText(inner, shape, lines, mirrored);
    },
  };
}

function paintBody(surface: Surface, shape: ShapeRenderNode): void {
  const { softEdgePx } = shape;
  const { filled } = shapeFigures(surface.platform, shape);
  if (softEdgePx && filled.length > 0) {
    paintSoftEdged(surface, filled, softEdgePx, (inner) => paintHardBody(inner, shape));
  } else {
    paintHardBody(surface, shape);
  }
}

function paintHardBody(surface: Surface, shape: ShapeRenderNode): void {
  if (shape.extrusion) {
    paintExtrusion(surface, shape.extrusion, shape);
  } else if (shape.line) {
    if (shape.stroke) paintConnector(surface, shape.line, shape.stroke, shape.box);
  } else {
    paintAreas(surface, shape);
    paintEdges(surface, shape);
  }
}

function paintAreas(surface: Surface, shape: ShapeRenderNode): void {
  const { fill, fillOverlay } = shape;
  if (fill.kind === "none" && !fillOverlay) return;
  const box = { w: shape.box.w, h: shape.box.h, round: isRound(shape) };
  const { filled, lit, shaded } = shapeFigures(surface.platform, shape);
  for (const area of filled) {
    if (fillOverlay) paintOverlaidFill(surface, area, fill, fillOverlay, box);
    else paintFill(surface, area, fill, box);
  }
  if (fill.kind === "none") return;
  if (lit) paintFill(surface, lit, LIGHT, box);
  if (shaded) paintFill(surface, shaded, SHADE, box);
}

/** Multiplies a fill with an overlay in a layer of its own. Otherwise, the slide below would darken the result. */
function paintOverlaidFill(surface: Surface, area: Figure, fill: RenderFill, overlay: RenderFill, box: Size): void {
  const layer = paintLayer(surface, inflated(area.bounds(), 1), (inner) => {
    paintFill(inner, area, fill, box);
    inner.ctx.globalCompositeOperation = "multiply";
    paintFill(inner, area, overlay, box);
  });
  if (layer) drawLayer(surface.ctx, layer);
}

function paintEdges(surface: Surface, shape: ShapeRenderNode): void {
  const { box, stroke, headEnd, tailEnd, pathData, strokePathData = pathData } = shape;
  if (!stroke) return;
  if (strokePathData && (headEnd || tailEnd)) {
    paintArrowedPath(surface, strokePathData, { headEnd, tailEnd }, stroke, box);
    return;
  }
  for (const edge of shapeFigures(surface.platform, shape).stroked) paintStroke(surface, edge, stroke, box);
}

function paintExtrusion(surface: Surface, { faces }: RenderExtrusion, { fill, box }: ShapeRenderNode): void {
  for (const { path, color, front, stroke, strokeWidthPx = 1 } of faces) {
    const face = svgFigure(surface.platform, path, box);
    paintFill(surface, face, front ? fill : solid(color), box);
    if (stroke) paintStroke(surface, face, { color: stroke, widthPx: strokeWidthPx }, box);
  }
}
