/**
 * Gives new records and columns of a table the formats of the existing ones. The table's style is applied elsewhere.
 */
import { type ICellData, type IStyleData, ObjectMatrix } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { wholeNumbers } from "../../../../shared/index.ts";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import type { FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { recordsOf, rowsAbove, sharedFormat } from "../../formulas/index.ts";
import { MANY_FILLED } from "../../grid/index.ts";
import { formatTakenOver } from "./record-formats.ts";

export const columnsOf = ({ startColumn, endColumn }: CellArea): number[] => wholeNumbers(startColumn, endColumn);

/** The formats that the table's last records share, and that the cells of new records lack. */
export function formatsOfRecords(sheet: FWorksheet, table: FormulaTable, rows: number): ObjectMatrix<ICellData> {
  const { area, headerRows } = table;
  const cells = new ObjectMatrix<ICellData>();
  const records = rowsAbove(area.endRow + 1).filter((row) => row >= area.startRow + headerRows);
  const columns = columnsOf(area);
  // A long list keeps its own formats, since changing them would take several times as long.
  const isLong = rows * columns.length > MANY_FILLED;
  for (const column of columns) {
    const shared = sharedFormat(sheet, records, column);
    const format = isLong ? { n: shared.n } : shared;
    if (isLong && !format.n) continue;
    for (let row = area.endRow + 1; row <= area.endRow + rows; row++) {
      const s = formatTakenOver(sheet, row, column, format);
      if (s) cells.setValue(row, column, { s });
    }
  }
  return cells;
}

/** The properties that all formats share, without number formats. */
function commonLook([first = {}, ...others]: readonly IStyleData[]): IStyleData {
  const isCommon = (property: string, value: unknown) =>
    others.every((other) => JSON.stringify(Reflect.get(other, property)) === JSON.stringify(value));
  return Object.fromEntries(Object.entries(first).filter(([name, value]) => name !== "n" && isCommon(name, value)));
}

/** The formats for new columns: headings take that of the last heading, and records what all columns share. */
export function formatsOfColumns(sheet: FWorksheet, table: FormulaTable, columns: number): ObjectMatrix<ICellData> {
  const { area } = table;
  const cells = new ObjectMatrix<ICellData>();
  const records = recordsOf(table);
  const last = rowsAbove(records.endRow + 1).filter((row) => row >= records.startRow);
  const heading = commonLook([sharedFormat(sheet, [area.startRow], area.endColumn)]);
  const look = commonLook(columnsOf(area).map((column) => sharedFormat(sheet, last, column)));
  const isLong = (records.endRow - records.startRow + 1) * columns > MANY_FILLED;
  for (let row = area.startRow; row <= (isLong ? records.startRow - 1 : records.endRow); row++)
    for (let column = area.endColumn + 1; column <= area.endColumn + columns; column++) {
      const s = formatTakenOver(sheet, row, column, row < records.startRow ? heading : look);
      if (s) cells.setValue(row, column, { s });
    }
  return cells;
}
