/** Links, notes and protection. */

import { openCellLink, setCellNote } from "../../features/index.ts";
import { scrollCellIntoView } from "../../grid/index.ts";
import { acrossSaves, countPendingEdits, pushUndoHook } from "../../journal/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import {
  activeCellOf,
  type CommandHandlers,
  type GridTarget,
  gridCommand,
  onSelection,
  type ViewCommandContext,
} from "../../view/index.ts";
import { requestFactCheck } from "./fact-check.ts";
import { linkActiveCell } from "./links.ts";
import { t } from "./messages.ts";

/** The next or previous note, by rows, round and round. */
const stepNote = (step: 1 | -1) =>
  onSelection((target, _, { setMessage }) => {
    const { sheet } = target;
    const cell = activeCellOf(target);
    const order = (row: number, column: number) => row * 16_384 + column;
    const now = order(cell.getRow(), cell.getColumn());
    const notes = sheet
      .getNotes()
      .toSorted((a, b) => step * (order(a.row, a.col) - order(b.row, b.col)))
      .filter(({ row, col }) => order(row, col) !== now);
    const next = notes.find(({ row, col }) => step * (order(row, col) - now) > 0) ?? notes[0];
    if (!next) return setMessage(t.noOtherNotes());
    sheet.setActiveRange(sheet.getRange(next.row, next.col));
    return scrollCellIntoView(sheet, next.row, next.col);
  });

function protectSheet({ runtime, sheet }: GridTarget, _: string, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  if (!state) return context.setMessage(t.appProtectionNeedsFile());
  const sheetId = sheet.getSheetId();
  if (state.sheetProtections.get(sheetId)?.hasPassword) return context.setMessage(t.protectionHasPassword());
  const journal = state.editJournal;
  const before = journal.sheetProtection.get(sheetId);
  const shown = { protected: isSheetProtected(state, sheetId) };
  const after = { protected: !shown.protected };
  function put(wanted: typeof before): void {
    if (wanted) journal.sheetProtection.set(sheetId, wanted);
    else journal.sheetProtection.delete(sheetId);
    context.setPendingEdits(countPendingEdits(journal));
  }
  put(after);
  const redo = () => put(after);
  pushUndoHook(runtime, acrossSaves(journal, { undo: () => put(before), redo }, { undo: () => put(shown), redo }));
  context.setMessage(after.protected ? t.sheetIsProtected() : t.sheetIsOpen());
}

function protectWorkbook({ runtime }: GridTarget, _: string, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  if (!state) return context.setMessage(t.appProtectionNeedsFile());
  if (state.file.workbookProtection?.hasPassword) return context.setMessage(t.protectionHasPassword());
  const { workbookProtection } = state.editJournal;
  const before = workbookProtection.desired;
  const isLocked = before?.lockStructure ?? state.file.workbookProtection?.lockStructure ?? false;
  const after = { lockStructure: !isLocked };
  function put(wanted: typeof before): void {
    workbookProtection.desired = wanted;
    if (state) context.setPendingEdits(countPendingEdits(state.editJournal));
  }
  put(after);
  const redo = () => put(after);
  const anew = { undo: () => put({ lockStructure: isLocked }), redo };
  pushUndoHook(runtime, acrossSaves(state.editJournal, { undo: () => put(before), redo }, anew));
  context.setMessage(after.lockStructure ? t.structureIsLocked() : t.structureIsOpen());
}

export const REVIEW_COMMANDS: CommandHandlers = {
  "link-set": onSelection((target, encoded, context) => linkActiveCell(target, decodeURIComponent(encoded), context)),
  "link-remove": onSelection((target, _, context) => linkActiveCell(target, null, context)),
  "link-follow": (context) => openCellLink(context),
  "fact-check": requestFactCheck,
  "note-edit": gridCommand("sheet.operation.add-note-popup"),
  "note-remove": onSelection((target) => {
    const cell = activeCellOf(target);
    setCellNote(target.runtime, target.sheet, { row: cell.getRow(), column: cell.getColumn() }, null);
  }),
  "note-next": stepNote(1),
  "note-previous": stepNote(-1),
  "protect-sheet": onSelection(protectSheet),
  "protect-workbook": onSelection(protectWorkbook),
};
