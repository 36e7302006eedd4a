/** A native chart or table in a region, with its caption, dressed in the page's style. */

import { type BlockRegion, hex6, type PageStyle } from "../../analysis/index.ts";
import { chromaOf, type SlideSize } from "../../file/index.ts";
import { expandMarks, NEAR_NEUTRAL_CHROMA, type OpRecord } from "../../ops/index.ts";
import {
  BLOCK_INSET,
  type BlockContext,
  cardOps,
  DEFAULT_DETAIL_PT,
  offsetOf,
  paragraph,
  textOp,
} from "./region-ops.ts";

const CAPTION = { maxHeight: 0.05, share: 0.18 };
const TABLE_HEADER = { maxPt: 10, color: "#FFFFFF" };
const TABLE_BODY = { minPt: 7, color: "#333333" };

export interface ChartBlock {
  readonly chartKind: "bar" | "line" | "area" | "pie" | "doughnut";
  readonly categories: readonly string[];
  readonly series: readonly { readonly name: string; readonly values: readonly number[] }[];
  readonly caption?: string;
}

export interface TableBlock {
  readonly headers: readonly string[];
  readonly rows: readonly (readonly string[])[];
  readonly caption?: string;
}

/** Otherwise a chart takes a colour for each series. */
export function isColoredByCategory(kind: ChartBlock["chartKind"]): boolean {
  return kind === "pie" || kind === "doughnut";
}

/** The page's own vivid colours, the accent first, and then shades of the first of them. */
export function chartMarkColors({ accent, palette = [] }: PageStyle, count: number): string[] {
  const usable = new Set([accent, ...palette].flatMap((color) => hex6(color) ?? []));
  const vivid = [...usable].filter((color) => chromaOf(color) >= NEAR_NEUTRAL_CHROMA);
  return expandMarks(vivid.length > 0 ? vivid : [hex6(accent) ?? ""], count);
}

export function buildChartBlockOps(
  size: SlideSize,
  slideIndex: number,
  region: BlockRegion,
  chart: ChartBlock,
  style: PageStyle,
  markColors: readonly string[] = [],
): OpRecord[] {
  const ctx = { size, slideIndex, region, style };
  const { chartKind: kind, categories, series, caption } = chart;
  const above = captionHeight(region, caption);
  const addChart = {
    op: "addChart",
    target: { slide: slideIndex },
    kind,
    categories: [...categories],
    series: series.map(({ name, values }) => ({ name, values: [...values] })),
    dataLabels: true,
    legendPos: isColoredByCategory(kind) || series.length > 1 ? "b" : "none",
    ...markFields(chart, markColors),
    offset: offsetOf(size, below(padded(region, style.card || caption ? BLOCK_INSET : 0), above)),
  };
  return [...cardOps(ctx, region), ...captionOps(ctx, { ...padded(region, BLOCK_INSET), h: above }, caption), addChart];
}

export function buildTableBlockOps(
  size: SlideSize,
  slideIndex: number,
  region: BlockRegion,
  { headers, rows, caption }: TableBlock,
  style: PageStyle,
): OpRecord[] {
  const headerPt = Math.min(TABLE_HEADER.maxPt, style.detail?.fontSize ?? DEFAULT_DETAIL_PT);
  // The table's style paints the header band dark on every page; only the body follows the page.
  const headerLook = { fontSize: headerPt, color: TABLE_HEADER.color, bold: true };
  const bodyLook = {
    fontSize: Math.max(TABLE_BODY.minPt, headerPt - 1),
    color: style.detail?.color ?? TABLE_BODY.color,
    bold: false,
  };
  const above = captionHeight(region, caption);
  const addTable = {
    op: "addTable",
    target: { slide: slideIndex },
    rows: 1 + rows.length,
    cols: headers.length,
    cells: [
      headers.map((text) => [paragraph(text, headerLook, { align: "center" })]),
      ...rows.map((row) => row.map((text) => [paragraph(text, bodyLook, { align: "left" })])),
    ],
    styleName: "headerDarkBlue",
    offset: offsetOf(size, below(region, above)),
  };
  return [...captionOps({ size, slideIndex, region, style }, { ...region, h: above }, caption), addTable];
}

function markFields({ chartKind, series }: ChartBlock, colors: readonly string[]): object {
  if (colors.length === 0) return {};
  if (!isColoredByCategory(chartKind)) return { seriesColors: colors };
  return { pointColors: Array.from({ length: Math.max(1, series.length) }, () => colors) };
}

function captionHeight(region: BlockRegion, caption: string | undefined): number {
  return caption ? Math.min(CAPTION.maxHeight, CAPTION.share * region.h) : 0;
}

function captionOps(ctx: BlockContext, region: BlockRegion, caption: string | undefined): OpRecord[] {
  const { detail, title } = ctx.style;
  const look = { fontSize: detail?.fontSize ?? DEFAULT_DETAIL_PT, color: detail?.color };
  return caption ? [textOp(ctx, region, paragraph(caption, look, { align: title?.align ?? "left" }))] : [];
}

function padded({ x, y, w, h }: BlockRegion, margin: number): BlockRegion {
  return { x: x + margin, y: y + margin, w: w - 2 * margin, h: h - 2 * margin };
}

function below(region: BlockRegion, height: number): BlockRegion {
  return { ...region, y: region.y + height, h: region.h - height };
}
