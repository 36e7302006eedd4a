/** Rewriting one `a:r` or `a:fld` from its model. What the model doesn't know of it keeps its bytes. */

import {
  escapeXmlText,
  findElement,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  parseXml,
  patchAttrs,
  replaceInner,
  rewriteChildren,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { RunModel } from "../../model/index.ts";
import { opaqueColorXml } from "../paint/color.ts";
import { patchEaSlot, patchFontSlots } from "./font-slots.ts";
import { patchRunColor } from "./run-color.ts";
import { patchRunHlink } from "./run-link.ts";
import { emphasisAttributes, runAttributes } from "./run-xml.ts";

/** True only for a family that an edit set: a run as it was read never has its slots rewritten. */
function writesFontFamily(run: RunModel): boolean {
  if (run.latinFont || run.fontImplicit) return false;
  return run.eaFontExplicit ? run.fontFamilyExplicit !== false : !run.eaFont;
}

/** Underline, strike and baseline are switched off only where the run states them. */
function patchRunAttributes(rPr: string, run: RunModel): string {
  const { u, strike, baseline, sz } = runAttributes(run);
  const off = (name: string, value: string) => (getAttr(rPr, name) === undefined ? undefined : value);
  return patchAttrs(rPr, {
    ...emphasisAttributes(run),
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
  return patchRunProps(xmlTag("a:rPr", runAttributes(run), fill), run);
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
