/** Merges a chart's model with its changes. The result is the description from which its part is written anew. */
import { compact } from "../../../../shared/index.ts";
import {
  type NewChartContent,
  type NewChartKind,
  type NewChartSeries,
  PIE_KINDS,
  writtenKind,
} from "../../charts/index.ts";
import type { ChartKind, ChartModel } from "../../model/index.ts";

export interface ChartSeriesData {
  readonly name: string;
  readonly values: readonly number[];
  /** The positions without a value. Undefined if all have one. */
  readonly gaps?: readonly number[];
}

export interface ChartSeriesEdit extends NewChartSeries {
  /** Whether zeros are real values. Otherwise, a zero can stand for a gap in the chart, which then stays a gap. */
  readonly hasExactZeros?: boolean;
}

type PointColors = (string | undefined)[];

/** A chart's data as displayed in a grid: a missing name is empty, and a missing value is 0. */
export interface ChartElementData {
  kind: ChartKind;
  title: string;
  categories: string[];
  series: ChartSeriesData[];
  seriesColors: (string | undefined)[];
  /** The colours of points by series. */
  pointColors: (PointColors | undefined)[];
  /** The number formats of the cells behind each series, except for the general one. */
  numberFormats: (string | undefined)[];
}

/** The changes to a chart. Missing fields stay as they are, and null removes one. */
export interface ChartEditPatch {
  readonly kind?: NewChartKind;
  readonly barDir?: "bar" | "col";
  readonly categories?: readonly string[];
  readonly series?: readonly ChartSeriesEdit[];
  /** The title. An empty one removes it. */
  readonly title?: string;
  /** A colour for each series, or for each point of a pie. Undefined ones get the default. */
  readonly colorScheme?: readonly (string | undefined)[];
  readonly legendPos?: "b" | "t" | "r" | "l" | "none";
  readonly dataLabels?: boolean;
  readonly labelsBelow?: readonly (readonly number[])[];
  readonly gridlines?: boolean;
  readonly catAxisTitle?: string;
  readonly valAxisTitle?: string;
  readonly gapWidthPct?: number;
  /** Exchanges series and categories. */
  readonly switchRowCol?: boolean;
  /** The colours of points, by series index and point index. */
  readonly pointColors?: Readonly<Record<number, Readonly<Record<number, string | null>>>>;
  /** The colours of labels by series, or by point of a pie. A chart that is written anew chooses them itself. */
  readonly labelColors?: readonly (string | undefined)[];
  readonly textColor?: string | null;
  /** The text font. It also replaces the East Asian font, unless the patch names one. */
  readonly textFont?: string | null;
  readonly textEaFont?: string | null;
}

interface Grid {
  readonly categories: readonly string[];
  readonly series: readonly NewChartSeries[];
  readonly pointColors: readonly (PointColors | undefined)[];
}

export function chartData(chart: ChartModel): ChartElementData {
  const { kind, title = "", series } = chart;
  return {
    kind,
    title,
    categories: [...(kind === "scatter" ? currentCategories(chart) : chart.categories)],
    series: series.map(({ name = "", values }) => {
      const gaps = Array.from(values.keys()).filter((at) => values[at] === undefined);
      return { name, values: Array.from(values, (value) => value ?? 0), ...(gaps.length > 0 && { gaps }) };
    }),
    seriesColors: series.map(({ color }) => color),
    pointColors: series.map(({ pointColors }) => pointColors && [...pointColors]),
    numberFormats: series.map(({ numFmt }) => numFmt),
  };
}

/** Merges the changes. Undefined for a kind of chart that can't be written. */
export function mergeChartOptions(chart: ChartModel, patch: ChartEditPatch): NewChartContent | undefined {
  const currentKind = writtenKind(chart);
  const kind = patch.kind ?? currentKind;
  if (!kind) return undefined;
  const data = chartData(chart);
  const grid = mergedGrid(data, chart, patch);
  const pointColors = mergedPointColors(grid, kind, patch);
  const seriesColors = patch.colorScheme ?? (data.seriesColors.every(Boolean) ? data.seriesColors : []);
  const staysHorizontal =
    !patch.kind && chart.kind === "bar" && chart.barDir === "bar" && currentKind !== "comboBarLine";
  return compact<NewChartContent>({
    kind,
    barDir: patch.barDir ?? (staysHorizontal ? "bar" : undefined),
    categories: grid.categories,
    series: grid.series,
    seriesColors: seriesColors.length > 0 ? seriesColors : undefined,
    pointColors: pointColors.some((colors) => colors?.some(Boolean)) ? pointColors : undefined,
    ...mergedLabelling(chart, patch),
    ...mergedTextStyle(chart, patch),
  });
}

/**
 * The categories for writing. They are the X values of a scatter chart, and a value without a category wouldn't be
 * written.
 */
function currentCategories({ categories, series }: ChartModel): readonly string[] {
  const xValues = series[0]?.xValues;
  if (xValues ? categories.some(Boolean) : categories.length > 0) return categories;
  const length = Math.max(...series.map(({ values }) => values.length));
  return Array.from({ length }, (_, index) => String(xValues?.[index] ?? index + 1));
}

/** Merges the data. A gap in the chart's own values stays a gap. Written as 0, it would be displayed as a value. */
function mergedGrid(data: ChartElementData, chart: ChartModel, patch: ChartEditPatch): Grid {
  const categories = patch.categories ?? currentCategories(chart);
  const series: readonly NewChartSeries[] =
    patch.series ?? chart.series.map(({ name = "", values }) => ({ name, values }));
  if (!patch.switchRowCol) return { categories, series, pointColors: data.pointColors };
  return {
    categories: series.map(({ name = "" }) => name),
    series: categories.map((name, index) => ({ name, values: series.map(({ values }) => values[index]) })),
    pointColors: categories.map((_, index) => {
      const colors = series.map((_, seriesIndex) => data.pointColors[seriesIndex]?.[index]);
      return colors.some(Boolean) ? colors : undefined;
    }),
  };
}

function mergedPointColors(
  { categories, series, pointColors }: Grid,
  kind: NewChartKind,
  { colorScheme, pointColors: changes }: ChartEditPatch,
): (PointColors | undefined)[] {
  return series.map(({ values }, seriesIndex) => {
    const points = values.slice(0, categories.length);
    const base =
      colorScheme && PIE_KINDS.includes(kind)
        ? points.map((_, index) => colorScheme[index % colorScheme.length])
        : pointColors[seriesIndex];
    const changed = changes?.[seriesIndex];
    if (!changed) return base;
    return categories.map((_, index) => (changed[index] === null ? undefined : (changed[index] ?? base?.[index])));
  });
}

function mergedLabelling(chart: ChartModel, patch: ChartEditPatch): Partial<NewChartContent> {
  return {
    title: patch.title ?? chart.titleLines?.join(" ") ?? chart.title,
    legendPos: patch.legendPos ?? (chart.legendPos === "tr" ? "r" : (chart.legendPos ?? "none")),
    dataLabels: patch.dataLabels ?? Boolean(chart.dataLabels),
    dataLabelFmt: sharedLabelFormat(chart),
    labelsBelow: patch.labelsBelow,
    gridlines: patch.gridlines ?? Boolean(chart.valAxis?.gridColor),
    catAxisTitle: (patch.catAxisTitle ?? chart.catAxis?.title) || undefined,
    valAxisTitle: (patch.valAxisTitle ?? chart.valAxis?.title) || undefined,
    gapWidthPct: patch.gapWidthPct ?? chart.gapWidthPct,
  };
}

/**
 * The number format that all series share. Without it, a label "80" would become "79.62639010371107". A format for
 * percentages can't be used.
 */
function sharedLabelFormat({ series }: ChartModel): string | undefined {
  const looks = series.flatMap(({ dataLabels, labelLook }) => (dataLabels && labelLook ? [labelLook] : []));
  const [first, ...others] = looks.map(({ fmt }) => fmt);
  const showShares = looks.some(({ pct, val }) => pct && !val);
  return !showShares && others.every((format) => format === first) ? first : undefined;
}

function mergedTextStyle(chart: ChartModel, patch: ChartEditPatch): Partial<NewChartContent> {
  const {
    textColor = chart.defaultTextColor,
    textFont = chart.defaultTextFont,
    textEaFont = patch.textFont === undefined ? chart.defaultTextEaFont : undefined,
  } = patch;
  return {
    textSize: chart.defaultTextPt,
    textColor: textColor ?? undefined,
    textFont: textFont ?? undefined,
    textEaFont: textEaFont ?? undefined,
  };
}
