import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import { combineClipRegions, mapClip } from "../clip.ts";
import { type Matrix, scaleOf } from "../matrix.ts";
import {
  arcPoints,
  CLOSE,
  ellipse,
  mapOutline,
  type Outline,
  pie,
  polygon,
  polyline,
  type Rect,
  rectangle,
  trace,
} from "../outline.ts";
import type { Reader } from "../reader.ts";
import { drawClipped } from "../target.ts";
import { applyPlusBrush, type PlusBrush, solidBrush } from "./brushes.ts";
import { clipOf, type Graphics, objectAt, type PlusSteps, worldToCanvas } from "./graphics.ts";
import { PLUS } from "./record-types.ts";
import { readPoints, readRect } from "./values.ts";

type ReadOutline = (data: Reader, flags: number, graphics: Graphics) => Outline;

const BRUSH_IS_COLOR = 0x8000;
const CLOSES = 0x2000;

export function readBrush(graphics: Graphics, data: Reader, flags: number): PlusBrush | undefined {
  const value = data.u32();
  return flags & BRUSH_IS_COLOR ? solidBrush(value) : objectAt(graphics, value, "plus-brush");
}

/** Fills an outline in canvas pixels, or else the whole clip. */
function fill(graphics: Graphics, brush: PlusBrush | undefined, outline?: Outline, clip = clipOf(graphics)): void {
  const { width: w, height: h } = graphics.target.canvas;
  if (!brush) return;
  drawClipped(graphics.target, clip, (ctx) => {
    trace(ctx, outline ?? rectangle({ x: 0, y: 0, w, h }));
    if (brush.gradient) ctx.transform(...worldToCanvas(graphics));
    applyPlusBrush(ctx, brush);
    ctx.fill("evenodd");
  });
}

function stroke(graphics: Graphics, penId: number, outline: Outline): void {
  const pen = objectAt(graphics, penId, "plus-pen");
  if (!pen) return;
  const matrix = worldToCanvas(graphics);
  const width = Math.max(pen.width * scaleOf(matrix), graphics.target.hairline);
  drawClipped(graphics.target, clipOf(graphics), (ctx) => {
    trace(ctx, mapOutline(matrix, outline));
    ctx.strokeStyle = pen.color;
    ctx.lineWidth = width;
    ctx.lineCap = pen.dashes.length > 0 ? "butt" : pen.cap;
    ctx.lineJoin = pen.join;
    ctx.setLineDash(pen.dashes.map((units) => units * width));
    ctx.stroke();
  });
}

function filling(read: ReadOutline): PlusSteps[number] {
  return (graphics, data, flags) =>
    fill(graphics, readBrush(graphics, data, flags), mapOutline(worldToCanvas(graphics), read(data, flags, graphics)));
}

function stroking(read: ReadOutline): PlusSteps[number] {
  return (graphics, data, flags) => stroke(graphics, flags, read(data, flags, graphics));
}

const countedPoints = (data: Reader, flags: number) => readPoints(data, data.u32(), flags);
const pathAt = (graphics: Graphics, id: number) => objectAt(graphics, id, "plus-path")?.outline ?? [];
const readEllipse: ReadOutline = (data, flags) => ellipse(readRect(data, flags));

function readRects(data: Reader, flags: number): Outline[] {
  return Array.from({ length: Math.min(data.u32(), data.left) }, () => rectangle(readRect(data, flags)));
}

/**
 * Reads an arc. The file has the angles of rays from the centre. On an ellipse, these differ from the angles by which
 * it is drawn.
 */
function readArc(data: Reader, flags: number): [box: Rect, arc: number[]] {
  const [start, sweep, box] = [data.f32() * RADIANS_PER_DEGREE, data.f32() * RADIANS_PER_DEGREE, readRect(data, flags)];
  const traced = (ray: number) => {
    const angle = Math.atan2(box.w * Math.sin(ray), box.h * Math.cos(ray));
    return angle + 2 * Math.PI * Math.round((ray - angle) / (2 * Math.PI));
  };
  return [box, arcPoints(box, traced(start), traced(start + sweep) - traced(start))];
}

const readPie: ReadOutline = (data, flags) => pie(...readArc(data, flags));

/** A cardinal spline through the points. */
function spline(tension: number, points: readonly number[], closed: boolean): Outline {
  const count = points.length / 2;
  const at = (index: number, axis: number) =>
    points[2 * (closed ? (index + count) % count : Math.max(0, Math.min(index, count - 1))) + axis] ?? 0;
  const handle = (index: number, side: number) =>
    [0, 1].map((axis) => at(index, axis) + (side * tension * (at(index + 1, axis) - at(index - 1, axis))) / 3);
  const curve = points.slice(0, 2);
  for (let from = 0; from < (closed ? count : count - 1); from++) {
    curve.push(...handle(from, 1), ...handle(from + 1, -1), ...handle(from + 1, 0));
  }
  return [...polyline(curve, "curve"), ...(closed ? [CLOSE] : [])];
}

const readClosedCurve: ReadOutline = (data, flags) => spline(data.f32(), countedPoints(data, flags), true);

/** Draws an image. `readFrame` reads the matrix that maps the unit square to the image's place in world coordinates. */
function drawingImage(readFrame: (data: Reader, flags: number) => Matrix): PlusSteps[number] {
  return (graphics, data, flags) => {
    const [part, frame, image] = [
      readRect(data.skip(8)),
      readFrame(data, flags),
      objectAt(graphics, flags, "plus-image"),
    ];
    return image?.bitmap.then((bitmap) => {
      if (!bitmap) return;
      // A metafile was drawn at another size, so the record's pixels don't apply to it.
      const { x, y, w, h } = image.isMetafile ? { x: 0, y: 0, w: bitmap.width, h: bitmap.height } : part;
      drawClipped(graphics.target, clipOf(graphics), (ctx) => {
        ctx.transform(...worldToCanvas(graphics));
        ctx.transform(...frame);
        ctx.imageSmoothingQuality = "medium";
        ctx.drawImage(bitmap, x, y, w, h, 0, 0, 1, 1);
      });
    });
  };
}

export const DRAWING_STEPS: PlusSteps = {
  [PLUS.Clear]: (graphics, data) => fill(graphics, solidBrush(data.u32())),
  [PLUS.FillRects](graphics, data, flags) {
    const brush = readBrush(graphics, data, flags);
    for (const rect of readRects(data, flags)) fill(graphics, brush, mapOutline(worldToCanvas(graphics), rect));
  },
  [PLUS.DrawRects]: stroking((data, flags) => readRects(data, flags).flat()),
  [PLUS.FillPolygon]: filling((data, flags) => polygon(countedPoints(data, flags))),
  [PLUS.DrawLines]: stroking((data, flags) => (flags & CLOSES ? polygon : polyline)(countedPoints(data, flags))),
  [PLUS.FillEllipse]: filling(readEllipse),
  [PLUS.DrawEllipse]: stroking(readEllipse),
  [PLUS.FillPie]: filling(readPie),
  [PLUS.DrawPie]: stroking(readPie),
  [PLUS.DrawArc]: stroking((data, flags) => polyline(readArc(data, flags)[1], "curve")),
  [PLUS.FillPath]: filling((_, flags, graphics) => pathAt(graphics, flags)),
  [PLUS.DrawPath]: (graphics, data, flags) => stroke(graphics, data.u32(), pathAt(graphics, flags)),
  [PLUS.FillClosedCurve]: filling(readClosedCurve),
  [PLUS.DrawClosedCurve]: stroking(readClosedCurve),
  [PLUS.DrawCurve]: stroking((data, flags) => spline(data.f32(), countedPoints(data.skip(8), flags), false)),
  [PLUS.DrawBeziers]: stroking((data, flags) => polyline(countedPoints(data, flags), "curve")),
  [PLUS.FillRegion](graphics, data, flags) {
    const object = objectAt(graphics, flags, "plus-region");
    if (!object) return;
    const clip = combineClipRegions(clipOf(graphics), mapClip(worldToCanvas(graphics), object.region), "intersect");
    fill(graphics, readBrush(graphics, data, flags), undefined, clip);
  },
  [PLUS.DrawImage]: drawingImage((data, flags) => {
    const { x, y, w, h } = readRect(data, flags);
    return [w, 0, 0, h, x, y];
  }),
  [PLUS.DrawImagePoints]: drawingImage((data, flags) => {
    const [x = 0, y = 0, rightX = 0, rightY = 0, downX = 0, downY = 0] = countedPoints(data, flags);
    return [rightX - x, rightY - y, downX - x, downY - y, x, y];
  }),
};
