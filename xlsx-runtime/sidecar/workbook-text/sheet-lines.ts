import { inOneLine } from "../../../ooxml/index.ts";
import {
  areaAddress,
  areaContains,
  type CellArea,
  cellAddress,
  cellKey,
  cellPictureId,
  columnLabel,
  MAX_RANGE_CELLS,
  type WorkbookFile,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";
import { lostDigitsRemark } from "../../numbers/index.ts";
import { filteredAreas, liesBelowHeadings } from "../filtered-areas.ts";
import type { SeenCell, SeenCells } from "../seen-cells.ts";
import { filterLines } from "./filters.ts";
import { markedText } from "./marked-text.ts";
import { remarksOn } from "./remarks.ts";

/**
 * The maximum number of empty cells before a value. A value further to the right is written with its address instead.
 */
const MAX_ALIGNED_COLUMNS = 256;

/** The lines of a sheet. Comments, charts, pictures and text boxes follow after the row in which they begin. */
export async function* sheetLines(
  file: WorkbookFile,
  sheet: WorksheetMetadata,
  seen: SeenCells,
): AsyncGenerator<string> {
  yield `# ${sheet.name}${sheet.hidden ? " (hidden)" : ""}`;
  const { id: sheetId, rowCount, columnCount } = sheet;
  const remarks = remarksOn(file, sheet);
  let next = 0;
  // Some programs leave it to others to calculate the pivot tables that they write.
  const emptyPivots = new Set(sheet.pivotRanges);
  const rowsAtOnce = Math.max(1, Math.floor(MAX_RANGE_CELLS / columnCount));
  for (let startRow = 0; startRow < rowCount; startRow += rowsAtOnce) {
    const endRow = Math.min(startRow + rowsAtOnce, rowCount) - 1;
    const range = { startRow, endRow, startColumn: 0, endColumn: columnCount - 1 };
    const { cells, rows, merges, autoFilter } = await seen.read({ sheetId, range });
    if (startRow === 0) {
      yield* filterLines(sheet, autoFilter);
      if (sheet.valueCellCount) yield headingLine(sheet);
    }
    for (const area of emptyPivots)
      if (cells.some(({ text, row, column }) => text && areaContains(area, row, column))) emptyPivots.delete(area);
    const hidden = new Set(rows.flatMap((row) => (row.hidden || row.height === 0 ? [row.row] : [])));
    const filtered = filteredAreas(sheet, autoFilter);
    const merged = new Map(merges.map((area) => [cellKey(area.startRow, area.startColumn), area]));
    const markOf = (row: number) => {
      if (!hidden.has(row)) return "";
      return filtered.some((area) => liesBelowHeadings(area, row)) ? " (filtered out)" : " (hidden)";
    };
    for (const [row, texts] of rowTexts(cells, merged)) {
      for (; (remarks[next]?.row ?? Infinity) < row; next++) yield remarks[next]?.text ?? "";
      yield `${row + 1}${markOf(row)} | ${texts.join(" | ")}`;
    }
  }
  for (const { text } of remarks.slice(next)) yield text;
  for (const area of emptyPivots)
    yield `[Pivot table at ${areaAddress(area)}: the file has no results for it, only a spreadsheet program shows them]`;
}

function headingLine({ columnCount, columnWidths }: WorksheetMetadata): string {
  const hidden = columnWidths.filter((span) => span.hidden || span.width === 0);
  const letters = Array.from({ length: Math.min(columnCount, MAX_ALIGNED_COLUMNS) }, (_, column) => {
    const isHidden = hidden.some(({ startColumn, endColumn }) => column >= startColumn && column <= endColumn);
    return columnLabel(column) + (isHidden ? " (hidden)" : "");
  });
  return `row | ${letters.join(" | ")}`;
}

/** The rows of a sheet as text. Empty rows are left out. */
function rowTexts(cells: readonly SeenCell[], merged: ReadonlyMap<number, CellArea>): Map<number, string[]> {
  const rows = new Map<number, string[]>();
  for (const cell of cells) {
    const { row, column } = cell;
    const text = cellText(cell, merged.get(cellKey(row, column)));
    if (!text) continue;
    const texts = rows.get(row) ?? [];
    rows.set(row, texts);
    while (texts.length < Math.min(column, MAX_ALIGNED_COLUMNS)) texts.push("");
    texts.push(column < MAX_ALIGNED_COLUMNS ? text : `${cellAddress(row, column)}: ${text}`);
  }
  return rows;
}

function cellText(cell: SeenCell, merged: CellArea | undefined): string {
  const words = cellPictureId(cell.text) ? "[Picture]" : inOneLine(markedText(cell));
  if (!words) return "";
  const lost = cell.number === undefined ? "" : lostDigitsRemark(cell.number);
  return (
    words + lost + (merged ? ` (merged ${areaAddress(merged)})` : "") + (cell.isOld ? " (as of the last save)" : "")
  );
}
