/** A sheet as the page shows it. */
import { compact, sumOf } from "../../../../shared/index.ts";
import { cellKey, type WorkbookCellRecord, type WorksheetMetadata } from "../../../../shared/workbook/index.ts";
import {
  type ReadableSheet,
  rowRecord,
  shownText,
  type WorkbookReading,
} from "../../../../xlsx-runtime/file/portable.ts";
import {
  type PreviewCell,
  type PreviewChart,
  type PreviewRow,
  type PreviewSheet,
  ROWS_PER_BLOCK,
} from "../protocol.ts";
import type { BookCells, CellRow } from "./book-cells.ts";
import type { Looks } from "./looks.ts";
import { columnWidthsOf, contentHeight, defaultRowHeightOf, statedHeight, textWidth } from "./sizes.ts";

/** For a text that runs on past the last column. */
const MAX_EXTRA_COLUMNS = 12;
/** Formats are shown this far past the last value: some files format a million empty rows. */
const EMPTY_ROWS = 50;
const EMPTY_COLUMNS = 10;
/** About what a page can hold at ease. */
const MAX_TEXT_LENGTH = 200_000_000;

/** Gathers rows, given from the top down, into blocks. */
export class RowBlocks {
  readonly blocks: string[] = [];
  length = 0;
  #rows: PreviewRow[] = [];

  add(row: number, cells: PreviewRow): void {
    while (row >= (this.blocks.length + 1) * ROWS_PER_BLOCK) this.#close();
    const at = row - this.blocks.length * ROWS_PER_BLOCK;
    while (this.#rows.length < at) this.#rows.push([]);
    // A damaged file may give a row in two parts.
    this.#rows[at] = [...(this.#rows[at] ?? []), ...cells];
  }

  finish(): readonly string[] {
    if (this.#rows.length > 0) this.#close();
    return this.blocks;
  }

  #close(): void {
    const block = JSON.stringify(this.#rows);
    this.length += block.length;
    this.blocks.push(block);
    this.#rows = [];
  }
}

/** Without a format, a fraction shows only as many digits as a column has room for. */
function rounded({ value, styleIndex = 0 }: WorkbookCellRecord, { styles }: WorkbookReading["contents"]) {
  const hasFormat = (styles[styleIndex]?.numberFormat ?? "General") !== "General";
  return typeof value !== "number" || hasFormat || Number.isInteger(value) ? value : Number(value.toPrecision(10));
}

function previewCell(
  cell: WorkbookCellRecord,
  look: number | undefined,
  book: WorkbookReading["contents"],
): PreviewCell {
  const text =
    shownText({ ...cell, value: rounded(cell, book) }, book).trimEnd() ||
    (cell.value === null ? cell.formula : undefined);
  return compact({ c: cell.column, t: text || undefined, f: cell.formula, s: look });
}

/** The rows from the top down, with the room that their texts need where the file leaves that open. */
class SheetRows {
  readonly blocks = new RowBlocks();
  readonly heights: Float32Array;
  hasText = false;
  /** Where the text that runs farthest to the right ends. */
  textEnd = 0;
  /** The text of a merged area has more room than its first column. */
  private readonly merged: ReadonlySet<number>;
  private readonly starts: readonly number[];

  constructor(
    private readonly metadata: WorksheetMetadata,
    private readonly sheet: ReadableSheet,
    private readonly book: WorkbookReading["contents"],
    private readonly looks: Looks,
    private readonly widths: Float32Array,
    rowCount: number,
  ) {
    this.merged = new Set(sheet.features.merges.map(({ startRow, startColumn }) => cellKey(startRow, startColumn)));
    let start = 0;
    this.starts = Array.from(widths, (width) => {
      start += width;
      return start - width;
    });
    this.heights = new Float32Array(rowCount).fill(defaultRowHeightOf(metadata));
    for (const span of sheet.xml.rows) {
      const layout = span.row < rowCount ? rowRecord(sheet.xml.bytes, span) : undefined;
      this.heights[span.row] = (layout && statedHeight(layout)) ?? Number.NaN;
    }
  }

  add(row: number, cells: CellRow): void {
    const isOpen = Number.isNaN(this.heights[row]);
    if (isOpen) this.heights[row] = defaultRowHeightOf(this.metadata);
    const shown = cells.filter(({ column }) => column < this.widths.length);
    this.blocks.add(
      row,
      shown.map((cell) => {
        const one = previewCell(cell, this.looks.indexOf(cell, this.metadata.tables), this.book);
        if (one.t !== undefined) this.#makeRoom(one.t, cell, isOpen);
        return one;
      }),
    );
  }

  #makeRoom(text: string, { row, column, styleIndex = 0 }: WorkbookCellRecord, isOpen: boolean): void {
    this.hasText = true;
    const style = this.book.styles[styleIndex];
    const isMerged = this.merged.has(cellKey(row, column));
    if (isOpen) {
      const height = contentHeight(text, style, isMerged ? Infinity : this.widths[column]);
      this.heights[row] = Math.max(this.heights[row] ?? 0, height);
    }
    if (!style?.wrapText && !isMerged && column >= this.sheet.xml.extent.right)
      this.textEnd = Math.max(this.textEnd, (this.starts[column] ?? 0) + textWidth(text));
  }
}

export function previewSheet(
  metadata: WorksheetMetadata,
  sheet: ReadableSheet,
  cells: BookCells,
  book: WorkbookReading["contents"],
  looks: Looks,
  charts: readonly PreviewChart[],
): PreviewSheet {
  const { extent } = sheet.xml;
  const isEmpty = sheet.xml.rows.length === 0;
  const rowCount = isEmpty ? 0 : Math.min(metadata.rowCount, extent.bottom + 1 + EMPTY_ROWS);
  const stored = isEmpty ? 0 : Math.min(metadata.columnCount, Math.max(extent.right, 0) + 1 + EMPTY_COLUMNS);
  const rows = new SheetRows(metadata, sheet, book, looks, columnWidthsOf(metadata, stored), rowCount);
  let end = rowCount;
  for (const { row, cells: found } of cells.rowsOf(sheet)) {
    if (row >= rowCount) break;
    if (rows.blocks.length > MAX_TEXT_LENGTH) {
      end = row;
      break;
    }
    rows.add(row, found);
  }
  const columnWidths = columnWidthsOf(metadata, stored + (isEmpty ? 0 : MAX_EXTRA_COLUMNS));
  let columnCount = stored;
  let width = sumOf([...columnWidths.subarray(0, stored)]);
  while (columnCount < columnWidths.length && width < rows.textEnd) width += columnWidths[columnCount++] ?? 0;
  return {
    name: metadata.name,
    renderMode: charts.length === 0 ? "grid" : rows.hasText ? "dashboard" : "chartOnly",
    rowCount: end,
    columnCount,
    isCut: end < rowCount,
    blocks: rows.blocks.finish(),
    rowHeights: rows.heights.subarray(0, end),
    columnWidths: columnWidths.subarray(0, columnCount),
    frozenRows: metadata.freeze?.frozenRows ?? 0,
    frozenColumns: metadata.freeze?.frozenColumns ?? 0,
    showGridLines: metadata.showGridLines,
    merges: sheet.features.merges.filter(({ startRow, startColumn }) => startRow < end && startColumn < columnCount),
    charts,
  };
}
