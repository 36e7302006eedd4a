/** Finds out whether the opened file has unsaved changes. */
import { hasSaveChange, type WorkbookBridge } from "../../../shared/workbook/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import { isBeingWritten, type LazyWorkbook, untilIdle, type ViewContext } from "../view/index.ts";
import { boundGridWorkbook } from "./baseline.ts";
import { changesWithoutResults } from "./payload.ts";
import { projectUserState, type UserState } from "./user-state.ts";

interface SaveState {
  /** Whether there are unsaved changes. Also true if that is unknown. */
  readonly userDirty: boolean;
  /** Whether a save is running. */
  readonly pendingWrite: boolean;
  /** The number of tasks that are using the workbook. */
  readonly pendingUsers: number;
  /** Whether the grid still shows the workbook of this file. */
  readonly sourceValid: boolean;
}

interface ComputedSaveState {
  readonly saveState: SaveState;
  /** The changes themselves. Undefined if they couldn't be determined. */
  readonly userState?: UserState;
}

/** The workbooks whose tasks are already being awaited. */
const awaited = new WeakSet<LazyWorkbook>();

export function hasUserChanges({ cells, rest }: UserState): boolean {
  return cells.length > 0 || hasSaveChange(rest);
}

const CLEAN: SaveState = { userDirty: false, pendingWrite: false, pendingUsers: 0, sourceValid: true };

export function computeSaveState(runtime: GridRuntime | undefined, state: LazyWorkbook | undefined): ComputedSaveState {
  if (!state) return { saveState: CLEAN };
  const pending = { pendingWrite: isBeingWritten(state), pendingUsers: state.lease.users };
  try {
    if (state.disposed || !runtime || !boundGridWorkbook(runtime, state))
      throw new Error("The grid shows no such file.");
    const userState = projectUserState(state.editJournal, changesWithoutResults(runtime, state));
    // Contents restored after a crash are in no file yet, and neither are results for which a save didn't wait.
    const isElsewhere = state.file.restoredFromRecovery === true || state.flags.lacksResults;
    const userDirty = hasUserChanges(userState) || isElsewhere;
    return { saveState: { userDirty, ...pending, sourceValid: true }, userState };
  } catch {
    return { saveState: { userDirty: true, ...pending, sourceValid: false } };
  }
}

/** Reports the number of unsaved edits. An open cell editor counts as one, since its text isn't in the journal yet. */
export function notifyPendingEditCount(
  view: ViewContext,
  bridge: Partial<Pick<WorkbookBridge, "notifyPendingEdits">> = window.workbookHost,
): void {
  const [runtime, state] = [view.gridRef.current, view.lazyWorkbookRef.current];
  if (!runtime || !state) return;
  const { userDirty, pendingWrite, pendingUsers } = computeSaveState(runtime, state).saveState;
  const isIdle = !userDirty && !pendingWrite && pendingUsers === 0;
  const count = isIdle ? 0 : Math.max(1, countPendingEdits(state.editJournal));
  bridge.notifyPendingEdits?.(Math.max(count, isEditingCell(runtime, state) ? 1 : 0));
  if (pendingUsers === 0 || awaited.has(state)) return;
  // A running task counts as a change, so the number is reported again when it ends.
  awaited.add(state);
  void untilIdle([state.lease]).then(() => {
    awaited.delete(state);
    notifyPendingEditCount(view, bridge);
  });
}

/** Whether a cell is being edited. Also true if that is unknown. */
export function isEditingCell(runtime: GridRuntime, state: LazyWorkbook): boolean {
  try {
    return boundGridWorkbook(runtime, state)?.isCellEditing() ?? true;
  } catch {
    return true;
  }
}
