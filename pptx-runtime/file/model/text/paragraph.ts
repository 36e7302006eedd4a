import type { XmlElement } from "../../../../ooxml/index.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { LevelStyle, TextStyleChain } from "../records/inheritance.ts";
import type { ParagraphModel, PPrExplicit, RunModel } from "../records/text.ts";
import { runDefaults } from "./list-styles.ts";
import {
  ALIGN_MAP,
  DEFAULT_TAB_SPACING,
  MARGINS,
  overlayBullet,
  parseBullet,
  parseTabs,
  SPACINGS,
  spcPct,
  spcPts,
} from "./paragraph-properties.ts";
import { parseBreak, parseRun, styledRun } from "./run.ts";

type ReadParagraph = ParagraphModel & { pPrExplicit: PPrExplicit };

/** Reads an `a:p`. Its own properties are recorded, and all others come from the chain of styles. */
export function parseParagraph(p: XmlElement, ctx: SlideParseContext, chain: TextStyleChain = []): ParagraphModel {
  const pPr = p.child("a:pPr");
  const level = pPr?.int("lvl");
  const own = runDefaults(pPr?.child("a:defRPr"), ctx.theme);
  const inherited = mergeTextStyleChain(own ? [{ levels: [], all: own }, ...chain] : chain, level ?? 0);
  const paragraph: ReadParagraph = { runs: parseRuns(p, ctx, inherited), pPrExplicit: {} };
  if (paragraph.runs.length === 0 && inherited?.fontSize !== undefined)
    paragraph.emptyRun = styledRun("", undefined, ctx, inherited);
  if (level !== undefined) paragraph.level = level;
  if (pPr?.flag("rtl") ?? inherited?.rtl) paragraph.rtl = true;
  if (pPr?.flag("hangingPunct") ?? inherited?.hangingPunct) paragraph.hangingPunct = true;
  addAlignment(paragraph, pPr, inherited);
  addSpacings(paragraph, pPr, inherited);
  addBullet(paragraph, pPr, ctx, inherited);
  addMargins(paragraph, pPr, inherited);
  const { tabStops, tabSpacing } = { ...inherited, ...parseTabs(pPr) };
  if (tabStops) paragraph.tabStops = tabStops;
  if (tabSpacing && tabSpacing !== DEFAULT_TAB_SPACING) paragraph.tabSpacing = tabSpacing;
  return paragraph;
}

/**
 * Reads the runs. A paragraph without text gets an empty run, which has the size, fonts and colour of the paragraph's
 * end.
 */
function parseRuns(p: XmlElement, ctx: SlideParseContext, inherited: LevelStyle | undefined): RunModel[] {
  const runs: RunModel[] = [];
  for (const child of p.children) {
    if (child.name === "a:r" || child.name === "a:fld") runs.push(parseRun(child, ctx, inherited));
    else if (child.name === "a:br") runs.push(parseBreak(child, ctx, inherited));
  }
  const mark = p.given("a:endParaRPr");
  return mark && runs.every((run) => run.text === "") ? [styledRun("", mark, ctx, inherited)] : runs;
}

/** Reads the alignment. One that isn't supported still replaces the inherited one. */
function addAlignment(paragraph: ReadParagraph, pPr: XmlElement | undefined, inherited?: LevelStyle): void {
  const own = pPr?.attr("algn");
  if (own) paragraph.pPrExplicit.align = true;
  const align = own ? ALIGN_MAP.get(own) : inherited?.align;
  if (align) paragraph.align = align;
}

function addSpacings(paragraph: ReadParagraph, pPr: XmlElement | undefined, inherited?: LevelStyle): void {
  for (const { flag, element, percent, points } of SPACINGS) {
    const own = pPr?.given(element);
    if (own) paragraph.pPrExplicit[flag] = true;
    const percentValue = own ? spcPct(own) : inherited?.[percent];
    if (percentValue !== undefined) paragraph[percent] = percentValue;
    const pointsValue = own ? spcPts(own) : inherited?.[points];
    if (pointsValue !== undefined) paragraph[points] = pointsValue;
  }
}

function addBullet(
  paragraph: ReadParagraph,
  pPr: XmlElement | undefined,
  ctx: SlideParseContext,
  inherited?: LevelStyle,
): void {
  const own = pPr && parseBullet(pPr, ctx);
  if (own?.type) paragraph.pPrExplicit.bullet = true;
  const { type, ...bullet } = overlayBullet(own, inherited?.bullet) ?? {};
  if (type) paragraph.bullet = { type, ...bullet };
}

function addMargins(paragraph: ReadParagraph, pPr: XmlElement | undefined, inherited?: LevelStyle): void {
  for (const margin of MARGINS) {
    const own = pPr?.int(margin);
    if (own !== undefined) paragraph.pPrExplicit[margin] = true;
    const value = own ?? inherited?.[margin];
    if (value !== undefined) paragraph[margin] = value;
  }
}

/**
 * The defaults of a list level. Each field comes from the first style that has it, except for the two fields of a
 * spacing, which come from the same style. The result can be a record of the style itself, so it must not be changed.
 */
function mergeTextStyleChain(chain: TextStyleChain, level: number): Readonly<LevelStyle> | undefined {
  const stated = chain.some((layer) => layer?.levels[level]) ? level : 0;
  let merged: Readonly<LevelStyle> | undefined;
  for (const style of chain.flatMap((layer) => [layer?.all, layer?.levels[stated]])) {
    if (style) merged = merged ? overlay(merged, style) : style;
  }
  return merged;
}

/** Combines two styles. If `upper` has one field of a spacing, the other one isn't taken from `lower`. */
function overlay(upper: LevelStyle, lower: LevelStyle): LevelStyle {
  const merged = { ...lower, ...upper };
  const bullet = overlayBullet(upper.bullet, lower.bullet);
  if (bullet) merged.bullet = bullet;
  for (const { percent, points } of SPACINGS) {
    if (percent in upper && !(points in upper)) delete merged[points];
    if (points in upper && !(percent in upper)) delete merged[percent];
  }
  return merged;
}
