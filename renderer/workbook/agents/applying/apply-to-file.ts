import type { IUndoRedoItem } from "@univerjs/core";
import { errorMessage } from "../../../../shared/index.ts";
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { historyOf } from "../../grid/index.ts";
import { showTableFilter } from "../../grid-extensions/index.ts";
import { makeRoomForFilled, type PlanTarget, withSheetIds } from "../../plans/index.ts";
import { executeOperation } from "./executors.ts";

/** Nothing else holds a plan up. */
const PART_OF_ARRAY =
  "One array formula or what-if table fills these cells together, so a part of them can't be changed, and no rows or columns can come, go or move within them. Write or clear all of them at once.";

interface PlanFailure {
  readonly message: string;
  /** True when some operations had changed the workbook before one failed. */
  readonly isPartial: boolean;
}

export interface Applied {
  /** The undo step of the plan. Absent when nothing was changed. */
  readonly step: IUndoRedoItem | undefined;
  readonly failure?: PlanFailure;
}

/**
 * Carries the operations out in order, up to the first that fails, and waits for the results of formulas. One undo
 * takes all of it back.
 */
export async function applyToFile(target: PlanTarget, operations: readonly WorkbookOperation[]): Promise<Applied> {
  const history = historyOf(target.runtime);
  const unitId = target.workbook.getId();
  const join = history.gather(unitId);
  let isChanged = false;
  let message: string | undefined;
  const sheetsNow = () =>
    target.workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getSheetName() }));
  const { flags } = target.state;
  flags.appliesPlan = true;
  flags.refusal = undefined;
  target.state.grownWithPlan.length = 0;
  target.state.addedWithPlan.length = 0;
  const filtered = target.workbook.getSheets().filter((sheet) => sheet.getFilter());
  try {
    for (const op of operations) {
      target.assertCurrent();
      await executeOperation(
        {
          ...target,
          settle: async () => {
            if (isChanged) await target.settle();
            isChanged = false;
          },
        },
        withSheetIds(op, sheetsNow()),
      );
      if (flags.refusal !== undefined) throw new Error(PART_OF_ARRAY);
      isChanged = true;
    }
    makeRoomForFilled(target);
  } catch (error) {
    message = flags.refusal === undefined ? errorMessage(error) : PART_OF_ARRAY;
  }
  const left = new Set(target.workbook.getSheets().map((sheet) => sheet.getSheetId()));
  for (const sheet of filtered) if (left.has(sheet.getSheetId())) showTableFilter(target.runtime, target.state, sheet);
  const step = join();
  flags.appliesPlan = false;
  target.publishEdits();
  await target.settle();
  if (message !== undefined) return { step, failure: { message, isPartial: step !== undefined } };
  // Results may need room too, unless the person has gone on meanwhile: what is theirs is undone by itself.
  if (history.topOf(unitId) === step) {
    const joinRoom = history.gather(unitId, step);
    flags.appliesPlan = true;
    try {
      makeRoomForFilled(target);
    } finally {
      flags.appliesPlan = false;
      joinRoom();
    }
  }
  return { step };
}
