/** Lists the operations that block a close or a quiesce, and what a caller can do about them. */
import { invalidRequest } from "../errors.ts";
import type { Access, AccessOperation } from "../session/records.ts";

export interface BlockingOperation {
  readonly operationId: string;
  readonly cancellable: boolean;
  /** Resolves when the operation has ended, and never rejects. */
  readonly done: Promise<void>;
}

export type ContinueAction =
  | { readonly kind: "wait"; readonly timeoutMs: number }
  | { readonly kind: "cancel-operations"; readonly operationIds: readonly string[] }
  | { readonly kind: "reevaluate" };

export function operationsOf(accesses: Iterable<Access>): AccessOperation[] {
  return [...accesses].flatMap(({ operations }) => [...operations.values()]);
}

export function describeOperation({ operationId, abort, completion }: AccessOperation): BlockingOperation {
  return { operationId, cancellable: abort !== undefined, done: completion.promise };
}

export function completionsOf(operations: readonly AccessOperation[]): Promise<void>[] {
  return operations.map(({ completion }) => completion.promise);
}

/**
 * Cancels operations in order, and returns the endings to wait for. Called under the mutex. An id that names nothing
 * cancellable fails with `refusal`, after the ids before it have been cancelled. An id is unique only within its
 * access, so one may name several operations.
 */
export function abortOperations(running: readonly AccessOperation[], ids: readonly string[], refusal: string) {
  return ids.flatMap((id) => {
    const named = running.filter(({ operationId, abort }) => operationId === id && abort);
    if (named.length === 0) throw invalidRequest(`Operation ${id} ${refusal}`);
    for (const { abort } of named) abort?.abort();
    return completionsOf(named);
  });
}
