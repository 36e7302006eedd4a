import {
  CellValueType,
  type IDisposable,
  type IUndoRedoItem,
  IUndoRedoService,
  toDisposable,
  type Worksheet,
} from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString } from "@univerjs/engine-render";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand } from "@univerjs/sheets";
import { getOrCreate } from "../../../../shared/index.ts";
import { GridHistory, type GridRuntime } from "../../grid/index.ts";
import { GENERAL_CHARACTERS, generalDisplayWithin } from "../../numbers/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import type { GridTarget, ViewContext } from "../../view/index.ts";

/** Looking at more rows would hold the page up. */
const MOST_ROWS = 2000;

/** Columns and the widths that they were given here, which may grow again, also after an undo. */
const given = new WeakMap<Worksheet, Set<string>>();

/** Widens the selected columns in which a new format makes a number too long, unless somebody has set their width. */
export function makeRoomForNumbers({ sheet, ranges }: Pick<GridTarget, "sheet" | "ranges">): void {
  const worksheet = sheet.getSheet();
  const columns = worksheet.getColumnManager();
  const own = getOrCreate(given, worksheet, () => new Set());
  for (const { startRow, endRow, startColumn, endColumn } of ranges) {
    const lastRow = Math.min(endRow, startRow + MOST_ROWS);
    for (let column = startColumn; column <= endColumn; column++) {
      const set = columns.getColumn(column)?.w;
      if (set !== undefined && !own.has(`${column}:${set}`)) continue;
      const now = columns.getColumnWidth(column);
      let needed = now;
      for (let row = startRow; row <= lastRow; row++) {
        const cell = worksheet.getCell(row, column);
        if (cell?.t !== CellValueType.NUMBER || worksheet.getMergedCell(row, column)) continue;
        const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
        // Without a format, what is shown is shortened to the width that the column has now.
        const value = (style.n?.pattern ?? "General") === "General" ? worksheet.getCellRaw(row, column)?.v : undefined;
        const text = typeof value === "number" ? generalDisplayWithin(value, GENERAL_CHARACTERS) : String(cell.v ?? "");
        const { width } = FontCache.getMeasureText(text, getFontStyleString(style).fontCache);
        needed = Math.max(needed, Math.ceil(width) + DEFAULT_PADDING_DATA.l + DEFAULT_PADDING_DATA.r + 1);
      }
      if (needed <= now) continue;
      sheet.setColumnWidths(column, 1, needed);
      own.add(`${column}:${needed}`);
    }
  }
}

/** The same for a number or a date that is typed into a cell. One undo takes back both. */
export function followTypedNumbers({ univer, api }: GridRuntime, { lazyWorkbookRef }: ViewContext): IDisposable {
  const history = univer.__getInjector().get(IUndoRedoService);
  let before: IUndoRedoItem | undefined;
  const isOneCell = ({ id, params }: { readonly id: string; readonly params?: object }) => {
    if (id !== SetRangeValuesCommand.id || !params) return undefined;
    const { range, unitId } = params as Partial<ISetRangeValuesCommandParams>;
    const cell = Array.isArray(range) ? undefined : range;
    const flags = lazyWorkbookRef.current?.flags;
    const isTyped = cell?.startRow === cell?.endRow && cell?.startColumn === cell?.endColumn;
    return cell && isTyped && !flags?.runsCommand && !flags?.appliesPlan ? { cell, unitId } : undefined;
  };
  const listeners = [
    api.onBeforeCommandExecute((command) => {
      const typed = isOneCell(command);
      if (typed?.unitId && history instanceof GridHistory) before = history.topOf(typed.unitId);
    }),
    api.onCommandExecuted((command) => {
      const typed = isOneCell(command);
      const sheet = api.getActiveWorkbook()?.getActiveSheet();
      if (!typed?.unitId || !sheet || isSheetProtected(lazyWorkbookRef.current, sheet.getSheetId())) return;
      const top = history instanceof GridHistory ? history.topOf(typed.unitId) : undefined;
      makeRoomForNumbers({ sheet, ranges: [typed.cell] });
      if (history instanceof GridHistory && history.topOf(typed.unitId) !== top)
        history.joinSince(typed.unitId, before);
    }),
  ];
  return toDisposable(() => {
    for (const listener of listeners) listener.dispose();
  });
}
