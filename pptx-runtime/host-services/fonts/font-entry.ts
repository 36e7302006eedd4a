import type { FaceStyle } from "./font-key.ts";
import { MeasuringFont } from "./measuring-font.ts";
import type { ParsedFace } from "./parsed-face.ts";

/** The face that serves one family in one style. */
export interface FontEntry {
  readonly face: ParsedFace;
  readonly font: MeasuringFont;
  /** The family that the page draws with. */
  readonly family: string;
  /** The style that the face has in the page, which would synthesise any other. */
  readonly faceStyle: FaceStyle;
  readonly substituted: boolean;
}

export function fontEntry(face: ParsedFace, family: string, bold: boolean): FontEntry {
  return { face, font: new MeasuringFont(face, family, bold), family, faceStyle: face.facts.style, substituted: false };
}
