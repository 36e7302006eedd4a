import { SYMBOL_FONT_RE, symbolRunText } from "../../ooxml/symbols/portable.ts";
import { canvasFont, legibleDingbats } from "../../pptx-runtime/paint/index.ts";
import type { Target } from "./target.ts";

export interface Typeface {
  readonly family: string;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly underline: boolean;
  readonly strikeOut: boolean;
}

export function setFont({ ctx, job }: Target, { family, bold, italic }: Typeface, fontSizePx: number): void {
  ctx.font = canvasFont({ fontFamily: job.options.fontFamilyMap?.get(family) ?? family, fontSizePx, bold, italic });
  ctx.textRendering = "geometricPrecision";
}

/** Draws lines under and through a text that starts at `x` on the baseline `y`. */
export function decorate({ ctx }: Target, face: Typeface, size: number, x: number, y: number, width: number): void {
  if (face.underline) ctx.fillRect(x, y + 0.1 * size, width, size / 16);
  if (face.strikeOut) ctx.fillRect(x, y - 0.3 * size, width, size / 16);
}

/** In classic Windows fonts, the glyphs for ASCII have its order, beginning with the space as the fourth glyph. */
const ASCII_GLYPH_OFFSET = 29;

export function fromGlyphIndices(glyphs: string): string {
  return glyphs.replaceAll(/./gs, (glyph) => {
    const code = glyph.charCodeAt(0) + ASCII_GLYPH_OFFSET;
    return code >= 0x20 && code < 0x7f ? String.fromCharCode(code) : " ";
  });
}

/**
 * Replaces the characters of a symbol font, which has its signs at the codes of other characters, by those in Unicode.
 */
export function unicodeText({ ctx }: Target, { family }: Typeface, text: string): string {
  return SYMBOL_FONT_RE.test(family) ? symbolRunText(text) : legibleDingbats(ctx, family, text);
}
