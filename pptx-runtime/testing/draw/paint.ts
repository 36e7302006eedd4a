/** Fills, outlines and shadows. Each is painted in a box whose top-left corner is the canvas's origin. */

import type { Path2D, SKRSContext2D } from "@napi-rs/canvas";
import { clamp, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import { mixColors } from "../../pptx-engine/index.ts";
import type {
  GlyphEffects,
  RenderFill,
  RenderGradientFill,
  RenderImageFill,
  RenderStroke,
} from "../../pptx-render/index.ts";
import { recolored } from "./recolor.ts";
import { isolated, type Size, type Surface } from "./surface.ts";

const MISSING_IMAGE_COLOR = "#C8C8C880";

export function paintFill(surface: Surface, path: Path2D, fill: RenderFill | undefined, size: Size): void {
  const { ctx } = surface;
  if (!fill || fill.kind === "none") return;
  isolated(ctx, () => {
    if (fill.kind === "image") return paintImageFill(surface, path, fill, size);
    if (fill.kind === "solid") ctx.fillStyle = fill.color;
    // From a distance, a pattern is a mixture of its two colours.
    else if (fill.kind === "pattern") ctx.fillStyle = mixColors(fill.fg, 0.4, fill.bg);
    else ctx.fillStyle = canvasGradient(ctx, fill, size);
    ctx.fill(path);
  });
}

export function paintStroke(
  ctx: SKRSContext2D,
  path: Path2D,
  stroke: Omit<RenderStroke, "widthPt"> | undefined,
  size: Size,
): void {
  if (!stroke || stroke.widthPx <= 0) return;
  isolated(ctx, () => {
    ctx.strokeStyle = stroke.gradient ? canvasGradient(ctx, stroke.gradient, size) : stroke.color;
    ctx.lineWidth = stroke.widthPx;
    ctx.lineCap = stroke.cap ?? "butt";
    ctx.lineJoin = stroke.join ?? "round";
    if (stroke.dash) ctx.setLineDash(stroke.dash);
    ctx.stroke(path);
  });
}

/** Lets what is painted next cast its shadow, or else its glow. */
export function castShadow(ctx: SKRSContext2D, { shadow, glow }: Pick<GlyphEffects, "shadow" | "glow">): void {
  const cast = shadow && !("inner" in shadow) ? shadow : glow && { ...glow, offsetX: 0, offsetY: 0 };
  if (!cast) return;
  ctx.shadowColor = cast.color;
  ctx.shadowBlur = cast.blurPx;
  ctx.shadowOffsetX = cast.offsetX;
  ctx.shadowOffsetY = cast.offsetY;
}

export function canvasGradient(ctx: SKRSContext2D, fill: Omit<RenderGradientFill, "kind">, { w, h }: Size) {
  const [x, y] = [(fill.center?.x ?? 0.5) * w, (fill.center?.y ?? 0.5) * h];
  const [cos, sin] = [Math.cos(fill.angleDeg * RADIANS_PER_DEGREE), Math.sin(fill.angleDeg * RADIANS_PER_DEGREE)];
  const reach = (Math.abs(w * cos) + Math.abs(h * sin)) / 2;
  const gradient = fill.radial
    ? ctx.createRadialGradient(x, y, 0, x, y, Math.hypot(Math.max(x, w - x), Math.max(y, h - y)))
    : ctx.createLinearGradient(x - reach * cos, y - reach * sin, x + reach * cos, y + reach * sin);
  for (const { pos, color } of fill.stops) gradient.addColorStop(clamp(pos, 0, 1), color);
  return gradient;
}

function paintImageFill({ ctx, images }: Surface, path: Path2D, fill: RenderImageFill, { w, h }: Size): void {
  const source = images.get(fill.dataUrl);
  ctx.globalAlpha = fill.alpha ?? 1;
  if (!source) {
    ctx.fillStyle = MISSING_IMAGE_COLOR;
    ctx.fill(path);
    return;
  }
  const image = recolored(source, fill);
  ctx.clip(path);
  if (fill.tile) {
    const { scaleX, scaleY, txPx, tyPx } = fill.tile;
    ctx.transform(scaleX, 0, 0, scaleY, txPx, tyPx);
    ctx.fillStyle = ctx.createPattern(image, "repeat") ?? MISSING_IMAGE_COLOR;
    ctx.fillRect(-txPx / scaleX, -tyPx / scaleY, w / scaleX, h / scaleY);
  } else {
    const { l = 0, t = 0, r = 0, b = 0 } = fill.fillRect ?? {};
    ctx.drawImage(image, l * w, t * h, (1 - l - r) * w, (1 - t - b) * h);
  }
}
