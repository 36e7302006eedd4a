/** Places the labels of lines, which the line itself or the columns of a combined chart would often cross. */
import { compact, sumOf } from "../../../../shared/index.ts";
import { type ChartModel, type NewChartContent, writtenKind } from "../../../file/index.ts";
import { axisScale, fractionOf, rangeWithZero } from "../../../render/index.ts";

/** A line's label, and the radius of its marker, as shares of the usual plot's height. */
const [LABEL, MARKER] = [0.07, 0.015];
/** Half a label, as a share of the plot's width. */
const HALF_WIDTH = 0.035;

interface Chart extends Pick<NewChartContent, "categories" | "series"> {
  readonly kind: NewChartContent["kind"] | undefined;
}

type LabelPlaces = Pick<NewChartContent, "labelsBelow" | "labelsAtFoot" | "labelsOnColumns">;

/**
 * For each series, the points whose labels have more free space below the line than above it, where they usually are.
 * Also tells whether a line crosses the labels of columns, which are then placed at the foot of the columns, and whether
 * its own labels lie on columns.
 */
export function labelPlaces(chart: Chart): LabelPlaces {
  const below =
    chart.kind === "line"
      ? labelsBetweenLines(chart)
      : chart.series.map((_, index) => pointsLabelledBelow(chart, index));
  return compact({
    labelsBelow: below.some(({ length }) => length > 0) ? below : undefined,
    labelsAtFoot: crossedColumns(chart, below.at(-1)).length > 0 || undefined,
    labelsOnColumns: liesOnColumns(chart, below.at(-1)) || undefined,
  });
}

/**
 * The places of labels after an edit of the chart's data. Only labels beside changed values get a new place. Labels
 * also stay if their line has them elsewhere than above.
 */
export function editedLabelPlaces(before: ChartModel, after: ChartModel): LabelPlaces {
  const kind = writtenKind(after);
  const isChanged = (at: number) =>
    after.series.some(
      ({ values, dataLabels }, index) =>
        values[at] !== before.series[index]?.values[at] || dataLabels !== before.series[index]?.dataLabels,
    );
  const points = [...after.categories.keys()];
  if (!points.some(isChanged)) return {};
  if (kind === "comboBarLine" && after.series[0]?.dataLabels)
    return crossedColumns({ ...after, kind }).some(isChanged) ? { labelsAtFoot: true } : {};
  if (kind !== "line") return {};
  const { labelsBelow: below } = labelPlaces({ ...after, kind });
  const labelsBelow = after.series.map(({ dataLabels, labelLook, paletteIdx }, index) => {
    if (!dataLabels || labelLook?.place !== "t") return undefined;
    const isBelow = (at: number) =>
      after.dataLabelPoints?.some(({ serIdx, idx, place }) => serIdx === paletteIdx && idx === at && place === "b");
    return points.filter((at) => ([at - 1, at, at + 1].some(isChanged) ? below?.[index]?.includes(at) : isBelow(at)));
  });
  return { labelsBelow };
}

/**
 * The points of lines whose labels should be below, because a label above would be crossed by its own line, or cover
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
      // Whether the line crosses the label on this side of its point, within the width of the label.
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

function pointsLabelledBelow(chart: Chart, index: number): number[] {
  if (index < chart.series.length - 1) return [];
  return pointsOverColumns(chart).flatMap(({ at, point, tops }) => {
    const overlap = (bottom: number) => sumOf(tops.map((top) => Math.max(0, LABEL - Math.abs(bottom - top))));
    return overlap(point - MARKER - LABEL) < overlap(point + MARKER) ? at : [];
  });
}

function liesOnColumns(chart: Chart, below: readonly number[] = []): boolean {
  return pointsOverColumns(chart).some(({ at, point, tops }) =>
    tops.some((top) => (below.includes(at) ? point - MARKER - LABEL : point + MARKER) < top),
  );
}

/** The points at which the line of a combined chart, or its label, covers the label above a column. */
function crossedColumns(chart: Chart, below: readonly number[] = []): number[] {
  return pointsOverColumns(chart).flatMap(({ at, point, tops }) => {
    const [from, to] = below.includes(at)
      ? [point - MARKER - LABEL, point + MARKER]
      : [point - MARKER, point + MARKER + LABEL];
    return tops.some((top) => top + LABEL > from && top < to) ? at : [];
  });
}

/** The heights of a combined chart's line, which is the last series, and of the columns at the same points. */
function pointsOverColumns({ kind, categories, series }: Chart) {
  const [line, columns] = [series.at(-1), series.slice(0, -1)];
  if (!line || kind !== "comboBarLine" || columns.length === 0) return [];
  const [lineHeight, columnHeight] = [heights([line]), heights(columns)];
  return [...categories.keys()].map((at) => ({
    at,
    point: lineHeight(line.values[at]),
    tops: columns.map(({ values }) => columnHeight(values[at])),
  }));
}

/** The height of values on an axis that is scaled to them, from 0 to 1. */
function heights(series: NewChartContent["series"]): (value: number | null | undefined) => number {
  const scale = axisScale(rangeWithZero(series.flatMap(({ values }) => values.filter((value) => value != null))));
  return (value) => fractionOf(scale, value ?? 0);
}
