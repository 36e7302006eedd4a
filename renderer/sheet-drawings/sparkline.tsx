/** Draws numbers as a small chart in a cell. */
import { maxOf, minOf } from "../../shared/index.ts";
import type { SparklineGroup } from "../../shared/workbook/index.ts";

interface SparklineDrawing {
  /** The values. Null stands for a gap. */
  readonly values: readonly (number | null)[];
  readonly type: SparklineGroup["type"];
  readonly color?: string | undefined;
  readonly negativeColor?: string | undefined;
}

const MIDDLE = 13;

/** Divides the points at the gaps. */
export function sparklineStretches(values: readonly (number | null)[]): string[] {
  const known = values.filter((value) => value !== null);
  if (known.length === 0) return [];
  const low = minOf(known, Number.POSITIVE_INFINITY);
  const range = maxOf(known, Number.NEGATIVE_INFINITY) - low || 1;
  const stretches: string[][] = [[]];
  for (const [at, value] of values.entries()) {
    if (value === null) stretches.push([]);
    else {
      const x = 2 + (at / Math.max(1, values.length - 1)) * 96;
      stretches.at(-1)?.push(`${x},${23 - ((value - low) / range) * 20}`);
    }
  }
  return stretches.filter((points) => points.length > 0).map((points) => points.join(" "));
}

interface SparklineBar {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly isNegative: boolean;
}

export function sparklineBars(values: readonly (number | null)[], type: "column" | "stacked"): SparklineBar[] {
  const slot = 96 / Math.max(1, values.length);
  const largest =
    maxOf(
      values.map((value) => Math.abs(value ?? 0)),
      0,
    ) || 1;
  return values.flatMap((value, at) => {
    if (value === null) return [];
    const size = type === "stacked" ? 10 : (Math.abs(value) / largest) * 11;
    const height = value === 0 ? 0.5 : Math.max(1, size);
    const y = value < 0 ? MIDDLE : MIDDLE - height;
    return [{ x: 2 + at * slot, y, width: Math.max(1.5, slot - 1), height, isNegative: value < 0 }];
  });
}

export function Sparkline({ values, type, color = "#376092", negativeColor = "#d00000" }: SparklineDrawing) {
  return (
    <svg className="sparkline-svg" viewBox="0 0 100 26" preserveAspectRatio="none" aria-hidden="true">
      {type === "line"
        ? sparklineStretches(values).map((points) => (
            <polyline
              key={points}
              // A single point between two gaps is drawn as a dot.
              points={points.includes(" ") ? points : `${points} ${points}`}
              fill="none"
              stroke={color}
              strokeWidth={1.6}
              strokeLinecap="round"
              strokeLinejoin="round"
              vectorEffect="non-scaling-stroke"
            />
          ))
        : sparklineBars(values, type).map(({ isNegative, ...bar }) => (
            <rect key={bar.x} {...bar} fill={isNegative ? negativeColor : color} />
          ))}
    </svg>
  );
}
