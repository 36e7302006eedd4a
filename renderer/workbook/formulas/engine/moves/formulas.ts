/** Formulas keep their references when cells move. */
import { CommandType, type ICommandInfo, ICommandService } from "@univerjs/core";
import { IActiveDirtyManagerService } from "@univerjs/engine-formula";
import { UpdateFormulaController } from "@univerjs/sheets-formula";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../../grid/index.ts";
import { type LongWork, runWithoutPauses } from "../../../view/index.ts";
import { RewriteFormulasMutation, type RewrittenFormulas, rewrittenAreas } from "../rewritten-formulas.ts";
import {
  allShiftsOf,
  type Change,
  type ChangeReader,
  cellShiftOf,
  type FormulaUpdates,
  MOVE_CELLS,
  movedLines,
  REMOVE_NAME,
  REMOVE_SHEET,
  shiftsOf,
  withLines,
} from "./changes.ts";
import type { FollowerOf } from "./follower.ts";
import { type FormulaChanges, followingFormulas } from "./following-formulas.ts";

type Preparer = (command: Readonly<ICommandInfo>) => LongWork<void>;

const preparers = new WeakMap<GridRuntime, Preparer>();

/**
 * Adjusts the formulas ahead of a command, since that takes a while in a long list. The page can draw meanwhile, and
 * people can cancel before anything has changed. The command then uses the prepared formulas.
 */
export function* prepareFormulas(runtime: GridRuntime, command: Readonly<ICommandInfo>): LongWork<true> {
  yield* preparers.get(runtime)?.(command) ?? [];
  return true;
}

export function followInFormulas(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const updates = injector.get(UpdateFormulaController) as unknown as FormulaUpdates;
  let prepared: { readonly change: string; readonly formulas: FormulaChanges } | undefined;
  // The grid adds properties to a range before it runs the command, so only these parts are compared.
  const nameOf = (change: Change) =>
    JSON.stringify([
      change.type,
      change.unitId,
      change.sheetId,
      change.sheetName,
      shiftsOf(change),
      cellShiftOf(change),
    ]);

  function following(change: Change): LongWork<FormulaChanges> | undefined {
    const follow = followerOf(change);
    const workbook = api.getWorkbook(change.unitId)?.getWorkbook();
    if (!follow || !workbook) return undefined;
    const { type, sheetId } = change;
    const sheets = workbook.getSheets().filter((sheet) => type !== REMOVE_SHEET || sheet.getSheetId() !== sheetId);
    return followingFormulas(runtime, { workbook, sheets, sheetId, ...allShiftsOf(change), follow });
  }

  preparers.set(runtime, function* (command) {
    const change = changeOf(command);
    const formulas = change && (yield* following(change) ?? []);
    if (formulas) prepared = { change: nameOf(change), formulas };
  });
  const registered = commands.registerCommand(RewriteFormulasMutation);
  // A formula whose reference was lost reads no changed cell, so the rewritten formulas themselves count as changed.
  injector.get(IActiveDirtyManagerService).register(RewriteFormulasMutation.id, {
    commandId: RewriteFormulasMutation.id,
    getDirtyData: ({ params }) => ({ dirtyRanges: rewrittenAreas(params as RewrittenFormulas) }),
  });
  // Any change in between may concern formulas, so the prepared ones are discarded.
  const listener = commands.onCommandExecuted(({ type }) => {
    if (type === CommandType.MUTATION) prepared = undefined;
  });
  return inReverse([
    () => registered.dispose(),
    () => listener.dispose(),
    () => preparers.delete(runtime),
    wrapMethod(updates, "_getUpdateFormula", (own) => (command) => {
      const change = changeOf(command);
      // Formulas keep the name. They show #NAME? until it is defined again.
      if (change?.type === REMOVE_NAME) return { redos: [], undos: [] };
      const work = change && following(change);
      if (!work) {
        const { from: fromRange, to: toRange } = change ? withLines(change, movedLines(runtime, change)) : {};
        return own(
          change?.type === MOVE_CELLS ? { ...command, params: { ...command.params, fromRange, toRange } } : command,
        );
      }
      if (prepared?.change === nameOf(change)) return prepared.formulas;
      return runWithoutPauses(work);
    }),
  ]);
}
