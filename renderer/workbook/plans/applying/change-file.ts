import type { IMutationInfo } from "@univerjs/core";
import { SetSelectionsOperation, SheetsSelectionsService } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { type GridRuntime, historyOf } from "../../grid/index.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { readFileCells } from "../../reading/index.ts";
import { asPendingChange, runWorkbookTask, type ViewCommandContext } from "../../view/index.ts";
import { makeRoomForFilled } from "./grid-cells.ts";
import { assertAccepted, noRecords, type PlanTarget, sheetOf } from "./target.ts";

export type FileChangeContext = Pick<
  ViewCommandContext,
  "gridRef" | "lazyWorkbookRef" | "setMessage" | "setPendingEdits"
>;

/** A mutation that restores the selection, so that undo and redo don't leave people at the last inserted row. */
function selectionOf({ univer }: GridRuntime, workbook: FWorkbook): IMutationInfo {
  const selections = univer.__getInjector().get(SheetsSelectionsService).getCurrentSelections();
  const place = { unitId: workbook.getId(), subUnitId: workbook.getActiveSheet().getSheetId() };
  return { id: SetSelectionsOperation.id, params: { ...place, reveal: true, selections: [...selections] } };
}

/**
 * Runs a change made of agents' operations for a command that people give. It is one undo step. Failures are thrown,
 * and if a part is refused, nothing is changed.
 */
export function changeFile<Result>(
  context: FileChangeContext,
  change: (target: PlanTarget) => Promise<Result>,
): Promise<Result> {
  return runWorkbookTask(context, async ({ state, workbook, runtime, isCurrent }) => {
    if (!state || !workbook) throw new Error("No workbook file is open.");
    const publishEdits = () => context.setPendingEdits(countPendingEdits(state.editJournal));
    const target: PlanTarget = {
      runtime,
      workbook,
      state,
      ...noRecords(),
      readCells: (sheetId, area) => readFileCells(runtime, { workbook, state }, sheetId, area),
      async load(sheetId, area) {
        const sheet = sheetOf(target, sheetId);
        if (state.flags.preloadComplete) return;
        if (!(await loadRangeIntoGrid(runtime, context.lazyWorkbookRef, sheet, area, context.setMessage)))
          throw new Error("The cells could not be read from the file.");
      },
      // Cells are read only before anything changes, and reading waits for pending results. So there is nothing to wait
      // for.
      settle: async () => {},
      assertCurrent() {
        if (!isCurrent()) throw new Error("Another workbook is shown by now.");
      },
      publishEdits,
      refreshVisuals() {},
    };
    const { flags } = state;
    const history = historyOf(runtime);
    const selectAgain = selectionOf(runtime, workbook);
    const join = history.joinSteps(workbook.getId());
    flags.runsCommand = true;
    flags.refusal = undefined;
    try {
      const result = await asPendingChange(change(target));
      assertAccepted(target);
      makeRoomForFilled(target);
      return result;
    } finally {
      flags.runsCommand = false;
      const step = join();
      const staying = (changes: readonly IMutationInfo[]) => [
        ...changes.filter(({ id }) => id !== selectAgain.id),
        selectAgain,
      ];
      if (step) {
        step.undoMutations = staying(step.undoMutations);
        step.redoMutations = staying(step.redoMutations);
      }
      if (step && flags.refusal) {
        history.undoStep(step);
        runtime.api.syncExecuteCommand(selectAgain.id, selectAgain.params);
      }
      publishEdits();
    }
  });
}
