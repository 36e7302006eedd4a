/** The long operations that a caller drives step by step under a handle: opens, flushes, closes and the quiesce. */

import type { OwnershipLease } from "../../../machine/index.ts";
import type { Deferred } from "../../../shared/index.ts";
import type { CloseDecision, CloseOperationError } from "../closing/close-operation-error.ts";
import type { Access, AccessState, DocumentSession } from "./records.ts";

/** Lets the opens of one file share one load. It is in the workspace's table until it settles. */
export interface PendingOpen {
  readonly operationId: string;
  readonly completion: Deferred<DocumentSession>;
  settled: boolean;
  /** A quiesce began meanwhile. */
  abortOnPublish: boolean;
}

export interface RendererFlush {
  readonly token: string;
  readonly viewToken: string;
  readonly documentId: string;
  /** The document's revision when the flush began. */
  readonly expectedRevision: number;
  readonly reason: string;
}

export interface FlushResult {
  readonly handle: string;
  readonly documentId: string;
  readonly revisionBefore: number;
  readonly revisionAfter: number;
  readonly stateId: string;
  /** The calls that were admitted under the handle, in order. */
  readonly methods: readonly string[];
}

export interface FlushReservation extends RendererFlush {
  readonly methods: string[];
  readonly completion: Deferred<FlushResult>;
  /** Present once the page has acknowledged. */
  terminal?: FlushResult;
}

export interface Closed {
  readonly status: "closed";
  readonly documentId: string;
}

export interface CloseReservation {
  readonly handle: string;
  readonly access: Access;
  readonly previousState: AccessState;
  /** Once recorded, the only one that the reservation accepts. */
  decision?: CloseDecision;
  inFlight?: Promise<Closed>;
  failure?: CloseOperationError;
  /** The stages that are done, which a retry skips. */
  persisted?: "saved" | "discarded";
  cleanCloseWritten?: true;
}

export interface QuiesceReservation {
  readonly handle: string;
  readonly permit: string;
  /** Its shutdown has committed. */
  consumed: boolean;
  readonly frozen: readonly DocumentSession[];
  readonly pending: readonly PendingOpen[];
  /** Every operation that was cancellable at the freeze, or that one of its statuses reported as such. */
  readonly approvedCancellableOperations: Set<string>;
}

export interface Shutdown {
  readonly permit: string;
  committed: boolean;
  completed: boolean;
  inFlight?: Promise<void>;
  /** The ids of the documents whose clean-close record is written. */
  readonly cleanDocuments: Set<string>;
  readonly remainingLeases: OwnershipLease[];
}
