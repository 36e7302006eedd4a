/**
 * Extends sums at the end of a row when a column that was inserted right before them is filled. It lies outside their
 * ranges, so its amounts would silently be missing.
 */
import { type ICellData, ObjectMatrix } from "@univerjs/core";
import { parseArea } from "../../../../shared/workbook/index.ts";
import { cornersOf, cornersText, rewriteReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellsInRow, ownFormulaAt } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { isOfPlan, writeTotals } from "./grown-with-plan.ts";
import { contentAt, followAllWriting, type WrittenLines, writtenLines } from "./writing-steps.ts";

/**
 * The formula with its range extended by the cell. Undefined if no range of the row ends right before the cell.
 * References to single cells, such as a rate, are no ranges.
 */
function withCell(formula: string, row: number, column: number): string | undefined {
  let isLonger = false;
  let isReadAlone = false;
  const longer = rewriteReferences(formula, {
    reference(prefix, body) {
      const area = parseArea(body);
      if (prefix || !area || area.startRow !== row || area.endRow !== row) return prefix + body;
      isReadAlone ||= area.startColumn <= column && area.endColumn >= column;
      const corners = cornersOf(body);
      const last = corners.filter((corner) => corner.column === area.endColumn);
      const isBefore = area.endColumn === column - 1 && area.startColumn < area.endColumn;
      if (!isBefore || last.some(({ fixedColumn }) => fixedColumn)) return body;
      isLonger = true;
      for (const corner of last) corner.column = column;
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
    const isNew = (row: number, column: number) => {
      before ??= writtenLines(step.undoMutations, sheet.getSheetId());
      return contentAt(written, row, column) !== undefined && !contentAt(before, row, column);
    };
    const sums = new ObjectMatrix<ICellData>();
    const isNumber = (row: number, column: number) => typeof sheet.getSheet().getCellRaw(row, column)?.v === "number";
    for (const [row, lines] of written) {
      const cells = cellsInRow(sheet, row);
      for (const line of lines)
        for (const at in line) {
          const column = Number(at);
          const next = cells[column + 1];
          // This comes first because it excludes nearly all cells of a long list.
          if (!(next?.f || next?.si) || column === 0 || !isNew(row, column)) continue;
          if (!isNumber(row, column) || !isNumber(row, column - 1)) continue;
          const formula = ownFormulaAt(sheet, row, column + 1);
          const longer = formula && withCell(formula, row, column);
          if (longer && !isOfPlan(runtime, writing, row, column + 1))
            sums.setValue(row, column + 1, { f: longer, si: null });
        }
    }
    writeTotals(runtime, writing, sums);
  });
}
