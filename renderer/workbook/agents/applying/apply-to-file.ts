import type { IUndoRedoItem } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { errorMessage } from "../../../../shared/index.ts";
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { historyOf, namedSheets } from "../../grid/index.ts";
import { showTableFilter } from "../../grid-extensions/index.ts";
import {
  assertAccepted,
  chartSheetObjection,
  makeRoomForFilled,
  type PlanTarget,
  withSheetIds,
} from "../../plans/index.ts";
import { executeOperation } from "./executors.ts";

interface PlanFailure {
  readonly message: string;
  /** True when some operations had changed the workbook before one failed. */
  readonly isPartial: boolean;
}

export interface Applied {
  /** The undo step of the plan. Undefined if nothing was changed. */
  readonly step: IUndoRedoItem | undefined;
  readonly failure?: PlanFailure;
}

/**
 * Carries out the operations up to the first one that fails, and waits for the results of formulas. All changes are a
 * single undo step.
 */
export async function applyToFile(target: PlanTarget, operations: readonly WorkbookOperation[]): Promise<Applied> {
  const history = historyOf(target.runtime);
  const unitId = target.workbook.getId();
  const join = history.joinSteps(unitId);
  let isChanged = false;
  let message: string | undefined;
  const { flags } = target.state;
  flags.appliesPlan = true;
  flags.refusal = undefined;
  target.state.grownWithPlan.length = 0;
  target.state.addedWithPlan.length = 0;
  /** The sheets that had a filter before or during the plan. */
  const filtered = new Set<string>();
  const noteFilter = (sheet: FWorksheet | null) => sheet?.getFilter() && filtered.add(sheet.getSheetId());
  target.workbook.getSheets().forEach(noteFilter);
  try {
    for (const named of operations) {
      target.assertCurrent();
      const op = withSheetIds(named, namedSheets(target.workbook));
      // The plan may have copied a chart sheet itself.
      const objection = chartSheetObjection(target.state, op);
      if (objection) throw new Error(objection);
      await executeOperation(
        {
          ...target,
          settle: async () => {
            if (isChanged) await target.settle();
            isChanged = false;
          },
        },
        op,
      );
      assertAccepted(target);
      isChanged = true;
      if ("sheetId" in op) noteFilter(target.workbook.getSheetBySheetId(op.sheetId));
    }
    makeRoomForFilled(target);
  } catch (error) {
    message = target.state.flags.refusal?.forAgents ?? errorMessage(error);
  }
  for (const sheet of target.workbook.getSheets())
    if (filtered.has(sheet.getSheetId())) showTableFilter(target.runtime, target.state, sheet);
  const step = join();
  flags.appliesPlan = false;
  target.publishEdits();
  await target.settle();
  if (message !== undefined) return { step, failure: { message, isPartial: step !== undefined } };
  // Columns are also widened for the results. If the person has edited something meanwhile, this is skipped, since it
  // would become a part of their undo step.
  if (history.topOf(unitId) === step) {
    const joinRoom = history.joinSteps(unitId, step);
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
