/** Where the close of an access stands, and the steps that every way of finishing it shares. */
import { invalidRequest } from "../errors.ts";
import { newId } from "../session/operations.ts";
import type { Access, AccessOperation } from "../session/records.ts";
import type { Closed, CloseReservation } from "../session/reservations.ts";
import { saveOwnerOf, type Workspace } from "../session/workspace.ts";
import { type BlockingOperation, describeOperation, operationsOf } from "./blockers.ts";
import { removeAccess, removeDocument } from "./removal.ts";

interface Open {
  readonly documentId: string;
  readonly handle: string;
}

export type CloseStatus =
  | Closed
  | (Open & { readonly status: "blocked"; readonly operations: BlockingOperation[] })
  | (Open & { readonly status: "decision-required"; readonly decisions: ["save", "discard", "cancel"] });

export interface Cancelled {
  readonly status: "cancelled";
}

export function reserveClose(workspace: Workspace, access: Access): CloseReservation {
  const handle = newId("access-close");
  const reservation = { handle, access, previousState: access.state, documentWide: ownsWholeDocument(access) };
  access.state = "closing";
  access.closeHandle = handle;
  workspace.closeReservations.set(handle, reservation);
  return reservation;
}

/** A person's agents and audiences go with that person; an independent writer keeps the document open. */
function ownsWholeDocument(access: Access): boolean {
  const goesWithIt = (other: Access) =>
    other === access || other.inheritedSaveOwner === saveOwnerOf(access) || !other.actor.permissions.has("write");
  return access.actor.kind === "human" && [...access.document.actors.values()].every(goesWithIt);
}

export function requireCloseReservation(workspace: Workspace, handle: string): CloseReservation {
  const reservation = workspace.closeReservations.get(handle);
  if (!reservation) throw invalidRequest("Unknown close handle");
  return reservation;
}

/** Asked anew at every step, since the other accesses may leave while a close waits. */
export function closesDocument({ documentWide, access }: CloseReservation): boolean {
  return documentWide || access.document.actors.size === 1;
}

/** No writes and no new actors, until the close is finished or cancelled. */
export function freezeIfClosingDocument(reservation: CloseReservation): void {
  const { handle, access } = reservation;
  const { document } = access;
  if (!closesDocument(reservation) || document.admission === "closed" || document.closingFor?.handle === handle) return;
  document.admission = "quiescing";
  document.closingFor = { handle, since: Date.now() };
}

export function closeOperations({ documentWide, access }: CloseReservation): AccessOperation[] {
  return operationsOf(documentWide ? access.document.actors.values() : [access]);
}

/** Of a close that can't be finished without the caller. */
export function closeStatus(reservation: CloseReservation): CloseStatus {
  const open = { documentId: reservation.access.document.documentId, handle: reservation.handle };
  const operations = closeOperations(reservation).map(describeOperation);
  if (operations.length > 0) return { status: "blocked", ...open, operations };
  return { status: "decision-required", ...open, decisions: ["save", "discard", "cancel"] };
}

/** Lets others join the step for as long as it runs. */
export function whileInFlight(reservation: CloseReservation, step: Promise<Closed>): Promise<Closed> {
  reservation.inFlight = step.finally(() => delete reservation.inFlight);
  return reservation.inFlight;
}

/** Under the mutex, which the release holds too, so that an open of the same file finds either the session or a free lock. */
export async function finalizeClose(workspace: Workspace, reservation: CloseReservation): Promise<Closed> {
  const { access } = reservation;
  const { document } = access;
  if (workspace.accesses.has(access.token)) {
    if (closesDocument(reservation)) {
      await workspace.settings.ownership.release(document.ownershipLease);
      removeDocument(workspace, document);
    } else removeAccess(workspace, access);
  }
  return { status: "closed", documentId: document.documentId };
}
