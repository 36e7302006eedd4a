/** Describes a chart by its title and a table of its numbers. */
import { fmtDataLabel } from "../../ooxml/charts/portable.ts";
import { sumOf } from "../../shared/index.ts";
import type { ChartModel, ChartSeriesModel } from "../file/index.ts";
import { rowLine } from "./row-line.ts";

/** The maximum number of points to list. The remaining ones are in the file's workbook. */
const MAX_POINTS = 200;

export function chartLines(chart: ChartModel): string[] {
  const title = chart.titleLines?.join(" ") ?? chart.title ?? "";
  const axes = [chart.catAxis, chart.valAxis, chart.valAxis2].flatMap((axis) => (axis?.title ? [axis.title] : []));
  const names = [title, axes.length > 0 && `axes: ${axes.join(", ")}`];
  const heading = ["Chart", ...names.filter(Boolean)].join(": ");
  return [`[${heading}]`, ...figureLines(chart), ...handwrittenLabels(chart)];
}

function figureLines(chart: ChartModel): string[] {
  const { series, sunburst } = chart;
  if (sunburst) {
    const paths = sunburst.sizes.map((_, point) => sunburst.levels.flatMap((level) => level[point] || []).join(" / "));
    return tableLines([""], paths, (point) => [figure(sunburst.sizes[point])]);
  }
  const isApart = ({ xValues, categories }: ChartSeriesModel) => xValues !== undefined || categories !== undefined;
  const together = series.filter((one) => !isApart(one));
  return [
    ...(together.length > 0
      ? tableLines(together.map(nameOf), categoriesOf(chart), (point) =>
          together.map((one) => figure(one.values[point], formatOf(one)) + shareText(chart, one, point)),
        )
      : []),
    ...series.filter(isApart).flatMap((one) => ownTable(chart, one)),
  ];
}

/** A separate table for a series with X values, or with categories that other series don't have. */
function ownTable(chart: ChartModel, series: ChartSeriesModel): string[] {
  const { values, xValues, bubbleSizes, categories = chart.categories } = series;
  const firsts = values.map((_, point) => (xValues ? figure(xValues[point]) : (categories[point] ?? "")));
  const headings = [nameOf(series), ...(bubbleSizes ? ["size"] : [])];
  return tableLines(headings, firsts, (point) => [
    figure(values[point], formatOf(series)),
    ...(bubbleSizes ? [figure(bubbleSizes[point])] : []),
  ]);
}

function tableLines(
  headings: readonly string[],
  firsts: readonly string[],
  cellsOf: (point: number) => string[],
): string[] {
  const shown = firsts.slice(0, MAX_POINTS);
  const more = firsts.length - shown.length;
  return [
    ...(headings.some(Boolean) ? [rowLine(["", ...headings])] : []),
    ...shown.map((first, point) => rowLine([first, ...cellsOf(point)])),
    ...(more > 0 ? [`(${more} more points)`] : []),
  ];
}

/** The percentage of a slice, if its label shows it. */
function shareText({ kind }: ChartModel, { values, labelLook }: ChartSeriesModel, point: number): string {
  const whole = sumOf(values.map((value = 0) => Math.abs(value)));
  const value = values[point];
  if (kind !== "pie" || !labelLook?.pct || value === undefined || whole === 0) return "";
  const format = !labelLook.val && labelLook.fmt?.includes("%") ? labelLook.fmt : "0%";
  return ` (${fmtDataLabel(Math.abs(value) / whole, format)})`;
}

function nameOf({ name = "" }: ChartSeriesModel): string {
  return name;
}

/** The number format of a series' labels, or else of its values. */
function formatOf({ labelLook, numFmt }: ChartSeriesModel): string | undefined {
  return (labelLook?.val && labelLook.fmt) || numFmt;
}

function figure(value: number | undefined, format?: string): string {
  return value === undefined ? "" : fmtDataLabel(value, format);
}

/** The categories, with the outer labels of their groups. */
function categoriesOf({ categories, categoryGroups = [], series }: ChartModel): string[] {
  const count = Math.max(categories.length, ...series.map(({ values }) => values.length));
  return Array.from({ length: count }, (_, point) => {
    const outer = categoryGroups.map((groups) => groups.findLast(({ start }) => start <= point)?.label);
    return [...outer.reverse(), categories[point]].filter(Boolean).join(" ");
  });
}

function handwrittenLabels({ dataLabelPoints = [], categories }: ChartModel): string[] {
  return dataLabelPoints.flatMap(({ idx, text = [] }) => {
    const words = text
      .filter((piece) => typeof piece === "string")
      .join("")
      .trim();
    return words ? `(label at ${categories[idx] || `point ${idx + 1}`}: ${words.replace(/\s*\n\s*/g, " ")})` : [];
  });
}
