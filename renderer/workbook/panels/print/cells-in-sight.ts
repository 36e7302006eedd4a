import { type ICellData, type Nullable, ObjectMatrix, type Styles } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import { hasContent, spilledResults } from "../../grid/index.ts";

/**
 * The area up to the last cells with visible contents or formats. Fills and borders of whole rows or columns, which
 * reach to the end of the sheet, don't count: they need no pages of their own. `tables` have colours that aren't in
 * their cells.
 */
export function cellsInSight(
  printed: FWorksheet,
  styles: Styles,
  tables: readonly CellArea[] = [],
): { readonly endRow: number; readonly endColumn: number } {
  const sheet = printed.getSheet();
  const cells = sheet.getCellMatrix();
  const [lastRow, lastColumn] = [sheet.getRowCount() - 1, sheet.getColumnCount() - 1];
  const isSeen = (cell: Nullable<ICellData>) => {
    const { bg, bd } = styles.getStyleByCell(cell) ?? {};
    return Boolean(bg?.rgb) || Object.values(bd ?? {}).some(Boolean);
  };
  const wholeColumns = new Set<number>();
  for (const [column, cell] of Object.entries(cells.getRow(lastRow) ?? {}))
    if (!hasContent(cell) && isSeen(cell)) wholeColumns.add(Number(column));
  const end = { endRow: -1, endColumn: -1 };
  const rows = cells.getMatrix();
  const isWhole = (row: number) => {
    const last = rows[row]?.[lastColumn];
    return !hasContent(last) && isSeen(last);
  };
  // The rows are processed from the last one, so that most of them no longer extend the area.
  for (const row of Object.keys(rows).map(Number).reverse())
    for (const key in rows[row]) {
      const column = Number(key);
      if (row <= end.endRow && column <= end.endColumn) continue;
      const cell = rows[row][column];
      if (!hasContent(cell) && (wholeColumns.has(column) || !isSeen(cell) || isWhole(row))) continue;
      end.endRow = Math.max(end.endRow, row);
      end.endColumn = Math.max(end.endColumn, column);
    }
  new ObjectMatrix(spilledResults(printed.getInject(), sheet)).forValue((row, column) => {
    end.endRow = Math.max(end.endRow, row);
    end.endColumn = Math.max(end.endColumn, column);
  });
  // Unlike the matrix above, `getCell` includes the colours of tables.
  for (const { endRow, endColumn } of tables) {
    if (!isSeen(sheet.getCell(endRow, endColumn))) continue;
    end.endRow = Math.max(end.endRow, endRow);
    end.endColumn = Math.max(end.endColumn, endColumn);
  }
  for (const { startRow, startColumn, endRow, endColumn } of sheet.getMergeData())
    if (startRow <= end.endRow && startColumn <= end.endColumn) {
      end.endRow = Math.max(end.endRow, endRow);
      end.endColumn = Math.max(end.endColumn, endColumn);
    }
  return end;
}
