import { defineMessages, type RibbonGroup } from "../../../ui-kit/index.ts";
import { setCellNote } from "../../features/index.ts";
import { cellAt, scrollCellIntoView } from "../../grid/index.ts";
import { activeCellOf, gridCommand, onSelection } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import type { RibbonState } from "../state.ts";

const t = defineMessages({
  notes: ["批注", "Notes"],
  editNote: ["编辑批注", "Edit Note"],
  newNote: ["新建批注", "New Note"],
  deleteNote: ["删除批注", "Delete Note"],
  previousNote: ["上一条", "Previous"],
  nextNote: ["下一条", "Next"],
  noOtherNotes: ["这张工作表没有其他批注。", "There are no other notes on this sheet."],
});

export const editNote = defineCommand("note-edit", {
  label: (state) => (state.hasNote ? t.editNote() : t.newNote()),
  icon: "newComment",
  keys: ["Shift+F2"],
  run: gridCommand("sheet.operation.add-note-popup"),
});
export const removeNote = defineCommand("note-remove", {
  label: t.deleteNote,
  icon: "delete",
  enabled: (state) => state.hasNote,
  run: onSelection((target) => {
    const cell = activeCellOf(target);
    setCellNote(target.runtime, target.sheet, { row: cell.getRow(), column: cell.getColumn() }, null);
  }),
});

/** Goes to the next or previous note in the order of the rows. After the last one, it continues with the first. */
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
    sheet.setActiveRange(cellAt(sheet, next.row, next.col));
    return scrollCellIntoView(sheet, next.row, next.col);
  });

export const NOTES_GROUP: RibbonGroup<RibbonState> = {
  id: "notes",
  label: t.notes,
  icon: "comment",
  items: [
    editNote,
    {
      kind: "stack",
      items: [
        removeNote,
        defineCommand("note-previous", { label: t.previousNote, icon: "arrowUp", run: stepNote(-1) }),
        defineCommand("note-next", { label: t.nextNote, icon: "arrowDown", run: stepNote(1) }),
      ],
    },
  ],
};

/** The group for notes in the insert tab. */
export const NEW_NOTE_GROUP: RibbonGroup<RibbonState> = { ...NOTES_GROUP, items: [editNote] };
