/**
 * The locking of cells, which applies while their sheet is protected. The grid has no such property, but it keeps
 * additional properties of a format, also when the format is changed, copied or moved.
 */
import {
  BooleanNumber,
  type IStyleData,
  type Nullable,
  type Styles,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import { compact, maxOf } from "../../../shared/index.ts";
import { areaContains, type CellArea, type CellPosition, parseAreas } from "../../../shared/workbook/index.ts";
import type { GridStyle } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

type GivenStyle = Nullable<IStyleData | string>;

/** The defaults for cells. `hidden` means that a cell's formula isn't shown. */
const USUAL = { locked: true, hidden: false };
export type CellGuards = Partial<typeof USUAL>;

function guardIn(styles: Styles, style: GivenStyle, name: keyof CellGuards): boolean | undefined {
  const found: Nullable<GridStyle> = typeof style === "string" ? styles.get(style) : style;
  return found?.[name] === undefined ? undefined : found[name] === BooleanNumber.TRUE;
}

/** The setting of a cell. Its own format takes precedence over that of its row, and that over its column's. */
function guardOf(workbook: Workbook, sheet: Worksheet, name: keyof CellGuards, row: number, column: number): boolean {
  const styles = workbook.getStyles();
  return (
    guardIn(styles, sheet.getCellMatrix().getValue(row, column)?.s, name) ??
    guardIn(styles, sheet.getRowManager().getRowStyle(row), name) ??
    guardIn(styles, sheet.getColumnManager().getColumnStyle(column), name) ??
    USUAL[name]
  );
}

export const isCellLocked = (workbook: Workbook, sheet: Worksheet, row: number, column: number): boolean =>
  guardOf(workbook, sheet, "locked", row, column);

/** The most cells that are examined. More can't be changed at once either. */
const MAX_CELLS = 200_000;

/** The settings that are the same for all of these cells. */
export function commonGuards(workbook: Workbook, sheet: Worksheet, areas: readonly CellArea[]): CellGuards {
  // All rows below the last used one are the same.
  const lastRow = Math.max(sheet.getCellMatrix().getLength(), sheet.getRowManager().getSize());
  const common = (name: keyof CellGuards): boolean | undefined => {
    let found: boolean | undefined;
    let count = 0;
    for (const { startRow, endRow, startColumn, endColumn } of areas)
      for (let row = startRow; row <= Math.min(endRow, Math.max(startRow, lastRow)); row++)
        for (let column = startColumn; column <= endColumn; column++) {
          const guard = guardOf(workbook, sheet, name, row, column);
          if (found !== undefined && found !== guard) return undefined;
          found = guard;
          if (++count > MAX_CELLS) return found;
        }
    return found;
  };
  return compact({ locked: common("locked"), hidden: common("hidden") });
}

/** The ranges that can be edited although the sheet is protected. Those with a password are left out. */
export function openAreas({ sheetProtectedRanges }: LazyWorkbook, sheetId: string): readonly CellArea[] {
  return (sheetProtectedRanges.get(sheetId) ?? []).flatMap(({ sqref, hasPassword }) =>
    hasPassword ? [] : parseAreas(sqref),
  );
}

/**
 * The next cell that people may fill in, row by row, and from the last one to the first. `step` is 1, or -1 for back.
 */
export function nextUnlockedCell(
  state: LazyWorkbook,
  workbook: Workbook,
  sheet: Worksheet,
  from: CellPosition,
  step: 1 | -1,
): CellPosition | undefined {
  const styles = workbook.getStyles();
  const areas = openAreas(state, sheet.getSheetId());
  const columns = sheet.getColumnCount();
  const isColumnOpen = Array.from(
    { length: columns },
    (_, column) => guardIn(styles, sheet.getColumnManager().getColumnStyle(column), "locked") === false,
  );
  const used = [sheet.getCellMatrix().getLength(), sheet.getRowManager().getSize(), ...areas.map((a) => a.endRow + 1)];
  const rows = isColumnOpen.includes(true) ? sheet.getRowCount() : Math.min(sheet.getRowCount(), maxOf(used, 0));
  const isOpen = (row: number, column: number) =>
    (areas.some((area) => areaContains(area, row, column)) || !isCellLocked(workbook, sheet, row, column)) &&
    sheet.getRowVisible(row) &&
    sheet.getColVisible(column) &&
    isFirstOfMerged(sheet, row, column);
  const count = rows * columns;
  const start = Math.min(from.row * columns + from.column, step > 0 ? count - 1 : count);
  for (let steps = 1; steps <= count; steps++) {
    const at = (start + step * steps + count) % count;
    const [row, column] = [Math.floor(at / columns), at % columns];
    if (isOpen(row, column)) return { row, column };
  }
  return undefined;
}

function isFirstOfMerged(sheet: Worksheet, row: number, column: number): boolean {
  const merged = sheet.getMergedCell(row, column);
  return !merged || (merged.startRow === row && merged.startColumn === column);
}

/** Changes the locking of cells. Returns a function that undoes it. */
export function lockCells(
  workbook: Workbook,
  sheet: Worksheet,
  areas: readonly CellArea[],
  { locked, hidden }: CellGuards,
): () => void {
  const styles = workbook.getStyles();
  const flagOf = (on?: boolean) => (on === undefined ? undefined : on ? BooleanNumber.TRUE : BooleanNumber.FALSE);
  const change: GridStyle = compact({ locked: flagOf(locked), hidden: flagOf(hidden) });
  const withLock = (style: GivenStyle): string => {
    const before = (typeof style === "string" ? styles.get(style) : style) ?? {};
    const after: GridStyle = { ...before, ...change };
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
        // Cells without their own format take the column's.
        if (isWhole && !cell?.s) continue;
        cells.setValue(row, column, { ...cell, s: withLock(cell?.s) });
        restore.push(() => (cell ? cells.setValue(row, column, cell) : cells.realDeleteValue(row, column)));
      }
    }
  return () => {
    for (const step of restore.toReversed()) step();
  };
}
