/** The state of a binding's run, and all ways in which it ends. */
import { ended } from "../../../shared/index.ts";
import { LiveMcpSessionError } from "../errors.ts";
import { recordOperationReceipt } from "../mutation-receipt.ts";
import { publishEditing } from "./editing-indicator.ts";
import {
  type Adapter,
  type Binding,
  type EndReason,
  type FinishedRun,
  isAccessGone,
  type RunState,
} from "./records.ts";

export function runStateOf({ activeRun, lastRun }: Binding): RunState {
  if (activeRun) return { status: "active", runId: activeRun.runId, deadline: activeRun.deadline };
  return lastRun ?? { status: "idle" };
}

/**
 * Throws until the agent has confirmed that it knows of a rollback. Otherwise, it would continue from edits that no
 * longer exist.
 */
export function assertRollbackAcknowledged({ lastRun }: Binding): void {
  if (lastRun?.status !== "rolled_back" || !lastRun.acknowledgementRequired) return;
  throw new LiveMcpSessionError(
    "RUN_ROLLED_BACK",
    `AI run ${lastRun.runId} was rolled back (${lastRun.reason}). Re-read the current deck, then begin_ai_run with acknowledgeRollback:true and the current expectedRevision before further writes.`,
  );
}

export function settleRun(adapter: Adapter, binding: Binding, outcome: FinishedRun): void {
  if (binding.activeRun?.runId !== outcome.runId) return;
  clearTimeout(binding.activeRun.timer);
  delete binding.activeRun;
  binding.lastRun = outcome;
  binding.editingRun = false;
  publishEditing(adapter, binding);
}

/** Updates the binding's run, since the workspace ends it when the document is closed or the program quits. */
export function reconcileRun(adapter: Adapter, binding: Binding): void {
  const outcome = binding.activeRun && endedOutcome(adapter, binding, binding.activeRun.runId);
  if (outcome) settleRun(adapter, binding, outcome);
}

function endedOutcome({ workspace }: Adapter, { accessToken }: Binding, runId: string): FinishedRun | undefined {
  try {
    if (workspace.ownsExclusiveRun(accessToken, runId)) return undefined;
    const settled = workspace.settledExclusiveRun(accessToken, runId);
    if (settled?.status === "committed") return { status: "committed", runId };
    return rolledBack(runId, settled?.reason ?? "client-crash");
  } catch (error) {
    if (isAccessGone(error)) return rolledBack(runId, "client-crash");
    throw error;
  }
}

function rolledBack(runId: string, reason: string): FinishedRun {
  return { status: "rolled_back", runId, reason, acknowledgementRequired: reason !== "cancel" };
}

/** Returns the id of the AI snapshot that holds the state before the run, if the run has changed something. */
export async function commitActiveRun(adapter: Adapter, binding: Binding, runId: string, expectedRevision?: number) {
  const { documentId, revisionAtCommit, stateId, snapshotId } = await adapter.workspace.commitExclusiveRun(
    binding.accessToken,
    runId,
    expectedRevision,
  );
  const outcome = { runId, status: "committed" } as const;
  recordOperationReceipt({ documentId, revisionAfter: revisionAtCommit, stateId, operation: "commit_ai_run", outcome });
  settleRun(adapter, binding, outcome);
  return snapshotId;
}

/** Ends the active run, if there is one, without its agent. A run that should be kept but can't be is rolled back. */
export async function endRun(adapter: Adapter, binding: Binding, reason: EndReason): Promise<void> {
  reconcileRun(adapter, binding);
  const { activeRun, keepsRuns } = binding;
  if (activeRun && keepsRuns) await ended(commitActiveRun(adapter, binding, activeRun.runId));
  await rollBackRun(adapter, binding, reason);
}

/** Rolls back the active run, if there is one. */
export async function rollBackRun(
  adapter: Adapter,
  binding: Binding,
  reason: EndReason,
  expectedRevision?: number,
): Promise<void> {
  reconcileRun(adapter, binding);
  const run = binding.activeRun;
  if (!run) return;
  const { runId } = run;
  try {
    const { documentId, revisionAfter, stateId } = await adapter.workspace.cancelExclusiveRun(
      binding.accessToken,
      runId,
      reason,
      expectedRevision,
    );
    const outcome = { runId, status: "rolled_back", reason };
    recordOperationReceipt({ documentId, revisionAfter, stateId, operation: "cancel_ai_run", outcome });
    settleRun(adapter, binding, rolledBack(runId, reason));
  } catch (error) {
    reconcileRun(adapter, binding);
    if (binding.activeRun === run) throw error;
  }
}
