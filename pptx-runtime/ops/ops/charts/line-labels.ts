/** Places the labels of lines, which the line itself or the columns of a combined chart would often cross. */
import { sumOf } from "../../../../shared/index.ts";
import type { NewChartContent } from "../../../file/index.ts";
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
  const below = chart.series.map((_, index) => pointsLabelledBelow(chart, index));
  return below.some(({ length }) => length > 0) ? below : undefined;
}

function pointsLabelledBelow({ kind, categories, series }: Chart, index: number): number[] {
  const line = series[index];
  const points = [...categories.keys()];
  if (line && kind === "line") {
    const heightOf = heights(series);
    const isStruck = (at: number, side: 1 | -1) =>
      [at - 1, at + 1].some((beside) => {
        const [value, next] = [line.values[at], line.values[beside]];
        if (value == null || next == null) return false;
        // How much the line rises towards the label within the label's width.
        const rise = side * (heightOf(next) - heightOf(value)) * HALF_WIDTH * categories.length;
        return rise > MARKER + LABEL / 4;
      });
    return points.filter((at) => isStruck(at, 1) && !isStruck(at, -1));
  }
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
