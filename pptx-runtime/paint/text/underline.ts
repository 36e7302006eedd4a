import type { GlyphRun } from "../../render/portable.ts";
import { type Context2D, isolated } from "../surface.ts";

/** The distance of the line's middle below the baseline, and its thickness, in font sizes. */
const DROP = 0.13;
const THICKNESS = 1 / 16;
/** Dashes and gaps in turn, in line widths. */
const DASHES = new Map<string, readonly number[]>([
  ["dotted", [1, 1]],
  ["dash", [3, 2]],
  ["dashLong", [7, 3]],
  ["dotDash", [3, 2, 1, 2]],
  ["dotDotDash", [3, 2, 1, 2, 1, 2]],
]);

/**
 * Paints an underline in the current colour. Lines are painted word by word, so the pattern depends on the position
 * rather than on the word.
 */
export function paintUnderline(
  ctx: Context2D,
  { underlineStyle = "sng", widthPx, fontSizePx: size }: Pick<GlyphRun, "underlineStyle" | "widthPx" | "fontSizePx">,
  x: number,
  baseline: number,
): void {
  const [middle, plain] = [baseline + DROP * size, THICKNESS * size];
  const thickness = /heavy/i.test(underlineStyle) ? 1.8 * plain : plain;
  const dash = DASHES.get(underlineStyle.replace(/Heavy$/, ""));
  if (underlineStyle === "dbl") {
    for (const y of [middle - plain, middle + 0.6 * plain]) ctx.fillRect(x, y, widthPx, 0.7 * plain);
  } else if (dash || underlineStyle.startsWith("wavy")) {
    isolated(ctx, () => {
      ctx.strokeStyle = ctx.fillStyle;
      ctx.lineWidth = dash ? thickness : 0.7 * thickness;
      ctx.setLineDash(dash?.map((length) => length * thickness) ?? []);
      ctx.lineDashOffset = x;
      ctx.beginPath();
      const draw = dash ? line : wave;
      draw(ctx, x, middle, widthPx, size);
      if (underlineStyle === "wavyDbl") draw(ctx, x, middle + 2 * plain, widthPx, size);
      ctx.stroke();
    });
  } else {
    ctx.fillRect(x, middle - thickness / 2, widthPx, thickness);
  }
}

function line(ctx: Context2D, x: number, y: number, width: number): void {
  ctx.moveTo(x, y);
  ctx.lineTo(x + width, y);
}

function wave(ctx: Context2D, x: number, y: number, width: number, size: number): void {
  const [height, radiansPerPx] = [0.04 * size, (2 * Math.PI) / (0.25 * size)];
  const steps = Math.ceil(width / (0.03 * size));
  for (let step = 0; step <= steps; step++) {
    const at = x + (width * step) / steps;
    const crest = y + height * Math.sin(at * radiansPerPx);
    if (step === 0) ctx.moveTo(at, crest);
    else ctx.lineTo(at, crest);
  }
}
