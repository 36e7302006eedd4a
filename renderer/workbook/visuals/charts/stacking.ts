/** Computes the beginning and end of each value in stacked charts. */
import { sumOf } from "../../../../shared/index.ts";
import type { ChartSummary, ChartValue } from "../../../../shared/workbook/index.ts";

export interface Span {
  readonly from: number;
  readonly to: number;
}

/** The beginning and end of each value of a series. Undefined for a category without a number. */
export type Spans = readonly (Span | undefined)[];

/** The beginnings and ends of all values. */
export const endsOf = (spans: readonly Spans[]): number[] =>
  spans.flat().flatMap((span) => (span ? [span.from, span.to] : []));

/** The ranges by series and category. Positive and negative values are stacked separately. */
export function stackValues(
  series: readonly (readonly ChartValue[])[],
  grouping: ChartSummary["grouping"],
): readonly Spans[] {
  if (grouping !== "stacked" && grouping !== "percentStacked")
    return series.map((values) => values.map((to) => (typeof to === "number" ? { from: 0, to } : undefined)));
  const ends = { up: new Map<number, number>(), down: new Map<number, number>() };
  const totalOf = (at: number) => sumOf(series.map((values) => Math.abs(Number(values[at]) || 0))) || 1;
  return series.map((values) =>
    values.map((value, at) => {
      if (typeof value !== "number") return undefined;
      const size = grouping === "percentStacked" ? value / totalOf(at) : value;
      const side = size < 0 ? ends.down : ends.up;
      const from = side.get(at) ?? 0;
      side.set(at, from + size);
      return { from, to: from + size };
    }),
  );
}
