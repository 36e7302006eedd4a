/** Lists the work that an access is doing on that access, so that a close can wait for it. */
import { randomUUID } from "node:crypto";
import { deferred } from "../../../shared/index.ts";
import { invalidRequest, translateSchedulerError } from "../errors.ts";
import { assertWritableOperation } from "./admission.ts";
import type { Access, AccessOperation } from "./records.ts";
import { requireAccess, saveOwnerOf, type Workspace } from "./workspace.ts";

export function newId(prefix: string): string {
  return `${prefix}:${randomUUID()}`;
}

export function startOperation(access: Access, operationId: string, cancellable = false): AccessOperation {
  if (access.operations.has(operationId)) throw invalidRequest("The operation id is already active");
  const operation = { operationId, abort: cancellable ? new AbortController() : undefined, completion: deferred() };
  access.operations.set(operationId, operation);
  return operation;
}

export function endOperation({ operations }: Access, operationId: string): void {
  operations.get(operationId)?.completion.resolve();
  operations.delete(operationId);
}

interface ActorOperation<T> {
  readonly operationId: string;
  readonly cancellable?: boolean;
  /** Checks the request on arrival, under the mutex, and throws to refuse it. */
  admit(access: Access): void;
  run(access: Access, signal: AbortSignal | undefined): T | Promise<T>;
}

export async function runActorOperation<T>(
  workspace: Workspace,
  accessToken: string,
  { operationId, cancellable, admit, run }: ActorOperation<T>,
): Promise<T> {
  const { access, abort } = await workspace.mutex.run(() => {
    const access = requireAccess(workspace, accessToken);
    admit(access);
    return { access, abort: startOperation(access, operationId, cancellable).abort };
  });
  try {
    return await run(access, abort?.signal);
  } finally {
    await workspace.mutex.run(() => endOperation(access, operationId));
  }
}

/**
 * Runs an operation that may change the document. It waits for its turn, and its actor owns the changes that it leaves
 * unsaved.
 */
export function runWrite<T>(
  workspace: Workspace,
  accessToken: string,
  write: { readonly operationId: string; admit?(access: Access): void; run(access: Access): T | Promise<T> },
): Promise<T> {
  const atTurn = async (access: Access) => {
    const { document } = access;
    const revisionBefore = document.revision;
    try {
      return await write.run(access);
    } finally {
      if (document.revision !== revisionBefore) {
        access.lastWrite = document.revision;
        document.pageVersions.attribute(revisionBefore, access.token);
        if (document.state.dirty) document.mutationOwner = saveOwnerOf(access);
      }
    }
  };
  return runActorOperation(workspace, accessToken, {
    operationId: write.operationId,
    admit: write.admit ?? ((access) => assertWritableOperation(workspace, access)),
    run: (access) => inTurn(workspace, access, () => atTurn(access)),
  });
}

/** Runs work after everything that was asked of the document before, if the access still exists by then. */
export async function coordinateDocumentMutation<T>(
  workspace: Workspace,
  accessToken: string,
  run: (access: Access) => T | Promise<T>,
): Promise<T> {
  // Writes acquire the mutex before they join the chain, so this does, too. Otherwise it would overtake earlier writes,
  // and might then wait for one of them.
  const access = await workspace.mutex.run(() => requireAccess(workspace, accessToken));
  return inTurn(workspace, access, () => run(requireAccess(workspace, accessToken)));
}

/** Joins the document's chain at once, for work that is already admitted or needs no admission. */
export async function inTurn<T>(workspace: Workspace, { document }: Access, run: () => T | Promise<T>): Promise<T> {
  try {
    return await workspace.chain.run(document.documentId, run);
  } catch (error) {
    throw translateSchedulerError(error);
  }
}

interface OwnedOperation<T> {
  /** The operation's id, which is unique within the access while it runs. */
  readonly operationId: string;
  readonly cancellable: boolean;
  /** Does the work. It gets a signal exactly when it is cancellable. */
  run(signal: AbortSignal | undefined): T | Promise<T>;
}

/** Runs work of the host, such as an export, beside the document's writes. */
export function runOwnedOperation<T>(workspace: Workspace, accessToken: string, owned: OwnedOperation<T>): Promise<T> {
  return runActorOperation(workspace, accessToken, {
    operationId: owned.operationId,
    cancellable: owned.cancellable,
    admit: (access) => assertWritableOperation(workspace, access),
    run: (_, signal) => owned.run(signal),
  });
}
