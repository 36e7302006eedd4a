/** Computes the thresholds of colour scales, data bars and icons from the numbers in a range. */
import { clamp } from "../../../../../shared/index.ts";
import type { CellScalar, ConditionalRule } from "../../../../../shared/workbook/index.ts";

type Step = ConditionalRule["cfvos"][number];
type Evaluate = (formula: string) => CellScalar;

/** `sorted` is in ascending order. */
function percentile(sorted: Float64Array, percent: number): number | undefined {
  const place = (clamp(percent, 0, 100) / 100) * (sorted.length - 1);
  const below = sorted[Math.floor(place)];
  return below === undefined ? undefined : below + (place % 1) * ((sorted[Math.ceil(place)] ?? below) - below);
}

export function thresholdOf({ kind, value = "0" }: Step, sorted: Float64Array, evaluate: Evaluate) {
  const [lowest, highest] = [sorted[0], sorted.at(-1)];
  if (lowest === undefined || highest === undefined) return undefined;
  switch (kind) {
    case "min":
      return lowest;
    case "max":
      return highest;
    case "autoMin":
      return Math.min(0, lowest);
    case "autoMax":
      return Math.max(0, highest);
  }
  const stated = Number.isFinite(Number(value)) ? Number(value) : evaluate(value);
  if (typeof stated !== "number") return undefined;
  if (kind === "percent") return lowest + (clamp(stated, 0, 100) / 100) * (highest - lowest);
  return kind === "percentile" ? percentile(sorted, stated) : stated;
}
