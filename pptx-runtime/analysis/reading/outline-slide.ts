/**
 * Summarises a slide from its model. The workspace creates this record, and the overview of the presentation displays
 * it.
 */
import type { ElementType, EmuRect, FillModel, TextAutofit } from "../../file/index.ts";

export interface OutlineFill {
  readonly type: FillModel["type"];
  readonly color?: string;
  /** The number of a gradient's stops. */
  readonly stops?: number;
}

export interface OutlineText {
  readonly autofit: TextAutofit;
  readonly fontScale: number;
  readonly paragraphs: { runs: { text: string; fontSize?: number; color?: string }[] }[];
}

/** Lengths in EMU. */
export interface OutlineElement {
  readonly id: string;
  readonly type: ElementType;
  readonly box: EmuRect;
  readonly fill?: OutlineFill;
  readonly stroke?: { readonly fill: OutlineFill; readonly width: number };
  readonly text?: OutlineText;
}

export interface OutlineSlide {
  readonly background?: OutlineFill;
  /** The elements at the top level. */
  readonly elements: OutlineElement[];
}
