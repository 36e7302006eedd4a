/** A stroke of ink, and the picture that it becomes. The picture's description keeps the stroke itself. */
import type { PxRect } from "../../../pptx-runtime/render/portable.ts";
import { isRecord, roundTo } from "../../../shared/index.ts";
import { boundsOfPoints, type Point } from "../editor/index.ts";

export type Pen = "pen" | "highlighter";

export interface InkStroke {
  readonly tool: Pen;
  /** The colour as six hexadecimal digits. */
  readonly color: string;
  readonly width: number;
  readonly points: readonly Point[];
}

const PAYLOAD_VERSION = 1;
const PIXEL_RATIO = 2;

export const INK_OPACITY: Readonly<Record<Pen, number>> = { pen: 1, highlighter: 0.4 };

export function strokeBox({ points, width }: InkStroke): PxRect {
  const { x, y, w, h } = boundsOfPoints(points);
  const margin = width / 2 + 1;
  return { x: x - margin, y: y - margin, w: w + 2 * margin, h: h + 2 * margin };
}

/** The points as SVG path data. A tap becomes a line just long enough to leave a round dot. */
export function strokePath(points: readonly Point[]): string {
  return `M${points.map(({ x, y }) => `${x} ${y}`).join("L")}${points.length === 1 ? "h0.01" : ""}`;
}

function inkPayload(stroke: InkStroke): string {
  const { tool, color, width } = stroke;
  const box = strokeBox(stroke);
  const points = stroke.points.map(({ x, y }) => [roundTo(x - box.x, 2), roundTo(y - box.y, 2)]);
  return JSON.stringify({ v: PAYLOAD_VERSION, tool, color, width, points });
}

export function parseInkPayload(text: string): InkStroke | undefined {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    return undefined;
  }
  if (!isRecord(stored) || stored.v !== PAYLOAD_VERSION || !Array.isArray(stored.points)) return undefined;
  const points = stored.points.flatMap((pair: unknown) => {
    const [x, y]: unknown[] = Array.isArray(pair) ? pair : [];
    return typeof x === "number" && typeof y === "number" ? [{ x, y }] : [];
  });
  if (points.length === 0) return undefined;
  const { tool, color, width } = stored;
  return {
    tool: tool === "highlighter" ? tool : "pen",
    color: typeof color === "string" ? color : "000000",
    width: typeof width === "number" && width > 0 ? width : 2,
    points,
  };
}

export function rasterizeInkStroke(stroke: InkStroke) {
  const { x, y, w, h } = strokeBox(stroke);
  const canvas = document.createElement("canvas");
  canvas.width = Math.ceil(w * PIXEL_RATIO);
  canvas.height = Math.ceil(h * PIXEL_RATIO);
  const ctx = canvas.getContext("2d");
  if (!ctx) throw new Error("The canvas has no 2D context");
  ctx.scale(PIXEL_RATIO, PIXEL_RATIO);
  ctx.translate(-x, -y);
  ctx.strokeStyle = `#${stroke.color}`;
  ctx.globalAlpha = INK_OPACITY[stroke.tool];
  ctx.lineWidth = stroke.width;
  ctx.lineCap = "round";
  ctx.lineJoin = "round";
  ctx.stroke(new Path2D(strokePath(stroke.points)));
  const [, base64 = ""] = canvas.toDataURL("image/png").split(",");
  return { base64, xPx: x, yPx: y, wPx: w, hPx: h, payload: inkPayload(stroke) };
}
