import type { CellArea } from "../../../../shared/workbook/index.ts";

interface CellBox {
  readonly startX: number;
  readonly startY: number;
  readonly endX: number;
  readonly endY: number;
}

/** A part of the highlight, in the sheet's own coordinates. */
interface CrossHighlightBand {
  readonly key: "row" | "column";
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const lineOf = (index: number, first = 0) => Math.max(first, Math.floor(index));

/**
 * Returns the visible parts of the active cell's row and column. Frozen panes are drawn separately, and so have parts
 * of their own.
 */
export function crossHighlightBands(
  row: number,
  column: number,
  viewRanges: readonly CellArea[],
  boxOf: (row: number, column: number) => CellBox | undefined,
): CrossHighlightBand[] {
  if (![row, column].every((index) => Number.isInteger(index) && index >= 0)) return [];
  const bands = new Map<string, CrossHighlightBand>();
  const add = (key: CrossHighlightBand["key"], first: CellBox | undefined, last: CellBox | undefined) => {
    if (!first || !last) return;
    const { startX: left, startY: top } = first;
    const width = (key === "row" ? last : first).endX - left;
    const height = (key === "row" ? first : last).endY - top;
    if (width > 0 && height > 0) bands.set([key, left, top, width, height].join(), { key, left, top, width, height });
  };
  for (const range of viewRanges) {
    const [startRow, startColumn] = [lineOf(range.startRow), lineOf(range.startColumn)];
    const [endRow, endColumn] = [lineOf(range.endRow, startRow), lineOf(range.endColumn, startColumn)];
    if (row >= startRow && row <= endRow) add("row", boxOf(row, startColumn), boxOf(row, endColumn));
    if (column >= startColumn && column <= endColumn) add("column", boxOf(startRow, column), boxOf(endRow, column));
  }
  return [...bands.values()];
}
