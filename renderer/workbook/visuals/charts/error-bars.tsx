/** Error bars, which show by how much the values of a series may be off. */
import { sumOf } from "../../../../shared/index.ts";
import type { ChartErrorBars, ChartSeries, ChartSummary, ChartValue } from "../../../../shared/workbook/index.ts";
import { numbersIn } from "./gaps.ts";
import type { Spans } from "./stacking.ts";
import type { Point } from "./trend-curve.ts";

type Values = ChartSeries["values"];

function meanAndDeviation(values: Values): {
  readonly mean: number;
  readonly deviation: number;
  readonly count: number;
} {
  const known = numbersIn(values);
  const mean = sumOf(known) / known.length;
  const squares = sumOf(known.map((value) => (value - mean) ** 2));
  return { mean, deviation: Math.sqrt(squares / Math.max(1, known.length - 1)), count: known.length };
}

/**
 * The ends of the error bars. `values` are the values of the series, and `ends` their positions on the axis, which
 * differ in stacked charts.
 */
export function errorSpans(
  { kind, amount = 1, sides, plus, minus }: ChartErrorBars,
  { furtherValues = [] }: Pick<ChartSeries, "furtherValues">,
  values: Values,
  ends: readonly (ChartValue | undefined)[] = values,
): Spans {
  const { mean, deviation, count } = meanAndDeviation(values);
  const ownAt = (source: number | undefined, at: number) => {
    const amounts = source === undefined ? [] : (furtherValues[source] ?? []);
    // A single amount holds for all values.
    return Number(amounts[amounts.length === 1 ? 0 : at]) || 0;
  };
  const sizeAt = (source: number | undefined, value: number, at: number) =>
    ({
      fixedVal: amount,
      percentage: (Math.abs(value) * amount) / 100,
      stdDev: deviation * amount,
      stdErr: deviation / Math.sqrt(count),
      cust: ownAt(source, at),
    })[kind];
  return values.map((value, at) => {
    const end = ends[at];
    if (typeof value !== "number" || typeof end !== "number") return undefined;
    // The standard deviation is shown around the mean.
    const middle = kind === "stdDev" ? mean : end;
    return {
      from: sides === "plus" ? middle : middle - sizeAt(minus, value, at),
      to: sides === "minus" ? middle : middle + sizeAt(plus, value, at),
    };
  });
}

interface Errors {
  readonly bars: ChartErrorBars;
  readonly spans: Spans;
}

/** The error bars of a series in a chart with categories. Charts that show percentages have none. */
export function errorsOf({ grouping }: ChartSummary, series: ChartSeries, drawn: Spans = []): Errors[] {
  const ends = drawn.map((span) => span?.to);
  const all = grouping === "percentStacked" ? [] : (series.errorBars ?? []);
  return all.map((bars) => ({ bars, spans: errorSpans(bars, series, series.values, ends) }));
}

interface Props {
  readonly errors: readonly Errors[] | undefined;
  readonly pointAt: (at: number, value: number) => Point;
  readonly isHorizontal?: boolean;
}

const CAP = 6;

export function ErrorBars({ errors = [], pointAt, isHorizontal = false }: Props) {
  const capAt = ([x, y]: Point) => (isHorizontal ? `M${x} ${y - CAP / 2}v${CAP}` : `M${x - CAP / 2} ${y}h${CAP}`);
  return errors.map(({ bars, spans }, index) => {
    const path = spans.map((span, at) => {
      if (!span || span.from === span.to) return "";
      const [start, end] = [pointAt(at, span.from), pointAt(at, span.to)];
      const caps = [bars.sides === "plus" ? "" : capAt(start), bars.sides === "minus" ? "" : capAt(end)];
      return `M${start.join(" ")}L${end.join(" ")}${bars.hasCaps ? caps.join("") : ""}`;
    });
    return (
      <path
        // biome-ignore lint/suspicious/noArrayIndexKey: a series has at most two kinds of them
        key={index}
        className="chart-error-bars"
        d={path.join("")}
        fill="none"
        stroke={bars.color ?? "#595959"}
      />
    );
  });
}
