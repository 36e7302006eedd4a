import type { Workbook } from "@univerjs/core";
import { type Disposer, inReverse, wrapMethod } from "../grid/index.ts";

/** Lets the shown sheet take its own name in other letters, as from Sales to SALES. */
export function patchSheetNameCheck(workbook: Workbook): Disposer {
  let generating = 0;
  const whileGenerating =
    <Args extends unknown[]>(generate: (...args: Args) => string) =>
    (...args: Args) => {
      generating++;
      try {
        return generate(...args);
      } finally {
        generating--;
      }
    };
  const disposers = [
    wrapMethod(workbook, "uniqueSheetName", whileGenerating),
    wrapMethod(workbook, "generateNewSheetName", whileGenerating),
    wrapMethod(workbook, "checkSheetName", (isTaken) => (name) => {
      const active = workbook.getActiveSheet(true);
      const current = active?.getName();
      const isSame = (other: string) => other.toLowerCase() === name.toLowerCase();
      if (generating > 0 || !active || current === undefined || current === name || !isSame(current))
        return isTaken(name);
      return workbook.getSheets().some((sheet) => sheet !== active && isSame(sheet.getName()));
    }),
  ];
  return inReverse(disposers);
}
