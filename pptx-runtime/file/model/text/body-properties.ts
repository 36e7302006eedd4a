/** Reads the properties of an `a:bodyPr`, which placeholders inherit. */

import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { unlessEmpty } from "../../../../shared/index.ts";
import type { TextAnchor, TextAutofit, VerticalText } from "../records/text.ts";

/** The default insets: a tenth of an inch on the left and right, and half of that above and below. */
export const DEFAULT_BODY_INSETS: Readonly<Sides> = { l: 91440, t: 45720, r: 91440, b: 45720 };

export const ANCHOR_MAP: ReadonlyMap<string | undefined, TextAnchor> = new Map([
  ["t", "top"],
  ["ctr", "middle"],
  ["b", "bottom"],
]);

const VERTICAL_MODES: readonly VerticalText[] = [
  "eaVert",
  "mongolianVert",
  "vert",
  "vert270",
  "wordArtVert",
  "wordArtVertRtl",
];

/** The text direction from the `vert` of an `a:bodyPr` or a cell's `a:tcPr`; undefined for horizontal text. */
export function verticalText(vert: string | undefined): VerticalText | undefined {
  return VERTICAL_MODES.find((mode) => mode === vert);
}

/** The kind of autofit. Undefined if there is none in the XML. */
export function statedAutofit(bodyPr: XmlElement | undefined): TextAutofit | undefined {
  if (bodyPr?.child("a:normAutofit")) return "shrink";
  if (bodyPr?.child("a:spAutoFit")) return "resize";
  return bodyPr?.child("a:noAutofit") && "none";
}

/** The insets. Undefined if there are none in the XML. */
export function statedInsets(bodyPr: XmlElement | undefined): Partial<Sides> | undefined {
  if (!bodyPr) return undefined;
  return unlessEmpty({ l: bodyPr.int("lIns"), t: bodyPr.int("tIns"), r: bodyPr.int("rIns"), b: bodyPr.int("bIns") });
}
