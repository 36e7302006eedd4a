import type { Context2D } from "../../../pptx-runtime/paint/index.ts";
import { scaleOf } from "../matrix.ts";
import {
  arcPoints,
  CLOSE,
  FULL_TURN,
  mapOutline,
  type Outline,
  polygon,
  polyline,
  type Rect,
  trace,
} from "../outline.ts";
import { drawClipped } from "../target.ts";
import { combineBits } from "./bitwise.ts";
import { clipOf, type Device, logicalToCanvas, OPAQUE } from "./device.ts";
import { toBitmap } from "./dib.ts";
import { BLACK, type Brush, type Color, cssColor, PEN_NULL, WHITE } from "./objects.ts";

export type Ink = "fill" | "stroke" | "both";

type Mix = readonly [GlobalCompositeOperation, (color: Color) => Color];

const same = (color: Color) => color;
const inverted = (color: Color) => color ^ WHITE;
const R2_NOP = 11;
const COPY: Mix = ["source-over", same];

/** The closest blend mode of a canvas for each way of mixing a colour with the existing one. */
const ROP2_MIXES: Readonly<Record<number, Mix>> = {
  1: ["source-over", () => BLACK],
  2: ["darken", inverted],
  3: ["darken", inverted],
  4: ["source-over", inverted],
  5: ["difference", same],
  6: ["difference", () => WHITE],
  7: ["difference", same],
  8: ["lighten", inverted],
  9: ["darken", same],
  10: ["difference", inverted],
  12: ["lighten", inverted],
  14: ["lighten", same],
  15: ["lighten", same],
  16: ["source-over", () => WHITE],
};

/**
 * Mixes that have to be exact. Programs record a transparent fill in three steps: its colour with XOR, a pattern with
 * AND, and the colour with XOR again.
 */
const EXACT_FILL_MIXES: Readonly<Record<number, (painted: Color, old: Color) => Color>> = {
  7: (painted, old) => painted ^ old,
  9: (painted, old) => painted & old,
};

const DASHES: Readonly<Record<number, readonly number[]>> = {
  1: [8, 4],
  2: [2, 2],
  3: [8, 4, 2, 4],
  4: [8, 4, 2, 4, 2, 4],
};
const CAPS = ["round", "square", "butt"] as const;
const JOINS = ["round", "bevel", "miter"] as const;

/** The lines of each hatch style across a unit cell, as x1, y1, x2, y2. */
const [ACROSS, DOWN, FALLING, RISING] = [
  [0, 0.5, 1, 0.5],
  [0.5, 0, 0.5, 1],
  [0, 0, 1, 1],
  [0, 1, 1, 0],
];
const HATCHES = [[ACROSS], [DOWN], [FALLING], [RISING], [ACROSS, DOWN], [FALLING, RISING]];

export function fillRuleOf({ state }: Device): CanvasFillRule {
  return state.polyFillMode === 2 ? "nonzero" : "evenodd";
}

/** Draws an outline in logical units. While a path is being recorded, the outline is only added to it. */
export function drawShape(device: Device, outline: Outline, ink: Ink): void {
  const mapped = mapOutline(logicalToCanvas(device), outline);
  if (!device.inPath) paintOutline(device, mapped, ink);
  else for (const command of mapped) device.path.push(command);
}

/** Fills an outline in logical units with another brush than the selected one. */
export function fillWith(device: Device, outline: Outline, brush: Brush): void {
  paintOutline(device, mapOutline(logicalToCanvas(device), outline), "fill", brush);
}

/** Draws from the current position, and moves that to the end of the outline. */
export function drawOn(device: Device, outline: Outline): void {
  const { state, inPath, path } = device;
  const goesOn = inPath && path.length > 0 && path.at(-1)?.op !== CLOSE.op;
  drawShape(device, goesOn ? outline : [{ op: "move", points: state.position }, ...outline], "stroke");
  const [x, y] = outline.at(-1)?.points.slice(-2) ?? [];
  if (x !== undefined && y !== undefined) state.position = [x, y];
}

export function moveTo(device: Device, x: number, y: number): void {
  device.state.position = [x, y];
  if (device.inPath) drawShape(device, [{ op: "move", points: [x, y] }], "stroke");
}

/** Draws several figures. `counts` are their numbers of points. */
export function drawFigures(device: Device, counts: readonly number[], points: readonly number[], closed: boolean) {
  let end = 0;
  const figures = counts.flatMap((count) => {
    end += 2 * count;
    const own = points.slice(end - 2 * count, end);
    return own.length === 0 ? [] : closed ? polygon(own) : polyline(own);
  });
  drawShape(device, figures, closed ? "both" : "stroke");
}

/** The part of the ellipse in a box between the rays from its centre through two points, in the device's direction. */
export function arcBetween(device: Device, box: Rect, [x1 = 0, y1 = 0, x2 = 0, y2 = 0]: readonly number[]): number[] {
  const angleTo = (x: number, y: number) =>
    Math.atan2((y - box.y - box.h / 2) / (box.h || 1), (x - box.x - box.w / 2) / (box.w || 1));
  const start = angleTo(x1, y1);
  const forwards = (angleTo(x2, y2) - start + FULL_TURN) % FULL_TURN;
  const [a, b, c, d] = logicalToCanvas(device);
  // The direction applies to the picture as it is seen, even if the y axis points up.
  const turnsForwards = device.state.arcsClockwise === a * d - b * c > 0;
  return arcPoints(box, start, turnsForwards ? forwards || FULL_TURN : forwards - FULL_TURN);
}

/** Draws an outline in canvas pixels. */
export function paintOutline(device: Device, outline: Outline, ink: Ink, brush: Brush = device.state.brush): void {
  const { target, state } = device;
  if (state.rop2 === R2_NOP) return;
  const [operation, recolor] = ROP2_MIXES[state.rop2] ?? COPY;
  const exactMix = brush.hatch === undefined ? EXACT_FILL_MIXES[state.rop2] : undefined;
  if (exactMix && ink !== "stroke" && brush.color !== undefined) {
    const points = outline.flatMap((command) => command.points);
    combineBits(device, points, exactMix, (ctx) => {
      trace(ctx, outline);
      ctx.fillStyle = exactBrushStyle(device, brush);
      ctx.fill(fillRuleOf(device));
    });
  }
  drawClipped(target, clipOf(device), (ctx) => {
    ctx.globalCompositeOperation = operation;
    trace(ctx, outline);
    if (!exactMix && ink !== "stroke" && brush.color !== undefined) {
      ctx.fillStyle = brushStyle(device, recolor(brush.color), brush.hatch);
      ctx.fill(fillRuleOf(device));
    }
    if (ink !== "fill" && (state.pen.style & 0xf) !== PEN_NULL) {
      applyPen(device, ctx);
      ctx.strokeStyle = cssColor(recolor(state.pen.color));
      ctx.stroke();
    } else if (ink === "both" && brush.color !== undefined && operation === "source-over") {
      // Gradients are recorded as bands side by side, and smoothed edges would leave seams between them.
      ctx.strokeStyle = ctx.fillStyle;
      ctx.lineJoin = "bevel";
      ctx.stroke();
    }
  });
}

function applyPen(device: Device, ctx: Context2D): void {
  const { style, width, dashes } = device.state.pen;
  const { hairline } = device.target;
  const scale = scaleOf(logicalToCanvas(device));
  const dashUnit = Math.max(hairline, (width * scale) / 2);
  const dash = dashes?.map((length) => length * scale) ?? DASHES[style & 0xf]?.map((units) => units * dashUnit);
  ctx.lineWidth = Math.max(width * scale, hairline);
  ctx.lineCap = dash ? "butt" : (CAPS[(style >> 8) & 0xf] ?? "round");
  ctx.lineJoin = JOINS[(style >> 12) & 0xf] ?? "round";
  if (dash) ctx.setLineDash(dash);
}

/** The brush for bitwise operations. The pixels of a bitmap brush are drawn without scaling. */
export function exactBrushStyle({ target }: Device, { color = BLACK, pattern }: Brush): string | CanvasPattern {
  return (pattern && target.ctx.createPattern(toBitmap(target.job.host, pattern), "repeat")) ?? cssColor(color);
}

export function brushStyle({ target, state }: Device, color: Color, hatch?: number): string | CanvasPattern {
  const lines = hatch === undefined ? undefined : HATCHES[hatch];
  if (!lines) return cssColor(color);
  const side = Math.round(8 * target.hairline);
  const { canvas, ctx } = target.job.host.createScratch(side, side);
  ctx.fillStyle = cssColor(state.bkColor);
  if (state.bkMode === OPAQUE) ctx.fillRect(0, 0, side, side);
  ctx.strokeStyle = cssColor(color);
  ctx.lineWidth = target.hairline;
  trace(
    ctx,
    lines.flatMap((line) => polyline(line.map((share) => share * side))),
  );
  ctx.stroke();
  return target.ctx.createPattern(canvas, "repeat") ?? cssColor(color);
}
