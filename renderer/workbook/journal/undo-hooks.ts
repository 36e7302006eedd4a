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

/** Whether a step of the history can still do this part of it after a save. */
export function outlivesSaves(mutation: IMutationInfo): boolean {
  return !isUndoHook(mutation) || changes.get(mutation.params as HookParams)?.outlivesSaves === true;
}

export function isUndoneLast({ params }: IMutationInfo): boolean {
  return changes.get(params as HookParams)?.isUndoneLast === true;
}

/** The change as mutations that the grid's history can hold. */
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

/** A step of its own in the history. */
export function pushUndoHook(runtime: GridRuntime, change: JournalChange): void {
  const unitID = runtime.api.getActiveWorkbook()?.getId();
  if (unitID === undefined) return;
  const { undo, redo } = hooksFor(runtime, change);
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  history.pushUndoRedo({ unitID, undoMutations: [undo], redoMutations: [redo] });
}

/**
 * Joins the step that the grid has just made, so that one undo takes back both. `before` is what was on top of the history
 * until then; without a new step, the change gets one of its own.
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
