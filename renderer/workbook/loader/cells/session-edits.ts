/** Keeps unsaved edits when a window of the file is loaded into the grid. */
import type { IStyleData } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areaContains, type CellArea } from "../../../../shared/workbook/index.ts";
import { cellKey, type EditJournal } from "../../journal/index.ts";
import type { CellMatrix } from "./cell-matrix.ts";

/** Tells which cells have edited contents, and so must not be replaced by the file's. */
export function editedCells(journal: EditJournal, sheetId: string): (row: number, column: number) => boolean {
  const cells = journal.cells.get(sheetId);
  return cells?.size ? (row, column) => cells.get(cellKey(row, column))?.hasValue === true : () => false;
}

/** Applies unsaved formats to the loaded cells. */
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
}

function overStyle(file: IStyleData, session: IStyleData): IStyleData {
  return { ...file, ...session, ...(file.bd && session.bd && { bd: { ...file.bd, ...session.bd } }) };
}
