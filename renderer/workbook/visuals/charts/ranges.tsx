import { maxOf, minOf } from "../../../../shared/index.ts";
import type { ChartSummary, ChartValue } from "../../../../shared/workbook/index.ts";
import { numbersIn } from "./gaps.ts";

interface Props {
  readonly ranges: NonNullable<ChartSummary["ranges"]>;
  /** The values of each line by category. */
  readonly lines: readonly (readonly (ChartValue | undefined)[])[];
  readonly width: number;
  readonly centerOf: (category: number) => number;
  readonly heightAt: (value: number) => number;
}

/**
 * Draws a line from the lowest to the highest value of each category, and a box between the first and the last one. If
 * the last value is lower, the box is dark.
 */
export function Ranges({ ranges, lines, width, centerOf, heightAt }: Props) {
  const count = maxOf(
    lines.map(({ length }) => length),
    0,
  );
  return Array.from({ length: count }, (_, at) => {
    const values = numbersIn(lines.map((line) => line[at] ?? null));
    const [first, last] = [lines[0]?.[at], lines.at(-1)?.[at]];
    if (values.length < 2) return null;
    const x = centerOf(at);
    const hasBox = ranges.hasBoxes && typeof first === "number" && typeof last === "number";
    const [top, bottom] = hasBox ? [heightAt(Math.max(first, last)), heightAt(Math.min(first, last))] : [0, 0];
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a category is known by its place
      <g key={at} stroke="#404040">
        {ranges.hasLines && (
          <path d={`M${x} ${heightAt(maxOf(values, -Infinity))}V${heightAt(minOf(values, Infinity))}`} />
        )}
        {hasBox && (
          <rect
            x={x - width / 2}
            y={top}
            width={width}
            height={bottom - top}
            fill={last < first ? "#404040" : "#ffffff"}
          />
        )}
      </g>
    );
  });
}
