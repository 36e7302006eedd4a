import { Quantity } from "@univerjs/core";
import { RefRangeService, SheetsSelectionsService } from "@univerjs/sheets";
import { SheetsNoteModel } from "@univerjs/sheets-note";
import { SheetsNotePopupService } from "@univerjs/sheets-note-ui";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/**
 * A note that opens under the pointer doesn't take the keyboard, so its text would go into the cell. This corrects
 * that.
 */
const giveKeys = (notes: SheetsNotePopupService): Disposer =>
  wrapMethod(notes, "showPopup", (show) => (note, ...rest) => {
    const isWriting = document.activeElement?.matches('[data-u-comp="note-textarea"]');
    // While people write, the pointer may pass over other notes. These must not open.
    if (note.temp && isWriting) return;
    if (note.trigger) notes.hidePopup(true);
    show(note, ...rest);
  });

/**
 * Makes notes move only once with their cells. The grid adds a listener whenever a sheet gets its first note, and
 * removes none while there are others, so that notes would move several times. A permanent note outside the sheet
 * prevents this.
 */
const moveOnce = ({ univer }: GridRuntime): Disposer => {
  const nowhere = { startRow: -1, endRow: -1, startColumn: -1, endColumn: -1 };
  const watch = univer
    .__getInjector()
    .get(RefRangeService)
    .watchRange("", "", nowhere, () => {});
  return () => watch.dispose();
};

/**
 * Closes the editor of a note when another cell is selected, also by the name box or a search, and when sorting moves
 * the note. The grid misses both cases, and the open editor would add an empty note to the cell.
 */
export function manageNoteEditor(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const selections = injector.get(SheetsSelectionsService);
  // The service exists only in a page.
  const notes = injector.get(SheetsNotePopupService, Quantity.OPTIONAL);
  if (!notes) return moveOnce(runtime);
  /** Closes the open note unless it belongs to this cell. */
  const keepOnly = (row?: number, column?: number) => {
    if (notes.activePopup && (notes.activePopup.row !== row || notes.activePopup.col !== column)) notes.hidePopup(true);
  };
  const moves = selections.selectionSet$.subscribe(() => {
    const cell = selections.getCurrentLastSelection()?.primary;
    if (cell) keepOnly(cell.actualRow, cell.actualColumn);
  });
  const changes = injector.get(SheetsNoteModel).change$.subscribe(({ type }) => type === "ref" && keepOnly());
  return inReverse([moveOnce(runtime), giveKeys(notes), () => moves.unsubscribe(), () => changes.unsubscribe()]);
}
