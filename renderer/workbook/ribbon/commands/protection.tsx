import { sumOf } from "../../../../shared/index.ts";
import { cellCountOf, type WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { defineMessages, type RibbonGroup } from "../../../ui-kit/index.ts";
import {
  acrossSaves,
  appendStructuralOps,
  CellEdits,
  type CellKey,
  cellKey,
  countPendingEdits,
  type JournalCell,
  pushUndoHook,
} from "../../journal/index.ts";
import { AllowEditDialog, readAllowEditRanges, setAllowEditRanges } from "../../panels/index.ts";
import { isSheetProtected, lockCells } from "../../protection/index.ts";
import { coversColumns, type GridTarget, onSelection, sheetExtent, type ViewCommandContext } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import { type RibbonState, WITH_FILE } from "../state.ts";

const t = defineMessages({
  protection: ["保护", "Protect"],
  protectSheet: ["保护工作表", "Protect Sheet"],
  unprotectSheet: ["撤消工作表保护", "Unprotect Sheet"],
  protectWorkbook: ["保护工作簿结构", "Protect Workbook"],
  allowEdit: ["允许编辑区域", "Allow Edit Ranges"],
  appProtectionNeedsFile: [
    "请先打开一个工作簿文件，再更改保护。",
    "Open a workbook file before changing its protection.",
  ],
  appRangeTooManyCells: ["所选单元格太多，一次最多 {max} 个。", "Too many cells are selected. The limit is {max}."],
  protectionHasPassword: [
    "文件设有保护密码，无法在这里更改。",
    "The file's protection has a password and can't be changed here.",
  ],
  sheetIsProtected: [
    "工作表已受保护，只有未锁定的单元格可以更改。",
    "The sheet is protected. Only its unlocked cells can be changed.",
  ],
  sheetIsOpen: ["工作表不再受保护。", "The sheet is no longer protected."],
  structureIsLocked: [
    "工作簿结构已受保护，工作表不能添加、删除、重命名或移动。",
    "The workbook's structure is protected. Sheets can't be added, deleted, renamed or moved.",
  ],
  structureIsOpen: ["工作簿结构不再受保护。", "The workbook's structure is no longer protected."],
});

const MAX_CELLS = 200_000;

function flagsOf(argument: string): WorkbookStyleEdit {
  const locked = /locked-(on|off)/.exec(argument)?.[1];
  const hidden = /hidden-(on|off)/.exec(argument)?.[1];
  return {
    ...(locked && { protectionLocked: locked === "on" }),
    ...(hidden && { protectionHidden: hidden === "on" }),
  };
}

/**
 * Locks cells or hides their formulas. The journal has the changes for the next save, and the grid those that its
 * protection needs.
 */
export function protectCells(target: GridTarget, argument: string, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  const style = flagsOf(argument);
  if (!state) return context.setMessage(t.appProtectionNeedsFile());
  if (Object.keys(style).length === 0) return;
  const { runtime, workbook, sheet, ranges } = target;
  const sheetId = sheet.getSheetId();
  const columns = ranges.every((range) => coversColumns(target, range));
  const selected = ranges.map((range) => sheet.getRange(range).getRange());
  // In whole columns, only the existing cells get a record.
  const inGrid = sheet.getSheet().getCellMatrix().getDataRange().endRow;
  const lastRow = Math.max(inGrid, (sheetExtent(state, sheetId)?.rows ?? 0) - 1);
  const areas = columns ? selected.map((area) => ({ ...area, endRow: lastRow })) : selected;
  if (sumOf(areas.map(cellCountOf)) > MAX_CELLS) return context.setMessage(t.appRangeTooManyCells({ max: MAX_CELLS }));

  const journal = state.editJournal;
  const cells = journal.cells.get(sheetId) ?? new CellEdits();
  const before = new Map<CellKey, JournalCell | undefined>();
  const after = new Map<CellKey, JournalCell>();
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let row = startRow; row <= endRow; row++)
      for (let column = startColumn; column <= endColumn; column++) {
        const key = cellKey(row, column);
        const cell = cells.get(key);
        before.set(key, cell);
        after.set(key, { row, column, hasValue: false, value: null, ...cell, style: { ...cell?.style, ...style } });
      }
  function put(entries: ReadonlyMap<CellKey, JournalCell | undefined>): void {
    const current = journal.cells.get(sheetId) ?? new CellEdits();
    for (const [key, cell] of entries)
      if (cell) current.set(key, cell);
      else current.delete(key);
    journal.cells.set(sheetId, current);
    context.setPendingEdits(countPendingEdits(journal));
  }
  const guards = { locked: style.protectionLocked, hidden: style.protectionHidden };
  const lock = () => lockCells(workbook.getWorkbook(), sheet.getSheet(), selected, guards);
  const ofColumns = columns
    ? selected.map(({ startColumn: start, endColumn: end }) => ({ kind: "set-col-style" as const, start, end, style }))
    : [];
  const change = appendStructuralOps(state, sheetId, ofColumns);
  put(after);
  let unlock = lock();
  pushUndoHook(runtime, {
    undo() {
      change.undo();
      put(before);
      unlock();
    },
    redo() {
      change.redo();
      put(after);
      unlock = lock();
    },
  });
}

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
  const afterSave = { undo: () => put({ lockStructure: isLocked }), redo };
  pushUndoHook(runtime, acrossSaves(state.editJournal, { undo: () => put(before), redo }, afterSave));
  context.setMessage(after.lockStructure ? t.structureIsLocked() : t.structureIsOpen());
}

export const PROTECTION_GROUP: RibbonGroup<RibbonState> = {
  id: "protection",
  label: t.protection,
  icon: "lock",
  items: [
    defineCommand("protect-sheet", {
      ...WITH_FILE,
      label: (state) => (state.sheetProtected ? t.unprotectSheet() : t.protectSheet()),
      icon: "lock",
      run: onSelection(protectSheet),
    }),
    defineCommand("protect-workbook", {
      ...WITH_FILE,
      label: t.protectWorkbook,
      icon: "shield",
      run: onSelection(protectWorkbook),
    }),
    defineCommand("allow-edit-ranges-open", {
      ...WITH_FILE,
      label: t.allowEdit,
      icon: "unlock",
      opens: ({ host, target, onClose }) => (
        <AllowEditDialog
          current={readAllowEditRanges(host.commandContext())}
          selection={target.range.getA1Notation()}
          apply={(rows) => setAllowEditRanges(host.commandContext(), rows)}
          onClose={onClose}
        />
      ),
    }),
  ],
};
