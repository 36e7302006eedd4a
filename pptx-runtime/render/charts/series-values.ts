/** The numbers of a chart as they are plotted: their range, their shares of a category, and their stacks. */
import { maxOf, minOf, sumOf } from "../../../shared/index.ts";
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from "../../file/index.ts";
import type { ValueRange } from "./ticks.ts";

/** Splits the series: those of the first group of bars and all others, and those of the second group. */
export function barGroups<Series extends ChartSeriesModel>(series: readonly Series[]): [Series[], Series[]] {
  return [series.filter(({ inSecondGroup }) => !inSecondGroup), series.filter(({ inSecondGroup }) => inSecondGroup)];
}

/** The chart's settings for the second group of bars. With `onSecondary`, this group uses the secondary value axis. */
export function secondGroupView(model: ChartModel, onSecondary: boolean): ChartModel {
  const view = { ...model, grouping: "clustered", ...model.secondBarGroup };
  if (!onSecondary) return view;
  const { crossing: _, ...catAxis } = model.catAxis ?? {};
  return { ...view, valAxis: model.valAxis2, catAxis };
}

/** The values of all points. Undefined for gaps. */
export type Values = readonly (number | undefined)[];

export function isStacked({ grouping }: ChartModel): boolean {
  return grouping === "stacked" || grouping === "percentStacked";
}

export function isPercentStacked({ grouping }: ChartModel): boolean {
  return grouping === "percentStacked";
}

/** The value axis in the units that are plotted: a percent axis states its ends and steps as fractions. */
export function plottedAxis(
  model: ChartModel,
): Pick<ChartAxisModel, "min" | "max" | "majorUnit" | "minorUnit" | "logBase"> {
  const { valAxis = {} } = model;
  if (!isPercentStacked(model)) return valAxis;
  const { min, max, majorUnit, minorUnit } = valAxis;
  const percent = (fraction?: number) => fraction && fraction * 100;
  return { min: percent(min), max: percent(max), majorUnit: percent(majorUnit), minorUnit: percent(minorUnit) };
}

export function presentValues(series: readonly ChartSeriesModel[]): number[] {
  return series.flatMap(({ values }) => values.filter((value) => value !== undefined));
}

/** The values and the ends of their error bars, for which an axis has room too. */
export function reachedValues(series: readonly ChartSeriesModel[]): number[] {
  return [...presentValues(series), ...series.flatMap((one) => errorEnds(one.values, one))];
}

/** The ends of the error bars along the value axis, or of those across it. */
export function errorEnds(values: Values, { errorBars = [] }: ChartSeriesModel, isAcross?: true): number[] {
  return errorBars
    .filter((bars) => bars.isAcross === isAcross)
    .flatMap(({ plus, minus }) =>
      values.flatMap((value, at) =>
        value === undefined ? [] : [value + (plus?.[at] ?? 0), value - (minus?.[at] ?? 0)],
      ),
    );
}

export function hasValues({ values }: ChartSeriesModel): boolean {
  return values.some((value) => value !== undefined);
}

/** The number of categories, named or not. */
export function pointCount({ categories, series }: ChartModel): number {
  const lengths = series.map(({ values }) => values.length);
  return maxOf(lengths, Math.max(categories.length, 1));
}

/** The number of slots on a flat category axis. Those of points drawn over it don't count. */
export function slotCount(model: ChartModel): number {
  return pointCount({ ...model, series: model.series.filter(({ plotKind }) => plotKind !== "scatter") });
}

export function rangeWithZero(values: readonly number[]): ValueRange {
  return { min: minOf(values, 0), max: maxOf(values, 0), lowest: minOf(values, Infinity) };
}

/** The range of an axis that the second group of bars also uses. */
export function rangeWithSecondGroup(
  model: ChartModel,
  range: ValueRange,
  secondGroup: readonly ChartSeriesModel[],
): ValueRange {
  if (secondGroup.length === 0) return range;
  const { min, max } = dataRange(secondGroupView(model, false), secondGroup);
  return { min: Math.min(range.min, min), max: Math.max(range.max, max) };
}

/**
 * Returns a function for the plotted values of a series in a stack: its own values, or in a percent-stacked chart its
 * shares.
 */
export function plottedValues(
  model: ChartModel,
  stack: readonly ChartSeriesModel[],
): (series: ChartSeriesModel) => Values {
  if (!isPercentStacked(model)) return ({ values }) => values;
  const totals = categorySums(
    model,
    stack.map(({ values }) => values),
    Math.abs,
  );
  return ({ values }) =>
    values.map((value, at) => (value === undefined ? undefined : (value / (totals[at] || 1)) * 100));
}

/** The range of an axis: it covers the stacked series, if the chart has these, and those drawn over them. */
export function dataRange(
  model: ChartModel,
  stack: readonly ChartSeriesModel[],
  overlays: readonly ChartSeriesModel[] = [],
): ValueRange {
  if (!isStacked(model)) return rangeWithZero(reachedValues([...stack, ...overlays]));
  const rows = stack.map(plottedValues(model, stack));
  const tops = categorySums(model, rows, (value) => Math.max(value, 0));
  const bottoms = categorySums(model, rows, (value) => Math.min(value, 0));
  const { min, max } = rangeWithZero([...tops, ...bottoms, ...reachedValues(overlays)]);
  return isPercentStacked(model) ? { min: min < 0 ? -100 : 0, max: 100 } : { min, max };
}

function categorySums(model: ChartModel, rows: readonly Values[], term: (value: number) => number): number[] {
  return Array.from({ length: pointCount(model) }, (_, at) => sumOf(rows.map((row) => term(row[at] ?? 0))));
}
