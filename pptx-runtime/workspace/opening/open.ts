/** Opens a file. It is loaded only once, however its path is spelled and however many callers ask at the same time. */

import type { DocumentIdentity, OwnershipLease } from "../../../machine/index.ts";
import { deferred, ended, errorCode } from "../../../shared/index.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import { assertFitWidth, assertPermission, assertWorkspaceAccepting } from "../session/admission.ts";
import { newId } from "../session/operations.ts";
import type { Actor, DocumentSession } from "../session/records.ts";
import type { PendingOpen } from "../session/reservations.ts";
import type { Workspace } from "../session/workspace.ts";
import { addAccess, attachActor, type OpenResult } from "./attach.ts";
import { loadDocument } from "./load.ts";

const MAX_ATTEMPTS = 3;

export interface OpenRequest {
  readonly path: string;
  readonly fitWidthPx: number;
}

interface Opener {
  readonly actor: Actor;
  readonly fitWidthPx: number;
}

export async function open(workspace: Workspace, actor: Actor, { path, fitWidthPx }: OpenRequest): Promise<OpenResult> {
  assertPermission(actor, "read");
  assertFitWidth(fitWidthPx);
  for (let attempt = 1; ; attempt++) {
    try {
      return await attemptOpen(workspace, path, { actor, fitWidthPx });
    } catch (cause) {
      if (!sourceChanged(cause)) throw cause;
      if (attempt < MAX_ATTEMPTS) continue;
      const message = "The source kept changing while it was being opened";
      throw new SlidesWorkspaceError("DOCUMENT_OPEN_FAILED", message, { cause });
    }
  }
}

function sourceChanged(failure: unknown): boolean {
  const code = errorCode((failure instanceof SlidesWorkspaceError && failure.cause) || failure);
  return code === "SOURCE_CHANGED" || code === "SOURCE_IDENTITY_CHANGED";
}

async function attemptOpen(workspace: Workspace, path: string, opener: Opener): Promise<OpenResult> {
  const identity = await workspace.settings.source.identify(path);
  const role = await workspace.mutex.run(() => chooseRole(workspace, identity.key));
  if (role.kind === "create") return createSession(workspace, identity, role.pending, opener);
  return attachActor(workspace, { document: await role.document, ...opener });
}

type Role =
  | { readonly kind: "join"; readonly document: DocumentSession | Promise<DocumentSession> }
  | { readonly kind: "create"; readonly pending: PendingOpen };

function chooseRole(workspace: Workspace, key: string): Role {
  assertWorkspaceAccepting(workspace);
  const document = workspace.documents.get(key) ?? workspace.pending.get(key)?.completion.promise;
  if (document) return { kind: "join", document };
  const pending: PendingOpen = {
    operationId: newId("pending-open"),
    completion: deferred(),
    settled: false,
    callOff: new AbortController(),
  };
  workspace.pending.set(key, pending);
  return { kind: "create", pending };
}

async function createSession(
  workspace: Workspace,
  identity: DocumentIdentity,
  pending: PendingOpen,
  opener: Opener,
): Promise<OpenResult> {
  const { settings, mutex } = workspace;
  const owner = { processId: process.pid, surface: settings.ownerSurface, actorId: opener.actor.actorId };
  const settle = () => {
    workspace.pending.delete(identity.key);
    pending.settled = true;
    return pending.completion;
  };
  let lease: OwnershipLease | undefined;
  try {
    lease = await settings.ownership.acquire(identity.key, owner);
    const document = await unlessCalledOff(pending, loadDocument(workspace, identity, lease));
    if (settings.persistenceFactory) document.persistence = await settings.persistenceFactory.create(document);
    return await mutex.run(() => {
      publishSession(workspace, document, pending);
      settle().resolve(document);
      return addAccess(workspace, { document, ...opener });
    });
  } catch (failure) {
    // The lease is released before the waiting callers hear of the failure: one that tries again needs it.
    if (lease) await ended(settings.ownership.release(lease));
    await mutex.run(() => settle().reject(failure));
    throw asOpenFailure(failure);
  }
}

/** Returns the loaded document, or fails as soon as a quiesce begins. A file on a slow drive must not delay a quit. */
function unlessCalledOff({ callOff: { signal } }: PendingOpen, loading: Promise<DocumentSession>) {
  const stopped = deferred<never>();
  const stop = () => stopped.reject(stoppedAccepting());
  signal.addEventListener("abort", stop);
  if (signal.aborted) stop();
  return Promise.race([loading, stopped.promise]);
}

function stoppedAccepting(): SlidesWorkspaceError {
  const message = "The workspace stopped accepting documents before open completed";
  return new SlidesWorkspaceError("WORKSPACE_QUIESCING", message);
}

function publishSession(workspace: Workspace, document: DocumentSession, { callOff }: PendingOpen): void {
  if (callOff.signal.aborted || workspace.admission !== "accepting") throw stoppedAccepting();
  if (document.persistence) workspace.durability.register(document.documentId, document.persistence.durability);
  workspace.documents.set(document.identity.key, document);
  workspace.documentsById.set(document.documentId, document);
}

function asOpenFailure(cause: unknown): SlidesWorkspaceError {
  if (cause instanceof SlidesWorkspaceError) return cause;
  const message = `The presentation could not be opened${describeOpenFailureCause(cause)}`;
  return new SlidesWorkspaceError("DOCUMENT_OPEN_FAILED", message, { cause });
}

function describeOpenFailureCause(failure: unknown): string {
  const text = failure instanceof Error ? [errorCode(failure), failure.message].filter(Boolean).join(": ") : "";
  return text && ` (${text})`;
}
