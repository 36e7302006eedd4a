/** The description of a new chart. */
import { DEFAULT_ACCENTS } from "../../../../ooxml/drawing/portable.ts";
import { roundTo, sumOf } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartTextLook, EmuRect } from "../../model/index.ts";

export const NEW_CHART_KINDS = [
  "bar",
  "barStacked",
  "barPercentStacked",
  "line",
  "area",
  "pie",
  "doughnut",
  "scatter",
  "radar",
  "comboBarLine",
  "pie3D",
  "bar3D",
] as const;

/** The kinds that have a colour for each point. */
export const PIE_KINDS: readonly string[] = ["pie", "pie3D", "doughnut"];

export type NewChartKind = (typeof NEW_CHART_KINDS)[number];

const USUAL_PAGE_CY = 6_858_000;

/** The size of a page relative to the usual one. Default sizes of text and lines are multiplied by it. */
export function pageScale({ cx, cy }: Pick<EmuRect, "cx" | "cy">): number {
  return Math.min(cx, cy) / USUAL_PAGE_CY;
}

/** The description (`descr`) of a chart frame whose part can be written anew from its model. */
export const EDITABLE_CHART_MARKER = "vontra-chart";

export interface NewChartSeries {
  readonly name?: string;
  /** The values by category. Additional ones aren't written. In a list from JSON, a gap is null. */
  readonly values: readonly (number | null | undefined)[];
  /** The number format of its cells, which also its labels have by default. */
  readonly numFmt?: string;
}

/** The data in a chart's workbook. */
export interface NewChartData {
  readonly kind: NewChartKind;
  /** The categories, or the X values of a scatter chart. */
  readonly categories: readonly string[];
  /** The series. In a combined chart, the last one is the line. */
  readonly series: readonly NewChartSeries[];
}

/** The content of a chart part. Colours are "#RRGGBB" or "#RRGGBBAA", the "#" optional. */
export interface NewChartContent extends NewChartData {
  readonly title?: string;
  /** The side of the legend, or "none". "b" by default. */
  readonly legendPos?: string;
  readonly dataLabels?: boolean;
  /** The labels' number format, such as "0.0%". */
  readonly dataLabelFmt?: string;
  /** Whether the labels of a pie show percentages, also if its values aren't any. */
  readonly labelsShowShares?: boolean;
  /** For each series, the points of its line whose labels are below them. */
  readonly labelsBelow?: readonly (readonly number[] | undefined)[];
  /** Whether the labels of a combined chart's columns are at their foot, clear of the line. */
  readonly labelsAtFoot?: boolean;
  /** Whether labels of a combined chart's line lie on its columns. */
  readonly labelsOnColumns?: boolean;
  /** Major gridlines of the value axis. */
  readonly gridlines?: boolean;
  readonly catAxisTitle?: string;
  readonly valAxisTitle?: string;
  readonly gapWidthPct?: number;
  /** "bar" makes the bars of a plain, stacked or 3D bar chart horizontal. */
  readonly barDir?: "bar" | "col";
  /**
   * The colours by series. Undefined ones get a default colour, and an empty string leaves the choice to the
   * application.
   */
  readonly seriesColors?: readonly (string | undefined)[];
  /** The colours of points, by series and point. */
  readonly pointColors?: readonly (readonly (string | undefined)[] | undefined)[];
  /** The size of the lines and their markers relative to those on the usual page. 1 by default. */
  readonly lineScale?: number;
  /** The text size in points. Without it, its size depends on the program that shows the chart. */
  readonly textSize?: number;
  readonly textColor?: string;
  readonly textFont?: string;
  readonly textEaFont?: string;
  /** The looks of single texts, as far as they differ from the chart's. */
  readonly titleLook?: ChartTextLook;
  readonly legendLook?: ChartTextLook;
  readonly labelLook?: ChartTextLook;
  /** The looks of the axes: their lines, gridlines, labels and number format, and their scales. */
  readonly catAxis?: ChartAxisModel;
  readonly valAxis?: ChartAxisModel;
  /** The second value axis of a combined chart. By default, it looks like the first. */
  readonly valAxis2?: ChartAxisModel;
}

export interface NewChartSpec extends NewChartContent {
  /** The frame on the slide. */
  readonly offset: EmuRect;
}

/** The colour of a series. Empty if the application chooses it. */
export function seriesColor({ seriesColors }: NewChartContent, index: number): string | undefined {
  return seriesColors?.[index] ?? DEFAULT_ACCENTS[index % DEFAULT_ACCENTS.length];
}

/** The X values of a scatter chart: the category as a number, or else its position counted from 1. */
export function scatterCoordinates(categories: readonly string[]): number[] {
  return categories.map((text, index) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : index + 1));
}

/** Whether a pie's values are percentages. Its labels then show them as such, also after its data has changed. */
export function showsShares(kind: string, series: readonly NewChartSeries[]): boolean {
  const values = series[0]?.values.map((value) => value ?? 0) ?? [];
  return PIE_KINDS.includes(kind) && series.length === 1 && roundTo(sumOf(values), 1) === 100;
}
