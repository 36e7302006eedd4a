import { IUndoRedoService } from "@univerjs/core";
import { errorMessage } from "../../../../shared/index.ts";
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { GridHistory } from "../../grid/index.ts";
import { type PlanTarget, withSheetIds } from "../../plans/index.ts";
import { executeOperation } from "./executors.ts";

export interface PlanFailure {
  readonly message: string;
  /** Something was changed before it failed. */
  readonly isPartial: boolean;
}

/** Carries the operations out in order, up to the first that fails. One undo takes all of them back. */
export async function applyToFile(
  target: PlanTarget,
  operations: readonly WorkbookOperation[],
): Promise<PlanFailure | undefined> {
  const history = target.runtime.univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) throw new Error("The grid keeps no history that a plan can join.");
  const unitId = target.workbook.getId();
  const before = history.topOf(unitId);
  let isChanged = false;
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
      history.joinSince(unitId, before);
    }
    return undefined;
  } catch (error) {
    return { message: errorMessage(error), isPartial: history.joinSince(unitId, before) !== undefined };
  } finally {
    flags.appliesPlan = false;
    target.publishEdits();
  }
}
