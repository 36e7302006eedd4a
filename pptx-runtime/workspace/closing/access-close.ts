/**
 * Closing an access that shares its document only removes the access. Closing the one that the document is open for
 * closes the document, and may have to wait for running work or for the person's decision; so a close is a reservation
 * that its caller drives by a handle.
 */
import { ended, waitForAll } from "../../../shared/index.ts";
import type { PersistencePort } from "../../persistence/index.ts";
import { cancelCompoundsOf } from "../editing/runs.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import { noticeMissingFile } from "../saving/file-condition.ts";
import { inTurn } from "../session/operations.ts";
import type { Closed, CloseReservation } from "../session/reservations.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";
import { releaseMasterLease } from "../views/master-editing.ts";
import { abortOperations, type ContinueAction, completionsOf } from "./blockers.ts";
import {
  afterSaves,
  type Cancelled,
  type CloseStatus,
  closeOperations,
  closeStatus,
  closesDocument,
  endFreeze,
  finalizeClose,
  freezeIfClosingDocument,
  isClosed,
  requireCloseReservation,
  reserveClose,
  whileInFlight,
} from "./close-reservation.ts";

/** Begins the close of an access. A second call for the same access reports on the first close, and finishes nothing. */
export async function beginCloseAccess(
  workspace: Workspace,
  accessToken: string,
  _reason?: string,
): Promise<CloseStatus> {
  const access = await workspace.mutex.run(() => {
    const access = requireAccess(workspace, accessToken);
    if (access.document.masterEditLease?.actorToken === accessToken) releaseMasterLease(access.document);
    return access;
  });
  await cancelCompoundsOf(workspace, access);
  // Only a person's document is checked for a missing file: one that an agent's access leaves behind was the agent's
  // own to remove.
  if (access.actor.kind === "human") await noticeMissingFile(workspace, access.document);

  // The promise is wrapped in an object, so that the section under the mutex ends without waiting for the journal.
  const { status } = await workspace.mutex.run(async () => {
    const { closeHandle } = requireAccess(workspace, accessToken);
    const earlier = closeHandle === undefined ? undefined : workspace.closeReservations.get(closeHandle);
    const reservation = earlier ?? reserveClose(workspace, access);
    freezeIfClosingDocument(reservation);
    if (earlier || needsCaller(reservation)) return { status: closeStatus(reservation) };
    // This stays in the same section: when two accesses close at once, the second must find that it is the last.
    if (!closesDocument(reservation)) return { status: await finalizeClose(workspace, reservation) };
    return { status: whileInFlight(reservation, closeCleanDocument(workspace, reservation)) };
  });
  return status;
}

function needsCaller(reservation: CloseReservation): boolean {
  const wouldLoseChanges = closesDocument(reservation) && reservation.access.document.state.dirty;
  return wouldLoseChanges || closeOperations(reservation).length > 0;
}

async function closeCleanDocument(workspace: Workspace, reservation: CloseReservation): Promise<Closed> {
  await reservation.access.document.persistence?.writeCleanClose();
  return workspace.mutex.run(() => finalizeClose(workspace, reservation));
}

/** Waits for the operations that block a close, or cancels them, and then looks at it again. */
export async function continueAccessClose(
  workspace: Workspace,
  handle: string,
  action: ContinueAction,
): Promise<CloseStatus> {
  const reservation = requireCloseReservation(workspace, handle);
  if (reservation.decision) throw closing("已确认的关闭只能继续同一保存或丢弃决定");

  if (action.kind === "wait") {
    const { timeoutMs } = action;
    if (!Number.isFinite(timeoutMs) || timeoutMs < 0) throw invalidRequest("wait timeout must be non-negative");
    await waitForAll(completionsOf(closeOperations(reservation)), timeoutMs);
  } else if (action.kind === "cancel-operations") {
    const refusal = "is not an approved cancellable operation";
    const endings = await workspace.mutex.run(() =>
      isClosed(workspace, reservation)
        ? []
        : abortOperations(closeOperations(reservation), action.operationIds, refusal),
    );
    await Promise.all(endings);
  }

  let closedJournal: PersistencePort | undefined;
  const status = await workspace.mutex.run(() => {
    if (isClosed(workspace, reservation)) return finalizeClose(workspace, reservation);
    if (!workspace.closeReservations.has(handle)) throw invalidRequest("The close request was cancelled while waiting");
    if (reservation.decision) throw closing("关闭决定已确认，不能从等待链路继续关闭");
    freezeIfClosingDocument(reservation);
    if (needsCaller(reservation)) return closeStatus(reservation);
    if (closesDocument(reservation)) closedJournal = reservation.access.document.persistence;
    return finalizeClose(workspace, reservation);
  });
  // The close is final even if this record can't be written: the next start removes clean recovery data too.
  if (closedJournal) await ended(closedJournal.writeCleanClose());
  return status;
}

export function cancelAccessClose(workspace: Workspace, handle: string): Promise<Cancelled> {
  return workspace.mutex.run(() => {
    const reservation = requireCloseReservation(workspace, handle);
    const { access, previousState, inFlight, persisted, failure } = reservation;
    if (inFlight || persisted === "discarded" || failure?.closeFailure.canReturnToEditor === false) {
      throw closing("当前关闭阶段不能返回可写编辑");
    }
    access.state = previousState;
    delete access.closeHandle;
    endFreeze(workspace, reservation);
    workspace.closeReservations.delete(handle);
    return { status: "cancelled" };
  });
}

/**
 * Closes the access of a crashed page without saving or discarding its changes, so that these can still be recovered.
 */
export async function retainCrashRecoveryAndCloseAccess(workspace: Workspace, handle: string): Promise<Closed> {
  const reservation = await workspace.mutex.run(() => requireRetainingClose(workspace, handle));
  // The accesses that are closed as well may be writing, for which the document must stay locked.
  return inTurn(workspace, reservation.access, () =>
    afterSaves(workspace, reservation, () => finalizeClose(workspace, requireRetainingClose(workspace, handle))),
  );
}

function requireRetainingClose(workspace: Workspace, handle: string): CloseReservation {
  const reservation = requireCloseReservation(workspace, handle);
  if (reservation.previousState !== "crash-contained") {
    throw invalidRequest("Only a crash-contained access may close while retaining recovery");
  }
  if (reservation.access.operations.size > 0) throw closing("Active operations still block recovery close");
  return reservation;
}

function closing(message: string): SlidesWorkspaceError {
  return new SlidesWorkspaceError("ACCESS_CLOSING", message);
}
