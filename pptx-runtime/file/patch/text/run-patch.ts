/** Rewrites an `a:r` or `a:fld` from its model. Everything that isn't in the model keeps its bytes. */
import { resolveColorNode } from "../../../../ooxml/drawing/portable.ts";
import {
  escapeXmlText,
  findElement,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  parseXml,
  patchAttrs,
  removeChildren,
  replaceInner,
  replaceSpan,
  rewriteChildren,
  setAttr,
  sliceSpan,
  type XmlAttributes,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { RunModel } from "../../model/index.ts";
import { hex6, opaqueColorXml } from "../paint/color.ts";
import { FILL_TAGS } from "../paint/fill.ts";
import { patchEaSlot, patchFontSlots } from "./font-slots.ts";
import { patchRunHlink } from "./run-link.ts";
import { runAttributes } from "./run-xml.ts";

/** Whether to write the font family. This is only the case if an edit has set it. */
function writesFontFamily(run: RunModel): boolean {
  if (run.latinFont || run.fontImplicit) return false;
  return run.eaFontExplicit ? run.fontFamilyExplicit !== false : !run.eaFont;
}

/**
 * Bold and italic. Inherited values aren't written, since later changes of the master or the table style would have no
 * effect then.
 */
function emphasisAttributes(rPr: string, { bold, italic, inheritedBold, inheritedItalic }: RunModel): XmlAttributes {
  const stated = (name: string, on?: boolean, inherited?: boolean) =>
    on === undefined || (on === inherited && getAttr(rPr, name) === undefined) ? undefined : Number(on);
  return { b: stated("b", bold, inheritedBold), i: stated("i", italic, inheritedItalic) };
}

/** Changes the attributes. Underline, strike and baseline are only switched off if the run itself has them. */
function patchRunAttributes(rPr: string, run: RunModel): string {
  const { u, strike, baseline, sz } = runAttributes(run);
  const off = (name: string, value: string) => (getAttr(rPr, name) === undefined ? undefined : value);
  return patchAttrs(rPr, {
    ...emphasisAttributes(rPr, run),
    u: u ?? (run.underline ? undefined : off("u", "none")),
    strike: strike ?? off("strike", "noStrike"),
    baseline: baseline ?? off("baseline", "0"),
    sz,
  });
}

function patchRunProps(rPr: string, run: RunModel): string {
  let result = patchRunAttributes(rPr, run);
  if (run.color && !run.colorFollowsTheme) result = patchRunColor(result, run.color);
  if (run.fontFamily && writesFontFamily(run)) result = patchFontSlots(result, run.fontFamily);
  if (run.eaFontExplicit) result = patchEaSlot(result, run.eaFont);
  return patchRunHlink(result, run);
}

function newRunProps(run: RunModel): string {
  const fill = run.color && !run.colorInherited ? opaqueColorXml("a:solidFill", run.color) : "";
  return patchRunProps(xmlTag("a:rPr", { ...runAttributes(run), ...emphasisAttributes("<a:rPr/>", run) }, fill), run);
}

/** The text of an `a:r`, `a:fld` or `a:br`, as the model has it. */
export function runText(xml: string): string {
  return xml.startsWith("<a:br") ? "\n" : (parseXml(xml).children[0]?.child("a:t")?.text ?? "");
}

function withText(xml: string, text: string): string {
  const span = findElement(xml, "a:t");
  const content = escapeXmlText(text);
  return span ? replaceInner(xml, span, content) : insertChildBefore(xml, [], xmlTag("a:t", {}, content));
}

export function patchRun(xml: string, run: RunModel): string {
  const result = runText(xml) === run.text ? xml : withText(xml, run.text);
  return ownChild(result, ["a:rPr"])
    ? rewriteChildren(result, ["a:rPr"], (rPr) => patchRunProps(rPr, run))
    : insertChildAfter(result, [], newRunProps(run));
}

function showsColor(rgbFill: string, color: string): boolean {
  return resolveColorNode(parseXml(rgbFill).child("a:solidFill"), undefined)?.startsWith(`#${hex6(color)}`) ?? false;
}

/** Changes a colour. The model has the result of its modifiers, so these are removed, except for transparency. */
function patchSrgbClr(srgbClr: string, color: string): string {
  const modifiers = ownChildren(srgbClr).flatMap(({ name }) => (name.startsWith("a:alpha") ? [] : name));
  return setAttr(removeChildren(srgbClr, modifiers), "val", hex6(color));
}

/**
 * Changes the colour of an existing run. Fills within other properties, such as the outline, aren't its colour. Unless
 * it is a solid RGB colour, the old fill is replaced as a whole. The alpha of the colour isn't written.
 */
function patchRunColor(rPr: string, color: string): string {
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
