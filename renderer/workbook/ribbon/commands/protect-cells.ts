import { cellCountOf, type WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import {
  appendStructuralOp,
  cellKeyOf,
  countPendingEdits,
  type JournalCell,
  pushUndoHook,
} from "../../journal/index.ts";
import type { ViewCommandContext } from "../../window/index.ts";
import { coversColumns, type GridTarget } from "../grid-target.ts";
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

/** The grid knows nothing of locked and hidden cells, so these live in the journal alone. */
export function protectCells(target: GridTarget, argument: string, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  const style = flagsOf(argument);
  if (!state) return context.setMessage(t.appProtectionNeedsFile());
  if (Object.keys(style).length === 0) return;
  const { runtime, sheet, ranges } = target;
  if (ranges.every((range) => coversColumns(target, range))) return protectColumns(target, style, context);
  const areas = ranges.map((range) => sheet.getRange(range).getRange());
  if (areas.reduce((sum, area) => sum + cellCountOf(area), 0) > MOST_CELLS)
    return context.setMessage(t.appRangeTooManyCells({ max: MOST_CELLS }));

  const journal = state.editJournal;
  const sheetId = sheet.getSheetId();
  const cells = journal.cells.get(sheetId) ?? new Map<string, JournalCell>();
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
    const current = journal.cells.get(sheetId) ?? new Map<string, JournalCell>();
    for (const [key, cell] of entries)
      if (cell) current.set(key, cell);
      else current.delete(key);
    journal.cells.set(sheetId, current);
    context.setPendingEdits(countPendingEdits(journal));
  }
  put(after);
  pushUndoHook(runtime, { undo: () => put(before), redo: () => put(after) });
}

function protectColumns({ runtime, sheet, ranges }: GridTarget, style: WorkbookStyleEdit, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  if (!state) return;
  const changes = ranges.map((range) => {
    const { startColumn, endColumn } = sheet.getRange(range).getRange();
    const op = { kind: "set-col-style", start: startColumn, end: endColumn, style } as const;
    return appendStructuralOp(state, sheet.getSheetId(), op);
  });
  const publish = () => context.setPendingEdits(countPendingEdits(state.editJournal));
  publish();
  pushUndoHook(runtime, {
    undo() {
      for (const change of changes.toReversed()) change.undo();
      publish();
    },
    redo() {
      for (const change of changes) change.redo();
      publish();
    },
  });
}
