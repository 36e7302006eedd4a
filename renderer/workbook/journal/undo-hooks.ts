/** Adds changes that the grid doesn't know to its undo history. */
import {
  CommandType,
  type IAccessor,
  ICommandService,
  type IMutationInfo,
  type IUndoRedoItem,
  IUndoRedoService,
  type Nullable,
} from "@univerjs/core";
import type { GridRuntime } from "../grid/index.ts";
import type { JournalChange } from "./journal-change.ts";

const HOOK_ID = "workbook.mutation.undo-hook";

interface HookParams {
  readonly direction: "undo" | "redo";
}

/** The changes by the parameters of their mutations, since the history can only hold plain data. */
const changes = new WeakMap<HookParams, JournalChange>();

function runHook(_accessor: IAccessor, params?: HookParams): boolean {
  if (params) changes.get(params)?.[params.direction]();
  return true;
}

type Hook = IMutationInfo<HookParams>;

export function isUndoHook({ id }: IMutationInfo): boolean {
  return id === HOOK_ID;
}

/** Whether a mutation in the history can still be undone and redone after a save. */
export function outlivesSaves(mutation: IMutationInfo): boolean {
  return !isUndoHook(mutation) || changes.get(mutation.params as HookParams)?.outlivesSaves === true;
}

export function isUndoneLast({ params }: IMutationInfo): boolean {
  return changes.get(params as HookParams)?.isUndoneLast === true;
}

/** Converts a change to mutations, which the grid's history can store. */
export function hooksFor(
  { univer }: Pick<GridRuntime, "univer">,
  change: JournalChange,
): { readonly undo: Hook; readonly redo: Hook } {
  const commands = univer.__getInjector().get(ICommandService);
  if (!commands.hasCommand(HOOK_ID))
    commands.registerCommand({ id: HOOK_ID, type: CommandType.MUTATION, handler: runHook });
  const hookOf = (direction: HookParams["direction"]): Hook => {
    const params = { direction };
    changes.set(params, change);
    return { id: HOOK_ID, params };
  };
  return { undo: hookOf("undo"), redo: hookOf("redo") };
}

/** Adds a change to the history as a separate step. */
export function pushUndoHook(runtime: GridRuntime, change: JournalChange): void {
  const unitID = runtime.api.getActiveWorkbook()?.getId();
  if (unitID === undefined) return;
  const { undo, redo } = hooksFor(runtime, change);
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  history.pushUndoRedo({ unitID, undoMutations: [undo], redoMutations: [redo] });
}

/**
 * Adds a change to the step that the grid has just made, so that one undo reverts both. `before` is the last step of the
 * history before that. If the grid has made no new step, the change becomes a separate one.
 */
export function attachUndoHook(runtime: GridRuntime, change: JournalChange, before: Nullable<IUndoRedoItem>): void {
  const top = runtime.univer.__getInjector().get(IUndoRedoService).pitchTopUndoElement();
  if (!top || top === before || top.unitID !== runtime.api.getActiveWorkbook()?.getId()) {
    pushUndoHook(runtime, change);
    return;
  }
  const { undo, redo } = hooksFor(runtime, change);
  top.undoMutations.unshift(undo);
  top.redoMutations.push(redo);
}
