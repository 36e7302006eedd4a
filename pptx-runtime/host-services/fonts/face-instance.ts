import type { Face, Feature, Font, Buffer as GlyphBuffer } from "harfbuzzjs";
import { getOrCreate } from "../../../shared/index.ts";
import type { FontEngine } from "./font-engine.ts";
import type { PairKerning } from "./sfnt/kern-table.ts";

export const MISSING_GLYPH = 0;

/** A glyph of a laid-out text, in font units with y upward. */
export interface PlacedGlyph {
  readonly id: number;
  readonly advance: number;
  readonly dx: number;
  readonly dy: number;
}

export interface GlyphBox {
  readonly xMin: number;
  readonly yMin: number;
  readonly xMax: number;
  readonly yMax: number;
}

/** The font features that can replace the two glyphs of a pair instead of moving them. */
const SUBSTITUTING_FEATURES = ["liga", "clig", "calt", "rlig", "ccmp", "locl"];

/** A face with fixed variation settings. Its results are in font units, and cached. */
export class FaceInstance {
  readonly #engine: FontEngine;
  readonly #font: Font;
  readonly #buffer: GlyphBuffer;
  readonly #kernTable: PairKerning | undefined;
  readonly #noSubstitution: Feature[];
  readonly #noKerning: Feature;
  readonly #glyphs = new Map<number, number>();
  readonly #advances = new Map<number, number>();
  readonly #boxes = new Map<number, GlyphBox | undefined>();
  readonly #kernings = new Map<number, number>();

  constructor(engine: FontEngine, face: Face, axes: Readonly<Record<string, number>>, kernTable?: PairKerning) {
    this.#engine = engine;
    this.#kernTable = kernTable;
    this.#font = new engine.Font(face);
    this.#font.setVariations(Object.entries(axes).map(([tag, value]) => new engine.Variation(tag, value)));
    this.#buffer = new engine.Buffer();
    this.#noSubstitution = SUBSTITUTING_FEATURES.map((tag) => new engine.Feature(tag, 0));
    this.#noKerning = new engine.Feature("kern", 0);
  }

  glyphOf(codePoint: number): number {
    return getOrCreate(this.#glyphs, codePoint, () => this.#font.nominalGlyph(codePoint) ?? MISSING_GLYPH);
  }

  advanceOf(glyph: number): number {
    return getOrCreate(this.#advances, glyph, () => this.#font.glyphHAdvance(glyph));
  }

  boxOf(glyph: number): GlyphBox | undefined {
    return getOrCreate<number, GlyphBox | undefined>(this.#boxes, glyph, () => {
      const extents = this.#font.glyphExtents(glyph);
      if (!extents) return undefined;
      const { xBearing, yBearing, width, height } = extents;
      return { xMin: xBearing, yMin: yBearing + height, xMax: xBearing + width, yMax: yBearing };
    });
  }

  /** The kerning between two neighbouring code points. */
  kerningOf(left: number, right: number): number {
    return getOrCreate(this.#kernings, left * 0x110000 + right, () => {
      const pair = String.fromCodePoint(left, right);
      const plain = this.#shapeWith(pair, [...this.#noSubstitution, this.#noKerning]);
      return totalAdvance(this.shape(pair, this.#noSubstitution)) - totalAdvance(plain);
    });
  }

  /** Lays out a text as a single segment. Its script and direction are detected automatically. */
  shape(text: string, features: Feature[] = []): PlacedGlyph[] {
    const kernTable = this.#kernTable;
    if (!kernTable) return this.#shapeWith(text, features);
    return this.#shapeWith(text, [...features, this.#noKerning]).map((glyph, i, glyphs) => {
      const next = glyphs[i + 1];
      return next ? { ...glyph, advance: glyph.advance + kernTable(glyph.id, next.id) } : glyph;
    });
  }

  #shapeWith(text: string, features: Feature[]): PlacedGlyph[] {
    const buffer = this.#buffer;
    buffer.reset();
    buffer.addText(text);
    buffer.guessSegmentProperties();
    this.#engine.shape(this.#font, buffer, features);
    const infos = buffer.getGlyphInfos();
    return buffer.getGlyphPositions().map(({ xAdvance, xOffset, yOffset }, i) => ({
      id: infos[i]?.codepoint ?? MISSING_GLYPH,
      advance: xAdvance,
      dx: xOffset,
      dy: yOffset,
    }));
  }
}

export function totalAdvance(glyphs: readonly PlacedGlyph[]): number {
  return glyphs.reduce((sum, { advance }) => sum + advance, 0);
}
