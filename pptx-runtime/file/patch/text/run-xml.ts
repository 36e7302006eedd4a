/** Writes runs, line breaks and fields from the model. */
import { escapeXmlText, type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import type { GlowModel, RunModel, ShadowModel } from "../../model/index.ts";
import { newGuid } from "../../xml/index.ts";
import { opaqueColorXml, srgbClrXml } from "../paint/color.ts";
import { gsLstXml, linearShadeXml } from "../paint/gradient.ts";
import { fromDegrees, fromFontSize, fromFraction, fromPercent, fromPoints, whole } from "../units.ts";
import { type FontSlots, familySlots, slotsXml } from "./font-slots.ts";
import { hlinkXml } from "./run-link.ts";

export function isSoftBreakRun(run: RunModel): boolean {
  return run.text === "\n" && !run.field;
}

/** Splits a run at its line feeds into runs and line breaks. A field keeps its line feeds. */
export function splitAtLineFeeds(run: RunModel): RunModel[] {
  if (run.field || !run.text.includes("\n")) return [run];
  return run.text.split(/(\n)/).flatMap((text) => (text ? { ...run, text } : []));
}

/** The value for the underline. A link is underlined by default, so it needs a value if it isn't. */
function underlineValue({ underline, underlineImplicit, underlineStyle }: RunModel): string | undefined {
  if (underlineImplicit) return underline === false ? "none" : undefined;
  return underline ? (underlineStyle ?? "sng") : undefined;
}

/** The attributes of a new `a:rPr`: the properties of the run itself. */
export function runAttributes(run: RunModel): XmlAttributes {
  return {
    sz: run.fontSizeImplicit ? undefined : fromFontSize(run.fontSize),
    b: run.bold ? 1 : undefined,
    i: run.italic ? 1 : undefined,
    u: underlineValue(run),
    strike: run.strike ? (run.strikeStyle ?? "sngStrike") : undefined,
    spc: fromPoints(run.letterSpacing || undefined),
    kern: fromPoints(run.kern),
    baseline: fromPercent(run.baseline || undefined),
  };
}

function flagValue(on: boolean | undefined): number | undefined {
  return on === undefined ? undefined : Number(on);
}

/** Bold and italic as in the model, even if they are off. */
function emphasisAttributes({ bold, italic }: RunModel): XmlAttributes {
  return { b: flagValue(bold), i: flagValue(italic) };
}

function outlineXml({ outline }: RunModel): string {
  return outline ? xmlTag("a:ln", { w: whole(outline.widthEmu) }, opaqueColorXml("a:solidFill", outline.color)) : "";
}

function runFillXml({ gradient, color, colorInherited }: RunModel): string {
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
  const underline = run.underlineColor ? `<a:uFill>${opaqueColorXml("a:solidFill", run.underlineColor)}</a:uFill>` : "";
  const paint = outlineXml(run) + runFillXml(run) + runEffectLstXml(run) + highlight + underline;
  return paint + slotsXml(runSlots(run)) + hlinkXml(run);
}

/** The XML of a run with these `a:rPr` attributes. Every line feed becomes an `a:br`, except in a field. */
function runXml(run: RunModel, attributes: XmlAttributes): string {
  const rPr = xmlTag("a:rPr", attributes, rPrContent(run));
  const content = ({ text }: RunModel) => `${rPr}<a:t>${escapeXmlText(text)}</a:t>`;
  if (run.field) return xmlTag("a:fld", { id: newGuid(), type: run.field }, content(run));
  return splitAtLineFeeds(run)
    .map((piece) => (isSoftBreakRun(piece) ? "<a:br/>" : xmlTag("a:r", {}, content(piece))))
    .join("");
}

export function generateRunXml(run: RunModel): string {
  return runXml(run, runAttributes(run));
}

/** A run's XML that also has "not bold", "not italic" and the capitals explicitly, since the shape may have others. */
export function restatedRunXml(run: RunModel): string {
  return runXml(run, { ...runAttributes(run), ...emphasisAttributes(run), cap: run.cap });
}

function effectLength(emu: number): number {
  return Math.max(0, whole(emu));
}

function glowXml({ radius, color }: GlowModel): string {
  return xmlTag("a:glow", { rad: effectLength(radius) }, srgbClrXml(color));
}

function shadowXml(shadow: ShadowModel): string {
  const { blurRad, dist, dirDeg, sx, sy, kxDeg, kyDeg } = shadow;
  const color = srgbClrXml(shadow.color);
  const cast = {
    blurRad: blurRad ? effectLength(blurRad) : undefined,
    dist: dist ? effectLength(dist) : undefined,
    dir: fromDegrees(((dirDeg % 360) + 360) % 360),
  };
  if (shadow.inner) return xmlTag("a:innerShdw", cast, color);
  const perspective = {
    sx: sx === 1 ? undefined : fromFraction(sx),
    sy: sy === 1 ? undefined : fromFraction(sy),
    kx: fromDegrees(kxDeg || undefined),
    ky: fromDegrees(kyDeg || undefined),
    algn: shadow.algn || undefined,
  };
  return xmlTag("a:outerShdw", { ...cast, ...perspective, rotWithShape: 0 }, color);
}

/** The glow, shadow and reflection of a run that is written from the model. */
function runEffectLstXml({ glow, shadow, reflection }: RunModel): string {
  const effects =
    (glow ? glowXml(glow) : "") + (shadow ? shadowXml(shadow) : "") + (reflection ? "<a:reflection/>" : "");
  return effects && xmlTag("a:effectLst", {}, effects);
}
