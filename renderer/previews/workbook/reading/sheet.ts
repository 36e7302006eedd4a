/** Converts a sheet to the data that the page shows. */
import { compact, sumOf } from "../../../../shared/index.ts";
import {
  type CellStyle,
  cellKey,
  PLAIN_STYLE,
  type RichRun,
  type WorkbookCellRecord,
  type WorksheetMetadata,
} from "../../../../shared/workbook/index.ts";
import {
  type ReadableSheet,
  rowRecord,
  shownText,
  type WorkbookReading,
} from "../../../../xlsx-runtime/file/portable.ts";
import { formattedText, MAX_DIGITS } from "../../../../xlsx-runtime/numbers/index.ts";
import {
  type PreviewCell,
  type PreviewChart,
  type PreviewRow,
  type PreviewSheet,
  ROWS_PER_BLOCK,
} from "../protocol.ts";
import type { BookCells, CellRow } from "./book-cells.ts";
import type { Looks } from "./looks.ts";
import type { Marks, SheetMarks } from "./marks.ts";
import { columnWidthsOf, contentHeight, defaultRowHeightOf, statedHeight, textWidth } from "./sizes.ts";

/** A number of rows and columns. */
export interface Reach {
  readonly rows: number;
  readonly columns: number;
}

/** The maximum number of columns that are added for a text that extends beyond the last one. */
const MAX_EXTRA_COLUMNS = 12;
/** The number of rows after the last value whose formats are still shown. Some files format a million empty rows. */
const EMPTY_ROWS = 50;
const EMPTY_COLUMNS = 10;
/** The total length that a page can handle well. */
const MAX_TEXT_LENGTH = 200_000_000;

/** Collects rows in blocks. They must be added from the top down. */
export class RowBlocks {
  readonly blocks: string[] = [];
  length = 0;
  #rows: PreviewRow[] = [];

  add(row: number, cells: PreviewRow): void {
    while (row >= (this.blocks.length + 1) * ROWS_PER_BLOCK) this.#close();
    const at = row - this.blocks.length * ROWS_PER_BLOCK;
    while (this.#rows.length < at) this.#rows.push([]);
    // A damaged file may have the same row twice.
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

interface SheetSource {
  readonly metadata: WorksheetMetadata;
  readonly sheet: ReadableSheet;
  readonly cells: BookCells;
  readonly book: WorkbookReading["contents"];
  readonly looks: Looks;
  readonly charts: readonly PreviewChart[];
  readonly marks: SheetMarks;
  /** The size of the drawings, which may extend beyond the cells. */
  readonly reach: Reach;
}

const isSeenWhenEmpty = (style: CellStyle | undefined) =>
  Boolean(style?.fillColor ?? style?.borderTop ?? style?.borderBottom);

/** Rounds a number without a format to the digits that fit into the column. Spreadsheets show six of a long number. */
function rounded({ value, styleIndex = 0 }: WorkbookCellRecord, { styles }: WorkbookReading["contents"]) {
  const hasFormat = (styles[styleIndex]?.numberFormat ?? "General") !== "General";
  if (typeof value !== "number" || hasFormat) return value;
  if (Math.abs(value) >= 10 ** MAX_DIGITS) return Number(value.toPrecision(6));
  return Number.isInteger(value) ? value : Number(value.toPrecision(10));
}

/** The index is left out if there is no format, since JSON has no undefined items. */
function partOf(run: RichRun, looks: Looks): readonly [text: string, look?: number] {
  const look = looks.indexOfRun(run);
  return look === undefined ? [run.text] : [run.text, look];
}

function previewCell(
  cell: WorkbookCellRecord,
  look: number | undefined,
  { book, looks }: Pick<SheetSource, "book" | "looks">,
  marks: Marks | undefined,
): PreviewCell {
  const format = marks?.style?.numberFormat;
  const code = format ?? book.styles[cell.styleIndex ?? 0]?.numberFormat;
  const formatted = typeof cell.value === "string" && code ? formattedText(code, cell.value) : undefined;
  const value =
    formatted ??
    (format === undefined
      ? shownText({ ...cell, value: rounded(cell, book) }, book)
      : shownText({ value: cell.value }, { ...book, styles: [{ ...PLAIN_STYLE, numberFormat: format }] }));
  const text = marks?.hidesText ? undefined : value.trimEnd() || (cell.value === null ? cell.formula : undefined);
  const runs = (text && cell.rich?.map((run) => partOf(run, looks))) || undefined;
  return compact({
    c: cell.column,
    t: text || undefined,
    f: cell.formula,
    s: look,
    r: runs,
    n: marks?.note,
  });
}

/** The rows from the top down. If the file has no height, it is computed from the text. */
class SheetRows {
  readonly blocks = new RowBlocks();
  readonly heights: Float32Array;
  hasText = false;
  /** The right end of the longest text. */
  textEnd = 0;
  /** The first columns of merged areas, in which texts have more space. */
  private readonly merged: ReadonlySet<number>;
  private readonly starts: readonly number[];
  /** The formats of completely filled rows. */
  readonly #styles = new Map<number, number>();

  constructor(
    private readonly source: SheetSource,
    private readonly widths: Float32Array,
    rowCount: number,
  ) {
    const { metadata, sheet, book } = source;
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
      if (layout?.styleIndex && isSeenWhenEmpty(book.styles[layout.styleIndex]))
        this.#styles.set(span.row, layout.styleIndex);
    }
  }

  add(row: number, cells: CellRow): void {
    const isOpen = Number.isNaN(this.heights[row]);
    const { metadata, marks, looks } = this.source;
    if (isOpen) this.heights[row] = defaultRowHeightOf(metadata);
    const stored = cells.filter(({ column }) => column < this.widths.length);
    const missing = marks.missing(row, stored, this.widths.length, this.#styles.get(row));
    const shown = missing.length > 0 ? [...stored, ...missing].sort((a, b) => a.column - b.column) : stored;
    const previews = shown.map((cell) => {
      const own = marks.of(cell);
      return previewCell(cell, looks.indexOf(cell, metadata.tables, own), this.source, own);
    });
    this.blocks.add(row, previews);
    const last = previews.findLast(({ t }) => t !== undefined);
    for (const [at, cell] of shown.entries()) {
      const text = previews[at]?.t;
      if (text !== undefined) this.#makeRoom(text, cell, isOpen, previews[at] === last);
    }
  }

  #makeRoom(text: string, { row, column, styleIndex = 0 }: WorkbookCellRecord, isOpen: boolean, isLast: boolean): void {
    this.hasText = true;
    const style = this.source.book.styles[styleIndex];
    const isMerged = this.merged.has(cellKey(row, column));
    if (isOpen) {
      const height = contentHeight(text, style, isMerged ? Infinity : this.widths[column]);
      this.heights[row] = Math.max(this.heights[row] ?? 0, height);
    }
    if (isLast && !style?.wrapText && !isMerged)
      this.textEnd = Math.max(this.textEnd, (this.starts[column] ?? 0) + textWidth(text));
  }
}

/** Also returns the rows that the file leaves out. */
function* withGaps(rows: Iterable<{ row: number; cells: CellRow }>, end: number) {
  let next = 0;
  for (const one of rows) {
    for (; next < Math.min(one.row, end); next++) yield { row: next, cells: [] };
    yield one;
    next = Math.max(next, one.row + 1);
  }
  for (; next < end; next++) yield { row: next, cells: [] };
}

function bandsOf({ metadata, book }: SheetSource): PreviewSheet["bands"] {
  return metadata.columnWidths.flatMap(({ startColumn, endColumn, styleIndex = 0 }) => {
    const color = book.styles[styleIndex]?.fillColor;
    return color ? [{ startColumn, endColumn, color }] : [];
  });
}

export function previewSheet(source: SheetSource): PreviewSheet {
  const { metadata, sheet, cells, charts, marks, reach } = source;
  const { extent } = sheet.xml;
  const isEmpty = sheet.xml.rows.length === 0;
  const storedRows = isEmpty ? 0 : Math.min(metadata.rowCount, extent.bottom + 1 + EMPTY_ROWS);
  const rowCount = Math.max(storedRows, reach.rows);
  const columns = isEmpty ? 0 : Math.min(metadata.columnCount, Math.max(extent.right, 0) + 1 + EMPTY_COLUMNS);
  const stored = Math.max(columns, reach.columns);
  const rows = new SheetRows(source, columnWidthsOf(metadata, stored), rowCount);
  let end = rowCount;
  const read = cells.rowsOf(sheet);
  for (const { row, cells: found } of marks.isEmpty ? read : withGaps(read, rowCount)) {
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
    bands: bandsOf(source),
    charts,
    drawings: [],
  };
}
