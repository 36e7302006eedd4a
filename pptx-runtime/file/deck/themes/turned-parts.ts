/** Rewrites the parts of a deck whose dark pages become light, or whose light ones become dark. */
import {
  colorDistance,
  contrastRatio,
  mixColors,
  resolveSchemeColor,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";
import type { DeckModel } from "../../model/index.ts";
import {
  adapted,
  COLOR,
  colorOf,
  firstColorIn,
  mendedReference,
  OPACITY,
  withoutAdaptation,
} from "./color-elements.ts";
import type { NewAccents } from "./color-remap.ts";
import { hasContent, isPanel, isPlate, itemBelow, itemsOf, rewriteItems, WORDS_LOOK } from "./page-items.ts";
import { isDim, isSame, keptApart, type TurnedColors, withContrast } from "./turned-colors.ts";

export interface Turning {
  readonly colors: TurnedColors;
  /** The old colour of plain pages. */
  readonly page: string;
  /** The part's old and new theme. */
  readonly old: ThemeModel;
  readonly next: ThemeModel;
  /** The new colour of plain pages. */
  readonly nextPage: string;
  /**
   * Whether pages stay dark or light, are turned, or are turned back. Only if they stay, the old colours are lost.
   */
  readonly kind: "staying" | "turned" | "turned back";
  /** The size of a page in EMU. */
  readonly size: DeckModel["size"];
  /** The accents that came with the new pages. */
  readonly accents?: NewAccents | undefined;
}

interface Recolor {
  of(color: string): string;
  /** Whether something in this colour stays light or dark while the pages turn. */
  stays(color: string): boolean;
  /** Whether it is for fills on a page, which would be lost if they got the page's colour. */
  readonly isForFills?: boolean;
}

/** The colour behind a text. */
interface Ground {
  readonly old: string;
  readonly next: string;
}

/** Matches references to the colours of pages and text, which turn with these. */
const PAGE_COLOR = /^<a:schemeClr val="(?:bg|tx)[12]"\s*(?:\/>|>(?:<a:alpha\w* val="[^"]*"\s*\/>)*<\/a:schemeClr>)$/;
/** Matches references to accents, which have the same hue on dark and on light pages. */
const ACCENT = /^<a:schemeClr val="accent/;
const OPAQUE = 100 * THOUSANDTHS_PER_PERCENT;

/** The contrast below which words can't be read. */
const LOST = 1.5;
/** The distance from the wanted colour at which a reference is left as it is. */
const FITTING = 12;

const BACKGROUND = /<p:bg>.*?<\/p:bg>/s;
const TEXT_STYLES = /<p:txStyles>.*?<\/p:txStyles>/gs;
const NODE_WORDS = /<dgm:t>.*?<\/dgm:t>/gs;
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
const CHART_END = /<\/c:chart>(?:\s*<c:spPr(?:\s[^>]*)?(?:\/>|(?<!\/)>.*?<\/c:spPr>))?/s;
const CHART_TEXT = /<\/c:chart>.*<c:txPr>/s;
const SERIES = /<c:ser>.*?<\/c:ser>/gs;
const LABELS_ON_MARKS =
  /<c:dLbls>(?:(?!<\/c:dLbls>).)*<c:dLblPos val="(?:ctr|inEnd|inBase|bestFit)"\s*\/>.*?<\/c:dLbls>/gs;
const SLICES = /<c:(?:pie|pie3D|ofPie|doughnut)Chart>/;
/** Labels are on the slices unless they are placed outside. */
const LABELS_ON_SLICES = /<c:dLbls>(?:(?!<\/c:dLbls>|<c:dLblPos val="outEnd").)*<\/c:dLbls>/gs;
const CHART_WORDS = /<c:(txPr|rich)>.*?<\/c:\1>/gs;
const ALPHA = /<a:alpha val="(\d+)"/;
const RELATIONSHIP = /\sr:id="([^"]+)"/g;

const kept: Recolor = { of: (color) => color, stays: () => true };
const changing = (of: Recolor["of"]): Recolor => ({ of, stays: () => false });
const staying = (of: Recolor["of"]): Recolor => ({ of, stays: () => true });

/** The background that a part states. */
export function statedBackground(xml: string): string | undefined {
  return BACKGROUND.exec(xml)?.[0];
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
  const { colors, page, nextPage } = turning;
  const items = itemsOf(xml);
  const mark = changing(colors.ofMark);
  /** Whether the background turns on which the words of each element are, and its colours unless it is a picture. */
  const grounds: { turns: boolean; ground: Ground | undefined }[] = [];
  const pageText = pageTurns ? wordsOnPage(turning) : kept;
  const pageGround = { turns: pageTurns, ground: pageTurns ? { old: page, next: nextPage } : undefined };

  /** The new colours of a fill on a background that turns, and whether it turns as well. */
  const fillAt = (at: number): readonly [Recolor, boolean] => {
    const fill = items[at]?.fill ?? "";
    if (!seenColor(fill, turning) || isPlate(items, at)) return [kept, false];
    if (fillTurns(fill, turning)) return [{ ...mark, isForFills: true }, true];
    return hasContent(items, at) || isPanel(items[at], turning.size) ? [staying(colors.ofCard), false] : [mark, false];
  };
  const turnItem = (item: string, at: number) => {
    const below = grounds[itemBelow(items, at)] ?? pageGround;
    const line = below.turns ? mark : kept;
    const own = items[at]?.fill;
    const [fill, turns] = own && below.turns ? fillAt(at) : [line, below.turns && !own];
    const ground = own ? changeOf(own, recolored(own, turning, fill), turning) : below.ground;
    grounds[at] = items[at]?.isPicture ? { turns: false, ground: undefined } : { turns, ground };
    if (item.startsWith("<p:graphicFrame")) {
      for (const [, relId = ""] of item.matchAll(RELATIONSHIP)) onFrame(relId, below.turns);
      return item.replace(CELL, (cell) => turnedCell(cell, turning, below.turns));
    }
    const turnLook = (look: string) => recoloredApart(look, LINE, turning, line, fill);
    const isOnPage = !own && below === pageGround;
    const text = legibleOn(ground, isOnPage ? pageText : turns ? changing(colors.ofText) : kept);
    return rewriteApart(item, WORDS_LOOK, (words) => recolored(words, turning, text), turnLook);
  };
  const rest = pageTurns ? mark : kept;
  const turnRest = (others: string) => recoloredApart(others, TEXT_STYLES, turning, pageText, rest);
  return rewriteItems(xml, turnItem, (others) =>
    rewriteApart(others, NODE_WORDS, (words) => recolored(words, turning, pageText), turnRest),
  );
}

/**
 * The new colours of words that seem to be on the page itself. Those that couldn't be read there are on something else, such
 * as a picture of the template or a strong colour in a diagram, which stays.
 */
function wordsOnPage({ page, colors }: Turning): Recolor {
  const stays = (color: string) => contrastRatio(color, page) < LOST;
  return { of: (color) => (stays(color) ? color : colors.ofText(color)), stays };
}

function changeOf(fill: string, recoloredFill: string, turning: Turning): Ground | undefined {
  const { next, nextPage, accents } = turning;
  const was = seenColor(fill, turning, accents?.colorOf);
  const is = seenColor(recoloredFill, { old: next, page: nextPage });
  return was && is ? { old: was, next: is } : undefined;
}

/** Gives words about as much contrast with their background as they had, as far as that helps to read them. */
function legibleOn(ground: Ground | undefined, { of, stays }: Recolor): Recolor {
  if (!ground) return { of, stays };
  return { of: (color) => withContrast(of(color), ground.next, contrastRatio(color, ground.old)), stays };
}

function turnedCell(cell: string, turning: Turning, groundTurns: boolean): string {
  const look = CELL_LOOK.exec(cell)?.[0].replace(CELL_LINES, "") ?? "";
  if (!groundTurns) return recolored(cell, turning, kept);
  if (look.includes("<a:solidFill>")) return turnedArea(cell, turning, fillTurns(look, turning));
  // The table's style may give the cell a strong colour, with words that couldn't be read on the page.
  return recoloredApart(cell, CELL_WORDS, turning, wordsOnPage(turning), changing(turning.colors.ofMark));
}

/** Rewrites cells, or the style of some. Their words stay if the fill does. */
function turnedArea(xml: string, turning: Turning, turns: boolean): string {
  const mark = changing(turning.colors.ofMark);
  const [text, fill] = turns ? [mark, { ...mark, isForFills: true }] : [kept, staying(turning.colors.ofCard)];
  return rewriteApart(
    xml,
    CELL_WORDS,
    (words) => recolored(words, turning, text),
    (look) => recoloredApart(look, CELL_LINES, turning, mark, fill),
  );
}

/** Rewrites the deck's table styles. Their words turn with the fill on which they are, such as that of the header row. */
export function turnedTableStyles(xml: string, turning: Turning): string {
  const fillOf = (area = "") => AREA_FILL.exec(area)?.[0];
  return xml.replace(TABLE_STYLE, (style) => {
    const usual = fillOf(WHOLE_TABLE.exec(style)?.[0]);
    return style.replace(TABLE_AREA, (area) =>
      turnedArea(area, turning, fillTurns(fillOf(area) ?? usual ?? "", turning)),
    );
  });
}

export function turnedChart(xml: string, turning: Turning, groundTurns: boolean): string {
  const { colors } = turning;
  if (groundTurns && fillTurns(CHART_FILL.exec(xml)?.[0] ?? "", turning)) {
    const labelsOnMarks = SLICES.test(xml) ? LABELS_ON_SLICES : LABELS_ON_MARKS;
    const turn = (ofMark: Recolor["of"]) => (part: string) =>
      rewriteApart(
        part,
        labelsOnMarks,
        (labels) => recolored(labels, turning, kept),
        (rest) => recoloredApart(rest, CHART_WORDS, turning, changing(colors.ofText), changing(ofMark)),
      );
    return rewriteApart(xml, SERIES, turn(keptApart(colors.ofSeries)), turn(colors.ofMark));
  }
  return withOwnText(recolored(xml, turning, kept), turning);
}

/** Keeps the colour of a chart's plain text if its background stays, but the theme's text changes. */
function withOwnText(chartXml: string, { old, next }: Turning): string {
  const [was, is] = [old, next].map((theme) => resolveSchemeColor("tx1", theme));
  if (!was || !is || was === is || CHART_TEXT.test(chartXml)) return chartXml;
  const fill = xmlTag("a:solidFill", {}, adapted('<a:schemeClr val="tx1"/>', is, was));
  const look = xmlTag("a:p", {}, `${xmlTag("a:pPr", {}, xmlTag("a:defRPr", {}, fill))}<a:endParaRPr lang="en-US"/>`);
  return chartXml.replace(CHART_END, (end) => end + xmlTag("c:txPr", {}, `<a:bodyPr/><a:lstStyle/>${look}`));
}

/** The colour of a fill as it is seen on the page. Undefined for pictures. */
function seenColor(
  fill: string,
  { old, page }: Pick<Turning, "old" | "page">,
  read?: NewAccents["colorOf"],
): string | undefined {
  const color = firstColorIn(fill, old, read);
  return color && mixColors(color, Number(ALPHA.exec(fill)?.[1] ?? OPAQUE) / OPAQUE, page);
}

/** Whether a fill changes between light and dark, or there is none. */
export function fillTurns(fill: string, { old, next, page, nextPage, colors, kind }: Turning): boolean {
  const color = seenColor(fill, { old, page });
  if (!color) return true;
  const made = withoutAdaptation(fill);
  // Before pages are turned back, only their plain colours and what is new on them have nothing added.
  const isKnown = kind !== "staying" && (made !== fill || (kind === "turned back" && !fill.includes("<a:srgbClr")));
  if (!isKnown) return colors.turns(color);
  return isDim(color) !== isDim(seenColor(made, { old: next, page: nextPage }) ?? color);
}

/**
 * Changes the colours of a part. Colours that were adapted for the old pages are as they were made again. All others are
 * adapted for the new ones.
 */
function recolored(xml: string, turning: Turning, recolor: Recolor): string {
  const { old, next, colors, kind: change, page, nextPage, accents } = turning;
  return xml.replace(COLOR, (element: string, kind?: string) => {
    const color = kind && colorOf(element, old);
    if (!color) return element;
    const stays = recolor.stays(color);
    const made = change === "staying" ? element : withoutAdaptation(element);
    if (made !== element) return made;
    const shown = colorOf(element, next) ?? color;
    if (!stays && PAGE_COLOR.test(element)) {
      const [wasPage, isPage] = [isSame(color, page), isSame(shown, nextPage)];
      const isCardColor = !isPage && (change !== "turned" || colors.suitsCards(shown));
      if (wasPage ? isPage : !recolor.isForFills || isCardColor) return element;
    }
    // References change with the theme, so they only need a change of their own if the theme's doesn't fit.
    const isThemed = kind === "schemeClr" && !stays;
    const own = accents?.colorOf(element, old) ?? color;
    const wanted = recolor.of(isThemed && ACCENT.test(element) && colors.isStrong(own) ? shown : own);
    const isFitting = isThemed && colorDistance(shown, wanted) <= FITTING;
    if (change !== "staying") return adapted(element, shown, isFitting ? shown : wanted);
    if (isFitting || shown === wanted) return element;
    return (
      (kind === "schemeClr" && mendedReference(element, next, wanted)) ||
      xmlTag("a:srgbClr", { val: wanted.slice(1) }, (element.match(OPACITY) ?? []).join(""))
    );
  });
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
