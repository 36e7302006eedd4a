/** The scheduler's requests and results. */
import type { DocumentState, PersistenceHealth } from "../../persistence/index.ts";
import type { EventDraft } from "../events/records.ts";
import type { History } from "./history.ts";

/** Whether a document takes writes: only "accepting" does. A "closed" document stays closed. */
export type Admission = "accepting" | "quiescing" | "closed";

/** The part of an open document's record that the scheduler works on. */
export interface ScheduledDocument extends History {
  readonly documentId: string;
  /** The document's revision. It rises by one with every published version, even one that repeats earlier content. */
  revision: number;
  stateId: string;
  readonly journalSequence: number;
  readonly admission: Admission;
  readonly persistenceHealth: PersistenceHealth;
}

/** The events to publish. To a "history-changed" event, the publisher adds whether undo and redo are available. */
export type OutboxEvent =
  Extract<EventDraft, { kind: "document-changed" | "document-reset" }> | { readonly kind: "history-changed" };

export type StageResult =
  | { readonly kind: "no-change" }
  | { readonly kind: "staged"; readonly draft: DocumentState; readonly eventOutbox: readonly OutboxEvent[] };

export interface WriteRequest {
  /** The access token of the writer. */
  readonly ownerToken: string;
  readonly expectedRevision: number;
}

export interface MutationRequest extends WriteRequest {
  /** The id of the run or compound operation under which the writer holds the document. */
  readonly runId?: string;
  /** A single undo takes back this step together with the last one. */
  readonly continuesLastStep?: boolean;
  /** Whether the writer is a person, who can continue to edit while an agent's run holds the document. */
  readonly isPersons?: boolean;
  /** Builds the next version on a fork of `base`, which is published and must stay as it is. */
  stage(base: DocumentState): StageResult | Promise<StageResult>;
}

export interface MutationReceipt {
  readonly kind: "committed" | "no-change";
  readonly documentId: string;
  readonly revisionBefore: number;
  readonly revisionAfter: number;
  readonly stateId: string;
  readonly journalSequence: number;
}

export interface RunRef {
  readonly runId: string;
  readonly ownerToken: string;
}

export interface CompoundRef {
  readonly compoundId: string;
  readonly ownerToken: string;
}

export interface ExclusiveLease extends RunRef {
  readonly documentId: string;
  readonly revisionAtStart: number;
  readonly stateIdAtStart: string;
}

/** The lease of a compound operation. Its `runId` is its `compoundId`. */
export interface CompoundLease extends ExclusiveLease {
  readonly compoundId: string;
  readonly journalSequence: number;
}

export interface RunCommitReceipt {
  readonly documentId: string;
  readonly runId: string;
  readonly revisionAtStart: number;
  readonly revisionAtCommit: number;
  readonly stateId: string;
  readonly changed: boolean;
}

export interface CompoundTerminalReceipt {
  readonly documentId: string;
  readonly compoundId: string;
  readonly revisionAtStart: number;
  readonly revisionAtTerminal: number;
  readonly stateId: string;
  readonly changed: boolean;
  readonly terminal: "committed" | "cancelled";
  readonly journalSequence: number;
}

export interface TerminalDecision {
  readonly compoundId: string;
  readonly decision: "commit" | "cancel";
  /** The hash of the operation's effects: SHA-256 in lower-case hexadecimal. */
  readonly effectChainHash: string;
}

export interface TerminalDecisionReceipt extends TerminalDecision {
  readonly documentId: string;
  readonly journalSequence: number;
}
