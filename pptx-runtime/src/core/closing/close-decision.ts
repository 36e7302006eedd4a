/** Carries out the user's answer to unsaved changes. A step that failed can be tried again, and skips what is done. */
import { CodedError } from "../../../../shared/index.ts";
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
  type Cancelled,
  closesDocument,
  finalizeClose,
  freezeIfClosingDocument,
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

async function completeAccessClose(
  workspace: Workspace,
  reservation: CloseReservation,
  decision: CloseDecision,
): Promise<Closed> {
  const { access } = reservation;
  const { document } = access;
  let stage: CloseProgress["stage"] = "persist";
  try {
    // Another close may have taken the document, and given up its file, while this one waited for its turn.
    if (document.admission !== "closed") {
      reservation.persisted ??= await persist(workspace, reservation, decision);
      stage = "clean-close";
      await sealRecovery(reservation);
    }
    stage = "release";
    return await workspace.mutex.run(() => finalizeClose(workspace, reservation));
  } catch (cause) {
    const outcome = reservation.persisted ?? "not-applied";
    reservation.failure = new CloseOperationError(cause, { decision, stage, outcome }, document.persistenceHealth);
    throw reservation.failure;
  }
}

async function persist(workspace: Workspace, { access }: CloseReservation, decision: CloseDecision) {
  if (decision === "discard") {
    await discardChanges(workspace, access.document);
    return "discarded";
  }
  await saveCaptured(workspace, captureSave(access.document, saveOwnerOf(access)));
  return "saved";
}

/** A document that stays open for others still needs its recovery data. */
async function sealRecovery(reservation: CloseReservation): Promise<void> {
  if (reservation.cleanCloseWritten || !closesDocument(reservation)) return;
  freezeIfClosingDocument(reservation);
  await requirePersistence(reservation.access.document).writeCleanClose();
  reservation.cleanCloseWritten = true;
}
