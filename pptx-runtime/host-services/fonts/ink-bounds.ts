/** The true extent of a text's glyphs, given only where the page is sure to draw those very outlines. */
import { getOrCreate, LruCache } from "../../../shared/index.ts";
import type { InkBounds, TextRunStyle } from "../../render/index.ts";
import { type FaceInstance, type GlyphBox, MISSING_GLYPH, type PlacedGlyph } from "./face-instance.ts";
import type { FontEntry } from "./font-entry.ts";
import { styleCode } from "./font-key.ts";
import { hasComplexScript } from "./harfbuzz-shaper.ts";
import type { ParsedFace } from "./parsed-face.ts";

/** Characters whose drawing a font's plain outlines do not foretell. */
const UNCERTAIN_TEXT_RE = /[\p{M}\p{Extended_Pictographic}\r\n\t]|\u200d/u;
/** Variable and colour fonts. */
const UNCERTAIN_TABLES = ["fvar", "COLR", "CPAL", "CBDT", "sbix", "SVG "];
/** Allows for the page's hinting and pixel snapping. */
const EPSILON_PX = 2;
/** The page centres the em box this far above the layout's baseline. */
const EM_MIDDLE = 0.3;
const MAX_TEXTS_PER_FACE = 1024;

/** In font units, so that one box serves every size and zoom. */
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
