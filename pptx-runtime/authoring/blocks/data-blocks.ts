/** Builds a native chart or table in a region, with its caption, in the deck's style. */

import {
  blackOrWhiteOn,
  chromaOf,
  colorDistance,
  contrastRatio,
  luminance,
  mixColors,
} from "../../../ooxml/drawing/portable.ts";
import { clamp, EMU_PER_PT, maxOf, minOf } from "../../../shared/index.ts";
import {
  type BlockRegion,
  bestBy,
  type HouseStyle,
  hex6,
  type PageStyle,
  RIGHT_TO_LEFT,
  styleOnCard,
  type TableLook,
  TOTAL,
} from "../../analysis/index.ts";
import { type EmuRect, pageScale, type SlideSize } from "../../file/index.ts";
import { PIE_KINDS, showsShares } from "../../file/portable.ts";
import {
  chartTextSizeFor,
  distinctMarks,
  expandMarks,
  NEAR_NEUTRAL_CHROMA,
  type OpRecord,
} from "../../ops/portable.ts";
import {
  BLOCK_INSET,
  type BlockContext,
  cardOps,
  DEFAULT_DETAIL_PT,
  offsetOf,
  paragraph,
  textOp,
} from "./region-ops.ts";
import { airyHeight, easyTableSize, emsOf, fitTable } from "./table-fit.ts";

/**
 * A caption is as high as one line of text with its insets, and at most `maxShare` of the block. `maxPt` limits its
 * text size, as a multiple of the page's small text or of the chart's text.
 */
const CAPTION = { lineHeight: 1.2, insetsPt: 7.2, maxShare: 0.25, maxPt: 1.25 };
/**
 * The size of a chart's text in a large frame: in shares of the deck's running text, and at most of the chart's height.
 * Down to the share `least` of that, it is as small as in the deck's own charts.
 */
const CHART_TEXT = { ofBody: 0.6, ofHeight: 0.06, least: 0.75 };
/**
 * The minimum contrast between a chart's marks and the page. Lines need more, since a pale one looks like a gridline.
 */
const MIN_MARK_CONTRAST = { areas: 1.6, lines: 2.2 };
const DRAWN_AS_LINES = ["line", "scatter", "radar"];
/**
 * The contrast or colour distance that the marks of a single series need from the page. If there are several series,
 * their colours also contrast with each other.
 */
const SEEN_ALONE = { contrast: 3, distance: 190 };
const MARK_CANDIDATES = 24;
/**
 * The number of shades between a colour and that of the page. They are used if a chart has more marks than there are
 * clearly different colours.
 */
const FINE_SHADES = 50;
/** The minimum luminance of a pale colour, and the amounts of black or white in the greys that are used beside it. */
const PALE_HUE = 0.4;
const GREYS = [0.65, 0.35];
/**
 * The line height of a chart's labels, the share of its height that is left for its lines, and how far its axis reaches
 * beyond its values.
 */
const LABELS = { lineHeight: 1.1, linesShare: 0.55, axis: 1.2 };
/** In ems: the gap between two labels side by side, the width of a digit, and the width of the axis beside the plot. */
const BESIDE = { gap: 0.3, digit: 0.56, axis: 2 };
/**
 * The gaps between two groups of bars, in percent of a bar's width: the usual one, and a smaller one that leaves more
 * width for the labels of the bars.
 */
const BAR_GAPS = [150, 60];
/** The minimum luminance of a mark's shade. Figures on darker shades can't be read. */
const DARKEST_SHADE = 0.1;
/** How far the colour of the lines between a table's rows is mixed from its background towards its text. */
const RULE_SHADE = 0.25;
/** The factor by which the text of a new table may be larger than in the deck's own tables. */
const TABLE_GROWTH = 1.3;
/** Matches a number, perhaps with a sign, a currency or a unit, but without words. */
const NUMBER =
  /^[-+−±(]*\p{Sc}?\s*\d[\d\s.,:/–-]*\s*(?:%|‰|(?:[a-zA-Z]{1,3}\.?\s?)?\p{Sc}|[a-zA-Z]{1,3}|[万亿千百元人次年月天个倍]{1,3})?\)?$/u;
/** Matches a year, a month or a day. Nobody adds these up, so they aren't aligned as numbers. */
const DATE = /^\d{1,4}\s*[年月日号]/;
/** Matches the text of a cell without a number in a column of numbers. */
const MISSING = /^(?:[\s/–—-]*|n\/?a)$/i;

/** An ideographic space, which is one em wide. */
const WIDE_SPACE = "\u3000";

const UNNAMED = /^(?:series|系列|数据)?\s*\d*$/i;

/**
 * The room that a chart needs, in shares of the page. In less room, bars all look alike and labels overlap; in a wider
 * frame, rises and falls are flattened.
 */
export const CHART_ROOM = { w: 0.35, h: 0.35, widest: 2 };

type Extent = Pick<EmuRect, "cx" | "cy">;
type HouseContext = BlockContext & { readonly style: HouseStyle };

export interface ChartBlock {
  readonly chartKind: string;
  readonly categories: readonly string[];
  readonly series: readonly { readonly name: string; readonly values: readonly number[] }[];
  readonly caption?: string;
}

export interface TableBlock {
  readonly headers: readonly string[];
  readonly rows: readonly (readonly string[])[];
  readonly caption?: string;
}

/**
 * Tells which columns hold numbers, perhaps with some missing. The first column never does: it names the rows, even if
 * by years.
 */
export function numericColumns({ headers, rows }: Pick<TableBlock, "headers" | "rows">): boolean[] {
  return headers.map((_, col) => {
    if (col === 0) return false;
    const given = rows.map((row) => row[col] ?? "").filter((text) => !MISSING.test(text));
    return given.length > 0 && given.every((text) => NUMBER.test(text) && !DATE.test(text));
  });
}

/** Charts of other kinds have a colour for each series. */
export function isColoredByCategory(kind: ChartBlock["chartKind"]): boolean {
  return PIE_KINDS.includes(kind);
}

/**
 * Colours for a chart's marks that can be told apart: the page's own vivid colours, the accent first, and then shades
 * of the first one.
 */
export function chartMarkColors(
  { accent, palette = [], background = "#FFFFFF" }: PageStyle,
  count: number,
  kind?: ChartBlock["chartKind"],
): string[] {
  const usable = new Set([accent, ...palette].flatMap((color) => hex6(color) ?? []));
  const ground = luminance(background) ?? 1;
  const leastContrast = MIN_MARK_CONTRAST[kind && DRAWN_AS_LINES.includes(kind) ? "lines" : "areas"];
  const isShown = (color: string) => contrastRatio(color, ground) >= leastContrast;
  const vivid = [...usable].filter((color) => chromaOf(color) >= NEAR_NEUTRAL_CHROMA && isShown(color));
  const isSeenAlone = (color: string) =>
    contrastRatio(color, ground) >= SEEN_ALONE.contrast || colorDistance(color, background) >= SEEN_ALONE.distance;
  const alone = count === 1 ? vivid.find(isSeenAlone) : undefined;
  if (alone) return [alone];
  const seeds = vivid.length > 0 ? vivid : [hex6(accent) ?? ""];
  const isGoodShade = (color: string) => isShown(color) && (luminance(color) ?? 0) >= DARKEST_SHADE;
  const shades = expandMarks(seeds, MARK_CANDIDATES).filter(
    (color, index) => index < vivid.length || isGoodShade(color),
  );
  const [lead] = shades;
  const isPale = vivid.length <= 1 && lead !== undefined && isPaleHue(lead);
  const candidates = isPale ? [lead, ...greysOn(background), ...shades] : shades;
  const distinct = distinctMarks(candidates, count);
  if (distinct || !lead) return distinct ?? expandMarks(seeds, count);
  const others = seeds.filter((color) => color !== lead);
  const paler = Array.from({ length: FINE_SHADES }, (_, at) => mixColors(lead, 1 - at / FINE_SHADES, background));
  const finer = [...inEvenSteps(paler.filter(isShown), count - others.length), ...others];
  return bestBy([expandMarks(candidates, count), finer], leastDistance) ?? finer;
}

/** Takes as many colours of a scale as are asked for, from its first to its last. */
function inEvenSteps(scale: readonly string[], count: number): string[] {
  const step = (scale.length - 1) / Math.max(1, count - 1);
  return Array.from({ length: count }, (_, at) => scale[Math.round(at * step)]).filter((color) => color !== undefined);
}

/** How far apart the two colours are that are most alike. */
function leastDistance(colors: readonly string[]): number {
  const distances = colors.flatMap((one, at) => colors.slice(at + 1).map((other) => colorDistance(one, other)));
  return minOf(distances, Infinity);
}

/**
 * Tells whether a colour is too pale for shades. Those of a yellow, for example, all look alike, and its darker shades
 * look muddy.
 */
function isPaleHue(color: string): boolean {
  return (luminance(color) ?? 0) >= PALE_HUE;
}

function greysOn(background: string): string[] {
  return GREYS.map((share) => mixColors(blackOrWhiteOn(background), share, background));
}

/**
 * The size of a chart's text: that of the deck's own charts, within limits set by the deck's running text, the page and
 * the chart's room.
 */
function chartPt(page: SlideSize, { bodyPt, detail, chartPt: ownPt }: HouseStyle, room: Extent): number {
  const scale = pageScale(page);
  const usual = Math.min(chartTextSizeFor({ cx: room.cx / scale, cy: room.cy / scale }), detail.fontSize / scale);
  const pt = Math.max(
    scale * usual,
    Math.min(CHART_TEXT.ofBody * bodyPt, CHART_TEXT.ofHeight * (room.cy / EMU_PER_PT)),
  );
  return Math.round(ownPt ? clamp(ownPt, CHART_TEXT.least * pt, pt) : pt);
}

/** Builds a chart in the page's own colours. It gets a card as its background if the page has cards or is busy. */
export function buildChartBlockOps(
  size: SlideSize,
  slideIndex: number,
  region: BlockRegion,
  chart: ChartBlock,
  house: HouseStyle,
): OpRecord[] {
  const style = styleOnCard(house);
  const ctx = { size, slideIndex, region, style };
  const { chartKind: kind, categories, series } = chart;
  const marked = isColoredByCategory(kind) ? categories : series;
  const lead = (marked.length === 1 ? style.mark : style.chart[0]) ?? style.accent;
  const palette = [...style.chart, ...(style.palette ?? []), style.accent];
  const markColors = chartMarkColors({ ...style, accent: lead, palette }, marked.length, kind);
  const maxPt = CAPTION.maxPt * chartPt(size, style, offsetOf(size, region));
  const { captions, plot } = partsOf(ctx, captionOf(chart), maxPt);
  const offset = offsetOf(size, plot);
  const fontSize = chartPt(size, style, offset);
  const gapWidthPct = BAR_GAPS.find((gap) => fitBesideEachOther(chart, offset, gap, fontSize));
  const hasLabels =
    gapWidthPct !== undefined && !areLinesClose(chart, (LABELS.linesShare * offset.cy) / EMU_PER_PT, fontSize);
  const addChart = {
    op: "addChart",
    target: { slide: slideIndex },
    kind,
    categories: [...categories],
    series: series.map(({ name, values }) => ({ name, values: [...values] })),
    fontSize,
    dataLabels: hasLabels,
    // Without labels, people need gridlines to read the values.
    ...(!hasLabels && { gridlines: true }),
    ...(gapWidthPct !== BAR_GAPS[0] && gapWidthPct && { gapWidthPct }),
    legendPos: isColoredByCategory(kind) || series.length > 1 ? "b" : "none",
    ...markFields(chart, markColors),
    ...(style.detail.color && { textColor: style.detail.color }),
    ...(style.font && { textFont: style.font }),
    offset,
  };
  return [...cardOps(ctx, region), ...captions, addChart];
}

/**
 * A chart's caption. A single series has no legend, so its name becomes the caption. On a pie of percentages, the labels
 * say as much.
 */
export function captionOf({ chartKind: kind, caption, series }: ChartBlock): string | undefined {
  const [first, another] = series;
  const isNamed = first && !another && !UNNAMED.test(first.name) && !showsShares(kind, series);
  return caption ?? (isNamed ? first.name : undefined);
}

/**
 * Tells whether the value labels fit between their neighbours. A label that is wider than its bar covers the next bar
 * or its label.
 */
export function fitBesideEachOther(
  { chartKind, categories, series }: ChartBlock,
  room: Extent,
  gapPct: number,
  pt = chartTextSizeFor(room),
): boolean {
  if (isColoredByCategory(chartKind)) return true;
  const widthOf = (value = 0) => BESIDE.digit * pt * String(value).length;
  const longest = maxOf(
    series.flatMap(({ values }) => values.map(widthOf)),
    0,
  );
  const perCategory = (room.cx / EMU_PER_PT - longest - BESIDE.axis * pt) / Math.max(1, categories.length);
  const isClustered = chartKind === "bar" && series.length > 1;
  const perLabel = isClustered ? perCategory / (series.length + gapPct / 100) : perCategory;
  const rows = isClustered
    ? categories.map((_, at) => series.map(({ values }) => values[at]))
    : series.map(({ values }) => values);
  return rows.every((row) =>
    row.slice(1).every((value, at) => (widthOf(row[at]) + widthOf(value)) / 2 + BESIDE.gap * pt <= perLabel),
  );
}

/** Tells whether two lines come so close that their labels would overlap. */
function areLinesClose({ chartKind, series }: ChartBlock, heightPt: number, fontPt: number): boolean {
  if (chartKind !== "line" && chartKind !== "area") return false;
  const values = series.flatMap((each) => each.values);
  const span = Math.max(0, ...values) - Math.min(0, ...values);
  const least = (LABELS.axis * span * LABELS.lineHeight * fontPt) / heightPt;
  return series.some((one, index) =>
    series
      .slice(index + 1)
      .some((other) => one.values.some((value, at) => Math.abs(value - (other.values[at] ?? 0)) < least)),
  );
}

/** Builds a table that is as high as its rows need, and no higher than the region. */
export function buildTableBlockOps(
  size: SlideSize,
  slideIndex: number,
  region: BlockRegion,
  { headers, rows, caption }: TableBlock,
  style: HouseStyle,
): OpRecord[] {
  const ctx = { size, slideIndex, region, style };
  const { captions, plot } = partsOf(ctx, caption);
  const { header, body, names = body, band, lines, rowEms, centred } = style.table;
  const total = TOTAL.test(rows.at(-1)?.[0]?.trim() ?? "") ? style.table.total : undefined;
  const isCentred = (col: number) => centred === "all" || (centred === "values" && col > 0);
  const isNumeric = numericColumns({ headers, rows });
  const rtl = RIGHT_TO_LEFT.test(headers.join());
  /**
   * Tells whether a column of text follows a column of numbers without a line between them. The right-aligned numbers
   * would touch its words.
   */
  const isBesideNumbers = (col: number) =>
    !rtl && !isCentred(col) && lines?.mode !== "all" && isNumeric[col - 1] === true && !isNumeric[col];
  const texts = [headers, ...rows].map((row) =>
    row.map((text, col) => (isBesideNumbers(col) ? WIDE_SPACE : "") + text),
  );
  const { fontSize, ...sizes } = fitTable(texts, offsetOf(size, plot), {
    wantedPt: tablePt(style),
    maxPt: largestPt(style),
    rowEms,
  });
  const cell = (text: string, col: number, { text: color, isBold: bold = false }: Omit<TableLook["body"], "fill">) => [
    paragraph(
      text,
      { fontSize, fontFamily: style.font, color, bold },
      {
        align: isCentred(col) ? "center" : rtl || isNumeric[col] ? "right" : "left",
        ...(rtl && { rtl }),
        ...(isBesideNumbers(col) && { marL: Math.round(fontSize * EMU_PER_PT), indent: 0 }),
      },
    ),
  ];
  const addTable = {
    op: "addTable",
    target: { slide: slideIndex },
    rows: 1 + rows.length,
    cols: headers.length,
    cells: [
      headers.map((text, col) => cell(text, col, header)),
      ...rows.map((row, at) => {
        const look = at === rows.length - 1 ? total : undefined;
        return row.map((text, col) => cell(text, col, look ?? (col === 0 ? names : body)));
      }),
    ],
    style: {
      header: { fill: header.fill, text: header.text, bold: header.isBold },
      body: { fill: body.fill, text: body.text },
      ...(band && { band }),
      ...(total && { totalRow: { fill: total.fill, text: total.text, bold: total.isBold } }),
      ...(names.fill !== body.fill && { firstCol: { fill: names.fill, text: names.text, bold: names.isBold } }),
      border: lines ?? { color: mixColors(body.text, RULE_SHADE, body.fill), mode: "horizontal" },
    },
    ...sizes,
  };
  return [...captions, addTable];
}

/** The size, in shares of the page, at which a table is easy to read. */
export function easyTableShares(size: SlideSize, { headers, rows }: TableBlock, style: HouseStyle) {
  const texts = [headers, ...rows];
  const { cx, cy } = easyTableSize(texts, tablePt(style));
  const [w, h] = [cx / size.cx, cy / size.cy];
  return { w, h, tallest: Math.max(h, airyHeight(texts.length, largestPt(style), style.table.rowEms) / size.cy) };
}

/**
 * The largest text size for a table that leaves much of its frame free: that of running text, but no size at which the
 * deck's own tables would look like small print beside it.
 */
function largestPt({ table: { fontSize }, bodyPt }: HouseStyle): number {
  return fontSize === undefined ? bodyPt : clamp(bodyPt, fontSize, Math.round(TABLE_GROWTH * fontSize));
}

function tablePt({ table, detail }: HouseStyle): number {
  return table.fontSize ?? detail?.fontSize ?? DEFAULT_DETAIL_PT;
}

function markFields({ chartKind, series }: ChartBlock, colors: readonly string[]): object {
  if (!isColoredByCategory(chartKind)) return { seriesColors: colors };
  return { pointColors: Array.from({ length: Math.max(1, series.length) }, () => colors) };
}

/**
 * Divides a block into its caption and the plot below. Charts and tables do this alike, so that two blocks side by side
 * line up.
 */
function partsOf(ctx: HouseContext, caption: string | undefined, maxPt = Number.POSITIVE_INFINITY) {
  const { size, region, style } = ctx;
  const inner = style.card ? padded(region, BLOCK_INSET) : region;
  if (!caption) return { plot: inner, captions: [] };
  const most = CAPTION.maxShare * inner.h;
  const fontSize = captionPt(style, caption, offsetOf(size, { ...inner, h: most }), maxPt);
  const h = Math.min(((fontSize * CAPTION.lineHeight + CAPTION.insetsPt) * EMU_PER_PT) / size.cy, most);
  const { detail, title, font } = style;
  const look = { fontSize, color: detail.color, bold: true, fontFamily: font };
  const captions = [textOp(ctx, { ...inner, h }, paragraph(caption, look, { align: title?.align ?? "left" }))];
  return { plot: below(inner, h), captions };
}

/** The size of a caption: larger than the text of axes and cells, and smaller than running text, if it fits on one line. */
function captionPt({ detail, table, bodyPt }: HouseStyle, caption: string, { cx, cy }: Extent, maxPt: number): number {
  const between = (detail.fontSize + Math.min(bodyPt, CAPTION.maxPt * detail.fontSize)) / 2;
  const widest = (cx / EMU_PER_PT - 2 * CAPTION.insetsPt) / emsOf(caption);
  const highest = (cy / EMU_PER_PT - CAPTION.insetsPt) / CAPTION.lineHeight;
  const fitting = Math.min(Math.max(table.fontSize ?? 0, between), widest, highest);
  return Math.floor(Math.min(Math.max(detail.fontSize, fitting), maxPt));
}

function padded({ x, y, w, h }: BlockRegion, margin: number): BlockRegion {
  return { x: x + margin, y: y + margin, w: w - 2 * margin, h: h - 2 * margin };
}

function below(region: BlockRegion, height: number): BlockRegion {
  return { ...region, y: region.y + height, h: region.h - height };
}
