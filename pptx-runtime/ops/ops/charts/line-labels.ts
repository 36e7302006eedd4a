/** Places the labels of lines, which the line itself or the columns of a combined chart would often cross. */
import { sumOf } from "../../../../shared/index.ts";
import { type ChartModel, type NewChartContent, writtenKind } from "../../../file/index.ts";
import { axisScale, fractionOf, rangeWithZero } from "../../../render/index.ts";

/** A line's label, and the radius of its marker, as shares of the usual plot's height. */
const [LABEL, MARKER] = [0.07, 0.015];
/** Half a label, as a share of the plot's width. */
const HALF_WIDTH = 0.035;

interface Chart extends Pick<NewChartContent, "categories" | "series"> {
  readonly kind: NewChartContent["kind"] | undefined;
}

/** For each series, the points whose labels have more free space below the line than above it, which is the default. */
export function labelsBelowLines(chart: Chart): number[][] | undefined {
  const below =
    chart.kind === "line"
      ? labelsBetweenLines(chart)
      : chart.series.map((_, index) => pointsLabelledBelow(chart, index));
  return below.some(({ length }) => length > 0) ? below : undefined;
}

/**
 * The labels below the lines after an edit of the data. Only labels next to changed values are placed again. Lines
 * whose labels aren't above them stay as they are.
 */
export function labelsBelowEdited(before: ChartModel, after: ChartModel): (number[] | undefined)[] | undefined {
  const isChanged = (at: number) =>
    after.series.some(({ values }, index) => values[at] !== before.series[index]?.values[at]);
  const points = [...after.categories.keys()];
  if (writtenKind(after) !== "line" || !points.some(isChanged)) return undefined;
  const below = labelsBelowLines({ ...after, kind: "line" });
  return after.series.map(({ dataLabels, labelLook, paletteIdx }, index) => {
    if (!dataLabels || labelLook?.place !== "t") return undefined;
    const isBelow = (at: number) =>
      after.dataLabelPoints?.some(({ serIdx, idx, place }) => serIdx === paletteIdx && idx === at && place === "b");
    return points.filter((at) => ([at - 1, at, at + 1].some(isChanged) ? below?.[index]?.includes(at) : isBelow(at)));
  });
}

/**
 * The points of lines whose labels are better off below, since those above would be crossed by their own line, or lie on
 * the line above or its label.
 */
function labelsBetweenLines({ categories, series }: Chart): number[][] {
  const heightOf = heights(series);
  const below = series.map((): number[] => []);
  for (const at of categories.keys()) {
    const points = series
      .flatMap(({ values }, index) => (values[at] == null ? [] : { index, values, height: heightOf(values[at]) }))
      .sort((a, b) => b.height - a.height);
    let ceiling = Number.POSITIVE_INFINITY;
    for (const [place, { index, values, height }] of points.entries()) {
      const floor = (points[place + 1]?.height ?? Number.NEGATIVE_INFINITY) + MARKER;
      const rises = [at - 1, at + 1].flatMap((beside) =>
        values[beside] == null ? [] : (heightOf(values[beside]) - height) * HALF_WIDTH * categories.length,
      );
      // How much the line rises towards the label within the label's width.
      const isStruck = (side: 1 | -1) => rises.some((rise) => side * rise > MARKER + LABEL / 4);
      const faults = (side: 1 | -1) => {
        const isCovered = side > 0 ? height + MARKER + LABEL > ceiling : height - MARKER - LABEL < floor;
        return (isCovered ? 2 : 0) + (isStruck(side) ? 1 : 0);
      };
      const isBelow = faults(-1) < faults(1);
      if (isBelow) below[index]?.push(at);
      ceiling = height - MARKER - (isBelow ? LABEL : 0);
    }
  }
  return below;
}

function pointsLabelledBelow({ kind, categories, series }: Chart, index: number): number[] {
  const line = series[index];
  const points = [...categories.keys()];
  if (!line || kind !== "comboBarLine" || series.length < 2 || index < series.length - 1) return [];
  const columns = series.slice(0, -1);
  const columnHeight = heights(columns);
  const lineHeight = heights([line]);
  return points.filter((at) => {
    const point = lineHeight(line.values[at]);
    const tops = columns.map(({ values }) => columnHeight(values[at]));
    const overlap = (bottom: number) => sumOf(tops.map((top) => Math.max(0, LABEL - Math.abs(bottom - top))));
    return overlap(point - MARKER - LABEL) < overlap(point + MARKER);
  });
}

/** The height of values on an axis that is scaled to them, from 0 to 1. */
function heights(series: NewChartContent["series"]): (value: number | null | undefined) => number {
  const scale = axisScale(rangeWithZero(series.flatMap(({ values }) => values.filter((value) => value != null))));
  return (value) => fractionOf(scale, value ?? 0);
}
