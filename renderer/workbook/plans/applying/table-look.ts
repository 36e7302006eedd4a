import type { ICellData, IStyleData, Nullable } from "@univerjs/core";
import { areaAddress, type CellArea, isSameArea, type WorkbookTableAdd } from "../../../../shared/workbook/index.ts";
import { whileWritingFile } from "../../grid/index.ts";
import { applyPivotBandFills, applyTableLooks, type PaintCell, redrawCells } from "../../loader/index.ts";
import { describedTable, newPivotLook, withoutLook } from "../../recording/index.ts";
import { changeJournal, type PlanTarget, sheetOf } from "./target.ts";

const BLACK = /^#?0{6}$/;

/** Shows the colours of a new table. `isDrawn` says that its cells already have them. */
export function showTableLook(target: PlanTarget, table: WorkbookTableAdd, isDrawn = false): void {
  const { sheetId, area } = table;
  const look = describedTable(table, target.state.file.themeColors);
  const draw = (paint: PaintCell) => applyTableLooks(area, [look], paint);
  showLook(target, sheetId, area, draw, isDrawn ? withoutLook(look) : undefined);
}

/** Removes the colours of a table that isn't created after all. */
export function hideTableLook(target: PlanTarget, table: WorkbookTableAdd): void {
  const look = withoutLook(describedTable(table, target.state.file.themeColors));
  showLook(target, table.sheetId, table.area, () => {}, look);
}

export function showPivotLook(target: PlanTarget, sheetId: string, area: CellArea, firstDataRow: number): void {
  const look = newPivotLook(target.state);
  const { headerFill, headerFontColor, wholeTableFill } = look;
  const shown = { path: "new", cachePath: null, outputRef: areaAddress(area), firstDataRow };
  const fills = {
    ...(headerFill && { headerFill }),
    ...(headerFontColor && { headerFontColor }),
    ...(wholeTableFill && { wholeTableFill }),
  };
  showLook(target, sheetId, area, (paint) => applyPivotBandFills(area, [{ ...shown, ...fills }], paint));
}

/** The cells of a pivot table, and the number of rows that its headings take. */
interface PivotExtent {
  readonly area: CellArea;
  readonly firstDataRow: number;
}

/** Adjusts the colours of a file's pivot table when its size or its headings change. */
export function movePivotLook(
  target: PlanTarget,
  path: string,
  sheetId: string,
  { area: before, ...former }: PivotExtent,
  { area: after, firstDataRow }: PivotExtent,
): void {
  const part = target.state.file.sheets.flatMap(({ pivotTables }) => pivotTables).find((one) => one.path === path);
  if (!part || (isSameArea(before, after) && former.firstDataRow === firstDataRow)) return;
  // A pivot table that was created since the file was opened has the colours for new ones, also after a save.
  const fills = [part.headerFill, part.wholeTableFill, part.stripeFill, newPivotLook(target.state).headerFill];
  const around = {
    ...before,
    endRow: Math.max(before.endRow, after.endRow),
    endColumn: Math.max(before.endColumn, after.endColumn),
  };
  showLook(
    target,
    sheetId,
    around,
    (paint) => applyPivotBandFills(around, [{ ...part, outputRef: areaAddress(after), firstDataRow }], paint),
    ({ bg, cl, ...own }) => ({
      ...own,
      ...(bg && !fills.includes(bg.rgb ?? "") && { bg }),
      ...(cl && cl.rgb !== part.headerFontColor && { cl }),
    }),
  );
}

/**
 * Sets table colours only in the grid's model, as the loader does. They aren't recorded, since files don't store them
 * in cells.
 */
function showLook(
  target: PlanTarget,
  sheetId: string,
  area: CellArea,
  draw: (paint: PaintCell) => void,
  withoutFormer?: (own: IStyleData) => IStyleData,
): void {
  const matrix = sheetOf(target, sheetId).getSheet().getCellMatrix();
  const styles = target.workbook.getWorkbook().getStyles();
  const before: { row: number; column: number; s: ICellData["s"] }[] = [];
  const after: typeof before = [];
  const looks = new Map<string, IStyleData>();
  draw((row, column, look) => looks.set(`${row}:${column}`, look));
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const look = looks.get(`${row}:${column}`);
      if (!look && !withoutFormer) continue;
      const { s } = matrix.getValue(row, column) ?? {};
      const held: IStyleData = styles.get(s) ?? {};
      const own = withoutFormer?.(held) ?? held;
      before.push({ row, column, s });
      after.push({ row, column, s: look ? underOwn(look, own) : own });
    }
  const put = (looks: typeof before) => () => {
    // The sheet is looked up each time, since undo and redo may have replaced it.
    const sheet = sheetOf(target, sheetId);
    const matrix = sheet.getSheet().getCellMatrix();
    for (const { row, column, s } of looks) {
      const cell: Nullable<ICellData> = matrix.getValue(row, column);
      matrix.setValue(row, column, { ...cell, s });
    }
    // As an ordinary edit, this would give the cells the colours of a table that an undo is just removing.
    whileWritingFile(() => redrawCells(target.runtime, sheet, area));
  };
  changeJournal(target, { redo: put(after), undo: put(before), outlivesSaves: true });
}

/** The table's formats with the cell's own formats on top. */
function underOwn({ bg, cl, bl, bd }: IStyleData, own: IStyleData): IStyleData {
  return {
    ...own,
    ...(bg && !own.bg?.rgb && { bg }),
    ...(cl && (!own.cl?.rgb || BLACK.test(own.cl.rgb)) && { cl }),
    ...(bl && { bl }),
    ...(bd && { bd: { ...bd, ...own.bd } }),
  };
}
