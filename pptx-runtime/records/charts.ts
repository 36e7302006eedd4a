import { z } from "zod";
import {
  between,
  color,
  finiteNumber,
  flag,
  label,
  list,
  longText,
  map,
  nonNegativeInteger,
  record,
  shortText,
} from "./scalars.ts";

// biome-ignore format: a list of names
export const chartKind = z.enum([
  "bar", "bar3D", "barStacked", "barPercentStacked", "barH", "line", "area", "pie", "pie3D", "doughnut", "scatter",
  "radar", "comboBarLine",
]);

export const legendPosition = z.enum(["b", "t", "r", "l", "none"]);
/**
 * The data of a series. `gaps` has the positions without a value, which are 0 in `values`. Without `gaps`, zeros at the
 * positions of existing gaps don't replace these.
 */
export const chartSeries = record({
  name: longText,
  values: list(finiteNumber),
  gaps: list(nonNegativeInteger).optional(),
});
export const chartData = { categories: list(longText), series: list(chartSeries) };

export const newChart = {
  kind: chartKind,
  ...chartData,
  title: longText.optional(),
  textFont: label.optional(),
  textEaFont: label.optional(),
};

/** Colours by position. Without a value, the theme's colour is used. */
export const colorsByPosition = list(color.optional());

const position = z.string().regex(/^\d+$/);

/** The changes to a chart, except for its colour scheme. */
export const chartChanges = record({
  kind: chartKind,
  ...chartData,
  title: longText,
  legendPos: legendPosition,
  dataLabels: flag,
  gridlines: flag,
  catAxisTitle: longText,
  valAxisTitle: longText,
  gapWidthPct: between(0, 1000),
  switchRowCol: flag,
  /** The colours of points, by series and point. Null removes a point's own colour. */
  pointColors: map(z.record(position, color.nullable()), 100_000, position),
  textFont: label.nullable(),
  textEaFont: label.nullable(),
}).partial();

/** A text in a chart to replace, and its place. */
export const chartTextEdit = record({
  field: z.enum(["title", "category", "seriesName", "axisTitle", "dataLabel", "pointLabel"]),
  seriesIndex: nonNegativeInteger.optional(),
  pointIndex: nonNegativeInteger.optional(),
  axisId: shortText.optional(),
  replace: longText,
});

export type ChartKind = z.infer<typeof chartKind>;
export type ChartSeries = z.infer<typeof chartSeries>;
