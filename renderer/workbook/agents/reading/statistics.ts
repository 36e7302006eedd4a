import { shortened } from "../../../../shared/index.ts";
import type { CellScalar } from "../../../../shared/workbook/index.ts";
import { numberForAgents } from "../../../../xlsx-runtime/numbers/index.ts";

/** The largest number of distinct values that are counted. More would take more memory than the answer is worth. */
export const DISTINCT_VALUE_CAP = 50_000;

export interface ValueStatistics {
  /** The number of cells, empty ones included. */
  readonly cells: number;
  readonly nonEmpty: number;
  /** The number of distinct values, or null above `DISTINCT_VALUE_CAP`. */
  readonly distinct: number | null;
  readonly numericCount: number;
  readonly sum: number;
  readonly min: number | null;
  readonly max: number | null;
  readonly average: number | null;
  /** The dates in ISO format. They aren't included in the numbers. */
  readonly dates?: { readonly count: number; readonly first: string; readonly last: string };
  /** The most frequent value is the first one. */
  readonly topValues: readonly { readonly value: string; readonly count: number }[];
}

/** The text of a value from its type and value. */
function valueText(key: string): string {
  const text = key.slice(key.indexOf(":") + 1);
  return key.startsWith("number:") ? numberForAgents(Number(text)) : text;
}

interface StatisticsCollector {
  add(value: CellScalar): void;
  addRepeated(value: CellScalar, count: number): void;
  addDate(date: string): void;
  addEmpty(count: number): void;
  finish(top: number): ValueStatistics;
}

export function collectValueStatistics(): StatisticsCollector {
  let [cells, nonEmpty, numericCount, sum] = [0, 0, 0, 0];
  let [min, max]: [number | null, number | null] = [null, null];
  let counts: Map<string, number> | undefined = new Map();
  let dates: ValueStatistics["dates"];

  /** The number 1 and the text "1" are different values. */
  function countSeparately(value: string | number | boolean, count: number): void {
    if (!counts) return;
    const key = `${typeof value}:${value}`;
    const known = counts.get(key);
    if (known === undefined && counts.size >= DISTINCT_VALUE_CAP) counts = undefined;
    else counts.set(key, (known ?? 0) + count);
  }

  function addRepeated(value: CellScalar, count: number): void {
    if (count <= 0) return;
    cells += count;
    if (value === null || value === "") return;
    nonEmpty += count;
    if (typeof value === "number") {
      numericCount += count;
      sum += value * count;
      min = min === null ? value : Math.min(min, value);
      max = max === null ? value : Math.max(max, value);
    }
    countSeparately(value, count);
  }

  return {
    add: (value) => addRepeated(value, 1),
    addRepeated,
    addDate(date) {
      cells++;
      nonEmpty++;
      const { count, first, last } = dates ?? { count: 0, first: date, last: date };
      const [earliest = date, , latest = date] = [first, date, last].sort();
      dates = { count: count + 1, first: earliest, last: latest };
      countSeparately(date, 1);
    },
    addEmpty(count) {
      cells += Math.max(0, count);
    },
    finish: (top) => ({
      cells,
      nonEmpty,
      distinct: counts?.size ?? null,
      numericCount,
      sum,
      min,
      max,
      average: numericCount > 0 ? sum / numericCount : null,
      ...(dates && { dates }),
      topValues: [...(counts ?? [])]
        .sort(([, a], [, b]) => b - a)
        .slice(0, Math.max(0, top))
        .map(([key, count]) => ({ value: valueText(key), count })),
    }),
  };
}

const SHOWN_VALUE_LENGTH = 80;

export function formatValueStatistics(range: string, statistics: ValueStatistics, top: number): string {
  const { distinct, average, min, max, dates } = statistics;
  const lines = [
    `Statistics for ${range}:`,
    `- cells: ${numberForAgents(statistics.cells)}, non-empty: ${numberForAgents(statistics.nonEmpty)}`,
    `- distinct values: ${distinct === null ? `more than ${DISTINCT_VALUE_CAP} (tracking stopped)` : numberForAgents(distinct)}`,
  ];
  if (average !== null && min !== null && max !== null)
    lines.push(
      `- numeric cells: ${numberForAgents(statistics.numericCount)}, sum: ${numberForAgents(statistics.sum)}, average: ${numberForAgents(average)}, min: ${numberForAgents(min)}, max: ${numberForAgents(max)}`,
    );
  if (dates) lines.push(`- dates: ${numberForAgents(dates.count)}, from ${dates.first} to ${dates.last}`);
  const listed = statistics.topValues.slice(0, Math.max(0, top));
  if (listed.length > 0) lines.push("- top values by frequency:");
  for (const { value, count } of listed) {
    lines.push(`  ${shortened(value, SHOWN_VALUE_LENGTH)}: ${numberForAgents(count)}`);
  }
  return lines.join("\n");
}
