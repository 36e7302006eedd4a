/**
 * Shuts down a workspace that a quiesce has prepared: completes every document's recovery data, commits, and releases
 * the files. If this fails before the commit, nothing has changed. After the commit, another call continues with the
 * step that failed.
 */
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import type { QuiesceReservation, Shutdown } from "../session/reservations.ts";
import type { Workspace } from "../session/workspace.ts";
import { frozenDocuments, quiesceStatus } from "./quiesce.ts";
import { removeDocument } from "./removal.ts";

export async function shutdown(workspace: Workspace, permit: string): Promise<void> {
  const existing = workspace.shutdown;
  if (existing && existing.permit !== permit) throw invalidRequest("Another shutdown permit owns cleanup");
  if (existing?.completed || existing?.inFlight) return existing.inFlight;
  const reservation = [...workspace.quiesceReservations.values()].find((candidate) => candidate.permit === permit);
  if (!reservation) throw invalidRequest("The quiesce permit is invalid or consumed");

  workspace.shutdown ??= { permit, committed: false, completed: false, cleanDocuments: new Set(), remainingLeases: [] };
  const progress = workspace.shutdown;
  progress.inFlight = runShutdown(workspace, reservation, progress).finally(() => delete progress.inFlight);
  return progress.inFlight;
}

/** Tells whether the shutdown has committed. From then on, editing can't be resumed. */
export function isShutdownCommitted(workspace: Workspace, permit: string): boolean {
  return workspace.shutdown?.permit === permit && workspace.shutdown.committed;
}

async function runShutdown(workspace: Workspace, reservation: QuiesceReservation, progress: Shutdown): Promise<void> {
  if (!progress.committed) {
    await workspace.mutex.run(() => assertReady(workspace, reservation, "The workspace is not ready to shut down"));
    await sealRecoveryData(reservation, progress);
    await workspace.mutex.run(() => commit(workspace, reservation, progress));
  }
  for (const lease of [...progress.remainingLeases]) {
    await workspace.settings.ownership.release(lease);
    progress.remainingLeases.shift();
  }
  workspace.quiesceReservations.clear();
  progress.completed = true;
}

/**
 * Checks that no document is open that this quiesce never froze. The cancel of another quiesce may have admitted one,
 * on whose changes nobody has decided.
 */
function assertReady({ documents, pending }: Workspace, reservation: QuiesceReservation, refusal: string): void {
  const coversAll = pending.size === 0 && frozenDocuments(reservation).length === documents.size;
  if (!coversAll || quiesceStatus(reservation).status !== "ready") {
    throw new SlidesWorkspaceError("WORKSPACE_QUIESCING", refusal);
  }
}

async function sealRecoveryData(reservation: QuiesceReservation, { cleanDocuments }: Shutdown): Promise<void> {
  for (const { documentId, persistence } of frozenDocuments(reservation)) {
    if (cleanDocuments.has(documentId)) continue;
    await persistence?.writeCleanClose();
    cleanDocuments.add(documentId);
  }
}

function commit(workspace: Workspace, reservation: QuiesceReservation, progress: Shutdown): void {
  if (!workspace.quiesceReservations.has(reservation.handle)) {
    throw invalidRequest("The quiesce permit was already consumed");
  }
  assertReady(workspace, reservation, "The workspace stopped being ready");
  reservation.consumed = true;
  workspace.admission = "closed";
  for (const document of frozenDocuments(reservation)) {
    removeDocument(workspace, document);
    progress.remainingLeases.push(document.ownershipLease);
  }
  progress.committed = true;
}
