/** The cells of an open workbook by their positions. */
import { getOrCreate } from "../../../../shared/index.ts";
import {
  type CellArea,
  type CellPosition,
  type CellScalar,
  FORMULA_MAX_COLUMN,
  type WorkbookCellRecord,
} from "../../../../shared/workbook/index.ts";
import {
  cellsOfRow,
  FormulaResolver,
  isResultMissing,
  type ReadableSheet,
  rowPosition,
  rowRecord,
  type WorkbookReading,
} from "../../../../xlsx-runtime/file/portable.ts";
import type { CalculatedWorkbook } from "../../../../xlsx-runtime/sidecar/portable.ts";
import type { SheetRange } from "./computing.ts";

export type CellRow = readonly WorkbookCellRecord[];

export class BookCells implements CalculatedWorkbook {
  readonly #sheets = new Map<string, ReadableSheet>();
  /** Rows that formulas and charts have read. The results of formulas are stored in them. */
  readonly #rows = new Map<ReadableSheet, Map<number, Map<number, WorkbookCellRecord>>>();

  constructor(
    private readonly reading: WorkbookReading,
    private readonly evaluates: boolean,
  ) {
    for (const { id, name } of reading.contents.sheets) {
      const sheet = reading.sheets.get(id);
      if (sheet) this.#sheets.set(name.toLowerCase(), sheet);
    }
  }

  get file(): CalculatedWorkbook["file"] {
    return this.reading.contents;
  }

  sheet(name: string): ReadableSheet | undefined {
    return this.#sheets.get(name.toLowerCase());
  }

  /** All rows of the file from the top. If the file has a row twice, each part is returned. */
  *rowsOf(sheet: ReadableSheet): Generator<{ row: number; cells: CellRow }> {
    const resolver = new FormulaResolver(sheet.masterOf, false, sheet);
    const known = this.#rows.get(sheet);
    for (const span of sheet.xml.rows) {
      const read = known?.get(span.row);
      const cells = read
        ? [...read.values()]
        : cellsOfRow(sheet.xml.bytes, span, 0, FORMULA_MAX_COLUMN, this.reading.context).map((cell) =>
            resolver.resolve(cell),
          );
      yield { row: span.row, cells };
    }
  }

  /** The values in an area, for reading them once. Unlike those that formulas read, they aren't cached. */
  *values(sheet: ReadableSheet, { startRow, endRow, startColumn, endColumn }: CellArea): Generator<CellScalar> {
    const { rows, bytes } = sheet.xml;
    for (let at = rowPosition(sheet.xml, startRow); at < rows.length; at++) {
      const span = rows[at];
      if (!span || span.row > endRow) return;
      const read = this.#rows.get(sheet)?.get(span.row)?.values();
      for (const { column, value } of read ?? cellsOfRow(bytes, span, startColumn, endColumn, this.reading.context))
        if (column >= startColumn && column <= endColumn) yield value;
    }
  }

  cell(sheet: ReadableSheet, row: number, column: number): WorkbookCellRecord | undefined {
    return this.#rowOf(sheet, row).get(column);
  }

  /** The cells row by row, limited to the part of the sheet that has values. */
  *area(sheet: ReadableSheet, area: CellArea): Generator<(WorkbookCellRecord | undefined)[]> {
    const { bottom, right } = sheet.xml.extent;
    for (let row = area.startRow; row <= Math.min(area.endRow, bottom); row++) {
      const cells: (WorkbookCellRecord | undefined)[] = [];
      for (let column = area.startColumn; column <= Math.min(area.endColumn, right); column++)
        cells.push(this.cell(sheet, row, column));
      yield cells;
    }
  }

  /** The cells of some rows, for computing. The same records are shown afterwards. */
  readRange({ sheetId, range }: SheetRange): ReturnType<CalculatedWorkbook["readRange"]> {
    const sheet = this.reading.sheets.get(sheetId);
    if (!sheet) return { cells: [], rows: [], autoFilter: null };
    const { bytes, rows } = sheet.xml;
    const spans = rows.slice(rowPosition(sheet.xml, range.startRow), rowPosition(sheet.xml, range.endRow + 1));
    // A damaged file may have the same row twice.
    const single = spans.filter(({ row }, at) => row !== spans[at - 1]?.row);
    return {
      cells: single.flatMap(({ row }) => [...this.#rowOf(sheet, row).values()]),
      rows: single.flatMap((span) => rowRecord(bytes, span) ?? []),
      autoFilter: sheet.features.sheetWide.autoFilter,
    };
  }

  /** Stores a result. An array formula also has results for cells that the file leaves out. */
  store({ sheetId, row, column }: CellPosition & { readonly sheetId: string }, value: CellScalar): void {
    const sheet = this.reading.sheets.get(sheetId);
    if (!sheet) return;
    const cells = this.#rowOf(sheet, row);
    const cell = cells.get(column);
    if (cell) {
      cell.value = value;
      return;
    }
    const all = [...cells, [column, { row, column, value }] as const].sort(([one], [other]) => one - other);
    this.#rows.get(sheet)?.set(row, new Map(all));
  }

  #rowOf(sheet: ReadableSheet, row: number): Map<number, WorkbookCellRecord> {
    const rows = getOrCreate(this.#rows, sheet, () => new Map());
    return getOrCreate(rows, row, () => this.#readRow(sheet, row));
  }

  /** The formulas of a row without a stored result. Only rows with such formulas are cached. */
  unfinished(sheet: ReadableSheet, row: number): WorkbookCellRecord[] {
    const rows = getOrCreate(this.#rows, sheet, () => new Map());
    const read = rows.get(row) ?? this.#readRow(sheet, row);
    const found = [...read.values()].filter(({ value, formula }) => value === null && formula !== undefined);
    if (found.length > 0) rows.set(row, read);
    return found;
  }

  #withoutStandIn(cell: WorkbookCellRecord): WorkbookCellRecord {
    return this.evaluates && isResultMissing(cell, this.reading.contents) ? { ...cell, value: null } : cell;
  }

  #readRow(sheet: ReadableSheet, row: number): Map<number, WorkbookCellRecord> {
    const { bytes, rows } = sheet.xml;
    const resolver = new FormulaResolver(sheet.masterOf, false, sheet);
    const cells = new Map<number, WorkbookCellRecord>();
    for (let at = rowPosition(sheet.xml, row); rows[at]?.row === row; at++) {
      const span = rows[at];
      if (!span) break;
      for (const cell of cellsOfRow(bytes, span, 0, FORMULA_MAX_COLUMN, this.reading.context))
        cells.set(cell.column, this.#withoutStandIn(resolver.resolve(cell)));
    }
    return cells;
  }
}
