/** Additional content of cells: conditional formats, sparklines, pictures and notes. */
import { compact, getOrCreate, maxOf } from "../../../../shared/index.ts";
import { type CellPosition, cellKey, type WorkbookCellRecord } from "../../../../shared/workbook/index.ts";
import type { ConditionalFormats, Highlight } from "./conditional/formats.ts";

/** The maximum number of empty cells with conditional formats. A rule may apply to whole columns. */
const MAX_EMPTY_CELLS = 200_000;

type Cell = Pick<WorkbookCellRecord, "row" | "column" | "value">;

export interface Marks extends Highlight {
  readonly note?: string;
}

export type PlacedMarks = CellPosition & Pick<Marks, "pictures" | "note" | "hidesText">;

export class SheetMarks {
  readonly #placed = new Map<number, PlacedMarks>();
  /** The columns with marks for single cells, by row. */
  readonly #columns = new Map<number, number[]>();
  /** The number of rows and columns with marks. */
  readonly reach: { readonly rows: number; readonly columns: number };
  #room = MAX_EMPTY_CELLS;

  constructor(
    private readonly formats: ConditionalFormats,
    placed: readonly PlacedMarks[],
    /** The last row and column with values. Beyond them, conditional formats of empty cells aren't shown. */
    private readonly extent: { readonly bottom: number; readonly right: number },
  ) {
    for (const one of placed) {
      const key = cellKey(one.row, one.column);
      this.#placed.set(key, { ...this.#placed.get(key), ...one });
      getOrCreate(this.#columns, one.row, () => []).push(one.column);
    }
    const most = (places: readonly number[]) => maxOf(places, -1) + 1;
    this.reach = { rows: most(placed.map(({ row }) => row)), columns: most(placed.map(({ column }) => column)) };
  }

  get isEmpty(): boolean {
    return this.formats.isEmpty && this.#placed.size === 0;
  }

  of(cell: Cell): Marks | undefined {
    const highlight = this.formats.highlightOf(cell);
    const placed = this.#placed.get(cellKey(cell.row, cell.column));
    if (!placed) return highlight;
    const { pictures = [], note, hidesText } = placed;
    return compact({
      ...highlight,
      pictures: [...(highlight?.pictures ?? []), ...pictures],
      note,
      hidesText: highlight?.hidesText || hidesText,
    });
  }

  /** The cells of a row that the file doesn't have, but that have visible marks. */
  missing(row: number, stored: readonly Cell[], columnCount: number, rowStyle?: number): WorkbookCellRecord[] {
    const columns = this.#columns.get(row) ?? [];
    const areas = row <= this.extent.bottom ? this.formats.areasOf(row) : [];
    if (rowStyle === undefined && columns.length === 0 && areas.length === 0) return [];
    const known = new Set(stored.map(({ column }) => column));
    const found: WorkbookCellRecord[] = [];
    const look = (column: number) => {
      if (known.has(column)) return;
      known.add(column);
      const cell = compact({ row, column, value: null, styleIndex: rowStyle });
      if (rowStyle !== undefined || this.of(cell)) found.push(cell);
    };
    const lookAt = (first: number, last: number) => {
      for (let column = first; column <= last && this.#room > 0; column++, this.#room--) look(column);
    };
    for (const column of columns) if (column < columnCount) look(column);
    if (rowStyle !== undefined) lookAt(0, columnCount - 1);
    for (const { startColumn, endColumn } of areas)
      lookAt(startColumn, Math.min(endColumn, this.extent.right, columnCount - 1));
    return found;
  }
}
