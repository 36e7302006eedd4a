/**
 * Records what a tool call has changed so far, so that a failure after a commit doesn't look as if nothing had been
 * written.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { compact } from "../../shared/index.ts";
import type { TxnResult } from "../ops/index.ts";
import type { MutationReceipt } from "../workspace/index.ts";

export interface OperationReceipt {
  readonly documentId: string;
  readonly revisionAfter: number;
  readonly stateId: string;
  readonly transaction?: TxnResult;
  /** The name and the result of a tool whose changes aren't a transaction. */
  readonly operation?: string;
  readonly outcome?: object;
}

const slots = new AsyncLocalStorage<{ receipt?: OperationReceipt }>();

export function withMutationReceipt<T>(operation: () => T): T {
  return slots.run({}, operation);
}

export function currentMutationReceipt(): OperationReceipt | undefined {
  return slots.getStore()?.receipt;
}

export function recordOperationReceipt(receipt: OperationReceipt): void {
  const slot = slots.getStore();
  if (slot) slot.receipt = receipt;
}

export function recordMutationReceipt(mutation: MutationReceipt & { readonly transaction?: TxnResult }): void {
  const { kind, documentId, revisionAfter, stateId, transaction } = mutation;
  if (kind === "committed") recordOperationReceipt(compact({ documentId, revisionAfter, stateId, transaction }));
}
