/**
 * Determines the style for new elements on a page. It is based on the page itself, with the font sizes and colours of
 * the whole presentation.
 */
import {
  ACCENTS,
  blackOrWhiteOn,
  colorDistance,
  contrastRatio,
  isVivid,
  luminance,
} from "../../../ooxml/drawing/portable.ts";
import { clamp, compact, roundTo } from "../../../shared/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { hex6 } from "../reading/node-colors.ts";
import { renderedPt } from "../reading/units.ts";
import { centreInside } from "../rectangles.ts";
import { tally } from "../tally.ts";
import type { TextRole } from "./body-text.ts";
import { inferDeckAccent } from "./colors.ts";
import { chartColors, stressColors } from "./deck-colors.ts";
import { fontToName } from "./fonts.ts";
import { groundOf, type PictureColors, paperOn, templateColor } from "./ground.ts";
import { inferPageStyle, type PageStyle } from "./page-style.ts";
import { bareTextColor, bareTextColors, bodySize, runningTextOf } from "./running-text.ts";
import { ownTableLook, type TableLook } from "./table-look.ts";

/** The size of running text where neither the deck's pages nor its template have one. */
const DEFAULT_BODY_PT = 18;
/**
 * The text size of charts and tables, in shares of the running text. `least` and `most` are in points, for a page whose
 * shorter side is `pagePt` long.
 */
const DETAIL = { ratio: 0.75, least: 12, most: 20, pagePt: 540 };
const READABLE_CONTRAST = 4.5;
const BOLD_CONTRAST = 3;
/**
 * The minimum contrast of colours that the page itself uses for text. Many companies use white text on a medium blue.
 */
const OWN_CONTRAST = 3;
/** The contrast below which a text colour is a mistake, which mustn't be copied. */
const LOST_CONTRAST = 2;
/** The minimum contrast of an accent colour. */
const ACCENT_CONTRAST = 1.8;

/** The maximum `colorDistance` between two shades of a colour. */
const SHADES = 90;

/** The accent colours of default themes. They weren't chosen by the author of the presentation. */
export const STOCK_ACCENTS = ["#4F81BD", "#5B9BD5", "#4472C4", "#156082", "#18A303"];

export interface HouseStyle extends PageStyle {
  readonly detail: TextRole;
  /** The size of running text. */
  readonly bodyPt: number;
  /** The colour behind content, at least approximately. */
  readonly background: string;
  /** A fill on which cards and tables can be read, whatever the page shows behind them. */
  readonly paper: string;
  /** Whether the background is a picture or a gradient. */
  readonly isBusy: boolean;
  readonly table: TableLook;
  /** The colours of the deck's charts, if it has any. */
  readonly chart: readonly string[];
  /** The colour of a single series. */
  readonly mark?: string;
  /** The text size of the deck's charts, if it has any. */
  readonly chartPt?: number;
  /** The default text colour of text boxes. */
  readonly ink: string;
}

/** The looks that a page's template defines. */
export interface TemplateLook {
  /** The theme's colours by slot. */
  readonly colors?: ReadonlyMap<string, string>;
  /** The size of running text. */
  readonly textPt?: number;
  /** The default fonts of text boxes and of charts. */
  readonly fonts?: Parameters<typeof fontToName>[1];
  /** The default text colour of text boxes. */
  readonly ink?: string;
  /** Reads the colours of pictures, for pages with one in the background. */
  readonly pictureColors?: PictureColors;
}

export function houseStyle(
  slides: readonly RenderSlide[],
  slideIndex: number,
  {
    colors: themeColors = new Map(),
    textPt = DEFAULT_BODY_PT,
    fonts = [],
    ink = "#000000",
    pictureColors,
  }: TemplateLook = {},
): HouseStyle {
  const themeAccent = themeColors.get("accent1");
  const slide = slides[slideIndex];
  const styles = slides.map((page) => inferPageStyle(page, themeAccent ?? ""));
  const own: Partial<PageStyle> = styles[slideIndex] ?? {};
  const running = runningTextOf(slides, styles);
  const pageText = running.pages[slideIndex];
  const ownText = pageText && pageText.fontSize >= running.minPt ? pageText : undefined;
  const ofSameLayout = (page: RenderSlide) =>
    page.layoutPath === slide?.layoutPath ? bareTextColor(page, running.minPt) : undefined;
  const plain = themeColors.get("bg1") ?? "#FFFFFF";
  const groundAt = (page: RenderSlide) => groundOf(page, plain, pictureColors);
  const ground = slide && groundAt(slide);
  const onSameGround = (page: RenderSlide) =>
    groundAt(page).color === ground?.color ? bareTextColor(page, running.minPt) : undefined;
  const textColor =
    ownText?.color ??
    fromNearest(slides, slideIndex, ofSameLayout) ??
    fromNearest(slides, slideIndex, onSameGround) ??
    own.dominantText?.color;

  // If the background is a picture, the colour of the text shows whether it is dark.
  const background = ground?.color ?? (textColor ? readableOn(textColor, READABLE_CONTRAST, plain) : plain);
  // The colours of a light theme don't fit a page with a dark background.
  const card = fromNearest(slides, slideIndex, (page) => styles[slides.indexOf(page)]?.card?.fill);
  const papers = [plain, card, ground?.color ? paperOn(ground.color) : themeColors.get("tx2")];
  const isLikeGround = (each: string | undefined) => each && !isReadable(each, background, BOLD_CONTRAST);
  const paper = ground?.paper ?? (ground?.isPlain ? background : (papers.find(isLikeGround) ?? background));

  const stress = stressColors(slides);
  const isMain = (color: string) => !stress.has(color);
  const deckAccent = inferDeckAccent(slides, themeAccent, stress);
  const ofTemplate = () => slide && templateColor(slide, ground?.isPlain ? background : paper, pictureColors);
  const accent =
    own.palette?.find((color) => isMain(color) && canBeAccent(color, background)) ??
    (STOCK_ACCENTS.includes(deckAccent) ? ofTemplate() : undefined) ??
    deckAccent;

  const isLikeThis = (page: RenderSlide) => page === slide || groundAt(page).color === ground?.color;
  // A vivid colour may be that of a single emphasis, or of headings above smaller text.
  const isStressed = textColor !== undefined && isVivid(textColor);
  const usualColors = isStressed ? bareTextColors(slides.filter(isLikeThis)) : [];
  const color =
    [...usualColors, textColor].find((each) => each && isReadable(each, background, OWN_CONTRAST)) ??
    colorLike([own.title?.color, textColor], background, [themeColors.get("tx1"), own.dominantText?.color]);
  const bodyPt = bodySize(slides, styles, running, ownText?.fontSize, textPt);
  const fontSize = detailSize(slide, bodyPt);
  const plainTable = {
    header: { fill: accent, text: readableOn(accent, BOLD_CONTRAST, "#FFFFFF", color), isBold: true },
    body: {
      fill: paper,
      text: paper === background ? color : readableOn(paper, READABLE_CONTRAST, color, themeColors.get("tx1")),
    },
  };

  const tableOn = (page: RenderSlide) => ownTableLook(page, groundAt);
  // The nearest table may have no totals.
  const total = fromNearest(slides, slideIndex, (page) => tableOn(page)?.total);

  const isBusy =
    ground !== undefined && !ground.isPlain && !slides.some((page) => hasBareChart(page) && isLikeThis(page));
  const { all: chart, leading } = chartColors(slides, slideIndex);
  const ofTheme = (names: readonly string[]) => names.flatMap((name) => themeColors.get(name) ?? []);
  // Bars and slices in the colour of text would look the same as others after a change of the theme's accents.
  const words = ofTheme(["tx1", "tx2"]);
  const usesTheme = [accent, ...chart].some((color) => ofTheme(ACCENTS).includes(color));
  const accents = usesTheme ? ofTheme(ACCENTS) : [];
  return compact<HouseStyle>({
    ...own,
    accent,
    background,
    paper,
    isBusy,
    detail: { fontSize, fontSizePx: roundTo(ptToPx(fontSize, slide?.scale ?? 1), 1), color },
    bodyPt,
    table: legible(compact({ total, ...(fromNearest(slides, slideIndex, tableOn) ?? plainTable) })),
    chart,
    // If several colours lead, it is the one that is most similar to the accent colour of the presentation.
    mark: leading.find((each) => colorDistance(each, deckAccent) <= SHADES) ?? leading[0],
    chartPt: fromNearest(slides, slideIndex, chartTextSize),
    palette: [...(own.palette ?? []).filter((color) => isMain(color) && !words.includes(color)), ...accents],
    font: fontToName(slides, fonts),
    ink: hex6(ink) ?? "#000000",
  });
}

/**
 * A readable colour for text on a background, if there is no text whose colour can be copied. It is as light as the
 * `used` colours there, which may only be those of titles, and one of `others` if possible.
 */
function colorLike(
  used: readonly (string | undefined)[],
  background: string,
  others: readonly (string | undefined)[],
): string {
  const isLight = (each: string | undefined) => (luminance(each ?? "") ?? 0) > (luminance(background) ?? 1);
  if (!used.some(isLight) || !isReadable("#FFFFFF", background, OWN_CONTRAST))
    return readableOn(background, READABLE_CONTRAST, ...others);
  return others.find((each) => each && isLight(each) && isReadable(each, background, READABLE_CONTRAST)) ?? "#FFFFFF";
}

/** The size of text in charts and tables, in points. */
function detailSize(slide: RenderSlide | undefined, bodyPt: number): number {
  const pagePt = slide ? renderedPt(Math.min(slide.widthPx, slide.heightPx), slide.scale) : DETAIL.pagePt;
  const inPage = (pt: number) => (pt * pagePt) / DETAIL.pagePt;
  return Math.max(1, Math.round(clamp(DETAIL.ratio * bodyPt, inPage(DETAIL.least), inPage(DETAIL.most))));
}

/**
 * The style for elements without a fill, such as charts. They get a card if the page has cards, or a picture in the
 * background.
 */
export function styleOnCard(style: HouseStyle): HouseStyle {
  const card = style.card ?? (style.isBusy ? { fill: style.paper } : undefined);
  if (!card) return style;
  const color = readableOn(card.fill, READABLE_CONTRAST, style.detail.color, style.table.body.text);
  return { ...style, card, background: card.fill, detail: { ...style.detail, color } };
}

/** Tells whether a page has a chart that is directly on its background. The deck's other charts can be there, too. */
function hasBareChart({ nodes }: RenderSlide): boolean {
  const isCard = (node: RenderNode) =>
    isShapeNode(node) && !node.decoration && !node.background && node.fill.kind !== "none";
  return nodes.some(
    (chart, at) =>
      chart.type === "chart" && !nodes.slice(0, at).some((node) => isCard(node) && centreInside(chart.box, node.box)),
  );
}

/** The size of most texts in a page's charts, in points. */
function chartTextSize({ nodes, scale }: RenderSlide): number | undefined {
  const labels = nodes.flatMap((node) => (node.type === "chart" ? node.labels : []));
  const [sizePx] = tally(labels.map(({ fontSizePx }) => [fontSizePx, 1]))[0] ?? [];
  return sizePx && roundTo(renderedPt(sizePx, scale), 1);
}

/** The value of the nearest page that has one. */
export function fromNearest<Value>(
  slides: readonly RenderSlide[],
  slideIndex: number,
  find: (slide: RenderSlide) => Value | undefined,
): Value | undefined {
  const distance = (index: number) => Math.abs(index - slideIndex);
  for (const [, slide] of [...slides.entries()].sort(([a], [b]) => distance(a) - distance(b))) {
    const value = find(slide);
    if (value !== undefined) return value;
  }
  return undefined;
}

function canBeAccent(color: string, ground: string): boolean {
  return isVivid(color) && contrastRatio(color, ground) >= ACCENT_CONTRAST;
}

function legible({ band, ...table }: TableLook): TableLook {
  const { header, body, names, total } = table;
  const inked = <Cell extends TableLook["body"]>(cell: Cell): Cell =>
    isReadable(cell.text, cell.fill, LOST_CONTRAST)
      ? cell
      : { ...cell, text: readableOn(cell.fill, READABLE_CONTRAST, header.text, body.text) };
  const rows = inked(body);
  return {
    ...table,
    header: inked(header),
    body: rows,
    ...(names && { names: inked(names) }),
    ...(total && { total: inked(total) }),
    // Every other row has this fill, and the text colour of all.
    ...(band && isReadable(rows.text, band, LOST_CONTRAST) && { band }),
  };
}

/** The first of the colours that can be read there, else black or white. */
function readableOn(ground: string, contrast: number, ...colors: (string | undefined)[]): string {
  return colors.find((color) => color && isReadable(color, ground, contrast)) ?? blackOrWhiteOn(ground);
}

function isReadable(color: string, ground: string, contrast: number): boolean {
  return contrastRatio(color, ground) >= contrast;
}
