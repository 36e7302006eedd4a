/**
 * Which cells a protected sheet keeps. The grid has no word for that, but a format keeps what it is given besides, also when
 * it is changed, copied or moved.
 */
import {
  BooleanNumber,
  type IStyleData,
  type Nullable,
  type Styles,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import { type CellArea, parseAreas } from "../../../shared/workbook/index.ts";
import type { GridStyle } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

type GivenStyle = Nullable<IStyleData | string>;

function lockIn(styles: Styles, style: GivenStyle): boolean | undefined {
  const found: Nullable<GridStyle> = typeof style === "string" ? styles.get(style) : style;
  return found?.locked === undefined ? undefined : found.locked === BooleanNumber.TRUE;
}

/** A cell's own format decides before that of its row, and that before its column's. */
export function isCellLocked(workbook: Workbook, sheet: Worksheet, row: number, column: number): boolean {
  const styles = workbook.getStyles();
  return (
    lockIn(styles, sheet.getCellMatrix().getValue(row, column)?.s) ??
    lockIn(styles, sheet.getRowManager().getRowStyle(row)) ??
    lockIn(styles, sheet.getColumnManager().getColumnStyle(column)) ??
    true
  );
}

/** Ranges that are open although the sheet is protected; what a password guards is not. */
export function openAreas({ sheetProtectedRanges }: LazyWorkbook, sheetId: string): readonly CellArea[] {
  return (sheetProtectedRanges.get(sheetId) ?? []).flatMap(({ sqref, hasPassword }) =>
    hasPassword ? [] : parseAreas(sqref),
  );
}

/** Gives what takes it back. */
export function lockCells(
  workbook: Workbook,
  sheet: Worksheet,
  areas: readonly CellArea[],
  locked: boolean,
): () => void {
  const styles = workbook.getStyles();
  const flag = locked ? BooleanNumber.TRUE : BooleanNumber.FALSE;
  const withLock = (style: GivenStyle): string => {
    const before = (typeof style === "string" ? styles.get(style) : style) ?? {};
    const after: GridStyle = { ...before, locked: flag };
    return styles.setValue(after) ?? "";
  };
  const cells = sheet.getCellMatrix();
  const columns = sheet.getColumnManager();
  const lastRow = sheet.getRowCount() - 1;
  const restore: (() => void)[] = [];
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let column = startColumn; column <= endColumn; column++) {
      const isWhole = startRow === 0 && endRow >= lastRow;
      if (isWhole) {
        const before = columns.getColumnStyle(column);
        columns.setColumnStyle(column, withLock(before));
        restore.push(() => columns.setColumnStyle(column, before));
      }
      for (let row = startRow; row <= Math.min(endRow, lastRow); row++) {
        const cell = cells.getValue(row, column);
        // The others take the column's.
        if (isWhole && !cell?.s) continue;
        cells.setValue(row, column, { ...cell, s: withLock(cell?.s) });
        restore.push(() => (cell ? cells.setValue(row, column, cell) : cells.realDeleteValue(row, column)));
      }
    }
  return () => {
    for (const step of restore.toReversed()) step();
  };
}
