import type { ICellData } from "@univerjs/core";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import type { FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { addsUpTable, isNameOfTotal, recordsOf } from "../../formulas/index.ts";
import { hasContent } from "../../grid/index.ts";
import { isSheetWhole } from "../../reading/index.ts";
import { type LazyWorkbook, sheetExtent } from "../../view/index.ts";
import { contentAt, type WritingStep, type WrittenLines, writtenLines } from "./writing-steps.ts";

/** The number of columns beside the table that this step has filled with headings or values of the records. */
export function newColumnCount(
  { step, sheet, state }: WritingStep & { readonly state: LazyWorkbook },
  table: FormulaTable,
  written: WrittenLines,
  isFree: (cells: CellArea) => boolean,
): number {
  const { area } = table;
  const records = recordsOf(table);
  const isWritten = (row: number, column: number) => contentAt(written, row, column) !== undefined;
  const rows = [...written.keys()].filter((row) => row >= area.startRow && row <= records.endRow);
  if (!rows.some((row) => isWritten(row, area.endColumn + 1))) return 0;
  const sheetId = sheet.getSheetId();
  const extent = isSheetWhole(state, sheetId) ? undefined : sheetExtent(state, sheetId);
  const before = writtenLines(step.undoMutations, sheetId);
  /** Whether a cell can be a heading. Numbers can't, except for a year beside other years. */
  const isHeading = ({ f, si, p, v }: ICellData) =>
    !f && !si && (p || typeof v === "string" || (Number.isInteger(v) && /^\d+$/.test(table.columns.at(-1) ?? "")));
  const isPart = (row: number, column: number) => {
    const cell = contentAt(written, row, column);
    if (contentAt(before, row, column)) return false;
    if (!cell) return !hasContent(sheet.getSheet().getCellRaw(row, column));
    if (row < records.startRow) return Boolean(isHeading(cell));
    return row <= records.endRow && !isNameOfTotal(cell) && !(cell.f && addsUpTable(table, row, cell.f));
  };
  const isNewColumn = (column: number) => {
    const cells: CellArea = { ...area, startColumn: column, endColumn: column };
    // Cells above or below mean that this is a separate list.
    const goesOn = isWritten(area.startRow - 1, column) || isWritten(area.endRow + 1, column);
    if (goesOn || (extent && column < extent.columns) || !rows.some((row) => isWritten(row, column))) return false;
    if (!isFree(cells)) return false;
    for (let row = area.startRow; row <= area.endRow; row++) if (!isPart(row, column)) return false;
    return true;
  };
  let columns = 0;
  while (isNewColumn(area.endColumn + columns + 1)) columns++;
  return columns;
}
