import type { VisualObject } from "../../../shared/workbook/index.ts";
import type { WorkbookPlan } from "../plans/index.ts";
import type { EngineSheet, EngineSnapshot } from "./snapshot.ts";

/** A plan that was found to fit, and the sheets that it leaves. It is only handed on to `apply`. */
interface PlannedTransaction {
  readonly from: EngineSnapshot;
  readonly sheets: readonly EngineSheet[];
}

export interface WorkbookSessionEngine {
  getSnapshot(): EngineSnapshot;
  /** Throws, with a text for whoever made the plan, when the workbook can't take it. */
  plan(plan: WorkbookPlan): PlannedTransaction;
  apply(transaction: PlannedTransaction): { readonly revision: number };
  /** Takes the last applied plan back. */
  undo(): { readonly revision: number };
  /** By its chart's path, or by its id. */
  findVisual(key: string): VisualObject | undefined;
  replaceVisual(key: string, visual: VisualObject): void;
}
