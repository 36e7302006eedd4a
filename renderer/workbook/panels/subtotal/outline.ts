/** A list with totals folds: a total over its rows, the last one over all. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { GridRuntime } from "../../grid/index.ts";
import { setFolded, setOutlineLevels } from "../../outline/index.ts";

/** `totals` are rows, the last of them that of the whole list. */
export function outlineTotals(runtime: GridRuntime, sheet: FWorksheet, first: number, totals: readonly number[]): void {
  const last = totals.at(-1) ?? first;
  const rows = new Set(totals);
  const levels = new Map(
    Array.from({ length: last - first }, (_, at) => [first + at, rows.has(first + at) ? 1 : 2] as const),
  );
  setOutlineLevels(runtime, sheet, "row", levels);
}

/** For totals that are about to go. What was folded is shown, since nothing would bring it back. */
export function withoutOutline(runtime: GridRuntime, sheet: FWorksheet, first: number, last: number): void {
  setFolded(runtime, sheet, "row", [{ start: first, end: last }], false);
  const levels = new Map(Array.from({ length: last - first + 1 }, (_, at) => [first + at, 0]));
  setOutlineLevels(runtime, sheet, "row", levels);
}
