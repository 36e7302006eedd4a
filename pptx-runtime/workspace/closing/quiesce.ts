/**
 * Freezes the whole workspace before the program quits: running work is waited for or cancelled, and every dirty
 * document is saved or discarded. The result is a permit to shut down. Until then, the quiesce can be cancelled.
 */
import { ended, waitForAll } from "../../../shared/index.ts";
import { cancelCompoundsOf } from "../editing/runs.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import { discardChanges } from "../saving/discard.ts";
import { noticeMissingFile } from "../saving/file-condition.ts";
import { saveCaptured } from "../saving/save.ts";
import { captureSave } from "../saving/status.ts";
import { newId } from "../session/operations.ts";
import type { Access, DocumentSession } from "../session/records.ts";
import type { QuiesceReservation } from "../session/reservations.ts";
import type { Workspace } from "../session/workspace.ts";
import { releaseMasterLease } from "../views/master-editing.ts";
import {
  abortOperations,
  type BlockingOperation,
  type ContinueAction,
  completionsOf,
  describeOperation,
  operationsOf,
} from "./blockers.ts";
import type { CloseDecision } from "./close-operation-error.ts";
import type { Cancelled } from "./close-reservation.ts";

const MAX_WAIT_MS = 60_000;

export type QuiesceStatus =
  | { readonly status: "blocked"; readonly handle: string; readonly operations: BlockingOperation[] }
  | { readonly status: "decision-required"; readonly handle: string; readonly dirtyDocumentIds: string[] }
  | { readonly status: "ready"; readonly handle: string; readonly permit: string };

export interface QuiesceDecision {
  readonly documentId: string;
  readonly decision: CloseDecision;
}

/** Begins a quiesce. Compound operations never block it: they are rolled back. */
export async function beginQuiesce(workspace: Workspace): Promise<QuiesceStatus> {
  const reservation = await workspace.mutex.run(() => freezeWorkspace(workspace));
  try {
    for (const access of accessesOf(reservation)) await cancelCompoundsOf(workspace, access);
    for (const document of frozenDocuments(reservation)) {
      if ([...document.actors.values()].some(({ actor }) => actor.kind === "human"))
        await noticeMissingFile(workspace, document);
    }
  } catch (failure) {
    // The caller never learns the handle, so nobody else could end the freeze.
    await ended(cancelQuiesce(workspace, reservation.handle));
    throw failure;
  }
  return workspace.mutex.run(() => quiesceStatus(reservation));
}

function freezeWorkspace(workspace: Workspace): QuiesceReservation {
  if (workspace.admission === "closed") {
    throw new SlidesWorkspaceError("WORKSPACE_QUIESCING", "The workspace is closed");
  }
  workspace.admission = "quiescing";
  const reservation: QuiesceReservation = {
    handle: newId("quiesce"),
    permit: newId("quiesce-permit"),
    consumed: false,
    frozen: [...workspace.documents.values()],
    pending: [...workspace.pending.values()],
    approvedCancellableOperations: new Set(),
  };
  workspace.quiesceReservations.set(reservation.handle, reservation);
  for (const { callOff } of reservation.pending) callOff.abort();
  for (const document of reservation.frozen) {
    document.quiesceEpoch = reservation.handle;
    document.admission = "quiescing";
    releaseMasterLease(document);
  }
  approveCancellable(reservation);
  return reservation;
}

function approveCancellable(reservation: QuiesceReservation): void {
  for (const { operationId, abort } of operationsOf(accessesOf(reservation))) {
    if (abort) reservation.approvedCancellableOperations.add(operationId);
  }
}

/**
 * The status of a quiesce. Called under the mutex. Operations that it reports as cancellable may be cancelled from then
 * on.
 */
export function quiesceStatus(reservation: QuiesceReservation): QuiesceStatus {
  const { handle, permit } = reservation;
  const operations = [...unsettledOpens(reservation), ...operationsOf(accessesOf(reservation)).map(describeOperation)];
  approveCancellable(reservation);
  if (operations.length > 0) return { status: "blocked", handle, operations };
  const dirtyDocumentIds = dirtyDocuments(reservation).map(({ documentId }) => documentId);
  if (dirtyDocumentIds.length > 0) return { status: "decision-required", handle, dirtyDocumentIds };
  return { status: "ready", handle, permit };
}

export async function continueQuiesce(
  workspace: Workspace,
  handle: string,
  action: ContinueAction,
): Promise<QuiesceStatus> {
  const reservation = requireQuiesceReservation(workspace, handle);
  const running = () => operationsOf(accessesOf(reservation));
  if (action.kind === "wait") {
    if (!(action.timeoutMs >= 0 && action.timeoutMs <= MAX_WAIT_MS)) {
      throw invalidRequest(`wait timeout must be between 0 and ${MAX_WAIT_MS} milliseconds`);
    }
    const opens = unsettledOpens(reservation).map(({ done }) => done);
    await waitForAll([...opens, ...completionsOf(running())], action.timeoutMs);
  } else if (action.kind === "cancel-operations") {
    const ids = action.operationIds;
    const approved = new Set(ids.filter((id) => reservation.approvedCancellableOperations.has(id)));
    if (ids.length === 0 || approved.size < ids.length) {
      throw invalidRequest("Only operations advertised as cancellable may be cancelled");
    }
    await Promise.all(await workspace.mutex.run(() => abortOperations(running(), ids, "is no longer cancellable")));
  }
  return currentStatus(workspace, handle);
}

/**
 * Saves or discards the dirty documents one by one. If one fails, or the quiesce is cancelled meanwhile, those before
 * it are done and the others stay dirty.
 */
export async function resolveQuiesce(
  workspace: Workspace,
  handle: string,
  decisions: readonly QuiesceDecision[],
): Promise<QuiesceStatus> {
  const dirty = dirtyDocuments(requireQuiesceReservation(workspace, handle));
  const decisionFor = new Map(decisions.map(({ documentId, decision }) => [documentId, decision]));
  if (decisions.length !== dirty.length || !dirty.every(({ documentId }) => decisionFor.has(documentId))) {
    throw invalidRequest("Quiesce decisions must cover every dirty document exactly once");
  }
  for (const document of dirty) {
    // This runs in the document's turn, since a cancel may admit edits at any moment, and a close may come first.
    await workspace.chain.run(document.documentId, async () => {
      requireQuiesceReservation(workspace, handle);
      if (document.admission === "closed" || !document.state.dirty) return;
      if (decisionFor.get(document.documentId) === "discard") await discardChanges(workspace, document);
      else await saveCaptured(workspace, captureSave(document, document.mutationOwner));
    });
  }
  return currentStatus(workspace, handle);
}

/** Ends a quiesce. Documents that a later quiesce has frozen again, or that the close of an access holds, stay frozen. */
export function cancelQuiesce(workspace: Workspace, handle: string): Promise<Cancelled> {
  return workspace.mutex.run(() => {
    const reservation = workspace.quiesceReservations.get(handle);
    if (!reservation) throw invalidRequest("Unknown quiesce handle");
    const { shutdown } = workspace;
    if (shutdown?.inFlight || shutdown?.committed) {
      throw new SlidesWorkspaceError("WORKSPACE_QUIESCING", "Shutdown is committing or already committed");
    }
    if (shutdown?.permit === reservation.permit) delete workspace.shutdown;
    for (const document of frozenDocuments(reservation)) {
      if (document.quiesceEpoch !== handle) continue;
      delete document.quiesceEpoch;
      if (!document.closingFor) document.admission = "accepting";
    }
    workspace.admission = "accepting";
    workspace.quiesceReservations.delete(handle);
    return { status: "cancelled" };
  });
}

/**
 * The documents that the quiesce has frozen, without those closed since: their leases are released, and their changes
 * were decided on.
 */
export function frozenDocuments({ frozen }: QuiesceReservation): DocumentSession[] {
  return frozen.filter(({ admission }) => admission !== "closed");
}

function dirtyDocuments(reservation: QuiesceReservation): DocumentSession[] {
  return frozenDocuments(reservation).filter(({ state }) => state.dirty);
}

function accessesOf({ frozen }: QuiesceReservation): Access[] {
  return frozen.flatMap(({ actors }) => [...actors.values()]);
}

function unsettledOpens({ pending }: QuiesceReservation): BlockingOperation[] {
  return pending
    .filter(({ settled }) => !settled)
    .map(({ operationId, completion }) => ({ operationId, cancellable: false, done: ended(completion.promise) }));
}

function requireQuiesceReservation(workspace: Workspace, handle: string): QuiesceReservation {
  const reservation = workspace.quiesceReservations.get(handle);
  if (!reservation || reservation.consumed) throw invalidRequest("Unknown or consumed quiesce handle");
  return reservation;
}

function currentStatus(workspace: Workspace, handle: string): Promise<QuiesceStatus> {
  return workspace.mutex.run(() => quiesceStatus(requireQuiesceReservation(workspace, handle)));
}
