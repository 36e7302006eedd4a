import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { insertChildAfter, removeChildren, rewriteElement, xmlTag } from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { fromFraction } from "../units.ts";

/** The value for a side. Undefined if it is zero or invalid. */
function cropSide(fraction = 0): number | undefined {
  return fromFraction(clamp(fraction, 0, 1)) || undefined;
}

/** The crop of an image, with the fraction that is cut off at each side. */
export function srcRectXml(crop: Partial<Sides>): string {
  return xmlTag("a:srcRect", { l: cropSide(crop.l), t: cropSide(crop.t), r: cropSide(crop.r), b: cropSide(crop.b) });
}

/** Replaces a picture's crop. Null removes it. */
export function patchPictureSrcRect(xml: string, crop: Partial<Sides> | null): string {
  return rewriteElement(xml, "p:blipFill", (blipFill) => {
    const uncropped = removeChildren(blipFill, ["a:srcRect"]);
    return crop ? insertChildAfter(uncropped, ["a:blip"], srcRectXml(crop)) : uncropped;
  });
}
