/** Reads runs. They are the most numerous records of a deck, so they are filled in place instead of being copied. */
import {
  resolveColor,
  resolveEaFontRef,
  resolveFontRef,
  scaledAttr,
  slideTextColor,
  statedAttr,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, EMU_PER_PX, HUNDREDTHS_PER_POINT, THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";
import { parseGlow, parseShadow } from "../drawing/effects.ts";
import { parseFill } from "../drawing/fill.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { LevelStyle } from "../records/inheritance.ts";
import type { RunModel } from "../records/text.ts";
import { CJK_RE, CS_RE, characterScript, SYMBOL_TEXT_RE, scriptHint } from "./scripts.ts";

const LATIN = { element: "a:latin", field: "latinFont" } as const;
const EAST_ASIAN = { element: "a:ea", field: "eaFont" } as const;
const COMPLEX = { element: "a:cs", field: "csFont" } as const;

const TYPEFACE_FIELDS = [LATIN, EAST_ASIAN, COMPLEX] as const;

const DEFAULT_OUTLINE_WIDTH = EMU_PER_PX;

/** Reads an `a:r` or an `a:fld`. */
export function parseRun(r: XmlElement, ctx: SlideParseContext, inherited?: LevelStyle): RunModel {
  const run = styledRun(r.child("a:t")?.text ?? "", r.child("a:rPr"), ctx, inherited);
  const field = r.attr("type");
  if (field) run.field = field;
  return run;
}

/** Reads an `a:br`. Its format determines the height of an empty line, and the look of text that is typed there. */
export function parseBreak(br: XmlElement, ctx: SlideParseContext, inherited?: LevelStyle): RunModel {
  return styledRun("\n", br.child("a:rPr"), ctx, inherited);
}

/** A run of `text` with the given properties. Missing ones have the paragraph's defaults. */
export function styledRun(
  text: string,
  rPr: XmlElement | undefined,
  ctx: SlideParseContext,
  inherited: LevelStyle | undefined,
): RunModel {
  const { bold: inheritedBold = false, italic: inheritedItalic = false } = inherited ?? {};
  const [bold, italic] = [rPr?.flag("b"), rPr?.flag("i")];
  const run: RunModel = { text, bold: bold ?? inheritedBold, italic: italic ?? inheritedItalic, underline: false };
  if (bold === undefined) run.inheritedBold = inheritedBold;
  if (italic === undefined) run.inheritedItalic = inheritedItalic;
  const cap = rPr?.attr("cap") ?? inherited?.cap;
  if (cap && cap !== "none") run.cap = cap;
  if (rPr) addHyperlink(run, rPr, ctx);
  addLines(run, rPr, inherited);
  if (rPr) {
    addSpacing(run, rPr);
    if (rPr.children.length > 0) addPaintAndEffects(run, rPr, ctx);
  }
  addFont(run, rPr, ctx, inherited);
  addColor(run, rPr, ctx, inherited);
  if (!run.shadow && inherited?.shadow) run.shadow = { ...inherited.shadow };
  return run;
}

/** Reads a link. One without a relationship is only an action, and only affects the text's look. */
function addHyperlink(run: RunModel, rPr: XmlElement, ctx: SlideParseContext): void {
  const link = rPr.child("a:hlinkClick");
  const id = link?.attr("r:id");
  if (!link || !id) return;
  const fields = {
    hyperlinkRId: id,
    hyperlink: ctx.hlinkRels?.get(id) || undefined,
    hyperlinkAction: link.attr("action") || undefined,
    hyperlinkTooltip: link.attr("tooltip") || undefined,
  };
  Object.assign(run, compact(fields));
}

/** Whether a run looks like a link. Links within the show, such as to the next slide, have no relationship. */
function looksLinked(run: RunModel, rPr: XmlElement | undefined): boolean {
  const link = rPr?.child("a:hlinkClick");
  const action = link?.attr("r:id") ? undefined : link?.attr("action");
  return run.hyperlink !== undefined || (action !== undefined && /^ppaction:\/\/(?!noaction)./.test(action));
}

function addLines(run: RunModel, rPr: XmlElement | undefined, inherited: LevelStyle | undefined): void {
  const underline = rPr?.attr("u");
  if (underline === undefined && (inherited?.underline || looksLinked(run, rPr))) {
    run.underline = true;
    run.underlineImplicit = true;
  } else if (underline !== undefined && underline !== "none") {
    run.underline = true;
    run.underlineStyle = underline;
  }
  const strike = rPr?.attr("strike");
  if (strike !== undefined && strike !== "noStrike") {
    run.strike = true;
    run.strikeStyle = strike;
  }
}

function addSpacing(run: RunModel, rPr: XmlElement): void {
  const letterSpacing = scaledAttr(rPr, "spc", HUNDREDTHS_PER_POINT);
  if (letterSpacing !== undefined) run.letterSpacing = letterSpacing;
  const kern = statedAttr(rPr, "kern", HUNDREDTHS_PER_POINT);
  if (kern !== undefined) run.kern = kern;
  const baseline = scaledAttr(rPr, "baseline", THOUSANDTHS_PER_PERCENT);
  if (baseline !== undefined) run.baseline = baseline;
}

function addPaintAndEffects(run: RunModel, rPr: XmlElement, ctx: SlideParseContext): void {
  const highlight = resolveColor(rPr.child("a:highlight"), ctx);
  if (highlight) run.highlight = highlight;

  const underlineColor = resolveColor(rPr.at("a:uFill", "a:solidFill") ?? rPr.at("a:uLn", "a:solidFill"), ctx);
  if (underlineColor) run.underlineColor = underlineColor;

  const ln = rPr.child("a:ln");
  const outlineColor = resolveColor(ln?.child("a:solidFill"), ctx);
  if (outlineColor) run.outline = { color: outlineColor, widthEmu: ln?.int("w") ?? DEFAULT_OUTLINE_WIDTH };

  if (rPr.child("a:noFill")) run.hollow = true;

  const hasFill = rPr.given("a:gradFill") ?? rPr.child("a:blipFill") ?? rPr.child("a:pattFill");
  const fill = hasFill && parseFill(rPr, ctx);
  if (fill?.type === "gradient") run.gradient = compact({ stops: fill.stops, angle: fill.angle });
  if (fill?.type === "image" || fill?.type === "pattern") run.texture = fill;

  const shadow = parseShadow(rPr, ctx);
  if (shadow) run.shadow = shadow;
  const glow = parseGlow(rPr, ctx);
  if (glow) run.glow = glow;
  if (rPr.child("a:effectLst")?.child("a:reflection")) run.reflection = true;
}

function addFont(run: RunModel, rPr: XmlElement | undefined, ctx: SlideParseContext, inherited?: LevelStyle): void {
  for (const { element, field } of TYPEFACE_FIELDS) {
    const typeface = rPr?.child(element)?.attr("typeface");
    if (typeface) run[field] = typeface;
  }
  if (!run.latinFont && !run.eaFont) run.fontImplicit = true;

  const ownSize = scaledAttr(rPr, "sz", HUNDREDTHS_PER_POINT);
  const fontSize = ownSize ?? inherited?.fontSize;
  if (fontSize !== undefined) run.fontSize = fontSize;
  if (ownSize === undefined) run.fontSizeImplicit = true;

  const { fontFamily, fontScriptHint } = pickFont(run.text, rPr, ctx.theme, inherited);
  if (fontFamily) run.fontFamily = fontFamily;
  if (fontScriptHint) run.fontScriptHint = fontScriptHint;
  addOtherFamily(run, rPr, ctx.theme, inherited);
}

/**
 * Adds the font for the other kind of letters, Latin or East Asian. Text in complex scripts or symbol fonts doesn't
 * need it.
 */
function addOtherFamily(run: RunModel, rPr: XmlElement | undefined, theme?: ThemeModel, inherited?: LevelStyle): void {
  if (CS_RE.test(run.text) || rPr?.child("a:sym")) return;
  // Text in tables doesn't inherit a font from a master, and has the theme's fonts.
  const latin = slotFamily(LATIN, rPr, theme, inherited) ?? theme?.minorFont;
  const ea = rPr?.child("a:ea");
  const script = scriptHint(rPr, ea) ?? characterScript(run.text);
  const eastAsian = resolveEaFontRef(ea?.attr("typeface") || inherited?.eaFont || "+mn-ea", theme, script);
  if (!latin || !eastAsian) return;
  if (latin !== run.fontFamily) run.latinFamily = latin;
  if (eastAsian !== run.fontFamily) run.eaFamily = eastAsian;
}

function slotFamily(
  { element, field }: (typeof TYPEFACE_FIELDS)[number],
  rPr: XmlElement | undefined,
  theme: ThemeModel | undefined,
  inherited: LevelStyle | undefined,
): string | undefined {
  return resolveFontRef(rPr?.child(element)?.attr("typeface"), theme) ?? resolveFontRef(inherited?.[field], theme);
}

/** Whether a link has the colour of the surrounding text, instead of that for links. */
function keepsTextColor(link: XmlElement | undefined): boolean {
  const extensions = link?.child("a:extLst")?.all("a:ext") ?? [];
  return extensions.some((ext) => ext.child("ahyp:hlinkClr")?.attr("val") === "tx");
}

/**
 * Reads the colour: the middle stop of the run's gradient, the colour of links, the run's solid fill, or else the
 * inherited one. Without any, text has the default colour of its slide, which is light on a dark slide.
 */
function addColor(run: RunModel, rPr: XmlElement | undefined, ctx: SlideParseContext, inherited?: LevelStyle): void {
  const stops = run.gradient?.stops;
  const isInLinkColor = !stops && looksLinked(run, rPr) && !keepsTextColor(rPr?.child("a:hlinkClick"));
  const linkColor = isInLinkColor ? ctx.theme?.colors.hlink : undefined;
  const solidFill = linkColor ? undefined : rPr?.given("a:solidFill");
  const color =
    stops?.[Math.floor(stops.length / 2)]?.color ??
    linkColor ??
    resolveColor(solidFill, ctx) ??
    inherited?.color ??
    slideTextColor(ctx.theme);
  if (!color) return;
  run.color = color;
  if (!solidFill?.child("a:srgbClr")) run.colorFollowsTheme = true;
  if (!solidFill) run.colorInherited = true;
}

function slotsFor(text: string): (typeof TYPEFACE_FIELDS)[number][] {
  if (CS_RE.test(text)) return [COMPLEX, LATIN, EAST_ASIAN];
  return CJK_RE.test(text) ? [EAST_ASIAN, LATIN] : [LATIN, EAST_ASIAN];
}

/** The font of a run. It has up to four, and the script of its text determines which is used. */
function pickFont(
  text: string,
  rPr: XmlElement | undefined,
  theme: ThemeModel | undefined,
  inherited: LevelStyle | undefined,
): Pick<RunModel, "fontFamily" | "fontScriptHint"> {
  const symbolFont = resolveFontRef(rPr?.child("a:sym")?.attr("typeface"), theme);
  if (symbolFont && SYMBOL_TEXT_RE.test(text)) return { fontFamily: symbolFont };
  for (const slot of slotsFor(text)) {
    const fontFamily = slotFamily(slot, rPr, theme, inherited);
    if (!fontFamily) continue;
    return { fontFamily, fontScriptHint: CJK_RE.test(text) ? scriptHint(rPr, rPr?.child(slot.element)) : undefined };
  }
  return { fontFamily: theme?.minorFont, fontScriptHint: CJK_RE.test(text) ? scriptHint(rPr, undefined) : undefined };
}
