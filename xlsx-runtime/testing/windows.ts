import { MAX_RANGE_CELLS, type WorkbookRangeRequest, type WorksheetMetadata } from "../../shared/workbook/index.ts";

/** Requests that together cover all filled rows of a sheet. */
export function* windowsOf(
  { id, columnCount }: WorksheetMetadata,
  rows: readonly { row: number }[],
): Generator<Omit<WorkbookRangeRequest, "sessionId">> {
  const height = Math.floor(MAX_RANGE_CELLS / columnCount);
  let endRow = -1;
  for (const { row } of rows) {
    if (row <= endRow) continue;
    endRow = Math.min(row + height - 1, rows.at(-1)?.row ?? row);
    yield { sheetId: id, range: { startRow: row, endRow, startColumn: 0, endColumn: columnCount - 1 } };
  }
}
