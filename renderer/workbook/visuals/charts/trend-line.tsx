import { clamp, sumOf } from "../../../../shared/index.ts";
import { heightOf, type PlotFrame } from "./plot-frame.ts";

/** The straight line that runs closest to the values. */
export function fitLine(values: readonly (number | undefined)[]): ((index: number) => number) | undefined {
  const n = values.length;
  if (n < 2) return undefined;
  const known = values.map((value) => value ?? 0);
  const middle = (n - 1) / 2;
  const mean = sumOf(known) / n;
  const spread = sumOf(known.map((_, at) => (at - middle) ** 2));
  const slope = spread === 0 ? 0 : sumOf(known.map((value, at) => (at - middle) * (value - mean))) / spread;
  return (index) => mean + slope * (index - middle);
}

interface Props {
  readonly values: readonly (number | undefined)[];
  readonly scale: { readonly min: number; readonly max: number };
  readonly frame: PlotFrame;
  readonly color: string;
  readonly xOf: (index: number) => number;
}

export function TrendLine({ values, scale, frame, color, xOf }: Props) {
  const fitted = fitLine(values);
  if (!fitted) return null;
  const yAt = (index: number) => clamp(heightOf(fitted(index), scale, frame), frame.top, frame.bottom);
  const last = values.length - 1;
  return (
    <line
      className="chart-trend-line"
      x1={xOf(0)}
      y1={yAt(0)}
      x2={xOf(last)}
      y2={yAt(last)}
      stroke={color}
      strokeWidth={2}
      strokeDasharray="6 4"
      opacity={0.85}
    />
  );
}
