/** Edits of this session where a window of the file comes into the grid. */
import type { IStyleData } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areaContains, areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { cellKeyOf, type EditJournal } from "../../journal/edit-journal.ts";
import { bulkFillValueAt } from "../../journal/fills.ts";
import { type CellMatrix, gridValue } from "./cell-matrix.ts";

/** Cells with content of their own stay as the grid holds them. */
export function editedCells(journal: EditJournal, sheetId: string): (row: number, column: number) => boolean {
  const cells = journal.cells.get(sheetId);
  return cells?.size ? (row, column) => cells.get(cellKeyOf(row, column))?.hasValue === true : () => false;
}

/** Gives cells that were only formatted their format back, and those of filled areas the filled value. */
export function addSessionEdits(matrix: CellMatrix, journal: EditJournal, sheet: FWorksheet, window: CellArea): void {
  const sheetId = sheet.getSheetId();
  const cells = sheet.getSheet().getCellMatrix();
  const styles = sheet.getWorkbook().getStyles();
  for (const { row, column, hasValue, styleReset } of journal.cells.get(sheetId)?.values() ?? []) {
    const inGrid = cells.getValue(row, column);
    if (hasValue || !inGrid || !areaContains(window, row, column)) continue;
    const line = matrix[row] ?? {};
    matrix[row] = line;
    const fromFile = line[column] ?? {};
    const ofFile = styleReset ? undefined : styles.getStyleByCell(fromFile);
    line[column] = { ...fromFile, s: overStyle(ofFile ?? {}, styles.getStyleByCell(inGrid) ?? {}) };
  }
  const fills = (journal.bulkConstantFills.get(sheetId) ?? []).filter((fill) => areasTouch(fill, window));
  if (fills.length === 0) return;
  for (let row = window.startRow; row <= window.endRow; row++) {
    for (let column = window.startColumn; column <= window.endColumn; column++) {
      const fill = bulkFillValueAt(journal, sheetId, row, column);
      if (!fill.found || journal.cells.get(sheetId)?.get(cellKeyOf(row, column))?.hasValue) continue;
      const line = matrix[row] ?? {};
      matrix[row] = line;
      const { s } = line[column] ?? {};
      line[column] = { ...(s && { s }), ...gridValue(fill.value) };
    }
  }
}

function overStyle(file: IStyleData, session: IStyleData): IStyleData {
  return { ...file, ...session, ...(file.bd && session.bd && { bd: { ...file.bd, ...session.bd } }) };
}
