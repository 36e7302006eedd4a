/** Undoes and redoes changes of many cells in slices, so that the page can be drawn meanwhile. */
import { type IMutationInfo, IUndoRedoService, RedoCommand, UndoCommand } from "@univerjs/core";
import { type IReorderRangeMutationParams, ReorderRangeMutation } from "@univerjs/sheets";
import { cellCountOf } from "../../../../shared/workbook/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  layOutOnce,
  MANY_CELLS,
  replacesCells,
  runLongStep,
  wrapMethod,
} from "../../grid/index.ts";
import { doLongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { t } from "./texts.ts";

/** The number of mutations from which a step counts as long. Each may write thousands of cells. */
const MANY_SLICES = 3;

const ordersMany = ({ id, params }: IMutationInfo<object>) =>
  id === ReorderRangeMutation.id && cellCountOf((params as IReorderRangeMutationParams).range) > MANY_CELLS;

const isLong = (mutations: readonly IMutationInfo<object>[]) =>
  mutations.some(ordersMany) || mutations.filter(({ params }) => replacesCells(params)).length > MANY_SLICES;

export function installLongUndo(runtime: GridRuntime, view: ViewContext): Disposer {
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  const take = (title: string, mutations: readonly IMutationInfo[], end: () => void) =>
    runWorkbookTask(view, async () => {
      const isDone = await doLongWork(title, runLongStep(runtime, mutations), { canCancel: false });
      if (isDone) end();
      return isDone === true;
    });
  return inReverse([
    wrapMethod(UndoCommand, "handler", (undo) => (accessor) => {
      const step = accessor.get(IUndoRedoService) === history ? history.pitchTopUndoElement() : undefined;
      if (!step) return undo(accessor);
      if (!isLong(step.undoMutations)) return layOutOnce(runtime, step.unitID, () => undo(accessor));
      return take(t.undoing(), step.undoMutations, () => history.popUndoToRedo()) as never;
    }),
    wrapMethod(RedoCommand, "handler", (redo) => (accessor) => {
      const step = accessor.get(IUndoRedoService) === history ? history.pitchTopRedoElement() : undefined;
      if (!step) return redo(accessor);
      if (!isLong(step.redoMutations)) return layOutOnce(runtime, step.unitID, () => redo(accessor));
      return take(t.redoing(), step.redoMutations, () => history.popRedoToUndo()) as never;
    }),
  ]);
}
