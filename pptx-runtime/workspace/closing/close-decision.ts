/**
 * Carries out the person's answer to unsaved changes. A step that failed can be tried again, and skips what is done.
 */
import { CodedError } from "../../../shared/index.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import { discardChanges } from "../saving/discard.ts";
import { saveCaptured } from "../saving/save.ts";
import { captureSave } from "../saving/status.ts";
import { newId, runWrite } from "../session/operations.ts";
import type { Closed, CloseReservation } from "../session/reservations.ts";
import { requirePersistence, saveOwnerOf, type Workspace } from "../session/workspace.ts";
import { cancelAccessClose } from "./access-close.ts";
import { type CloseDecision, CloseOperationError, type CloseProgress } from "./close-operation-error.ts";
import {
  afterSaves,
  type Cancelled,
  closesDocument,
  finalizeClose,
  freezeIfClosingDocument,
  isClosed,
  requireCloseReservation,
  whileInFlight,
} from "./close-reservation.ts";

export async function resolveAccessClose(
  workspace: Workspace,
  handle: string,
  decision: CloseDecision | "cancel",
): Promise<Closed | Cancelled> {
  if (decision === "cancel") return cancelAccessClose(workspace, handle);
  const reservation = requireCloseReservation(workspace, handle);
  if ((reservation.decision ?? decision) !== decision) throw invalidRequest("关闭决定已确认，不能切换保存或丢弃");
  if (reservation.inFlight) return reservation.inFlight;
  if (reservation.failure?.closeFailure.retryable === false) throw reservation.failure;

  reservation.decision = decision;
  const step = runWrite(workspace, reservation.access.token, {
    operationId: newId(`access-close:${decision}`),
    admit: () => admitDecision(workspace, reservation, decision),
    run: () => completeAccessClose(workspace, reservation, decision),
  });
  return whileInFlight(reservation, step);
}

function admitDecision(workspace: Workspace, reservation: CloseReservation, decision: CloseDecision): void {
  const { access, handle } = reservation;
  if (access.state !== "closing" || !workspace.closeReservations.has(handle)) {
    throw new SlidesWorkspaceError("ACCESS_CLOSING", "The access close state changed");
  }
  if (decision === "save" && !access.actor.permissions.has("save")) {
    const cause = new CodedError("PERMISSION_DENIED", "当前访问者没有保存权限");
    reservation.failure = new CloseOperationError(cause, { decision, stage: "persist", outcome: "not-applied" });
    throw reservation.failure;
  }
  freezeIfClosingDocument(reservation);
}

/** Runs in the document's turn, so nobody changes the document meanwhile. */
async function completeAccessClose(
  workspace: Workspace,
  reservation: CloseReservation,
  decision: CloseDecision,
): Promise<Closed> {
  const { document } = reservation.access;
  let stage: CloseProgress["stage"] = "persist";
  try {
    // While this close waited for its turn, another may have closed the document and released its file.
    if (decision === "save" && !isClosed(workspace, reservation)) await persist(workspace, reservation, decision);
    // If other accesses keep the document open, its unsaved changes and its recovery data stay, too.
    const closed = await afterSaves(workspace, reservation, () => leaveUnlessLast(workspace, reservation));
    if (closed) return closed;
    if (decision === "discard") await persist(workspace, reservation, decision);
    stage = "clean-close";
    if (!reservation.cleanCloseWritten) await requirePersistence(document).writeCleanClose();
    reservation.cleanCloseWritten = true;
    stage = "release";
    return await workspace.mutex.run(() => finalizeClose(workspace, reservation));
  } catch (cause) {
    const outcome = reservation.persisted ?? "not-applied";
    reservation.failure = new CloseOperationError(cause, { decision, stage, outcome }, document.persistenceHealth);
    throw reservation.failure;
  }
}

/**
 * Removes the access if others keep the document open. Otherwise returns undefined and freezes the document, which
 * closes with the access. Called under the mutex.
 */
function leaveUnlessLast(workspace: Workspace, reservation: CloseReservation): Promise<Closed> | undefined {
  if (isClosed(workspace, reservation) || !closesDocument(reservation)) return finalizeClose(workspace, reservation);
  freezeIfClosingDocument(reservation);
  return undefined;
}

/** Saves or discards once, unless new changes have come since: a run can be cancelled even on a frozen document. */
async function persist(workspace: Workspace, reservation: CloseReservation, decision: CloseDecision): Promise<void> {
  const { access } = reservation;
  const { document } = access;
  if (reservation.persisted && !document.state.dirty) return;
  if (decision === "discard") await discardChanges(workspace, document);
  else await saveCaptured(workspace, captureSave(document, saveOwnerOf(access)));
  reservation.persisted = decision === "discard" ? "discarded" : "saved";
  delete reservation.cleanCloseWritten;
}
