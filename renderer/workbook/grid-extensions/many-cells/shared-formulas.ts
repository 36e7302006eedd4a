import type { Worksheet } from "@univerjs/core";

/** Formulas that cells share are written out in only one of them, over which what comes may be put. */
export function sharedFormulas(sheet: Worksheet) {
  const formulas = new Map<string, readonly [text: string, row: number, column: number]>();
  sheet.getCellMatrix().forValue((row, column, cell) => {
    if (cell?.si && cell.f) formulas.set(cell.si, [cell.f, row, column]);
  });
  return (id: string) => formulas.get(id);
}
