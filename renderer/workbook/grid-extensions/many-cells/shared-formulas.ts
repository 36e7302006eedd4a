import type { Worksheet } from "@univerjs/core";
import { cellsWithFormulas } from "../../formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";

/** Formulas that cells share are written out in only one of them, over which what comes may be put. */
export function sharedFormulas(runtime: GridRuntime, sheet: Worksheet) {
  const formulas = new Map<string, readonly [text: string, row: number, column: number]>();
  cellsWithFormulas(runtime, sheet).forValue((row, column, { si, f }) => {
    if (si && f) formulas.set(si, [f, row, column]);
  });
  return (id: string) => formulas.get(id);
}
