/**
 * Extends sums at the end of a row when columns that were inserted right before them are filled. They lie outside their
 * ranges, so their amounts would silently be missing.
 */
import { type ICellData, ObjectMatrix } from "@univerjs/core";
import { parseArea } from "../../../../shared/workbook/index.ts";
import { cornersOf, cornersText, rewriteReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellsInRow, ownFormulaAt } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { isOfPlan, writeTotals } from "./grown-with-plan.ts";
import { contentAt, followAllWriting, type WrittenLines, writtenLines } from "./writing-steps.ts";

/** The formula without its references. */
const kindOf = (formula: string) => rewriteReferences(formula, { reference: () => "" });

/**
 * The formula with its range extended by these cells. Undefined if no range of the row ends right before them.
 * References to single cells, such as a rate, are no ranges.
 */
function withCells(formula: string, row: number, first: number, last: number): string | undefined {
  let isLonger = false;
  let isReadAlone = false;
  const longer = rewriteReferences(formula, {
    reference(prefix, body) {
      const area = parseArea(body);
      if (prefix || !area || area.startRow !== row || area.endRow !== row) return prefix + body;
      isReadAlone ||= area.startColumn <= last && area.endColumn >= first;
      const corners = cornersOf(body);
      const ends = corners.filter((corner) => corner.column === area.endColumn);
      const isBefore = area.endColumn === first - 1 && area.startColumn < area.endColumn;
      if (!isBefore || ends.some(({ fixedColumn }) => fixedColumn)) return body;
      isLonger = true;
      for (const corner of ends) corner.column = last;
      return cornersText(corners);
    },
  });
  return isLonger && !isReadAlone ? longer : undefined;
}

export function growRowSums(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followAllWriting(runtime, lazyWorkbookRef, (writing) => {
    const { step, sheet } = writing;
    const written = writtenLines(step.redoMutations, sheet.getSheetId());
    let before: WrittenLines | undefined;
    /** Whether the step has filled an empty cell. */
    const isNew = (row: number, column: number) => {
      before ??= writtenLines(step.undoMutations, sheet.getSheetId());
      return contentAt(written, row, column) !== undefined && !contentAt(before, row, column);
    };
    const sums = new ObjectMatrix<ICellData>();
    const isNumber = (row: number, column: number) => typeof sheet.getSheet().getCellRaw(row, column)?.v === "number";
    /** Whether a new cell has an amount. A new formula has no result yet, but may be like the one on its left. */
    const isAmount = (row: number, column: number) => {
      const formula = isNumber(row, column) ? "" : ownFormulaAt(sheet, row, column);
      return formula === "" ? isNumber(row, column) : kindOf(formula) === kindOf(ownFormulaAt(sheet, row, column - 1));
    };
    for (const [row, lines] of written) {
      const cells = cellsInRow(sheet, row);
      for (const line of lines)
        for (const at in line) {
          const column = Number(at);
          const next = cells[column + 1];
          // This comes first because it excludes nearly all cells of a long list.
          if (!(next?.f || next?.si) || column === 0 || !isNew(row, column)) continue;
          let first = column + 1;
          while (first > 1 && isNew(row, first - 1) && isAmount(row, first - 1)) first--;
          if (first > column || !isNumber(row, first - 1)) continue;
          const formula = ownFormulaAt(sheet, row, column + 1);
          const longer = formula && withCells(formula, row, first, column);
          if (longer && !isOfPlan(runtime, writing, row, column + 1))
            sums.setValue(row, column + 1, { f: longer, si: null });
        }
    }
    writeTotals(runtime, writing, sums);
  });
}
