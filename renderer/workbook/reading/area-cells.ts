/**
 * Reads the present contents of cells, from the grid if it has them, and otherwise from the file with later edits
 * applied.
 */
import { CellValueType, type ICellData, type Nullable } from "@univerjs/core";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { getFormatInfo } from "numfmt";
import { pause } from "../../../shared/index.ts";
import {
  areaContains,
  areaOnSheet,
  type CellArea,
  type CellScalar,
  cellCountOf,
  cellKey,
} from "../../../shared/workbook/index.ts";
import { contentsOf, formatAt, type GridRuntime, spilledResults } from "../grid/index.ts";
import { hostResults, type LazyWorkbook } from "../view/index.ts";
import { momentOf } from "./dates.ts";
import { readScreen } from "./screen-read.ts";
import { settleFormulas } from "./settled-formulas.ts";

/** The content of a cell. An empty cell is `{ value: null }`. */
export interface CellRecord {
  readonly value: CellScalar;
  /** The formula, beginning with "=". */
  readonly formula?: string;
  /** The date for a number that is displayed as one. */
  readonly date?: string;
  /** The time for a number that is displayed as a time or duration. Such numbers can be summed. */
  readonly time?: string;
  /** Whether the column is too narrow for the number, so that people see ####. */
  readonly isCut?: true;
  /** Whether the result leaves out rows that a filter hides. */
  readonly isOfShownRows?: true;
}

export const EMPTY_CELL: CellRecord = { value: null };

export interface PlacedRecord {
  readonly row: number;
  readonly column: number;
  readonly cell: CellRecord;
}

export interface AreaCells {
  at(row: number, column: number): CellRecord;
  /** The filled cells, row by row. */
  entries(): readonly PlacedRecord[];
  /** The number format of a filled cell. */
  formatAt(row: number, column: number): string | undefined;
}

export interface CellSource {
  readonly workbook: FWorkbook;
  /** The opened file. Undefined for an untitled workbook that only exists in the page. */
  readonly state: LazyWorkbook | undefined;
}

export function areaCells(
  found: readonly PlacedRecord[],
  formatAt: AreaCells["formatAt"] = () => undefined,
): AreaCells {
  const byKey = new Map(found.map((entry) => [cellKey(entry.row, entry.column), entry.cell]));
  return { at: (row, column) => byKey.get(cellKey(row, column)) ?? EMPTY_CELL, entries: () => found, formatAt };
}

/** The value of a cell. For a rich text, this is its plain text. */
function valueOfGridCell(data: Nullable<ICellData>): CellScalar {
  if (!data) return null;
  const text = data.p?.body?.dataStream;
  if (text !== undefined) return text.replace(/\r\n$/, "").replaceAll("\r", "\n");
  const { v = null, t } = data;
  return t === CellValueType.BOOLEAN && typeof v === "number" ? v === 1 : v;
}

export function readGridCell(
  sheet: FWorksheet,
  row: number,
  column: number,
  date1904 = false,
  contentAt = contentsOf(sheet),
): CellRecord {
  const data = contentAt(row, column);
  const value = valueOfGridCell(data);
  const formula = (data?.f || data?.si) && sheet.getRange(row, column).getFormula();
  const moment = typeof value === "number" && momentOf(value, formatAt(sheet.getSheet(), row, column), date1904);
  return { value, ...(formula && { formula }), ...moment };
}

const isFilled = ({ value, formula }: CellRecord) => formula !== undefined || (value !== null && value !== "");

/**
 * Whether the cells of a column are numbers that can be summed. Most filled ones must be, since there may be a word or
 * dash among them.
 */
export function holdsNumbers(cells: readonly { readonly value: unknown; readonly format: string | undefined }[]) {
  const filled = cells.filter(({ value }) => value !== null && value !== undefined && value !== "");
  // Dates are stored as numbers, too, but aren't summed.
  const numbers = filled.filter(({ value, format }) => typeof value === "number" && !isDateFormat(format));
  return numbers.length > filled.length / 2;
}

const isDateFormat = (format: string | undefined) => format !== undefined && getFormatInfo(format).isDate;

function readGridArea(sheet: FWorksheet, area: CellArea, date1904: boolean | undefined): AreaCells {
  const found: PlacedRecord[] = [];
  const matrix = sheet.getSheet().getCellMatrix().getMatrix();
  const results = spilledResults(sheet.getInject(), sheet.getSheet());
  const contentAt = contentsOf(sheet);
  const within = (lines: object, others: object, first: number, last: number) =>
    Object.keys({ ...lines, ...others })
      .map(Number)
      .filter((index) => index >= first && index <= last);
  for (const row of within(matrix, results, area.startRow, area.endRow))
    for (const column of within(matrix[row] ?? {}, results[row] ?? {}, area.startColumn, area.endColumn)) {
      const cell = readGridCell(sheet, row, column, date1904, contentAt);
      if (isFilled(cell)) found.push({ row, column, cell });
    }
  return areaCells(found, (row, column) => formatAt(sheet.getSheet(), row, column));
}

const INDEXING = { patienceMs: 15_000, pauseMs: 400 } as const;

/** Reads cells from the file, and waits while the host is still indexing it. */
async function readFileScreen(state: LazyWorkbook, sheetId: string, area: CellArea) {
  const deadline = Date.now() + INDEXING.patienceMs;
  for (;;) {
    const read = await readScreen(state, sheetId, area);
    if (!read || (read.indexedThroughScreen ?? -1) >= area.endRow) return read;
    if (Date.now() > deadline) throw new Error("This sheet is still being read from its file — retry in a moment.");
    await pause(INDEXING.pauseMs);
  }
}

async function readFileArea(state: LazyWorkbook, sheetId: string, area: CellArea): Promise<AreaCells> {
  const { editJournal, file } = state;
  const cells = new Map<number, PlacedRecord>();
  const put = (row: number, column: number, cell: CellRecord) => {
    if (areaContains(area, row, column)) cells.set(cellKey(row, column), { row, column, cell });
  };
  const read = await readFileScreen(state, sheetId, area);
  const formats = new Map<number, string | undefined>();
  for (const { row, column, value, formula, styleIndex = 0 } of read?.screen.cells ?? []) {
    put(row, column, formula ? { value, formula } : { value });
    formats.set(cellKey(row, column), file.styles[styleIndex]?.numberFormat);
  }
  for (const { row, column, hasValue, value, formula, style } of editJournal.cells.get(sheetId)?.values() ?? []) {
    if (hasValue) put(row, column, formula ? { value, formula } : { value });
    if (style?.numberFormat !== undefined) formats.set(cellKey(row, column), style.numberFormat);
  }
  const computed = hostResults(state, sheetId);
  const found = [...cells.values()].map((entry) => {
    const { row, column, cell } = entry;
    const result = computed.get(cellKey(row, column))?.value;
    const value = result === undefined || result === "" ? cell.value : result;
    const moment = momentOf(value, formats.get(cellKey(row, column)), file.date1904);
    return { ...entry, cell: { ...cell, value, ...moment } };
  });
  const filled = found.filter(({ cell }) => isFilled(cell)).sort((a, b) => a.row - b.row || a.column - b.column);
  return areaCells(filled, (row, column) => formats.get(cellKey(row, column)));
}

/** Whether the grid has all cells of the sheet. */
export function isSheetInGrid(state: LazyWorkbook | undefined, sheetId: string): boolean {
  return (
    !state || (state.formulaMode && state.flags.preloadComplete) || !state.file.sheets.some(({ id }) => id === sheetId)
  );
}

const MAX_READ_CELLS = 1_000_000;

async function readAreaCells({ workbook, state }: CellSource, sheetId: string, area: CellArea): Promise<AreaCells> {
  const sheet = workbook.getSheetBySheetId(sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  if (!state || isSheetInGrid(state, sheetId)) return readGridArea(sheet, area, state?.file.date1904);
  const used = areaOnSheet(area, sheet.getMaxRows(), sheet.getMaxColumns());
  if (cellCountOf(used) > MAX_READ_CELLS)
    throw new Error("The range covers more than 1,000,000 cells — read it in several ranges.");
  return readFileArea(state, sheetId, used);
}

/** Reads cells after waiting for formulas that are being computed. */
export async function readFileCells(
  runtime: GridRuntime,
  source: { readonly workbook: FWorkbook; readonly state: LazyWorkbook },
  sheetId: string,
  area: CellArea,
): Promise<AreaCells> {
  const cells = await readAreaCells(source, sheetId, area);
  const formulas = cells.entries().filter(({ cell }) => cell.formula !== undefined);
  if (formulas.length === 0) return cells;
  const isLacking = formulas.some(({ cell }) => cell.value === null);
  return (await settleFormulas(runtime, source.state, isLacking)) ? readAreaCells(source, sheetId, area) : cells;
}
