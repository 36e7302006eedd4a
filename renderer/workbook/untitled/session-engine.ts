import type { VisualObject } from "../../../shared/workbook/index.ts";
import type { WorkbookPlan } from "../plans/index.ts";
import type { EngineSheet, EngineSnapshot } from "./snapshot.ts";

/** A checked plan with the resulting sheets, to be passed to `apply`. */
interface PlannedTransaction {
  readonly from: EngineSnapshot;
  readonly sheets: readonly EngineSheet[];
  /** Notes for the agent on the outcome, such as how many cells a replacement has changed. */
  readonly findings: readonly string[];
}

export interface WorkbookSessionEngine {
  getSnapshot(): EngineSnapshot;
  /** Checks a plan. Throws with a reason for the agent if it can't be applied. */
  plan(plan: WorkbookPlan): PlannedTransaction;
  apply(transaction: PlannedTransaction): { readonly revision: number };
  /** Undoes the last applied plan. */
  undo(): { readonly revision: number };
  /** Finds an object by its id, or by the path of its chart. */
  findVisual(key: string): VisualObject | undefined;
  replaceVisual(key: string, visual: VisualObject): void;
}
