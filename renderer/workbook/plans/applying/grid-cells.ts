/** Converts cells to the grid's form and writes them. */
import type { ICellData, IObjectMatrixPrimitiveType, IStyleData } from "@univerjs/core";
import { SetRangeValuesCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { gridValue, makeRoom } from "../../grid/index.ts";
import { currentArea, keepArea } from "../../journal/index.ts";
import { makeRoomForNumbers } from "../../numbers/index.ts";
import type { CellRecord } from "../../reading/index.ts";
import type { PlanTarget } from "./target.ts";

/**
 * The cell in the grid's form. It replaces all previous content, including rich text. The type keeps "007" a text.
 * `parts` is the text with the formats of its parts, if these have their own.
 */
export function gridContent({ value, formula }: CellRecord, parts?: ICellData["p"]): ICellData {
  const emptied = { p: null, si: null, f: null };
  if (formula !== undefined) return { ...emptied, f: formula, v: null, t: null };
  if (parts && typeof value === "string") return { ...emptied, v: null, t: null, p: structuredClone(parts) };
  return { ...emptied, v: null, t: null, ...gridValue(value) };
}

export interface PlacedCell {
  readonly row: number;
  readonly column: number;
  readonly data: ICellData;
}

/** Writes any number of cells as one change and one undo step. */
export function writeGridCells(target: PlanTarget, sheet: FWorksheet, cells: readonly PlacedCell[]): void {
  if (cells.length === 0) return;
  const value: IObjectMatrixPrimitiveType<ICellData> = {};
  const area = { startRow: Infinity, startColumn: Infinity, endRow: 0, endColumn: 0 };
  for (const { row, column, data } of cells) {
    value[row] ??= {};
    value[row][column] = data;
    area.startRow = Math.min(area.startRow, row);
    area.startColumn = Math.min(area.startColumn, column);
    area.endRow = Math.max(area.endRow, row);
    area.endColumn = Math.max(area.endColumn, column);
  }
  makeRoom(sheet, area);
  runCommand(target, SetRangeValuesCommand.id, { ...idsOf(target, sheet), range: area, value });
  target.filled.push(keepArea(target.state.editJournal, sheet.getSheetId(), area));
}

/** Widens columns for numbers that a plan has written. Otherwise, they would appear as #### or 1.5E+07. */
export function makeRoomForFilled({ workbook, state, filled }: PlanTarget): void {
  for (const cells of filled) {
    const sheet = workbook.getSheetBySheetId(cells.sheetId);
    const range = currentArea(state.editJournal, cells);
    if (sheet && range) makeRoomForNumbers({ sheet, ranges: [range] });
  }
}

export function idsOf({ workbook }: PlanTarget, sheet: FWorksheet): { unitId: string; subUnitId: string } {
  return { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
}

export function runCommand({ runtime }: PlanTarget, id: string, params: object): void {
  if (!runtime.api.syncExecuteCommand(id, params)) throw new Error(`The grid refused the change (${id}).`);
}

/** The cells' own formats, without those of conditional formats or tables, which depend on a cell's place. */
export function ownStyles(
  { workbook }: Pick<PlanTarget, "workbook">,
  sheet: FWorksheet,
): (row: number, column: number) => IStyleData | null {
  const styles = workbook.getWorkbook().getStyles();
  const model = sheet.getSheet();
  return (row, column) => styles.get(model.getCellRaw(row, column)?.s) ?? null;
}

/** A style that replaces the previous one completely. The grid would merge both. */
export function styleInPlaceOf(before: IStyleData | null, after: IStyleData | null): IStyleData | null {
  if (!after) return null;
  return { ...Object.fromEntries(Object.keys(before ?? {}).map((key) => [key, null])), ...after };
}
