/** Reads the cells of the file for a search, whether the grid has loaded them or not. */
import { MAX_RANGE_CELLS } from "../../../../shared/workbook/index.ts";
import { readScreen } from "../../reading/index.ts";
import { type LazyWorkbook, sheetExtent } from "../../view/index.ts";
import type { PlacedCell } from "./matching.ts";

/** Reads a sheet's cells in blocks of rows. Ends early if they can't be read. */
export async function* fileCells(lazy: LazyWorkbook, sheetId: string): AsyncGenerator<readonly PlacedCell[]> {
  const extent = sheetExtent(lazy, sheetId);
  if (!extent) return;
  const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / extent.columns));
  for (let startRow = 0; startRow < extent.rows; startRow += height) {
    const endRow = Math.min(extent.rows, startRow + height) - 1;
    const read = await readScreen(lazy, sheetId, { startRow, endRow, startColumn: 0, endColumn: extent.columns - 1 });
    if (!read) return;
    yield read.screen.cells;
  }
}

/** A text that changes when the positions or contents of cells in the file may have changed. */
export function stateOfFile({ file, editJournal }: LazyWorkbook): string {
  const counts = [...editJournal.structuralOps].map(([sheetId, ops]) => `${sheetId}:${ops.length}`);
  return [file.sessionId, ...counts].join(" ");
}
