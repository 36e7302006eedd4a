import type { ShapeRenderNode, TextLine } from "../../render/portable.ts";
import { toCanvasColor } from "../colors.ts";
import { rectFigure } from "../figures.ts";
import { paintStroke } from "../stroke.ts";
import { type Context2D, isolated, type Surface } from "../surface.ts";
import { canvasFont } from "./font.ts";

/** A middle grey can be read on light and on dark slides. */
const PROMPT_COLOR = "#8A9099";
/** The opacity of prompts in the text's own colour, so that they don't look like text. */
const PROMPT_OPACITY = 0.55;
const FRAME = { color: "#A6ABB3", widthPx: 1, dash: [3, 3] };
const LINE_HEIGHT_EM = 1.2;
const DEFAULT_SIZE_PX = 20;
const HAN_RE = /^\p{Script=Han}/u;
const QUARTER_TURN = Math.PI / 2;

/** Paints the dashed frame of an empty placeholder, and its prompt in place of the first line. */
export function paintPrompt(surface: Surface, { box, text, stroke }: ShapeRenderNode, prompt: string): void {
  const { ctx, platform } = surface;
  if (!stroke) paintStroke(surface, rectFigure(platform, box), FRAME, box);
  const line = text?.lines[0];
  const { l, t, r, b } = text?.insets ?? { l: 8, t: 4, r: 8, b: 4 };
  // An empty column has no length.
  const height = line?.height || LINE_HEIGHT_EM * DEFAULT_SIZE_PX;
  const look = line?.runs[0] ?? line?.emptyLook;
  const fontSizePx = line?.runs[0]?.fontSizePx ?? height / LINE_HEIGHT_EM;
  isolated(ctx, () => {
    ctx.fillStyle = look?.color ? toCanvasColor(look.color) : PROMPT_COLOR;
    if (look?.color) ctx.globalAlpha *= PROMPT_OPACITY;
    ctx.textBaseline = "middle";
    const along = { font: { fontSizePx, bold: look?.bold, italic: look?.italic }, align: line?.align };
    if (!text?.vert) {
      const [left, right] = [l + (line?.marLPx ?? 0), box.w - r];
      paintAlong(ctx, prompt, { ...along, left, right, y: t + (line?.top ?? 0) + height / 2 });
    } else if (text.vert === "vert270") {
      ctx.translate(0, box.h);
      ctx.rotate(-QUARTER_TURN);
      paintAlong(ctx, prompt, { ...along, left: b, right: box.h - t, y: l + (line?.top ?? 0) + height / 2 });
    } else {
      ctx.translate(box.w, 0);
      ctx.rotate(QUARTER_TURN);
      const isTurned = text.vert === "vert";
      const slack = Math.max(box.w - l - r - height, 0);
      // The first column of stacked letters is on the left, and that of Chinese text on the right.
      const start = text.vert === "wordArtVert" ? "bottom" : "top";
      const shift = text.anchor === "middle" ? slack / 2 : text.anchor === start ? 0 : slack;
      const y = r + (isTurned ? (line?.top ?? 0) : shift) + height / 2;
      paintAlong(ctx, prompt, { ...along, left: t, right: box.h - b, y, upright: !isTurned });
    }
  });
}

interface PromptLine {
  readonly left: number;
  readonly right: number;
  /** The y of the line's middle. */
  readonly y: number;
  readonly font: Parameters<typeof canvasFont>[0];
  readonly align: TextLine["align"];
  /** Whether the characters are upright, as Chinese ones are in a vertical line. */
  readonly upright?: boolean;
}

function paintAlong(ctx: Context2D, prompt: string, line: PromptLine): void {
  const { left, right, y, font, align, upright } = line;
  ctx.font = canvasFont(font);
  const width = ctx.measureText(prompt).width;
  const shrink = Math.min(1, Math.max(right - left, 1) / width);
  const slack = right - left - width * shrink;
  const x = left + (align === "center" ? slack / 2 : align === "right" ? slack : 0);
  ctx.font = canvasFont({ ...font, fontSizePx: font.fontSizePx * shrink });
  ctx.textAlign = "left";
  if (!upright || !HAN_RE.test(prompt)) {
    ctx.fillText(prompt, x, y);
    return;
  }
  ctx.textAlign = "center";
  const step = (width * shrink) / prompt.length;
  for (const [index, character] of [...prompt].entries())
    isolated(ctx, () => {
      ctx.translate(x + (index + 0.5) * step, y);
      ctx.rotate(-QUARTER_TURN);
      ctx.fillText(character, 0, 0);
    });
}
