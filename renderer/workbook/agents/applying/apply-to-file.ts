import type { IUndoRedoItem } from "@univerjs/core";
import { errorMessage } from "../../../../shared/index.ts";
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { historyOf } from "../../grid/index.ts";
import { type PlanTarget, withSheetIds } from "../../plans/index.ts";
import { executeOperation } from "./executors.ts";

interface PlanFailure {
  readonly message: string;
  /** Something was changed before it failed. */
  readonly isPartial: boolean;
}

export interface Applied {
  /** Absent when nothing was changed. */
  readonly step: IUndoRedoItem | undefined;
  readonly failure?: PlanFailure;
}

/** Carries the operations out in order, up to the first that fails. One undo takes all of them back. */
export async function applyToFile(target: PlanTarget, operations: readonly WorkbookOperation[]): Promise<Applied> {
  const history = historyOf(target.runtime);
  const unitId = target.workbook.getId();
  const before = history.topOf(unitId);
  let isChanged = false;
  let step: IUndoRedoItem | undefined;
  const sheetsNow = () =>
    target.workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getSheetName() }));
  const { flags } = target.state;
  flags.appliesPlan = true;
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
      isChanged = true;
      step = history.joinSince(unitId, before);
    }
    return { step };
  } catch (error) {
    step = history.joinSince(unitId, before);
    return { step, failure: { message: errorMessage(error), isPartial: step !== undefined } };
  } finally {
    flags.appliesPlan = false;
    target.publishEdits();
  }
}
