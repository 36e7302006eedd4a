/**
 * Applies row heights, hidden rows, outline levels and merges of the file. Each is applied only once, even if its
 * window is loaded again.
 */
import { BooleanNumber, type IRowData, type IWorksheetData } from "@univerjs/core";
import { AddWorksheetMergeMutation, SetRowDataMutation, SetWorksheetRowHeightMutation } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import type { CellArea, WorkbookRowRecord } from "../../../../shared/workbook/index.ts";
import {
  applyMutation,
  type GridRuntime,
  pointsToPixels,
  targetOf,
  whileWritingFile,
  withOutline,
} from "../../grid/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { coveringStyleIdOf, styleIdOf } from "../style-ids.ts";

function rememberRows(lazy: LazyWorkbook, sheetId: string, rows: readonly WorkbookRowRecord[]): void {
  const remembered = getOrCreate(lazy.rowRecords, sheetId, () => new Map());
  for (const record of rows) remembered.set(record.row, record);
}

export function applyRowMetadata(
  runtime: GridRuntime,
  sheet: FWorksheet,
  lazy: LazyWorkbook,
  rows: readonly WorkbookRowRecord[],
): void {
  const rowData = newRowData(lazy, sheet.getSheetId(), rows);
  if (Object.keys(rowData).length === 0) return;
  whileWritingFile(() => {
    const target = targetOf(sheet);
    applyMutation(runtime, SetRowDataMutation.id, { ...target, rowData });
    // The first mutation doesn't update the positions of rows. The second one changes nothing, but does that.
    applyMutation(runtime, SetWorksheetRowHeightMutation.id, { ...target, ranges: [], rowHeight: {} });
  });
}

/** Returns a function that tells whether the row or column of a cell has another format than the cell. */
export function linesBeneath(rows: readonly WorkbookRowRecord[], formatOfColumn: (column: number) => unknown) {
  const formats = new Map(
    rows.flatMap(({ row, styleIndex }) => (styleIndex === undefined ? [] : [[row, styleIndex] as const])),
  );
  return (row: number, column: number, styleIndex: number): boolean => {
    // This runs for every cell of the file, so the row is checked first.
    const ofRow = formats.get(row);
    if (ofRow !== undefined && ofRow !== styleIndex) return true;
    const ofColumn = formatOfColumn(column);
    return Boolean(ofColumn) && ofColumn !== styleIdOf(styleIndex);
  };
}

/** The row settings that haven't been applied to the grid yet. */
export function newRowData(
  lazy: LazyWorkbook,
  sheetId: string,
  rows: readonly WorkbookRowRecord[],
): Record<number, Partial<IRowData>> {
  rememberRows(lazy, sheetId, rows);
  const applied = getOrCreate(lazy.appliedRowKeys, sheetId, () => new Set());
  const rowData: Record<number, Partial<IRowData>> = {};
  for (const record of rows) {
    const { row, height, customHeight = false, hidden, styleIndex, outlineLevel, collapsed } = record;
    const key = [row, height, customHeight, hidden, styleIndex, outlineLevel, collapsed].join(":");
    if (applied.has(key)) continue;
    applied.add(key);
    const data = gridRow(record);
    if (Object.keys(data).length > 0) rowData[row] = data;
  }
  return rowData;
}

/** The row settings for the grid. A height that wasn't set by people is automatic, and changes with the row's text. */
function gridRow({
  height,
  customHeight,
  hidden,
  styleIndex,
  outlineLevel = 0,
  collapsed = false,
}: WorkbookRowRecord): Partial<IRowData> {
  return {
    // A row's format replaces that of the columns. Without a property, the grid would use theirs.
    ...(styleIndex !== undefined && { s: coveringStyleIdOf(styleIndex) }),
    ...(height !== undefined && {
      h: pointsToPixels(height),
      ia: customHeight ? BooleanNumber.FALSE : BooleanNumber.TRUE,
    }),
    ...(hidden && { hd: BooleanNumber.TRUE }),
    ...((outlineLevel > 0 || collapsed) && withOutline({ level: outlineLevel, collapsed })),
  };
}

export function applyMerges(
  runtime: GridRuntime,
  sheet: FWorksheet,
  lazy: LazyWorkbook,
  merges: readonly CellArea[],
): void {
  const size = { rowCount: sheet.getMaxRows(), columnCount: sheet.getMaxColumns() };
  const ranges = newMerges(lazy, sheet.getSheetId(), merges, size);
  if (ranges.length === 0) return;
  // The merges are applied by a mutation. The command would ask people, move the selection and add an undo step.
  whileWritingFile(() => applyMutation(runtime, AddWorksheetMergeMutation.id, { ...targetOf(sheet), ranges }));
}

/**
 * The merges that haven't been applied yet, limited to the grid's cells. Files can merge whole rows and columns. The
 * grid has only a part of these, and would refuse commands on the rest, or take seconds to go through a million cells.
 */
export function newMerges(
  lazy: LazyWorkbook,
  sheetId: string,
  merges: readonly CellArea[],
  { rowCount = Infinity, columnCount = Infinity }: Partial<IWorksheetData>,
): CellArea[] {
  const applied = getOrCreate(lazy.appliedMerges, sheetId, () => new Set());
  return merges.flatMap((merge) => {
    const { startRow, startColumn } = merge;
    const [endRow, endColumn] = [Math.min(merge.endRow, rowCount - 1), Math.min(merge.endColumn, columnCount - 1)];
    const key = [startRow, startColumn, merge.endRow, merge.endColumn].join(":");
    if (applied.has(key) || startRow > endRow || startColumn > endColumn) return [];
    applied.add(key);
    return [{ startRow, startColumn, endRow, endColumn }];
  });
}
