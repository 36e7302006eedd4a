/** Copying bitmaps and brushes onto the canvas, under a raster operation. */
import type { Bitmap, Context2D } from "../../../pptx-runtime/paint/index.ts";
import { chain, type Matrix, mapPoints } from "../matrix.ts";
import { type Rect, rectBetween } from "../outline.ts";
import { drawClipped } from "../target.ts";
import { combineBits } from "./bitwise.ts";
import { clipOf, type Device, logicalToCanvas } from "./device.ts";
import { type Dib, dibBitmap } from "./dib.ts";
import { brushStyle, exactBrushStyle } from "./draw.ts";
import { BLACK, type Color, WHITE } from "./objects.ts";

/** A part of a bitmap, in pixels from its top-left corner. */
export interface Source {
  readonly bitmap: Bitmap;
  readonly part: Rect;
  readonly opacity?: number;
}

export const SRCCOPY = 0x00cc0020;
/** The third byte of an operation is its truth table over pattern, source and destination. */
const [TABLE_SOURCE, TABLE_PATTERN, TABLE_DESTINATION] = [0xcc, 0xf0, 0xaa];

/** Draws a bitmap or the brush into a rectangle in logical units. A negative width or height mirrors it. */
export function blit(device: Device, into: Rect, operation: number, source?: Source): void {
  const { target, state } = device;
  const table = (operation >> 16) & 0xff;
  const needsSource = ((table >> 2) & 0x33) !== (table & 0x33);
  const needsBrush = table >> 4 !== (table & 0xf);
  if (table === TABLE_DESTINATION || (needsSource && !source) || (needsBrush && state.brush.color === undefined))
    return;
  const frame = snapped(chain([into.w, 0, 0, into.h, into.x, into.y], logicalToCanvas(device)));
  const brushColor = state.brush.color ?? BLACK;
  const mix = (painted: Color, old: Color) => applyTable(table, needsSource ? brushColor : painted, painted, old);
  const paint = (ctx: Context2D) => {
    ctx.transform(...frame);
    if (needsSource && source) {
      const { bitmap, part, opacity = 1 } = source;
      ctx.globalAlpha = opacity;
      ctx.imageSmoothingEnabled = table === TABLE_SOURCE;
      ctx.imageSmoothingQuality = "medium";
      ctx.drawImage(bitmap, part.x, part.y, part.w, part.h, 0, 0, 1, 1);
    } else {
      ctx.beginPath();
      ctx.rect(0, 0, 1, 1);
      ctx.resetTransform();
      ctx.fillStyle =
        table === TABLE_PATTERN
          ? brushStyle(device, brushColor, state.brush.hatch)
          : exactBrushStyle(device, state.brush);
      ctx.fill();
    }
  };
  if (table === TABLE_SOURCE || table === TABLE_PATTERN) drawClipped(target, clipOf(device), paint);
  else combineBits(device, mapPoints(frame, [0, 0, 1, 0, 0, 1, 1, 1]), mix, paint);
}

interface DibSource extends Omit<Source, "bitmap"> {
  readonly dib: Dib;
  readonly withAlpha?: boolean;
  /** The part's `y` is counted from the first stored row, which is usually the lowest one. */
  readonly countsRowsAsStored?: boolean;
}

/**
 * Draws a bitmap. A width or height of 0 in `into` means that of the source, and in the source that of the whole
 * bitmap. A negative one mirrors.
 */
export async function blitDib(device: Device, into: Rect, operation: number, source: DibSource): Promise<void> {
  const { dib, part, withAlpha, countsRowsAsStored } = source;
  const bitmap = await dibBitmap(device.target.job.host, dib, withAlpha);
  if (!bitmap) return;
  const [w, h] = [part.w || dib.width, part.h || dib.height];
  const y = countsRowsAsStored && dib.bottomUp ? dib.height - part.y - h : part.y;
  const mirrored = { x: w < 0 ? into.x + into.w : into.x, y: h < 0 ? into.y + into.h : into.y };
  const size = { w: Math.sign(w) * into.w || w, h: Math.sign(h) * into.h || h };
  blit(device, { ...mirrored, ...size }, operation, {
    ...source,
    bitmap,
    part: rectBetween([part.x, y, part.x + w, y + h]),
  });
}

/**
 * Rounds a rectangle that isn't rotated to whole pixels, and to at least one. Many pictures are recorded in strips,
 * between which there would be gaps.
 */
function snapped(frame: Matrix): Matrix {
  const [a, b, c, d, e, f] = frame;
  if (b !== 0 || c !== 0) return frame;
  const side = (from: number, length: number) => Math.round(from + length) - Math.round(from) || Math.sign(length);
  return [side(e, a), 0, 0, side(f, d), Math.round(e), Math.round(f)];
}

function applyTable(table: number, pattern: number, source: number, old: number): number {
  let color = 0;
  for (let row = 0; row < 8; row++) {
    if (table & (1 << row))
      color |= (row & 4 ? pattern : ~pattern) & (row & 2 ? source : ~source) & (row & 1 ? old : ~old);
  }
  return color & WHITE;
}
