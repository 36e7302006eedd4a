import type { CustomGeometryModel, Sides } from "../../../../ooxml/drawing/portable.ts";
import type { EmuRect, ParagraphModel } from "../../model/index.ts";

/** The request for a new shape, text box, freeform or line. A line only uses `offset` and `stroke`. */
export interface NewElementSpec {
  /**
   * The element's kind: one of `LINE_KINDS`, "textbox", "freeform" together with `customGeometry`, or else a preset
   * geometry's name.
   */
  kind: string;
  offset: EmuRect;
  paragraphs?: ParagraphModel[];
  /** The colour as six hexadecimal digits, or eight with alpha. */
  fillColor?: string;
  stroke?: NewStroke;
  bodyPr?: NewBodyProperties;
  customGeometry?: CustomGeometryModel;
}

export interface NewStroke {
  /** The colour as six hexadecimal digits. */
  color: string;
  widthEmu: number;
}

export interface NewBodyProperties {
  wrap?: "square" | "none";
  anchor?: "t" | "ctr" | "b";
  insetsEmu?: Sides;
}
