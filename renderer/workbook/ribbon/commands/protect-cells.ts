import { sumOf } from "../../../../shared/index.ts";
import { cellCountOf, type WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import {
  appendStructuralOp,
  CellEdits,
  cellKeyOf,
  countPendingEdits,
  type JournalCell,
  pushUndoHook,
} from "../../journal/index.ts";
import { lockCells } from "../../protection/index.ts";
import { coversColumns, type GridTarget, sheetExtent, type ViewCommandContext } from "../../view/index.ts";
import { t } from "./messages.ts";

const MOST_CELLS = 200_000;

function flagsOf(argument: string): WorkbookStyleEdit {
  const locked = /locked-(on|off)/.exec(argument)?.[1];
  const hidden = /hidden-(on|off)/.exec(argument)?.[1];
  return {
    ...(locked && { protectionLocked: locked === "on" }),
    ...(hidden && { protectionHidden: hidden === "on" }),
  };
}

/** What a save writes lives in the journal. Which cells are locked is also kept in the grid, where protection asks for it. */
export function protectCells(target: GridTarget, argument: string, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  const style = flagsOf(argument);
  if (!state) return context.setMessage(t.appProtectionNeedsFile());
  if (Object.keys(style).length === 0) return;
  const { runtime, workbook, sheet, ranges } = target;
  const sheetId = sheet.getSheetId();
  const columns = ranges.every((range) => coversColumns(target, range));
  const selected = ranges.map((range) => sheet.getRange(range).getRange());
  // Of whole columns, only the cells that there are need an entry of their own.
  const inGrid = sheet.getSheet().getCellMatrix().getDataRange().endRow;
  const lastRow = Math.max(inGrid, (sheetExtent(state, sheetId)?.rows ?? 0) - 1);
  const areas = columns ? selected.map((area) => ({ ...area, endRow: lastRow })) : selected;
  if (sumOf(areas.map(cellCountOf)) > MOST_CELLS)
    return context.setMessage(t.appRangeTooManyCells({ max: MOST_CELLS }));

  const journal = state.editJournal;
  const cells = journal.cells.get(sheetId) ?? new CellEdits();
  const before = new Map<string, JournalCell | undefined>();
  const after = new Map<string, JournalCell>();
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let row = startRow; row <= endRow; row++)
      for (let column = startColumn; column <= endColumn; column++) {
        const key = cellKeyOf(row, column);
        const cell = cells.get(key);
        before.set(key, cell);
        after.set(key, { row, column, hasValue: false, value: null, ...cell, style: { ...cell?.style, ...style } });
      }
  function put(entries: ReadonlyMap<string, JournalCell | undefined>): void {
    const current = journal.cells.get(sheetId) ?? new CellEdits();
    for (const [key, cell] of entries)
      if (cell) current.set(key, cell);
      else current.delete(key);
    journal.cells.set(sheetId, current);
    context.setPendingEdits(countPendingEdits(journal));
  }
  const { protectionLocked } = style;
  const lock = () =>
    protectionLocked === undefined
      ? () => {}
      : lockCells(workbook.getWorkbook(), sheet.getSheet(), selected, protectionLocked);
  const changes = columns
    ? selected.map(({ startColumn, endColumn }) =>
        appendStructuralOp(state, sheetId, { kind: "set-col-style", start: startColumn, end: endColumn, style }),
      )
    : [];
  put(after);
  let unlock = lock();
  pushUndoHook(runtime, {
    undo() {
      for (const change of changes.toReversed()) change.undo();
      put(before);
      unlock();
    },
    redo() {
      for (const change of changes) change.redo();
      put(after);
      unlock = lock();
    },
  });
}
