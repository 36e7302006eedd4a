import type { SKRSContext2D } from "@napi-rs/canvas";
import { type ChartLabel, type GlyphRun, type TextLayout, TURN_PIVOT_EM } from "../../pptx-render/index.ts";
import { canvasGradient, castShadow } from "./paint.ts";
import { isolated } from "./surface.ts";

/** The canvas looks no further than this list for a character that a family lacks. */
const FALLBACK_FAMILIES = '"Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", "DejaVu Sans", sans-serif';

export function canvasFont(text: Pick<ChartLabel, "fontFamily" | "fontSizePx" | "bold" | "italic">): string {
  const { fontFamily = "Arial", fontSizePx, bold, italic } = text;
  const families = fontFamily.split(",").map((name) => `"${name.replaceAll(/["']/g, "").trim()}"`);
  return `${italic ? "italic " : ""}${bold ? "bold " : ""}${fontSizePx.toFixed(2)}px ${families.join(", ")}, ${FALLBACK_FAMILIES}`;
}

export function paintText(ctx: SKRSContext2D, { lines, insets, extrusion }: TextLayout): void {
  const runs = lines.flatMap((line) => line.runs);
  const paintAt = (run: GlyphRun, dx: number, dy: number) =>
    isolated(ctx, () => {
      ctx.translate(insets.l + run.x + dx, insets.t + run.baselineY - TURN_PIVOT_EM * run.fontSizePx + dy);
      if (run.rotate90 || run.rotate270) ctx.rotate(run.rotate90 ? Math.PI / 2 : -Math.PI / 2);
      paintRun(ctx, run);
    });
  if (extrusion) {
    for (const run of runs)
      paintAt({ ...run, color: extrusion.color, gradient: undefined }, extrusion.dx, extrusion.dy);
  }
  for (const run of runs) paintAt(run, 0, 0);
}

/** From the top-left corner of its em box. */
function paintRun(ctx: SKRSContext2D, run: GlyphRun): void {
  const { text, widthPx: w, fontSizePx: size, outline } = run;
  const baseline = TURN_PIVOT_EM * size;
  if (run.highlight) {
    ctx.fillStyle = run.highlight;
    ctx.fillRect(0, -0.1 * size, w, 1.2 * size);
  }
  ctx.font = canvasFont(run);
  ctx.fontKerning = run.kerningOff ? "none" : "normal";
  ctx.letterSpacing = `${(run.letterSpacingPx ?? 0) + (run.justifyExtraPx ?? 0)}px`;
  ctx.direction = run.rtl ? "rtl" : "ltr";
  ctx.textAlign = "left";
  ctx.fillStyle = run.gradient ? canvasGradient(ctx, run.gradient, { w, h: size }) : run.color;
  castShadow(ctx, run);
  ctx.fillText(text, 0, baseline);
  if (run.underline) ctx.fillRect(0, baseline + 0.1 * size, w, size / 16);
  if (run.strike) ctx.fillRect(0, baseline - 0.3 * size, w, size / 16);
  if (outline && outline.widthPx > 0) {
    ctx.strokeStyle = outline.color;
    ctx.lineWidth = outline.widthPx;
    ctx.strokeText(text, 0, baseline);
  }
}
