import type { GridRuntime } from "../grid/index.ts";

/** What parts of the view remember of a grid workbook beside the grid itself. */
const forgetters = new Set<(unitId: string) => void>();

/** The function is told each workbook that goes away. */
export function onUnitGone(forget: (unitId: string) => void): () => void {
  forgetters.add(forget);
  return () => forgetters.delete(forget);
}

export function dropUnitRecords(unitId: string): void {
  for (const forget of forgetters) forget(unitId);
}

export function disposeUnit({ api }: GridRuntime, unitId: string): void {
  dropUnitRecords(unitId);
  api.disposeUnit(unitId);
}
