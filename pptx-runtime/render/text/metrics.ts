/** The interface for measuring text, which the layout and chart labels use. Lengths are pixels of the render tree. */
import type { FontScriptHint } from "../../../ooxml/drawing/portable.ts";
import type { InkBox } from "../tree/index.ts";

export interface TextRunStyle {
  /** The font family. In a comma-separated list, the first entry counts. */
  fontFamily: string;
  /** The run's families for Latin and East Asian text, where they differ from `fontFamily`. */
  latinFont?: string;
  eaFont?: string;
  /** The script for which to pick a substitute when the family is missing. */
  substScript?: FontScriptHint;
  fontSizePx: number;
  bold: boolean;
  italic: boolean;
  /** Whether kerning is applied, which is the default. */
  kerning?: boolean;
}

export interface StyleMetrics {
  ascent: number;
  /** The depth below the baseline, as a positive number. */
  descent: number;
  lineHeight: number;
  externalLeading?: number;
}

/** The exact bounds of a text's glyphs, relative to the start of the baseline. y points down. */
export interface InkBounds extends InkBox {
  /** The distance from the layout's baseline down to the one on which the page draws the glyphs. */
  baselineDeltaPx: number;
  /** The uncertainty of the box. */
  epsilonPx: number;
}

export interface TextMetrics {
  metrics(style: TextRunStyle): StyleMetrics;
  /** The advance width of a text set in one style. */
  measure(text: string, style: TextRunStyle): number;
  /** The family with which the text will really be drawn. */
  displayFamily?(style: TextRunStyle, text: string): string;
  /** Whether another font is used because the family is missing. */
  substituted?(style: TextRunStyle): boolean;
  /**
   * The bounds of a run's glyphs. An exception counts as no answer, and so do bounds that aren't finite or have a
   * negative size.
   */
  runInkBounds?(text: string, style: TextRunStyle): InkBounds | undefined;
}
