import type { IUndoRedoItem } from "@univerjs/core";
import { z } from "zod";
import { AsyncMutex, errorMessage } from "../../../../shared/index.ts";
import { type WorkbookOperation, workbookOperationSchema } from "../../../../shared/workbook/index.ts";
import { historyOf, MAX_HISTORY_STEPS } from "../../grid/index.ts";
import { MOVES_CELLS } from "../../plans/index.ts";
import { carryOutPlan, type PlanSurface } from "../propose.ts";
import type { PlanOutcome } from "../tool-host.ts";

export interface QueuedPlan {
  readonly operations: readonly unknown[];
  readonly summary: string;
  /** The workbook's revision when the plan was made. */
  readonly expectedRevision?: number;
  /** The host's permission to write. Absent for the view's own plans. */
  readonly capability?: string;
  readonly operationId?: string;
  /**
   * Checks the plan again after earlier plans were carried out and the person has finished typing. Returns the reason
   * for a refusal.
   */
  readonly refusal?: (operations: readonly WorkbookOperation[]) => Promise<string | undefined>;
}

/** Carries out plans one after the other. */
export interface AgentQueue {
  readonly revision: number;
  /** Sets the revision that the host has counted. Each workbook has its own. */
  startAt(revision: number): void;
  enqueueXlsxPlan(plan: QueuedPlan): Promise<PlanOutcome>;
  /** The summaries of plans that the person has undone since the last call. */
  takenBack(): string[];
  /** Whether an undo step is that of a plan. */
  hasMade(step: IUndoRedoItem): boolean;
}

export const CELLS_MOVED =
  "Rows, columns or cells have moved since you last read this workbook — read it again and propose the plan anew.";

const operationsSchema = z.array(workbookOperationSchema).min(1);

export function createAgentQueue(surface: PlanSurface, isCapable: (capability: string) => boolean): AgentQueue {
  const turns = new AsyncMutex();
  let revision = 0;
  let lastMove = 0;
  let steps: { readonly step: IUndoRedoItem; readonly summary: string }[] = [];

  async function carryOut({
    operations: sent,
    summary,
    expectedRevision,
    capability,
    refusal,
  }: QueuedPlan): Promise<PlanOutcome> {
    const refuse = (code: string, message: string): PlanOutcome => ({ ok: false, revision, code, message });
    if (capability !== undefined && !isCapable(capability))
      return refuse(
        "XLSX_CAPABILITY_STALE",
        "The workbook was opened anew since this request was made — read it again.",
      );
    const parsed = operationsSchema.safeParse(sent);
    if (!parsed.success) return refuse("XLSX_OPERATIONS_INVALID", z.prettifyError(parsed.error));
    if (expectedRevision !== undefined && expectedRevision < lastMove)
      return refuse("XLSX_REVISION_STALE", CELLS_MOVED);
    const result = await carryOutPlan(surface, { operations: parsed.data, summary }, revision, refusal);
    if (!result.ok && !result.isPartial) return refuse("XLSX_PLAN_REFUSED", result.message);
    revision++;
    if (parsed.data.some(({ op }) => MOVES_CELLS.test(op))) lastMove = revision;
    if (!result.ok)
      return { ok: false, revision, code: "XLSX_PLAN_FAILED", message: result.message, partiallyApplied: true };
    const { changes, created, warnings, step } = result;
    if (step) steps = [...steps, { step, summary }].slice(-MAX_HISTORY_STEPS);
    return { ok: true, revision, changes, created, warnings };
  }

  return {
    get revision() {
      return revision;
    },
    startAt(first) {
      if (first < revision) lastMove = 0;
      revision = first;
    },
    takenBack() {
      const runtime = surface.view.gridRef.current;
      const history = runtime && historyOf(runtime);
      const undone = steps.filter(({ step }) => history?.isUndone(step));
      steps = steps.filter((step) => !undone.includes(step));
      return undone.map(({ summary }) => summary);
    },
    hasMade: (made) => steps.some(({ step }) => step === made),
    enqueueXlsxPlan: (plan) =>
      turns.run(() =>
        carryOut(plan).catch((error: unknown) => ({
          ok: false,
          revision,
          code: "XLSX_PLAN_FAILED",
          message: errorMessage(error),
        })),
      ),
  };
}
