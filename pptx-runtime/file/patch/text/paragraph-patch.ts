/** Writes paragraph formats. Only the attributes and children of `a:pPr` that the dirty flags mention are changed. */

import {
  insertChildAfter,
  ownChild,
  ownChildrenXml,
  patchAttrs,
  removeChildren,
  rewriteChildren,
  withEndTag,
} from "../../../../ooxml/index.ts";
import type { ParagraphModel, PPrDirtyFlags, ShapeElement } from "../../model/index.ts";
import { whole } from "../units.ts";
import { alignValue, buildPPrGroup, PPR_GROUPS, type PPrGroup } from "./paragraph-xml.ts";
import { paragraphsOf, rewriteParagraphs } from "./paragraphs.ts";

const GROUP_TAGS: Readonly<Record<PPrGroup, readonly string[]>> = {
  lnSpc: ["a:lnSpc"],
  spcBef: ["a:spcBef"],
  spcAft: ["a:spcAft"],
  bullet: [
    "a:buClrTx",
    "a:buClr",
    "a:buSzTx",
    "a:buSzPct",
    "a:buSzPts",
    "a:buFontTx",
    "a:buFont",
    "a:buNone",
    "a:buAutoNum",
    "a:buChar",
    "a:buBlip",
  ],
};

function patchedPPrGroup(pPr: string, group: PPrGroup, paragraph: ParagraphModel, flags: PPrDirtyFlags): string {
  // An edit that replaces the picture of a bullet removes it from the model and adds another bullet.
  const replaced = paragraph.bullet && !paragraph.bullet.mediaRef;
  const keepsPicture = group === "bullet" && !replaced && ownChild(pPr, ["a:buBlip"]);
  if (flags[group] && !keepsPicture) return buildPPrGroup(paragraph, group);
  return ownChildrenXml(pPr, GROUP_TAGS[group]).join("");
}

function patchPPr(pPr: string, paragraph: ParagraphModel, flags: PPrDirtyFlags): string {
  const groups = PPR_GROUPS.map((group) => patchedPPrGroup(pPr, group, paragraph, flags)).join("");
  const others = removeChildren(withEndTag(pPr), Object.values(GROUP_TAGS).flat());
  return patchAttrs(insertChildAfter(others, [], groups), {
    ...(flags.align && { algn: alignValue(paragraph) ?? null }),
    // The direction is always written, since the layout may have the opposite one.
    ...(flags.rtl && { rtl: paragraph.rtl ? 1 : 0 }),
    ...(flags.level && { lvl: paragraph.level && paragraph.level > 0 ? paragraph.level : null }),
    ...(flags.indents && { marL: whole(paragraph.marL) ?? null, indent: whole(paragraph.indent) ?? null }),
  });
}

function patchParagraphPPrXml(xml: string, paragraph: ParagraphModel, flags: PPrDirtyFlags): string {
  const withPPr = ownChild(xml, ["a:pPr"]) ? xml : insertChildAfter(xml, [], "<a:pPr/>");
  return rewriteChildren(withPPr, ["a:pPr"], (pPr) => patchPPr(pPr, paragraph, flags));
}

/**
 * Writes the formats of all paragraphs. Null if the paragraphs in the XML aren't those of the model, in which case the
 * caller writes the whole text body.
 */
export function patchElementPPr(element: Pick<ShapeElement, "text">, xml: string, flags: PPrDirtyFlags): string | null {
  const paragraphs = element.text?.paragraphs ?? [];
  if (paragraphs.length === 0 || paragraphsOf(xml).length !== paragraphs.length) return null;
  return rewriteParagraphs(xml, paragraphs, (paragraphXml, paragraph, index) =>
    (flags.paraIndices?.includes(index) ?? true) ? patchParagraphPPrXml(paragraphXml, paragraph, flags) : paragraphXml,
  );
}
