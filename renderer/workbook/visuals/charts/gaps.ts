/** How a chart treats cells that are empty or hold no number. */
import type { ChartSummary, ChartValue } from "../../../../shared/workbook/index.ts";

type Values = readonly ChartValue[];

export function numbersIn(values: Values): number[] {
  return values.filter((value) => typeof value === "number");
}

/** Replaces empty cells according to the chart's setting: by zero, by a value that lines skip, or not at all. */
export function withBlanks(chart: ChartSummary): ChartSummary {
  if (!chart.blanks) return chart;
  const blank = chart.blanks === "zero" ? 0 : "#N/A";
  return {
    ...chart,
    series: chart.series.map((one) => ({ ...one, values: one.values.map((value) => value ?? blank) })),
  };
}

/** Divides a line at its gaps. */
export function unbroken<Point>(values: Values, pointAt: (at: number, value: number) => Point): Point[][] {
  const stretches: Point[][] = [[]];
  for (const [at, value] of values.entries()) {
    if (value === null) stretches.push([]);
    else if (value !== "#N/A") stretches.at(-1)?.push(pointAt(at, value));
  }
  return stretches.filter(({ length }) => length > 0);
}
