/** Rewrites the parts of a deck whose dark pages become light, or whose light ones become dark. */
import {
  colorDistance,
  mixColors,
  resolveSchemeColor,
  schemeSlot,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";
import { ChartError, withChartLooks } from "../../charts/index.ts";
import { COLOR, colorOf, firstColorIn, mendedReference, OPACITY, withoutMending } from "./color-elements.ts";
import { hasContent, isPlate, itemBelow, itemsOf, rewriteItems, WORDS_LOOK } from "./page-items.ts";
import { levelOf } from "./palette.ts";
import type { TurnedColors } from "./turned-colors.ts";

export interface Turning {
  readonly colors: TurnedColors;
  /** The old colour of plain pages. */
  readonly page: string;
  /** The part's old and new theme. */
  readonly old: ThemeModel;
  readonly next: ThemeModel;
}

type Recolor = (color: string) => string;

const NAMES = ["bg1", "tx1", "bg2", "tx2"] as const;
const COUNTERPARTS = { bg1: "tx1", tx1: "bg1", bg2: "tx2", tx2: "bg2" } as const;
const OPAQUE = 100 * THOUSANDTHS_PER_PERCENT;

/** The distance from the wanted colour at which a reference is left as it is, or gets back what it was before mending. */
const FITTING = { usual: 12, mended: 40 };

const BACKGROUND = /<p:bg>.*?<\/p:bg>/s;
const TEXT_STYLES = /<p:txStyles>.*?<\/p:txStyles>/gs;
const LINE = /<a:ln[ >].*?<\/a:ln>/gs;
const CELL = /<a:tc[ >].*?<\/a:tc>/gs;
const CELL_LOOK = /<a:tcPr[ >].*?<\/a:tcPr>/s;
const CELL_LINES = /<a:(ln\w*)[ >].*?<\/a:\1>/gs;
const CELL_WORDS = /<a:(txBody|tcTxStyle)(?:\s[^>]*)?>.*?<\/a:\1>/gs;
const TABLE_STYLE = /<a:tblStyle[ >].*?<\/a:tblStyle>/gs;
const TABLE_AREA =
  /<a:(tblBg|wholeTbl|band[12][HV]|(?:first|last)(?:Row|Col)|[ns][ew]Cell)(?:\s[^>]*)?(?<!\/)>.*?<\/a:\1>/gs;
const WHOLE_TABLE = /<a:wholeTbl>.*?<\/a:wholeTbl>/s;
const AREA_FILL = /<a:(fill|fillRef)[ >].*?<\/a:\1>/s;
const CHART_FILL = /<\/c:chart>\s*<c:spPr>\s*<a:solidFill>.*?<\/a:solidFill>/s;
const CHART_TEXT = /<\/c:chart>.*<c:txPr>/s;
const SERIES = /<c:ser>.*?<\/c:ser>/gs;
const LABELS_ON_MARKS =
  /<c:dLbls>(?:(?!<\/c:dLbls>).)*<c:dLblPos val="(?:ctr|inEnd|inBase|bestFit)"\s*\/>.*?<\/c:dLbls>/gs;
const ALPHA = /<a:alpha val="(\d+)"/;
const RELATIONSHIP = /\sr:id="([^"]+)"/g;

const kept: Recolor = (color) => color;

/** The background that a part states. Undefined for pictures, and for parts without any. */
export function statedBackground(xml: string, turning: Turning): string | undefined {
  return seenColor(BACKGROUND.exec(xml)?.[0] ?? "", turning);
}

/**
 * Rewrites a slide, a layout, a master or a diagram. `onFrame` is called for the relationships of charts, with whether
 * the background behind them turns.
 */
export function turnedPage(
  xml: string,
  turning: Turning,
  pageTurns: boolean,
  onFrame: (relId: string, groundTurns: boolean) => void,
): string {
  const { colors } = turning;
  const items = itemsOf(xml);
  /** Whether the background turns on which the words of each element are. */
  const turns: boolean[] = [];

  /** The new colours of a fill on a background that turns, and whether it turns as well. */
  const fillAt = (at: number): readonly [Recolor, boolean] => {
    const color = seenColor(items[at]?.fill ?? "", turning);
    if (!color || isPlate(items, at)) return [kept, false];
    if (colors.turns(color)) return [colors.ofMark, true];
    return hasContent(items, at) ? [colors.ofCard, false] : [colors.ofMark, false];
  };
  const turnItem = (item: string, at: number) => {
    const groundTurns = turns[itemBelow(items, at)] ?? pageTurns;
    const line = groundTurns ? colors.ofMark : kept;
    const hasFill = items[at]?.fill !== undefined;
    const [fill, fillTurns] = hasFill && groundTurns ? fillAt(at) : [line, groundTurns && !hasFill];
    turns[at] = fillTurns && !items[at]?.isPicture;
    if (item.startsWith("<p:graphicFrame")) {
      for (const [, relId = ""] of item.matchAll(RELATIONSHIP)) onFrame(relId, groundTurns);
      return item.replace(CELL, (cell) => turnedCell(cell, turning, groundTurns));
    }
    const turnLook = (look: string) => recoloredApart(look, LINE, turning, line, fill);
    const text = turns[at] ? colors.ofText : kept;
    return rewriteApart(item, WORDS_LOOK, (words) => recolored(words, turning, text), turnLook);
  };
  const rest = pageTurns ? colors.ofMark : kept;
  const text = pageTurns ? colors.ofText : kept;
  return rewriteItems(xml, turnItem, (others) => recoloredApart(others, TEXT_STYLES, turning, text, rest));
}

function turnedCell(cell: string, turning: Turning, groundTurns: boolean): string {
  const { colors } = turning;
  const look = CELL_LOOK.exec(cell)?.[0].replace(CELL_LINES, "") ?? "";
  const color = look.includes("<a:solidFill>") ? seenColor(look, turning) : undefined;
  if (!groundTurns) return recolored(cell, turning, kept);
  return turnedArea(cell, turning, !color || colors.turns(color));
}

/** Rewrites cells, or the style of some. Their words stay if the fill does. */
function turnedArea(xml: string, turning: Turning, fillTurns: boolean): string {
  const { ofMark, ofCard } = turning.colors;
  if (fillTurns) return recolored(xml, turning, ofMark);
  return rewriteApart(
    xml,
    CELL_WORDS,
    (words) => recolored(words, turning, kept),
    (look) => recoloredApart(look, CELL_LINES, turning, ofMark, ofCard),
  );
}

/** Rewrites the deck's table styles. Their words turn with the fill on which they are, such as that of the header row. */
export function turnedTableStyles(xml: string, turning: Turning): string {
  const { colors } = turning;
  const fillOf = (area = "") => seenColor(AREA_FILL.exec(area)?.[0] ?? "", turning);
  return xml.replace(TABLE_STYLE, (style) => {
    const usual = fillOf(WHOLE_TABLE.exec(style)?.[0]);
    return style.replace(TABLE_AREA, (area) => {
      const color = fillOf(area) ?? usual;
      return turnedArea(area, turning, !color || colors.turns(color));
    });
  });
}

export function turnedChart(xml: string, turning: Turning, groundTurns: boolean): string {
  const { colors } = turning;
  const color = seenColor(CHART_FILL.exec(xml)?.[0] ?? "", turning);
  if (groundTurns && (!color || colors.turns(color)))
    return rewriteApart(
      xml,
      SERIES,
      (series) => recoloredApart(series, LABELS_ON_MARKS, turning, kept, colors.ofSeries),
      (rest) => recoloredApart(rest, LABELS_ON_MARKS, turning, kept, colors.ofMark),
    );
  return withOwnText(recolored(xml, turning, kept), turning);
}

/** Keeps the colour of a chart's text if its background stays, but the theme's text changes. */
function withOwnText(chartXml: string, { old }: Turning): string {
  const textColor = resolveSchemeColor("tx1", old);
  if (!textColor || CHART_TEXT.test(chartXml)) return chartXml;
  try {
    return withChartLooks(chartXml, { textColor });
  } catch (error) {
    // The looks of newer kinds of charts can't be changed.
    if (error instanceof ChartError) return chartXml;
    throw error;
  }
}

/** The colour of a fill as it is seen on the page. Undefined for pictures. */
function seenColor(fill: string, { old, page }: Turning): string | undefined {
  const color = firstColorIn(fill, old);
  return color && mixColors(color, Number(ALPHA.exec(fill)?.[1] ?? OPAQUE) / OPAQUE, page);
}

/** Changes the colours of a part. References to the theme stay references, so that they also change with later themes. */
function recolored(xml: string, turning: Turning, recolor: Recolor): string {
  const { old, next } = turning;
  return xml.replace(COLOR, (element: string, kind?: string, name = "", modifiers = "") => {
    const color = kind && colorOf(element, old);
    if (!color) return element;
    if (kind === "schemeClr") return turnedReference({ element, name, color }, turning, recolor);
    const wanted = recolor(color);
    if (wanted === color) return element;
    const opacity = opacityIn(modifiers);
    const plain = NAMES.find((each) => resolveSchemeColor(each, next) === wanted);
    return plain
      ? xmlTag("a:schemeClr", { val: plain }, opacity)
      : xmlTag("a:srgbClr", { val: wanted.slice(1) }, opacity);
  });
}

interface Reference {
  readonly element: string;
  readonly name: string;
  /** Its old colour. */
  readonly color: string;
}

function turnedReference(
  { element, name, color }: Reference,
  { old, next, colors }: Turning,
  recolor: Recolor,
): string {
  const own = NAMES.find((each) => schemeSlot(each, old) === schemeSlot(name, old));
  const isTurned = recolor !== kept && recolor !== colors.ofCard;
  if (!own && (!isTurned || colors.isStrong(color)))
    return recolor === colors.ofText ? readableReference(element, next, colors) : element;
  const names = own ? [own, COUNTERPARTS[own]] : [name];
  const base = resolveSchemeColor(name, old) ?? color;
  const wantedBase = levelOf(isTurned ? colors.turned(base) : base);
  const distance = (each: string) => Math.abs(levelOf(resolveSchemeColor(each, next) ?? "") - wantedBase);
  const [nearest = name] = names.toSorted((a, b) => distance(a) - distance(b));
  const renamed = element.replace(`val="${name}"`, `val="${nearest}"`);
  if (own && !isTurned) return renamed;
  const plain = withoutMending(renamed);
  const shown = colorOf(plain, next) ?? color;
  const wanted = own ? colors.turned(color) : recolor(color);
  const isPlain = own && shown === resolveSchemeColor(nearest, next);
  return isPlain || colorDistance(shown, wanted) <= (plain === renamed ? FITTING.usual : FITTING.mended)
    ? plain
    : (mendedReference(plain, next, wanted) ??
        xmlTag("a:srgbClr", { val: wanted.slice(1) }, (plain.match(OPACITY) ?? []).join("")));
}

/** A reference to a strong colour, with a lighter shade only while the pages are dark. */
function readableReference(element: string, next: ThemeModel, colors: TurnedColors): string {
  const plain = withoutMending(element);
  const shown = colorOf(plain, next);
  const wanted = shown && colors.readable(shown);
  return !wanted || wanted === shown ? plain : (mendedReference(plain, next, wanted) ?? plain);
}

function opacityIn(modifiers: string): string {
  return (modifiers.match(OPACITY) ?? []).join("");
}

/** Changes the colours in what a pattern matches, and those everywhere else. */
function recoloredApart(xml: string, pattern: RegExp, turning: Turning, inner: Recolor, outer: Recolor): string {
  const recolor = (by: Recolor) => (part: string) => recolored(part, turning, by);
  return rewriteApart(xml, pattern, recolor(inner), recolor(outer));
}

function rewriteApart(
  xml: string,
  pattern: RegExp,
  inner: (match: string) => string,
  outer: (rest: string) => string,
): string {
  let [end, rewritten] = [0, ""];
  for (const match of xml.matchAll(pattern)) {
    rewritten += outer(xml.slice(end, match.index)) + inner(match[0]);
    end = match.index + match[0].length;
  }
  return rewritten + outer(xml.slice(end));
}
