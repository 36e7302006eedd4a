import type { ICellData } from "@univerjs/core";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areaHolds, type CellArea } from "../../../../shared/workbook/index.ts";
import { applyMutation, type GridRuntime, targetOf, visibleRange } from "../../grid/index.ts";
import type { CellMatrix } from "./cell-matrix.ts";

/**
 * Writes cells of the file into a sheet, which takes over the rows of the matrix. They are written directly into its
 * model. The grid's mutation compares the formats of every cell, which takes ten times as long. To have the area
 * redrawn, its corners are then set to their present contents by a mutation. `known` is the area that already has these
 * cells, and needn't be redrawn.
 */
export function writeCells(
  runtime: GridRuntime,
  sheet: FWorksheet,
  area: CellArea,
  matrix: CellMatrix,
  known?: CellArea,
): void {
  const rows = sheet.getSheet().getCellMatrix().getMatrix();
  for (const row in matrix) rows[row] = rows[row] ? Object.assign(rows[row], matrix[row]) : (matrix[row] ?? {});
  if (showsNewCells(sheet, area, known)) redrawCells(runtime, sheet, area);
}

/** Whether an area may be visible, and not only its known cells. True if that is unknown. */
function showsNewCells(sheet: FWorksheet, area: CellArea, known: CellArea | undefined): boolean {
  if (sheet.getWorkbook().getActiveSheet(true)?.getSheetId() !== sheet.getSheetId()) return false;
  const visible = visibleRange(sheet);
  if (!visible) return true;
  // Text can overflow from cells outside the visible columns.
  const startRow = Math.max(area.startRow, visible.startRow);
  const endRow = Math.min(area.endRow, visible.endRow);
  return startRow <= endRow && !(known && areaHolds(known, { ...area, startRow, endRow }));
}

/** Empties an area, except for cells for which `isKept` returns true. */
export function clearCells(sheet: FWorksheet, area: CellArea, isKept: (row: number, column: number) => boolean): void {
  const cells = sheet.getSheet().getCellMatrix();
  const rows = cells.getMatrix();
  for (let row = area.startRow; row <= area.endRow; row++) {
    if (!rows[row]) continue;
    for (let column = area.startColumn; column <= area.endColumn; column++)
      if (!isKept(row, column)) cells.realDeleteValue(row, column);
  }
}

export function redrawCells(runtime: GridRuntime, sheet: FWorksheet, area: CellArea): void {
  const cells = sheet.getSheet().getCellMatrix();
  const corner = (row: number, column: number): ICellData => ({ ...cells.getValue(row, column) });
  const { startRow, startColumn, endRow, endColumn } = area;
  const cellValue: CellMatrix = { [startRow]: { [startColumn]: corner(startRow, startColumn) } };
  cellValue[endRow] = { ...cellValue[endRow], [endColumn]: corner(endRow, endColumn) };
  applyMutation(runtime, SetRangeValuesMutation.id, { ...targetOf(sheet), cellValue });
}
