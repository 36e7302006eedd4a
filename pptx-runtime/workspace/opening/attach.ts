/** Gives an actor an access to a document that is open. */
import { compact } from "../../../shared/index.ts";
import { pagesOf } from "../editing/known-pages.ts";
import { textsKnownAt } from "../editing/page-texts.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import { assertFitWidth, assertPermission, assertWorkspaceAccepting } from "../session/admission.ts";
import { newId } from "../session/operations.ts";
import type { Access, Actor, DocumentSession } from "../session/records.ts";
import { requireAccess, saveOwnerOf, type Workspace } from "../session/workspace.ts";

export interface OpenResult {
  readonly documentId: string;
  readonly accessToken: string;
  readonly slideCount: number;
}

type NewAccess = Pick<Access, "document" | "actor" | "fitWidthPx" | "inheritedSaveOwner" | "knownTexts" | "knownPages">;

export function attachActor(workspace: Workspace, newAccess: NewAccess): Promise<OpenResult> {
  return workspace.mutex.run(() => {
    assertWorkspaceAccepting(workspace);
    if (newAccess.document.admission !== "accepting") reclaimFromAbandonedClose(workspace, newAccess.document);
    return addAccess(workspace, newAccess);
  });
}

/** Gives an agent or an audience access to the document that a person has open. They save in that person's name. */
export async function attachActorToAccess(
  workspace: Workspace,
  sourceToken: string,
  actor: Actor,
  ownFitWidthPx?: number,
): Promise<OpenResult> {
  assertPermission(actor, "read");
  return workspace.mutex.run(() => {
    assertWorkspaceAccepting(workspace);
    const source = requireAccess(workspace, sourceToken);
    const { document } = source;
    if (source.state !== "active" || document.admission !== "accepting") {
      const message = "The source document is not accepting another actor";
      throw new SlidesWorkspaceError("DOCUMENT_NOT_ACCEPTING_WRITES", message);
    }
    const fitWidthPx = ownFitWidthPx ?? source.fitWidthPx;
    assertFitWidth(fitWidthPx);
    const { state } = document;
    const known = actor.kind === "agent" && { knownTexts: textsKnownAt(state), knownPages: pagesOf(state) };
    const inherited = { inheritedSaveOwner: saveOwnerOf(source) };
    return addAccess(workspace, { document, actor, fitWidthPx, ...compact(inherited), ...known });
  });
}

/** Adds an access to a document. Called under the mutex. */
export function addAccess(workspace: Workspace, newAccess: NewAccess): OpenResult {
  const access = compact<Access>({ token: newId("access"), ...newAccess, state: "active", operations: new Map() });
  const { document, token } = access;
  document.actors.set(token, access);
  workspace.accesses.set(token, access);
  return { documentId: document.documentId, accessToken: token, slideCount: document.state.opened.deck.slides.length };
}

/**
 * Frees a document from an abandoned close, which would otherwise lock the file for good. The access that was to be
 * closed stays "closing".
 */
function reclaimFromAbandonedClose(workspace: Workspace, document: DocumentSession): void {
  if (document.admission !== "quiescing" || isCloseAlive(workspace, document)) {
    throw new SlidesWorkspaceError("DOCUMENT_NOT_ACCEPTING_WRITES", "The document is not accepting new access");
  }
  if (document.closingFor) workspace.closeReservations.delete(document.closingFor.handle);
  delete document.closingFor;
  document.admission = "accepting";
}

function isCloseAlive({ closeReservations, settings }: Workspace, { closingFor }: DocumentSession): boolean {
  const reservation = closingFor && closeReservations.get(closingFor.handle);
  if (!reservation) return false;
  // If a decision is being carried out, the document will close, even under actors that have attached meanwhile.
  return reservation.inFlight !== undefined || Date.now() - closingFor.since <= settings.staleQuiesceMs;
}
