import { compact } from "../../../shared/index.ts";
import type { StyleMetrics } from "../../render/index.ts";
import { type FaceInstance, MISSING_GLYPH } from "./face-instance.ts";
import type { ParsedFace } from "./parsed-face.ts";
import type { VerticalMetrics } from "./sfnt/face-facts.ts";

/** A face with the weight of a run. Its results are in pixels. */
export class MeasuringFont {
  readonly #unitsPerEm: number;
  readonly #vertical: VerticalMetrics;
  readonly #instance: FaceInstance;
  readonly #kerns: boolean;

  constructor(face: ParsedFace, family: string, bold: boolean) {
    const { unitsPerEm, hhea, win } = face.facts;
    const weighted = face.instantiateWeight(bold);
    this.#unitsPerEm = unitsPerEm;
    // Carlito replaces Calibri, whose line height depends on the Windows metrics.
    this.#vertical = /^carlito/i.test(family) && win?.ascender ? win : hhea;
    this.#instance = weighted ?? face.defaultInstance;
    this.#kerns = !weighted;
  }

  metrics(sizePx: number): StyleMetrics {
    const { ascender, descender, lineGap } = this.#vertical;
    const scale = sizePx / this.#unitsPerEm;
    const ascent = ascender * scale;
    const descent = Math.abs(descender) * scale;
    const leading = lineGap * scale;
    return compact({
      ascent,
      descent,
      lineHeight: ascent + descent,
      externalLeading: leading > 0 ? leading : undefined,
    });
  }

  /** The sum of the glyphs' widths and their kerning. Undefined if the face doesn't have all characters. */
  advanceWidth(text: string, sizePx: number, kerning: boolean): number | undefined {
    const instance = this.#instance;
    let units = 0;
    let previous: number | undefined;
    for (const char of text) {
      const codePoint = char.codePointAt(0) ?? 0;
      const glyph = instance.glyphOf(codePoint);
      if (glyph === MISSING_GLYPH) return undefined;
      units += instance.advanceOf(glyph);
      if (kerning && this.#kerns && previous !== undefined) units += instance.kerningOf(previous, codePoint);
      previous = codePoint;
    }
    return (units * sizePx) / this.#unitsPerEm;
  }
}
