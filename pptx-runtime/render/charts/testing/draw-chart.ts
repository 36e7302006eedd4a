/** Draws charts into a box with round sizes, for the tests of the layouts. */
import { assert, expect } from "vitest";
import { type ChartModel, type ChartSeriesModel, parseChartXml } from "../../../file/index.ts";
import type { TextMetrics } from "../../text/index.ts";
import type { ChartRenderNode } from "../../tree/index.ts";
import { buildChartNode } from "../index.ts";

export const BOX = {
  x: 50,
  y: 60,
  w: 600,
  h: 400,
  rotationDeg: 0,
  flipH: false,
  flipV: false,
  centerX: 350,
  centerY: 260,
};
/** At this scale a point is a pixel, so labels are 10 px high and their characters 5 px wide. */
const VIEWPORT = { widthPx: 960, heightPx: 540, scale: 0.75 };
const METRICS: TextMetrics = {
  metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: 0, lineHeight: fontSizePx }),
  measure: (text, { fontSizePx }) => (text.length * fontSizePx) / 2,
};

export type Rows = (ChartSeriesModel | ChartSeriesModel["values"])[];

/** Draws a chart. By default, it has columns over the categories A, B, C, … */
export function tryDraw(rows: Rows, chart: Partial<ChartModel> = {}): ChartRenderNode | undefined {
  const series = rows.map((row) => (Array.isArray(row) ? { values: row } : row));
  const categories = (series[0]?.values ?? []).map((_, at) => "ABCDEFGH".charAt(at));
  return buildChartNode("r_1", "1", { kind: "bar", categories, series, ...chart }, BOX, VIEWPORT, METRICS);
}

function found<T>(value: T | undefined, what: string): T {
  assert(value !== undefined, `there is no ${what}`);
  return value;
}

export const draw = (rows: Rows, chart?: Partial<ChartModel>) => found(tryDraw(rows, chart), "chart node");
export const drawXml = (xml: string) =>
  found(buildChartNode("r_1", "1", found(parseChartXml(xml), "chart model"), BOX, VIEWPORT, METRICS), "chart node");

export const texts = (node: ChartRenderNode) => node.labels.map(({ text }) => text);
export const labelOf = (node: ChartRenderNode, wanted: string) =>
  found(
    node.labels.find(({ text }) => text === wanted),
    `label "${wanted}"`,
  );
export const near = (...numbers: number[]) => numbers.map((number) => expect.closeTo(number));
/** A plot from (60, 40) to (540, 360). */
export const plotLayout = { x: 0.1, y: 0.1, w: 0.8, h: 0.8 };
