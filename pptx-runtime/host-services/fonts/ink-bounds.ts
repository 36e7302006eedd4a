/** Computes the exact bounds of a text's glyphs, if it is certain that the page draws the same outlines. */
import { getOrCreate, LruCache } from "../../../shared/index.ts";
import type { InkBounds, TextRunStyle } from "../../render/index.ts";
import { type FaceInstance, type GlyphBox, MISSING_GLYPH, type PlacedGlyph } from "./face-instance.ts";
import type { FontEntry } from "./font-entry.ts";
import { styleCode } from "./font-key.ts";
import { hasComplexScript } from "./harfbuzz-shaper.ts";
import type { ParsedFace } from "./parsed-face.ts";

/** Matches characters that are often drawn differently from the outlines of the font. */
const UNCERTAIN_TEXT_RE = /[\p{M}\p{Extended_Pictographic}\r\n\t]|\u200d/u;
/** The tables of variable and colour fonts, whose outlines may differ. */
const UNCERTAIN_TABLES = ["fvar", "COLR", "CPAL", "CBDT", "sbix", "SVG "];
/** The tolerance for the page's hinting and rounding to pixels. */
const EPSILON_PX = 2;
/** The distance from the baseline to the middle of the em box in the page, in font sizes. */
const EM_MIDDLE = 0.3;
const MAX_TEXTS_PER_FACE = 1024;

/** The bounds of texts. They are in font units, and therefore the same for every size. */
const textBoxes = new WeakMap<ParsedFace, LruCache<string, GlyphBox | undefined>>();

export function certifiedInk({ face, faceStyle }: FontEntry, text: string, style: TextRunStyle): InkBounds | undefined {
  const { tags, typo, unitsPerEm } = face.facts;
  const size = style.fontSizePx;
  if (!Number.isFinite(size) || size <= 0 || styleCode(faceStyle) !== styleCode(style)) return undefined;
  if (!typo || typo.ascender <= 0 || typo.descender > 0 || UNCERTAIN_TABLES.some((tag) => tags.has(tag)))
    return undefined;
  const kerning = style.kerning !== false;
  const boxes = getOrCreate(textBoxes, face, () => new LruCache(MAX_TEXTS_PER_FACE));
  const box = boxes.getOrCreate(`${Number(kerning)}${text}`, () => textBox(face.defaultInstance, text, kerning));
  if (!box) return undefined;
  const scale = size / unitsPerEm;
  const middle = (typo.ascender + typo.descender) / (2 * (typo.ascender - typo.descender));
  return {
    x0: box.xMin * scale,
    y0: 0 - box.yMax * scale,
    x1: box.xMax * scale,
    y1: 0 - box.yMin * scale,
    baselineDeltaPx: size * (middle - EM_MIDDLE),
    epsilonPx: EPSILON_PX,
  };
}

function textBox(instance: FaceInstance, text: string, kerning: boolean): GlyphBox | undefined {
  if (!text.trim() || hasComplexScript(text) || UNCERTAIN_TEXT_RE.test(text)) return undefined;
  const ids = Array.from(text, (char) => instance.glyphOf(char.codePointAt(0) ?? 0));
  if (ids.includes(MISSING_GLYPH)) return undefined;
  const glyphs = kerning
    ? instance.shape(text)
    : ids.map((id) => ({ id, advance: instance.advanceOf(id), dx: 0, dy: 0 }));
  return unitedBoxes(instance, glyphs);
}

function unitedBoxes(instance: FaceInstance, glyphs: readonly PlacedGlyph[]): GlyphBox | undefined {
  const union = { xMin: Infinity, yMin: Infinity, xMax: -Infinity, yMax: -Infinity };
  let pen = 0;
  for (const { id, advance, dx, dy } of glyphs) {
    const box = instance.boxOf(id);
    if (!box) return undefined;
    if (hasArea(box)) {
      union.xMin = Math.min(union.xMin, pen + dx + box.xMin);
      union.xMax = Math.max(union.xMax, pen + dx + box.xMax);
      union.yMin = Math.min(union.yMin, dy + box.yMin);
      union.yMax = Math.max(union.yMax, dy + box.yMax);
    }
    pen += advance;
  }
  return hasArea(union) ? union : undefined;
}

function hasArea({ xMin, yMin, xMax, yMax }: GlyphBox): boolean {
  return xMax > xMin && yMax > yMin;
}
