import { getOrCreate, maxOf, minOf } from "../../../shared/index.ts";
import type { Cell, CellRange, CellValue } from "./cell.ts";
import * as editing from "./editing.ts";
import type {
  AnchorMarker,
  CellImage,
  ChartSeries,
  ColumnDefinition,
  ConditionalFormat,
  DataValidation,
  FilterColumn,
  FormControl,
  HeaderFooter,
  IgnoredError,
  OleObject,
  PageMargins,
  PageSetup,
  Picture,
  PrintOptions,
  RowDefinition,
  Shape,
  SheetProtection,
  SheetView,
  Table,
  WordArt,
} from "./features.ts";

export interface WorksheetOptions {
  readonly name: string;
  state?: "hidden" | "veryHidden";
  tabColor?: string;
  /** The name of the sheet's module in the workbook's macros. */
  codeName?: string;
  /** The default column width in characters, and the default row height in points. */
  defaultColWidth?: number;
  defaultRowHeight?: number;
  /** Whether the default height was set explicitly, instead of following from the font. */
  hasOwnRowHeight?: boolean;
  /** Whether the totals of grouped rows are above them. */
  summaryAbove?: boolean;
  summaryLeft?: boolean;
}

export interface SheetChart {
  readonly series: readonly ChartSeries[];
  /** The chart's part. */
  readonly xml: string;
  readonly name?: string;
  /** Absent on a sheet that is a chart. */
  readonly from?: AnchorMarker;
  readonly to?: AnchorMarker;
}

export class Worksheet {
  readonly options: WorksheetOptions;
  readonly cells = new Map<number, Map<number, Cell>>();
  merges: CellRange[] = [];
  readonly colDefs = new Map<number, ColumnDefinition>();
  readonly rowDefs = new Map<number, RowDefinition>();
  readonly dataValidations = new Map<string, DataValidation>();
  readonly images: Picture[] = [];
  /** Pictures that are the values of cells. */
  readonly cellImages: CellImage[] = [];
  readonly charts: SheetChart[] = [];
  readonly conditionalFormats: ConditionalFormat[] = [];
  readonly tables: Table[] = [];
  readonly formControls: FormControl[] = [];
  readonly shapes: Shape[] = [];
  readonly wordArt: WordArt[] = [];
  readonly oleObjects: OleObject[] = [];
  /** The last rows and columns before a new page. */
  readonly rowBreaks: number[] = [];
  readonly colBreaks: number[] = [];
  /** Elements of the sheet's part that nothing here understands. */
  readonly preservedXml: string[] = [];
  readonly ignoreErrors: IgnoredError[] = [];

  view?: SheetView;
  freezePane?: { readonly row?: number; readonly col?: number };
  protection?: SheetProtection;
  pageSetup?: PageSetup;
  pageMargins?: PageMargins;
  printOptions?: PrintOptions;
  headerFooter?: HeaderFooter;
  autoFilter?: { readonly ref: string };
  _filterColumns: readonly FilterColumn[] = [];
  /** A range, with or without the sheet's name. */
  printArea?: string;

  _isChartSheet = false;
  _isDialogSheet = false;
  _nextSharedIdx = 0;

  constructor(
    readonly name: string,
    options: Omit<WorksheetOptions, "name"> = {},
  ) {
    this.options = { ...options, name };
  }

  /** Returns a cell, and creates it if necessary, so that its fields can be set. */
  getCell(row: number, col: number): Cell {
    return getOrCreate(this.#row(row), col, () => ({}));
  }

  setCell(row: number, col: number, cell: Cell): this {
    this.#row(row).set(col, cell);
    return this;
  }

  setValue(row: number, col: number, value: CellValue): this {
    this.getCell(row, col).value = value;
    return this;
  }

  setFormula(row: number, col: number, formula: string): this {
    this.getCell(row, col).formula = formula;
    return this;
  }

  #row(row: number): Map<number, Cell> {
    return getOrCreate(this.cells, row, () => new Map());
  }

  readAllCells(): { row: number; col: number; cell: Cell }[] {
    return Array.from(this.cells, ([row, cells]) => Array.from(cells, ([col, cell]) => ({ row, col, cell }))).flat();
  }

  getUsedRange(): CellRange | undefined {
    const rows = [...this.cells].filter(([, cells]) => cells.size > 0);
    if (rows.length === 0) return undefined;
    const numbers = rows.map(([row]) => row);
    return {
      startRow: minOf(numbers, Number.POSITIVE_INFINITY),
      startCol: rows.reduce((least, [, cells]) => minOf([...cells.keys()], least), Number.POSITIVE_INFINITY),
      endRow: maxOf(numbers, 0),
      endCol: rows.reduce((most, [, cells]) => maxOf([...cells.keys()], most), 0),
    };
  }

  getMerges(): readonly CellRange[] {
    return this.merges;
  }

  merge(startRow: number, startCol: number, endRow: number, endCol: number): this {
    this.merges.push({ startRow, startCol, endRow, endCol });
    return this;
  }

  getColumn(col: number): ColumnDefinition | undefined {
    return this.colDefs.get(col);
  }

  setColumn(col: number, definition: ColumnDefinition): this {
    this.colDefs.set(col, definition);
    return this;
  }

  addDataValidation(sqref: string, validation: DataValidation): this {
    this.dataValidations.set(sqref, validation);
    return this;
  }

  addImage(picture: Picture): this {
    this.images.push(picture);
    return this;
  }

  getCharts(): readonly SheetChart[] {
    return this.charts;
  }

  addTable(table: Table): this {
    this.tables.push(table);
    editing.writeTotals(this, table);
    return this;
  }

  /** Only cells, row definitions and merges move; formulas and everything else keep their references. */
  insertRows(at: number, count: number): this {
    editing.insertRows(this, at, count);
    return this;
  }

  deleteRows(at: number, count: number): this {
    editing.deleteRows(this, at, count);
    return this;
  }

  insertColumns(at: number, count: number): this {
    editing.insertColumns(this, at, count);
    return this;
  }

  /** `byCol` counts from the sheet's first column. */
  sortRange(ref: string, byCol: number, order: "asc" | "desc" = "asc"): this {
    editing.sortRange(this, ref, byCol, order);
    return this;
  }

  autoFitColumns(minWidth = 8, maxWidth = 60): this {
    editing.autoFitColumns(this, minWidth, maxWidth);
    return this;
  }
}
