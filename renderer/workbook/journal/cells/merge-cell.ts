/** Changes of one cell after another become the cell's one entry in the journal. */
import type { ICellData, IDocumentData } from "@univerjs/core";
import { isRecord } from "../../../../shared/index.ts";
import type { CellScalar, RichRun, WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { cellKeyOf, type EditJournal, type JournalCell, type SheetId } from "../edit-journal.ts";
import { gridStyleToEdit } from "./grid-formats.ts";
import { plainTextOf, richRunsFromText } from "./rich-text.ts";

interface Content {
  readonly hasValue: boolean;
  readonly value: CellScalar;
  readonly formula?: string;
  readonly rich?: readonly RichRun[];
}

const EMPTY: Content = { hasValue: true, value: null };

function richContent(document: unknown): Content | undefined {
  if (!isRecord(document)) return undefined;
  const value = plainTextOf(document as unknown as IDocumentData);
  const rich = richRunsFromText(value, isRecord(document.body) ? document.body.textRuns : undefined);
  return value === "" ? undefined : { hasValue: true, value, ...(rich && { rich }) };
}

function contentAfter(previous: Content, data: Record<string, unknown>): Content {
  const { v, f, p } = data;
  if (typeof f === "string" && f !== "") return { ...EMPTY, formula: f.startsWith("=") ? f : `=${f}` };
  const rich = richContent(p);
  if (rich) return rich;
  // A value that comes without a word on the formula is the formula's result.
  if (!("v" in data) || (previous.formula !== undefined && !("f" in data))) return previous;
  if (v === null || v === undefined || v === "") return EMPTY;
  return typeof v === "string" || typeof v === "boolean" || Number.isFinite(v)
    ? { hasValue: true, value: v as CellScalar }
    : previous;
}

/** What the grid says of a change, laid over the entry before; null or nothing clears the cell. Absent when nothing is left to record. */
export function mergeCellJson(
  previous: JournalCell | undefined,
  row: number,
  column: number,
  data: unknown,
): JournalCell | undefined {
  if (data === null || data === undefined) return { row, column, ...EMPTY, styleReset: true };
  if (!isRecord(data)) return undefined;
  const isReset = "s" in data && (data.s === null || data.s === undefined);
  const change = isRecord(data.s) ? gridStyleToEdit(data.s) : undefined;
  const merged: WorkbookStyleEdit = { ...(isReset ? undefined : previous?.style), ...change };
  const style = Object.keys(merged).length > 0 ? merged : undefined;
  const styleReset = isReset || previous?.styleReset;
  const { hasValue, value, formula, rich } = contentAfter(previous ?? { hasValue: false, value: null }, data);
  if (!hasValue && !style && !styleReset) return undefined;
  return {
    row,
    column,
    hasValue,
    value,
    ...(formula && { formula }),
    ...(style && { style }),
    ...(rich && { rich }),
    ...(styleReset && { styleReset }),
  };
}

const INDEX = /^(0|[1-9]\d*)$/;

/** Each cell of a matrix of rows of cells, with what stands there. */
export function* cellsOfMatrix(matrix: unknown): Generator<readonly [row: number, column: number, data: unknown]> {
  if (!isRecord(matrix)) return;
  for (const [row, cells] of Object.entries(matrix)) {
    if (!INDEX.test(row) || !isRecord(cells)) continue;
    for (const [column, data] of Object.entries(cells))
      if (INDEX.test(column)) yield [Number(row), Number(column), data];
  }
}

export type GridCell = ICellData | null | undefined;

/** Merges what the grid holds of cells, by row and column, into the sheet's entries. */
export function recordCellMatrix({ cells }: EditJournal, sheetId: SheetId, matrix: unknown): JournalCell[] {
  const entries = cells.get(sheetId) ?? new Map();
  const recorded: JournalCell[] = [];
  for (const [row, column, data] of cellsOfMatrix(matrix)) {
    const key = cellKeyOf(row, column);
    const cell = mergeCellJson(entries.get(key), row, column, data);
    if (!cell) continue;
    entries.set(key, cell);
    recorded.push(cell);
  }
  if (recorded.length > 0) cells.set(sheetId, entries);
  return recorded;
}

function* cellsOfRange(range: unknown): Generator<readonly [row: number, column: number]> {
  if (!isRecord(range)) return;
  const { startRow, endRow, startColumn, endColumn } = range;
  const isIndex = (bound: unknown): bound is number => Number.isInteger(bound) && Number(bound) >= 0;
  if (!isIndex(startRow) || !isIndex(endRow) || !isIndex(startColumn) || !isIndex(endColumn)) return;
  for (let row = startRow; row <= endRow; row++)
    for (let column = startColumn; column <= endColumn; column++) yield [row, column];
}

/** The grid's change lists patterns, and under the same keys the ranges that take them. */
export function recordNumberFormats(journal: EditJournal, sheetId: SheetId, change: unknown): JournalCell[] {
  if (!isRecord(change) || !isRecord(change.refMap) || !isRecord(change.values)) return [];
  const matrix: Record<number, Record<number, ICellData>> = {};
  for (const [key, format] of Object.entries(change.refMap)) {
    const target = change.values[key];
    if (!isRecord(format) || typeof format.pattern !== "string" || format.pattern === "") continue;
    if (!isRecord(target) || !Array.isArray(target.ranges)) continue;
    const cell = { s: { n: { pattern: format.pattern } } };
    for (const range of target.ranges)
      for (const [row, column] of cellsOfRange(range)) {
        matrix[row] ??= {};
        matrix[row][column] = cell;
      }
  }
  return recordCellMatrix(journal, sheetId, matrix);
}
