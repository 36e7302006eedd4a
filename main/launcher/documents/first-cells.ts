/** Reads the first cells of a workbook, as its editor shows them. */
import type { DocumentCover } from "../../../shared/desktop/index.ts";
import { wholeNumbers } from "../../../shared/index.ts";
import { type CellArea, cellKey } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { loadSeenCells } from "../../../xlsx-runtime/sidecar/index.ts";

const ROWS = 10;
const COLUMNS = 6;
const MAX_TEXT = 40;
/** The cells to read. There are more than the thumbnail shows, since some may be hidden. */
const READ: CellArea = { startRow: 0, endRow: 199, startColumn: 0, endColumn: 49 };

function shownLines(first: number, count: number, isHidden: (line: number) => boolean): number[] {
  return wholeNumbers(first, READ.endRow)
    .filter((line) => !isHidden(line))
    .slice(0, count);
}

/**
 * Returns the first cells. Hidden ones are left out, since people hide what others shouldn't see, such as the numbers
 * of bank accounts.
 */
export async function firstCells(bytes: Uint8Array, name: string): Promise<DocumentCover | null> {
  const book = await openWorkbookBytes(bytes, name, { maxLines: READ.endRow + 1 });
  const { sheets, activeTab = 0 } = book.file;
  const sheet = [...sheets.slice(activeTab, activeTab + 1), ...sheets].find(({ hidden }) => !hidden);
  if (!sheet) return null;
  const { seenCells } = await loadSeenCells();
  const range = { sheetId: sheet.id, range: READ };
  const seen = seenCells(book, [range]);
  const { cells, rows } = await seen.read(range);
  seen.forget();
  const hiddenRows = new Set(rows.flatMap(({ row, hidden }) => (hidden ? [row] : [])));
  const hiddenColumns = sheet.columnWidths.filter(({ hidden }) => hidden);
  const isRowHidden = (row: number) => hiddenRows.has(row);
  const isColumnHidden = (column: number) =>
    hiddenColumns.some(({ startColumn, endColumn }) => column >= startColumn && column <= endColumn);

  const found = cells.filter(({ row, column, text }) => text !== "" && !isRowHidden(row) && !isColumnHidden(column));
  if (found.length === 0) return null;
  const texts = new Map(found.map(({ row, column, text }) => [cellKey(row, column), text.slice(0, MAX_TEXT)]));
  // Empty rows and columns before the first cells are left out.
  const columns = shownLines(Math.min(...found.map(({ column }) => column)), COLUMNS, isColumnHidden);
  const shownRows = shownLines(Math.min(...found.map(({ row }) => row)), ROWS, isRowHidden);
  return { cells: shownRows.map((row) => columns.map((column) => texts.get(cellKey(row, column)) ?? "")) };
}
