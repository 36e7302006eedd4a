/**
 * Delays the undo of steps that add or remove sheets, charts, tables and similar objects while a save is running, since
 * it isn't known yet whether the file will have them. The same applies to copying a sheet. Changes of cells don't have
 * to wait.
 */
import {
  type IAccessor,
  ICommandService,
  type IMutationInfo,
  type IUndoRedoItem,
  RedoCommand,
  UndoCommand,
} from "@univerjs/core";
import { CopySheetCommand, type IInsertSheetMutationParams, InsertSheetMutation } from "@univerjs/sheets";
import { ended } from "../../../shared/index.ts";
import { type Disposer, type GridRuntime, historyOf, inReverse, wrapMethod } from "../grid/index.ts";
import { isBeingWritten, type LazyWorkbook, unitIdOf, untilWritten } from "../view/index.ts";

interface GridCommand {
  readonly id: string;
  handler(accessor: IAccessor, params?: object): boolean | Promise<boolean>;
}

/** `isOfJournal` tells which parts of a step only concern the journal. */
export function delayUndoDuringSaves(
  runtime: GridRuntime,
  lazyWorkbookRef: { readonly current: LazyWorkbook | undefined },
  isOfJournal: (mutation: IMutationInfo) => boolean,
): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const history = historyOf(runtime);
  /** The last waiting command. Later ones have to wait for it. */
  let held: Promise<unknown> | undefined;
  let isDue = false;

  const isOfFile =
    ({ editJournal }: LazyWorkbook) =>
    (mutation: IMutationInfo<object>) =>
      isOfJournal(mutation) ||
      (mutation.id === InsertSheetMutation.id &&
        editJournal.sheets.removed.has((mutation.params as IInsertSheetMutationParams).sheet.id ?? ""));

  /**
   * Remembers the step to undo while an undo waits. If people have made further steps meanwhile, the returned function
   * undoes only the remembered one, and returns true.
   */
  function holdUndo({ file }: LazyWorkbook): () => boolean {
    const unitId = unitIdOf(file);
    const since = new Set<IUndoRedoItem>();
    const forget = history.extendEachStep((step) => since.add(step));
    return () => {
      forget();
      const step = history.topOf(unitId, since);
      if (history.topOf(unitId) === step) return false;
      if (step) history.undoStep(step);
      return true;
    };
  }

  const inTurn = (command: GridCommand, asksFile: (state: LazyWorkbook) => boolean) =>
    wrapMethod(command, "handler", (own) => (accessor, params) => {
      const state = lazyWorkbookRef.current;
      if (!state || isDue || !(held || (isBeingWritten(state) && asksFile(state)))) return own(accessor, params);
      const takeBack = command === UndoCommand ? holdUndo(state) : undefined;
      const turn = ended(held ?? untilWritten(state)).then(() => {
        if (held === turn) held = undefined;
        if (takeBack?.()) return undefined;
        isDue = true;
        try {
          return commands.executeCommand(command.id, params);
        } finally {
          isDue = false;
        }
      });
      held = turn;
      // The command must end before the wait, or all changes made meanwhile would count as part of it.
      return true;
    });
  return inReverse([
    inTurn(UndoCommand, (state) => history.pitchTopUndoElement()?.undoMutations.some(isOfFile(state)) === true),
    inTurn(RedoCommand, (state) => history.pitchTopRedoElement()?.redoMutations.some(isOfFile(state)) === true),
    inTurn(CopySheetCommand, () => true),
  ]);
}
