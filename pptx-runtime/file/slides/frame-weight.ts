/** Estimates the cost of reading and drawing the content of one graphic frame, in chart points. */
import { maxOf, sumOf } from "../../../shared/index.ts";
import type { ChartModel } from "../model/index.ts";

const CHARACTERS_PER_POINT = 100;
/** The cost of a gap. The number of values is limited by the file's size, but gaps take no space there. */
const GAP_WEIGHT = 3;

export function markupWeight(xml: string | undefined): number {
  return (xml?.length ?? 0) / CHARACTERS_PER_POINT;
}

/** The cost of a chart. Stacked series are drawn over all categories, whether they have a value there or not. */
export function chartWeight({ series, categories }: ChartModel): number {
  const lengths = series.map(({ values }) => values.length);
  const present = sumOf(series.map(({ values }) => values.filter((value) => value !== undefined).length));
  return present + GAP_WEIGHT * (series.length * maxOf(lengths, categories.length) - present);
}
