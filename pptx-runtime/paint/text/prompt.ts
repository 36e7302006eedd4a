import type { ShapeRenderNode } from "../../render/portable.ts";
import { rectFigure } from "../figures.ts";
import { paintStroke } from "../stroke.ts";
import { isolated, type Surface } from "../surface.ts";
import { canvasFont } from "./font.ts";

/** A middle grey can be read on light and on dark slides. */
const PROMPT_COLOR = "#8A9099";
const FRAME = { color: "#A6ABB3", widthPx: 1, dash: [3, 3] };
const LINE_HEIGHT_EM = 1.2;
const DEFAULT_SIZE_PX = 20;

/** The dashed frame of an empty placeholder, and its invitation to type where the first line would stand. */
export function paintPrompt(surface: Surface, { box, text, stroke }: ShapeRenderNode, prompt: string): void {
  const { ctx, platform } = surface;
  if (!stroke) paintStroke(surface, rectFigure(platform, box), FRAME, box);
  const line = text?.lines[0];
  const { l, t, r } = text?.insets ?? { l: 8, t: 4, r: 8 };
  const height = line?.height ?? LINE_HEIGHT_EM * DEFAULT_SIZE_PX;
  const [left, right] = [l + (line?.marLPx ?? 0), box.w - r];
  isolated(ctx, () => {
    const fontSizePx = line?.runs[0]?.fontSizePx ?? height / LINE_HEIGHT_EM;
    ctx.font = canvasFont({ fontSizePx });
    const width = ctx.measureText(prompt).width;
    const shrink = Math.min(1, Math.max(right - left, 1) / width);
    const slack = right - left - width * shrink;
    const x = left + (line?.align === "center" ? slack / 2 : line?.align === "right" ? slack : 0);
    ctx.font = canvasFont({ fontSizePx: fontSizePx * shrink });
    ctx.fillStyle = PROMPT_COLOR;
    ctx.textAlign = "left";
    ctx.textBaseline = "middle";
    ctx.fillText(prompt, x, t + (line?.top ?? 0) + height / 2);
  });
}
