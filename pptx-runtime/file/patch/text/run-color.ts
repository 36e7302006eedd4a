/** The colour of an existing run. Fills deeper in its properties (outline, underline) are not its colour. */

import {
  insertChildAfter,
  ownChild,
  ownChildren,
  parseXml,
  removeChildren,
  replaceSpan,
  rewriteChildren,
  setAttr,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import { resolveColorNode } from "../../model/index.ts";
import { hex6, opaqueColorXml } from "../paint/color.ts";
import { FILL_TAGS } from "../paint/fill.ts";

function showsColor(rgbFill: string, color: string): boolean {
  return resolveColorNode(parseXml(rgbFill).child("a:solidFill"), undefined)?.startsWith(`#${hex6(color)}`) ?? false;
}

/** The model holds the colour after its modifiers, so those that would change it again go; transparency stays. */
function patchSrgbClr(srgbClr: string, color: string): string {
  const modifiers = ownChildren(srgbClr).flatMap(({ name }) => (name.startsWith("a:alpha") ? [] : name));
  return setAttr(removeChildren(srgbClr, modifiers), "val", hex6(color));
}

/** Any fill of an `a:rPr` but a solid RGB one is replaced whole. The colour's alpha is not written. */
export function patchRunColor(rPr: string, color: string): string {
  const solidFill = opaqueColorXml("a:solidFill", color);
  const span = ownChild(rPr, FILL_TAGS);
  if (!span) return insertChildAfter(rPr, ["a:ln"], solidFill);
  const fill = sliceSpan(rPr, span);
  if (span.name !== "a:solidFill" || !ownChild(fill, ["a:srgbClr"])) return replaceSpan(rPr, span, solidFill);
  if (showsColor(fill, color)) return rPr;
  return replaceSpan(
    rPr,
    span,
    rewriteChildren(fill, ["a:srgbClr"], (srgbClr) => patchSrgbClr(srgbClr, color)),
  );
}
