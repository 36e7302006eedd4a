import type { FWorksheet } from "@univerjs/sheets/facade";
import { areaAddress, type CellArea } from "../../../../shared/workbook/index.ts";
import { hasContent } from "../../grid/index.ts";
import { currentArea } from "../../journal/index.ts";
import type { PlanTarget } from "../../plans/index.ts";
import { warningsOf } from "./warnings.ts";

/**
 * Whether a column belongs to the records. Formulas follow them by themselves, merged cells name a group of them, and
 * numbers may only count the rows.
 */
function belongsToRecords(sheet: FWorksheet, column: number, { startRow, endRow }: CellArea): boolean {
  const grid = sheet.getSheet();
  const values: unknown[] = [];
  for (let row = startRow; row <= endRow; row++) {
    const cell = grid.getCellRaw(row, column);
    if (hasContent(cell) && !cell?.f && !cell?.si && !grid.getMergedCell(row, column)) values.push(cell?.v);
  }
  const isCount = values.length > 1 && values.every((value, at) => Number(value) === Number(values[0]) + at);
  return values.length > 0 && !isCount;
}

/** The columns of a list beside its sorted cells that have kept their order. */
function columnsLeft(sheet: FWorksheet, sorted: CellArea): string[] {
  const isFilled = (column: number) => {
    for (let row = Math.max(0, sorted.startRow - 1); row <= sorted.endRow; row++)
      if (hasContent(sheet.getSheet().getCellRaw(row, column))) return true;
    return false;
  };
  const columns: number[] = [];
  for (let column = sorted.startColumn - 1; column >= 0 && isFilled(column); column--) columns.unshift(column);
  for (let column = sorted.endColumn + 1; isFilled(column); column++) columns.push(column);
  return columns
    .filter((column) => belongsToRecords(sheet, column, sorted))
    .map((column) => `${sheet.getSheetName()}!${areaAddress({ ...sorted, startColumn: column, endColumn: column })}`);
}

/** Finds what was left behind when a plan sorted only some columns of a list. The agent is warned about it. */
export function partlySortedRecords({ workbook, state, sorted }: PlanTarget): string[] {
  const left = sorted.flatMap((cells) => {
    const sheet = workbook.getSheetBySheetId(cells.sheetId);
    const now = currentArea(state.editJournal, cells);
    return sheet && now ? columnsLeft(sheet, now) : [];
  });
  return warningsOf(
    [...new Set(left)],
    "These stand beside the cells that you sorted, kept their order, and are next to other records now. If they belong to the records, write them in the new order, too",
  );
}
