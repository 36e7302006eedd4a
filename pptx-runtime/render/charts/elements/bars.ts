/**
 * Arranges the bars of a chart, vertical or horizontal: their position in a category's slot, and the values that they
 * span.
 */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp, compact } from "../../../../shared/index.ts";
import type { ChartMarkFill, ChartModel } from "../../../file/index.ts";
import type { ChartRect, RenderFill } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { DEFAULT_GAP_WIDTH_PCT, pointFill, pointOutline } from "../defaults.ts";
import { isStacked, slotCount, type Values } from "../series-values.ts";
import { crossingValue, type ValueRange } from "../ticks.ts";

interface BarSeries {
  /** The index among all series of the chart. */
  index: number;
  values: Values;
}

export interface Bar {
  seriesIndex: number;
  category: number;
  /** The bar's offset from the start of the category's slot, in slots. */
  offset: number;
  /** The thickness relative to the slot. */
  thickness: number;
  value: number;
  /** The bar's start on the value axis. */
  from: number;
  to: number;
}

/** The minimum length of a bar in pixels, so that one for a zero is still visible. */
export const MIN_BAR_LENGTH = 0.5;

/** The gap between categories, in bar thicknesses. */
export function gapRatio({ gapWidthPct = DEFAULT_GAP_WIDTH_PCT }: { gapWidthPct?: number }): number {
  return gapWidthPct / 100;
}

/** Returns the bars in painting order, clipped to the axis. Clustered bars begin at the category axis. */
export function arrangeBars(model: ChartModel, series: readonly BarSeries[], scale: ValueRange): Bar[] {
  if (isStacked(model)) return stackBars(model, series, scale).filter(({ from, to }) => from !== to);
  return clusterBars(model, series, crossingValue(scale, model.catAxis)).map((bar) => cutOff(bar, scale));
}

function cutOff(bar: Bar, { min, max }: ValueRange): Bar {
  return { ...bar, from: clamp(bar.from, min, max), to: clamp(bar.to, min, max) };
}

/**
 * Draws the lines that connect the bars of a series. `tipOf` returns both corners at the end of a bar, the left or
 * upper one first.
 */
export function drawSeriesLines(
  canvas: ChartCanvas,
  model: ChartModel,
  series: readonly BarSeries[],
  scale: ValueRange,
  tipOf: (bar: Bar) => readonly [Point, Point],
): void {
  const { seriesLines } = model;
  if (!seriesLines || !isStacked(model)) return;
  const along = model.barDir === "bar" ? 1 : 0;
  const previous = new Map<number, readonly [Point, Point]>();
  for (const bar of stackBars(model, series, scale)) {
    const tip = tipOf(bar);
    const last = previous.get(bar.seriesIndex);
    previous.set(bar.seriesIndex, tip);
    if (!last) continue;
    const [first, second] = last[0][along] < tip[0][along] ? [last, tip] : [tip, last];
    canvas.stroke([first[1], second[0]], seriesLines);
  }
}

/** Draws a bar with the fill and the outline of its series. */
export function drawBar(canvas: ChartCanvas, bar: Bar, rect: ChartRect): void {
  const series = canvas.model.series[bar.seriesIndex];
  const outline = series && pointOutline(series, bar.category);
  canvas.node.bars.push(
    compact({
      ...rect,
      fill: series && barFill(canvas, pointFill(series, bar.category), bar, rect),
      outline: outline && outline.widthEmu > 0 ? compact(canvas.edge(outline)) : undefined,
    }),
  );
}

/** The fill of a bar. Stacked pictures begin at its base, and each is as wide as the bar. */
function barFill(
  canvas: ChartCanvas,
  mark: ChartMarkFill | undefined,
  { from, to }: Bar,
  { w, h }: ChartRect,
): RenderFill | undefined {
  const fill = canvas.markFill(mark);
  if (fill?.kind !== "image" || mark?.type !== "image" || !mark.piles || from === to) return fill;
  const { barDir, valAxis } = canvas.model;
  const { units } = mark.piles;
  const growsForward = to >= from !== Boolean(valAxis?.reversed);
  const step = (length: number) => units && (length * units) / Math.abs(to - from);
  const pile =
    barDir === "bar"
      ? { h, w: step(w), algn: growsForward ? "tl" : "tr" }
      : { w, h: step(h), algn: growsForward ? "bl" : "tl" };
  return { ...fill, pile: compact(pile) };
}

/**
 * Stacks the values of each category: positive ones upwards from zero, negative ones downwards. A missing one counts as
 * zero.
 */
function stackBars(model: ChartModel, series: readonly BarSeries[], scale: ValueRange): Bar[] {
  const thickness = 1 / (1 + gapRatio(model));
  const offset = (1 - thickness) / 2;
  const bars: Bar[] = [];
  for (let category = 0, count = slotCount(model); category < count; category++) {
    const ends = { positive: 0, negative: 0 };
    for (const { index, values } of series) {
      const value = values[category] ?? 0;
      const side = value >= 0 ? "positive" : "negative";
      const from = ends[side];
      ends[side] += value;
      bars.push(cutOff({ seriesIndex: index, category, offset, thickness, value, from, to: ends[side] }, scale));
    }
  }
  return bars;
}

function clusterBars(model: ChartModel, series: readonly BarSeries[], base: number): Bar[] {
  const spacing = 1 - clamp((model.overlapPct ?? 0) / 100, -1, 1);
  const cluster = 1 + spacing * (series.length - 1);
  const thickness = 1 / (cluster + gapRatio(model));
  const start = (1 - cluster * thickness) / 2;
  const count = slotCount(model);
  return series.flatMap(({ index, values }, at) => {
    const place = model.catAxis?.reversed ? series.length - 1 - at : at;
    const offset = start + place * spacing * thickness;
    return values
      .slice(0, count)
      .flatMap((value, category) =>
        value === undefined ? [] : { seriesIndex: index, category, offset, thickness, value, from: base, to: value },
      );
  });
}
