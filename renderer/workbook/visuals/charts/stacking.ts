/** Where each value begins and ends when the series of a chart stand on each other. */
import { sumOf } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";

export interface Span {
  readonly from: number;
  readonly to: number;
}

/** By series, then by category. Values of either sign are stacked on their own side. */
export function stackValues(
  series: readonly (readonly number[])[],
  grouping: ChartSummary["grouping"],
): readonly (readonly Span[])[] {
  if (grouping !== "stacked" && grouping !== "percentStacked")
    return series.map((values) => values.map((to) => ({ from: 0, to })));
  const ends = { up: new Map<number, number>(), down: new Map<number, number>() };
  const totalOf = (at: number) => sumOf(series.map((values) => Math.abs(values[at] ?? 0))) || 1;
  return series.map((values) =>
    values.map((value, at) => {
      const size = grouping === "percentStacked" ? value / totalOf(at) : value;
      const side = size < 0 ? ends.down : ends.up;
      const from = side.get(at) ?? 0;
      side.set(at, from + size);
      return { from, to: from + size };
    }),
  );
}
