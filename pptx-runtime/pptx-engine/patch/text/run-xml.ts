/** Runs, line breaks and fields written from the model. */
import type { RunModel } from "../../model/index.ts";
import { escapeXmlText, newGuid, type XmlAttributes, xmlTag } from "../../xml/index.ts";
import { opaqueColorXml } from "../paint/color.ts";
import { gsLstXml, linearShadeXml } from "../paint/gradient.ts";
import { fromPercent, fromPoints, whole } from "../units.ts";
import { type FontSlots, familySlots, slotsXml } from "./font-slots.ts";
import { runEffectLstXml } from "./run-effects.ts";
import { hlinkXml } from "./run-link.ts";

export function isSoftBreakRun(run: RunModel): boolean {
  return run.text === "\n" && !run.field;
}

/** The attributes of a new `a:rPr`: what the run states itself. */
export function runAttributes(run: RunModel): XmlAttributes {
  return {
    sz: run.fontSizeImplicit ? undefined : fromPoints(run.fontSize),
    b: run.bold ? 1 : undefined,
    i: run.italic ? 1 : undefined,
    u: run.underline && !run.underlineImplicit ? (run.underlineStyle ?? "sng") : undefined,
    strike: run.strike ? (run.strikeStyle ?? "sngStrike") : undefined,
    spc: fromPoints(run.letterSpacing || undefined),
    kern: fromPoints(run.kern),
    baseline: fromPercent(run.baseline || undefined),
  };
}

function flagValue(on: boolean | undefined): number | undefined {
  return on === undefined ? undefined : Number(on);
}

/** Bold and italic as the model has them, off included. */
export function emphasisAttributes({ bold, italic }: RunModel): XmlAttributes {
  return { b: flagValue(bold), i: flagValue(italic) };
}

function outlineXml({ outline }: RunModel): string {
  return outline ? xmlTag("a:ln", { w: whole(outline.widthEmu) }, opaqueColorXml("a:solidFill", outline.color)) : "";
}

function fillXml({ gradient, color, colorInherited }: RunModel): string {
  if (!gradient) return color && !colorInherited ? opaqueColorXml("a:solidFill", color) : "";
  const shade = gradient.angle === undefined ? "" : linearShadeXml(gradient.angle);
  return xmlTag("a:gradFill", {}, gsLstXml(gradient.stops) + shade);
}

function runSlots(run: RunModel): FontSlots {
  const stated = { latin: run.latinFont, ea: run.eaFont, cs: run.csFont };
  const family = run.fontImplicit ? undefined : run.fontFamily;
  if (run.eaFontExplicit) {
    return family && run.fontFamilyExplicit !== false ? { ...familySlots(family), ea: run.eaFont } : stated;
  }
  return family && !stated.latin && !stated.ea && !stated.cs ? familySlots(family) : stated;
}

function rPrContent(run: RunModel): string {
  const highlight = run.highlight ? opaqueColorXml("a:highlight", run.highlight) : "";
  return outlineXml(run) + fillXml(run) + runEffectLstXml(run) + highlight + slotsXml(runSlots(run)) + hlinkXml(run);
}

/** A run with the given `a:rPr` attributes. Outside a field, every line feed becomes an `a:br`. */
export function runXml(run: RunModel, attributes: XmlAttributes): string {
  if (isSoftBreakRun(run)) return "<a:br/>";
  const rPr = xmlTag("a:rPr", attributes, rPrContent(run));
  const content = (text: string) => `${rPr}<a:t>${escapeXmlText(text)}</a:t>`;
  if (run.field) return xmlTag("a:fld", { id: newGuid(), type: run.field }, content(run.text));
  const lines = run.text.split("\n");
  return lines.map((line) => (line || lines.length === 1 ? xmlTag("a:r", {}, content(line)) : "")).join("<a:br/>");
}

export function generateRunXml(run: RunModel): string {
  return runXml(run, runAttributes(run));
}
