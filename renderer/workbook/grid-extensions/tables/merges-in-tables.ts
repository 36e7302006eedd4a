import {
  AddWorksheetMergeMutation,
  type IAddWorksheetMergeMutationParams,
  RemoveWorksheetMergeMutation,
} from "@univerjs/sheets";
import { areasTouch } from "../../../../shared/workbook/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, historyOf, isWritingFile, LINE_MOVES } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { joinStep } from "./writing-steps.ts";

/**
 * Splits merged cells that come into a table when they are pasted or moved there. A table can't have any in a file, and
 * couldn't be sorted.
 */
export function splitMergesInTables(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return historyOf(runtime).extendEachStep((step) => {
    const state = lazyWorkbookRef.current;
    // Merged cells also follow their rows and columns. Then they were in the table before.
    if (!state || isWritingFile() || step.redoMutations.some(({ id }) => LINE_MOVES.includes(id))) return;
    for (const { id, params } of [...step.redoMutations]) {
      if (id !== AddWorksheetMergeMutation.id) continue;
      const { ranges, ...sheet } = params as IAddWorksheetMergeMutationParams;
      const tables = tablesOf(state).filter(({ sheetId }) => sheetId === sheet.subUnitId);
      const inside = ranges.filter((merged) => tables.some(({ area }) => areasTouch(area, merged)));
      const change = (mutation: typeof AddWorksheetMergeMutation | typeof RemoveWorksheetMergeMutation) => ({
        id: mutation.id,
        params: { ...sheet, ranges: inside },
      });
      if (inside.length > 0)
        joinStep(runtime, step, {
          redos: [change(RemoveWorksheetMergeMutation)],
          undos: [change(AddWorksheetMergeMutation)],
        });
    }
  });
}
