import type { Context2D } from "../../../pptx-runtime/paint/index.ts";
import { decorate, fromGlyphIndices, setFont, type Typeface, unicodeText } from "../fonts.ts";
import { IDENTITY, type Matrix, readMatrix, scaleOf } from "../matrix.ts";
import { drawClipped } from "../target.ts";
import type { PlusBrush } from "./brushes.ts";
import { readBrush } from "./drawing-records.ts";
import { clipOf, type Graphics, objectAt, type PlusSteps, pixelsPerUnit, worldToCanvas } from "./graphics.ts";
import { PLUS } from "./record-types.ts";
import { readPoints, readRect } from "./values.ts";

const NO_WRAP = 0x1000;
const [CMAP_LOOKUP, REALIZED_ADVANCE] = [0x1, 0x4];
const [ASCENT_EM, LINE_EM] = [0.905, 1.15];

/**
 * Writes a text. `zoom` converts world units to those of the context. These are about as large as pixels, since a
 * canvas draws tiny fonts badly.
 */
type Write = (ctx: Context2D, face: Typeface, size: number, zoom: number) => void;

function withFont(
  graphics: Graphics,
  fontId: number,
  brush: PlusBrush | undefined,
  transform: Matrix,
  write: Write,
): void {
  const font = objectAt(graphics, fontId, "plus-font");
  const matrix = worldToCanvas(graphics);
  const zoom = scaleOf(matrix);
  if (!font || !brush || !(zoom > 0)) return;
  const size = zoom * font.size * (font.unit === 0 ? 1 : pixelsPerUnit(graphics, font.unit) / graphics.state.pageScale);
  drawClipped(graphics.target, clipOf(graphics), (ctx) => {
    ctx.transform(...matrix);
    ctx.transform(...transform);
    ctx.scale(1 / zoom, 1 / zoom);
    setFont(graphics.target, font, size);
    ctx.fillStyle = brush.color;
    write(ctx, font, size, zoom);
  });
}

/** Wraps a text with some tolerance, since the available font may be wider than the original one. */
function wrapped(ctx: Context2D, paragraph: string, width: number): string[] {
  const lines: string[] = [];
  for (const word of paragraph.split(/(?<= )/)) {
    const longer = (lines.at(-1) ?? "") + word;
    if (lines.length > 0 && ctx.measureText(longer.trimEnd()).width <= 1.05 * width) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines.map((line) => line.trimEnd());
}

export const TEXT_STEPS: PlusSteps = {
  [PLUS.DrawString](graphics, data, flags) {
    const [brush, formatId, length, box] = [readBrush(graphics, data, flags), data.u32(), data.u32(), readRect(data)];
    const text = data.utf16(length);
    const {
      flags: format = 0,
      alignment = 0,
      lineAlignment = 0,
    } = objectAt(graphics, formatId, "plus-stringformat") ?? {};
    withFont(graphics, flags, brush, IDENTITY, (ctx, face, size, zoom) => {
      const room = format & NO_WRAP || box.w <= 0 ? Infinity : box.w * zoom;
      const lines = unicodeText(graphics.target, face, text)
        .split(/\r?\n/)
        .flatMap((paragraph) => wrapped(ctx, paragraph, room));
      const top = box.y * zoom + (lineAlignment / 2) * (box.h * zoom - lines.length * LINE_EM * size);
      for (const [index, line] of lines.entries()) {
        const { width } = ctx.measureText(line);
        const [x, y] = [
          box.x * zoom + (alignment / 2) * (box.w * zoom - width),
          top + (index * LINE_EM + ASCENT_EM) * size,
        ];
        ctx.fillText(line, x, y);
        decorate(graphics.target, face, size, x, y, width);
      }
    });
  },
  [PLUS.DrawDriverString](graphics, data, flags) {
    const brush = readBrush(graphics, data, flags);
    const [options = 0, hasMatrix, count = 0] = data.list("u32", 3);
    const glyphs = data.utf16(count);
    const origins = readPoints(data, options & REALIZED_ADVANCE ? 1 : count);
    withFont(graphics, flags, brush, hasMatrix ? readMatrix(data) : IDENTITY, (ctx, face, _, zoom) => {
      const text = options & CMAP_LOOKUP ? unicodeText(graphics.target, face, glyphs) : fromGlyphIndices(glyphs);
      for (const [index, piece] of (options & REALIZED_ADVANCE ? [text] : text.split("")).entries()) {
        ctx.fillText(piece, (origins[2 * index] ?? 0) * zoom, (origins[2 * index + 1] ?? 0) * zoom);
      }
    });
  },
};
