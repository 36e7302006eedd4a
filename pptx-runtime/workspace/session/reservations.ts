/** The long operations that a caller drives step by step with a handle: opens, flushes, closes and the quiesce. */
import type { OwnershipLease } from "../../../machine/index.ts";
import type { Deferred } from "../../../shared/index.ts";
import type { CloseDecision, CloseOperationError } from "../closing/close-operation-error.ts";
import type { Access, AccessState, DocumentSession } from "./records.ts";

/**
 * An open that is under way, which later opens of the same file can join. It is in the workspace's table until it
 * settles.
 */
export interface PendingOpen {
  readonly operationId: string;
  readonly completion: Deferred<DocumentSession>;
  settled: boolean;
  /** Aborted when a quiesce begins. The open then fails, however long its file would still take to load. */
  readonly callOff: AbortController;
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
  /** The result, once the page has acknowledged. */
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
  /** The person's decision. Once it is recorded, the reservation accepts no other. */
  decision?: CloseDecision;
  inFlight?: Promise<Closed>;
  failure?: CloseOperationError;
  /** The stage that is done, which a retry skips. */
  persisted?: "saved" | "discarded";
  cleanCloseWritten?: true;
}

export interface QuiesceReservation {
  readonly handle: string;
  readonly permit: string;
  /** The shutdown has committed, and used up the reservation. */
  consumed: boolean;
  readonly frozen: readonly DocumentSession[];
  readonly pending: readonly PendingOpen[];
  /**
   * The operations that may be cancelled: those that were cancellable at the freeze, and those that a later status
   * reported as such.
   */
  readonly approvedCancellableOperations: Set<string>;
}

export interface Shutdown {
  readonly permit: string;
  committed: boolean;
  completed: boolean;
  inFlight?: Promise<void>;
  /** The ids of documents whose clean close is recorded. */
  readonly cleanDocuments: Set<string>;
  readonly remainingLeases: OwnershipLease[];
}
