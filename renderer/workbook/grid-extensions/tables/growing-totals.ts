/**
 * Extends totals below a list when records are added right above them. A row that is inserted there lies outside their
 * ranges, so its amount would silently be missing.
 */
import { type ICellData, ObjectMatrix } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areLikeRecords, cellsInRow, columnsFilledIn, totalsWith } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, hasContent } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { isOfPlan, writeTotals } from "./grown-with-plan.ts";
import { contentAt, followAllWriting, type WrittenLines, writtenLines } from "./writing-steps.ts";

/**
 * The greatest number of empty rows between a new record and the totals. People often insert several rows, and then
 * fill them one by one.
 */
export const MAX_EMPTY_ROWS = 20;
/** The greatest number of formulas below each other that count as totals, such as a sum and an average. */
const MAX_TOTALS = 10;

/** The rows of the formulas below a cell, if these come next after empty cells. */
function formulasBelow(sheet: FWorksheet, row: number, column: number): number[] {
  const cellAt = (at: number) => sheet.getSheet().getCellRaw(at, column);
  let next = row + 1;
  while (next <= row + MAX_EMPTY_ROWS && !hasContent(cellAt(next))) next++;
  const rows: number[] = [];
  for (let cell = cellAt(next); (cell?.f || cell?.si) && rows.length < MAX_TOTALS; cell = cellAt(next))
    rows.push(next++);
  return rows;
}

/**
 * Whether there are any formulas below a row. This is checked first, since it is faster than reading a long list's
 * changes.
 */
function hasFormulasBelow(sheet: FWorksheet, row: number): boolean {
  const rows = Array.from({ length: MAX_EMPTY_ROWS + 1 }, (_, at) => row + 1 + at);
  return rows.some((at) => Object.values(cellsInRow(sheet, at)).some((cell) => cell?.f || cell?.si));
}

export function growTotals(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followAllWriting(runtime, lazyWorkbookRef, (writing) => {
    const { step, sheet } = writing;
    const written = writtenLines(step.redoMutations, sheet.getSheetId());
    let before: WrittenLines | undefined;

    /** Whether the step has written an empty cell, if only with a format. */
    const isNew = (row: number, column: number) => {
      before ??= writtenLines(step.undoMutations, sheet.getSheetId());
      return (
        written.get(row)?.some((line) => line[column] !== undefined) === true &&
        !contentAt(before, row, column) &&
        (Boolean(contentAt(written, row, column)) || !hasContent(sheet.getSheet().getCellRaw(row, column)))
      );
    };

    const totals = new ObjectMatrix<ICellData>();
    for (const [endRow, lines] of written) {
      if (written.has(endRow + 1) || !hasFormulasBelow(sheet, endRow)) continue;
      let first = endRow;
      const columns = [...new Set(lines.flatMap((line) => Object.keys(line).map(Number)))].filter((column) => {
        let startRow = endRow + 1;
        while (isNew(startRow - 1, column)) startRow--;
        const cells = { startRow, endRow, startColumn: column, endColumn: column };
        if (startRow > endRow || !areLikeRecords(sheet, cells)) return false;
        first = Math.min(first, startRow);
        return true;
      });
      if (columns.length === 0) continue;
      const inList = [...columns, ...columnsFilledIn(sheet, first - 1)];
      const below = new Set(inList.flatMap((column) => formulasBelow(sheet, endRow, column)));
      for (const { row, column, formula } of totalsWith(sheet, [...below], { startRow: first, endRow, columns }))
        if (!isOfPlan(runtime, writing, row, column)) totals.setValue(row, column, { f: formula, si: null });
    }
    writeTotals(runtime, writing, totals);
  });
}
