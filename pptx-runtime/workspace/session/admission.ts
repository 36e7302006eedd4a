/** The checks that a request must pass first. */
import { invalidRequest, SlidesWorkspaceError, staleRevisionMessage } from "../errors.ts";
import type { Access, Actor, DocumentSession, Permission } from "./records.ts";
import type { Workspace } from "./workspace.ts";

const REFUSALS: Record<Permission, string> = {
  read: "The actor cannot read documents",
  write: "The actor cannot mutate the document",
  save: "The actor cannot save the document",
  "manage-views": "The actor cannot attach views",
};

export function assertPermission(actor: Actor, permission: Permission): void {
  if (!actor.permissions.has(permission)) throw invalidRequest(REFUSALS[permission]);
}

export function assertFitWidth(fitWidthPx: number): void {
  if (!Number.isFinite(fitWidthPx) || fitWidthPx <= 0) throw invalidRequest("fitWidthPx must be positive");
}

export function assertWorkspaceAccepting({ admission }: Workspace): void {
  if (admission !== "accepting") throw new SlidesWorkspaceError("WORKSPACE_QUIESCING", `The workspace is ${admission}`);
}

export function assertAccessActive({ state }: Access): void {
  if (state !== "active") throw new SlidesWorkspaceError("ACCESS_CLOSING", "The actor access is closing");
}

export function assertDocumentAccepting(
  workspace: Workspace,
  document: DocumentSession,
  what = "a new operation",
): void {
  if (workspace.admission === "accepting" && document.admission === "accepting") return;
  const message = `The document is quiescing and cannot accept ${what}`;
  throw new SlidesWorkspaceError("DOCUMENT_NOT_ACCEPTING_WRITES", message);
}

/** Checks that an access may write. While a view edits the masters, only writes that name that view are admitted. */
export function assertWritableOperation(workspace: Workspace, access: Access, masterViewToken?: string): void {
  assertAccessActive(access);
  assertPermission(access.actor, "write");
  const lease = access.document.masterEditLease;
  if (lease && (lease.actorToken !== access.token || lease.viewToken !== masterViewToken)) {
    throw new SlidesWorkspaceError("MASTER_EDIT_ACTIVE", "The document has an active master edit lease");
  }
  if (!isAwaitedRun(workspace, access)) assertDocumentAccepting(workspace, access.document);
}

/** Tells whether a close or a quit is waiting for an agent's run, which may then still be completed. */
function isAwaitedRun({ admission, scheduler }: Workspace, { token, document }: Access): boolean {
  const isFreezing = admission !== "closed" && document.admission === "quiescing";
  return isFreezing && scheduler.isHeldByRun(document) && scheduler.exclusiveLease(document)?.ownerToken === token;
}

/**
 * Checks that an access may save. A save `besideRun` leaves out what an agent's run may yet take back, and needn't wait
 * for its end.
 */
export function assertSaveOperation(workspace: Workspace, access: Access, besideRun = false): void {
  assertAccessActive(access);
  assertPermission(access.actor, "save");
  if (access.document.masterEditLease) {
    const message = "The document has an active master edit lease and cannot be saved";
    throw new SlidesWorkspaceError("MASTER_EDIT_ACTIVE", message);
  }
  if (!besideRun || !workspace.scheduler.isHeldByRun(access.document)) assertNotHeld(workspace, access.document);
  assertDocumentAccepting(workspace, access.document);
}

export function assertNotHeld({ scheduler }: Workspace, document: DocumentSession): void {
  if (!scheduler.exclusiveLease(document)) return;
  const message = "The document is held by an exclusive transaction and cannot be saved";
  throw new SlidesWorkspaceError("DOCUMENT_BUSY", message);
}

/** Checks the document's revision, if the caller expects a certain one. */
export function assertExpectedRevision(document: DocumentSession, expected: number | undefined): void {
  if (expected === undefined) return;
  if (!Number.isSafeInteger(expected) || expected < 0) throw invalidRequest("Expected revision is invalid");
  assertCurrentRevision(document, expected);
}

export function assertCurrentRevision({ revision }: DocumentSession, expected: number): void {
  if (expected !== revision) throw new SlidesWorkspaceError("STALE_REVISION", staleRevisionMessage(expected, revision));
}
