/** Merges successive changes of a cell into its single entry in the journal. */
import type { IDocumentData, IStyleData } from "@univerjs/core";
import { isRecord } from "../../../../shared/index.ts";
import type { CellScalar, RichRun, WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { plainTextOf } from "../../grid/index.ts";
import type { JournalCell } from "../edit-journal.ts";
import { gridStyleToEdit } from "./grid-formats.ts";
import { richRunsFromText } from "./rich-text.ts";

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
  // If the change has a value but no formula, the value is the result of the existing formula.
  if (!("v" in data) || (previous.formula !== undefined && !("f" in data))) return previous;
  if (v === null || v === undefined || v === "") return EMPTY;
  return typeof v === "string" || typeof v === "boolean" || Number.isFinite(v)
    ? { hasValue: true, value: v as CellScalar }
    : previous;
}

/**
 * Merges a change reported by the grid into the previous entry. Null or undefined clears the cell. Returns undefined if
 * there is nothing left to record.
 */
export function mergeCellJson(
  previous: JournalCell | undefined,
  row: number,
  column: number,
  data: unknown,
  editOf: (style: IStyleData) => WorkbookStyleEdit = gridStyleToEdit,
): JournalCell | undefined {
  if (data === null || data === undefined) return { row, column, ...EMPTY, styleReset: true };
  if (!isRecord(data)) return undefined;
  const isReset = "s" in data && (data.s === null || data.s === undefined);
  const change = isRecord(data.s) ? editOf(data.s) : undefined;
  const before = isReset ? undefined : previous?.style;
  const merged = before ? { ...before, ...change } : change;
  const style = merged && Object.keys(merged).length > 0 ? merged : undefined;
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

/** The cells of a matrix, with their places. */
export function* cellsOfMatrix(matrix: unknown): Generator<readonly [row: number, column: number, data: unknown]> {
  if (!isRecord(matrix)) return;
  for (const [row, cells] of Object.entries(matrix)) {
    if (!INDEX.test(row) || !isRecord(cells)) continue;
    for (const [column, data] of Object.entries(cells))
      if (INDEX.test(column)) yield [Number(row), Number(column), data];
  }
}
