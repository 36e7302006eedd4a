import type { RenderStroke } from "../render/portable.ts";
import { inflated } from "./bounds.ts";
import { toCanvasColor } from "./colors.ts";
import { drawLayer, paintLayer } from "./effects/layer.ts";
import type { Figure } from "./figures.ts";
import { linearGradient } from "./fills/gradient.ts";
import { deviceScale, isolated, type Size, type Surface } from "./surface.ts";

export type Pen = Omit<RenderStroke, "widthPt">;

/** The minimum width of a compound line in device pixels. With less, its gaps would only make it look pale. */
const MIN_COMPOUND_PX = 2;
/** How far a mitred corner may protrude, in line widths. */
const MITER_REACH = 4;

/** Paints the outline of a figure. A gradient covers `size`, from the origin of the context. */
export function paintStroke(surface: Surface, figure: Figure, pen: Pen | undefined, size: Size): void {
  if (!pen || pen.widthPx <= 0) return;
  const { ctx } = surface;
  if (pen.compound && pen.widthPx * deviceScale(ctx) >= MIN_COMPOUND_PX) {
    const bounds = inflated(figure.bounds(), MITER_REACH * pen.widthPx);
    const layer = paintLayer(surface, bounds, (inner) => strokeCompound(inner, figure, pen, size));
    if (layer) drawLayer(ctx, layer);
    return;
  }
  isolated(ctx, () => {
    takePen(surface, pen, size);
    ctx.stroke(figure.path);
  });
}

function takePen({ ctx }: Surface, pen: Pen, { w, h }: Size): void {
  ctx.strokeStyle = pen.gradient ? linearGradient(ctx, pen.gradient, { w, h }) : toCanvasColor(pen.color);
  ctx.lineWidth = pen.widthPx;
  ctx.lineCap = pen.cap ?? "butt";
  ctx.lineJoin = pen.join ?? "round";
  ctx.miterLimit = 2 * MITER_REACH;
  ctx.setLineDash(pen.dash ?? []);
}

/**
 * Strokes a compound line: the whole width first, from which the gaps are then removed. This needs a layer of its own.
 */
function strokeCompound(surface: Surface, { path, normal, bounds }: Figure, pen: Pen, size: Size): void {
  const { ctx, platform } = surface;
  const band = (share: number, operation: GlobalCompositeOperation) =>
    isolated(ctx, () => {
      takePen(surface, operation === "source-over" ? pen : { ...pen, color: "#000000", gradient: undefined }, size);
      ctx.lineWidth = share * pen.widthPx;
      ctx.globalCompositeOperation = operation;
      ctx.stroke(path);
    });
  band(1, "source-over");
  if (pen.compound === "dbl") {
    band(1 / 3, "destination-out");
  } else if (pen.compound === "tri") {
    band(2 / 3, "destination-out");
    band(1 / 3, "source-over");
  } else if (normal) {
    const shift = (pen.compound === "thickThin" ? 0.2 : -0.2) * pen.widthPx;
    ctx.translate(normal.x * shift, normal.y * shift);
    band(0.2, "destination-out");
  } else {
    // The gap is only on that side of the outline where the thin line is.
    const side = platform.createPath();
    side.addPath(path);
    const { x, y, w, h } = inflated(bounds(), MITER_REACH * pen.widthPx);
    if (pen.compound === "thinThick") side.rect(x, y, w, h);
    ctx.clip(side, "evenodd");
    band(0.6, "destination-out");
    band(0.2, "source-over");
  }
}
