/**
 * Runs reserve a document for a binding, whichever of its capabilities writes. Each ends as a single undo step, or
 * without one.
 */
import { randomUUID } from "node:crypto";
import { clamp, compact } from "../../../shared/index.ts";
import { inBackground } from "../background-timer.ts";
import { LiveMcpSessionError } from "../errors.ts";
import { recordOperationReceipt } from "../mutation-receipt.ts";
import { authorize } from "./authorize.ts";
import { publishEditing, whileEditing } from "./editing-indicator.ts";
import { snapshotOf } from "./reads.ts";
import { type Adapter, type Binding, type DeckSnapshot, MIN_GRANT_MS } from "./records.ts";
import { assertRollbackAcknowledged, commitActiveRun, endRun, rollBackRun } from "./run-state.ts";
import { assertCurrentRevision, assertRevisionForm } from "./writes.ts";

interface BeginRunRequest {
  readonly expectedRevision: number;
  readonly timeoutMs?: number;
  readonly acknowledgeRollback?: boolean;
}

interface RunResult {
  readonly runId: string;
  readonly snapshot: DeckSnapshot;
  /** The id of the AI snapshot that holds the state before the run. Set if the commit changed something. */
  readonly snapshotId?: number;
}

export async function beginRun(adapter: Adapter, capability: string, request: BeginRunRequest): Promise<RunResult> {
  const { expectedRevision, timeoutMs = adapter.defaultRunTimeoutMs } = request;
  assertRevisionForm(expectedRevision);
  const binding = authorize(adapter, capability);
  if (!request.acknowledgeRollback) assertRollbackAcknowledged(binding);
  if (binding.activeRun) {
    throw new LiveMcpSessionError("RUN_ALREADY_ACTIVE", "This document binding already owns an AI run");
  }
  const runId = `run:${randomUUID()}`;
  const lease = await adapter.workspace.beginExclusiveRun(binding.accessToken, { runId, expectedRevision });
  recordOperationReceipt({
    documentId: lease.documentId,
    revisionAfter: lease.revisionAtStart,
    stateId: lease.stateIdAtStart,
    operation: "begin_ai_run",
    outcome: { runId, status: "active" },
  });
  const grantedMs = clamp(timeoutMs, MIN_GRANT_MS, adapter.maxRunTimeoutMs);
  const timer = inBackground(grantedMs, () => timeOut(adapter, binding));
  binding.activeRun = { runId, timer, deadline: adapter.now() + grantedMs };
  delete binding.lastRun;
  binding.editingRun = true;
  publishEditing(adapter, binding);
  return { runId, snapshot: snapshotOf(adapter, binding) };
}

/** Commits a run. If that fails, it stays active. */
export async function commitRun(adapter: Adapter, capability: string, expectedRevision: number): Promise<RunResult> {
  const { binding, runId } = runToDecide(adapter, capability, expectedRevision);
  const snapshotId = await whileEditing(adapter, binding, () =>
    commitActiveRun(adapter, binding, runId, expectedRevision),
  );
  return compact({ runId, snapshot: snapshotOf(adapter, binding), snapshotId });
}

export async function cancelRun(adapter: Adapter, capability: string, expectedRevision: number): Promise<RunResult> {
  const { binding, runId } = runToDecide(adapter, capability, expectedRevision);
  await whileEditing(adapter, binding, () => rollBackRun(adapter, binding, "cancel", expectedRevision));
  // Another agent of the binding may have committed the run while this cancel waited for its turn.
  if (binding.lastRun?.status === "committed") throw runNotActive();
  return { runId, snapshot: snapshotOf(adapter, binding) };
}

function runToDecide(adapter: Adapter, capability: string, expectedRevision: number) {
  assertRevisionForm(expectedRevision);
  const binding = authorize(adapter, capability);
  assertCurrentRevision(adapter, binding, expectedRevision);
  assertRollbackAcknowledged(binding);
  if (!binding.activeRun) throw runNotActive();
  return { binding, runId: binding.activeRun.runId };
}

function runNotActive(): LiveMcpSessionError {
  return new LiveMcpSessionError("RUN_NOT_ACTIVE", "This document binding does not own an AI run");
}

/** Ends a run whose time is up. A failure isn't retried, and the indicator is switched off in any case. */
async function timeOut(adapter: Adapter, binding: Binding): Promise<void> {
  binding.editingRun = false;
  await endRun(adapter, binding, "timeout").finally(() => publishEditing(adapter, binding));
}
