/** Adds the journal's changes to the undo steps of the grid. */
import { type IUndoRedoItem, IUndoRedoService } from "@univerjs/core";
import { isRecord } from "../../../shared/index.ts";
import { type Disposer, GridHistory, isInLongStep } from "../grid/index.ts";
import { captureCount, hooksFor, isUndoHook, isUndoneLast, type JournalChange } from "../journal/index.ts";
import { delayUndoDuringSaves } from "./delayed-undo.ts";
import { shownFile, type WatchedGrid } from "./watched-grid.ts";

/** `changes` has the journal's changes by the parameters of the grid's mutations, which undo steps share. */
export function joinUndoSteps(grid: WatchedGrid, changes: WeakMap<object, JournalChange>): Disposer {
  const { runtime, lazyWorkbookRef, onChange } = grid;
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) return () => {};
  /** The hooks at the beginning and end of each undo step, by their parameters. */
  const framing = new WeakSet<object>();
  /**
   * How many steps were undone as new changes. The journal's entries from the time of later steps can't be restored
   * after that.
   */
  let undoneAfterSaves = 0;

  function joinStep(item: IUndoRedoItem): void {
    const { unitID, undoMutations, redoMutations } = item;
    const state = shownFile(grid, unitID);
    if (!state) return;
    const age = () => captureCount(state.editJournal) + undoneAfterSaves;
    let recordedAt = age();
    const own = redoMutations.flatMap(({ params }) => (isRecord(params) ? [params] : []));
    const ownChanges = () => own.flatMap((params) => changes.get(params) ?? []);
    const begin = (direction: "undo" | "redo") => () => {
      // For a step from before the last save, the old entries can't be restored, since the file has changed.
      grid.replay = age() === recordedAt && own.length > 0 ? "restore" : "record";
      if (grid.replay === "record" && own.length > 0) {
        if (direction === "undo") undoneAfterSaves += 1;
        else recordedAt = age();
      }
      // The grid runs a step synchronously. If it fails, the closing hook isn't called, so the state is reset here.
      queueMicrotask(() => {
        if (!isInLongStep()) grid.replay = undefined;
      });
    };
    const end = (act: () => void) => () => {
      if (grid.replay === "restore") act();
      grid.replay = undefined;
      onChange(state);
    };
    const opening = hooksFor(runtime, { undo: begin("undo"), redo: begin("redo"), outlivesSaves: true });
    const closing = hooksFor(runtime, {
      outlivesSaves: true,
      undo: end(() => {
        for (const change of ownChanges().reverse()) change.undo();
      }),
      redo: end(() => {
        for (const change of ownChanges()) change.redo();
      }),
    });
    for (const { undo, redo } of [opening, closing]) for (const { params } of [undo, redo]) framing.add(params);
    // Some commands add their step to the history first, and then run the mutations of the same lists. So the step gets
    // new lists, and theirs stay as they are.
    const last = undoMutations.filter(isUndoneLast);
    const others = undoMutations.filter((one) => !last.includes(one));
    item.undoMutations = [opening.undo, ...others, closing.undo, ...last];
    if (redoMutations.length > 0) item.redoMutations = [opening.redo, ...redoMutations, closing.redo];
  }

  history.joined.add(joinStep);
  const release = delayUndoDuringSaves(
    runtime,
    lazyWorkbookRef,
    (one) => isUndoHook(one) && !framing.has(one.params ?? one),
  );
  return () => {
    release();
    history.joined.delete(joinStep);
  };
}
