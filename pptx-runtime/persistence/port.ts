/** The interface between the editing workspace, which owns the open documents, and their persistence. */
import type { DiskStamp, OwnershipLease, SaveAsTarget } from "../../machine/index.ts";
import type { DocumentState } from "./document-state.ts";
import type { DurabilityPort } from "./recovery/store/store.ts";

/**
 * The state of a document's persistence. "commit-uncertain" lasts while the result of a save is being checked, and
 * "quarantined" is final.
 */
export type PersistenceHealth = "healthy" | "commit-uncertain" | "quarantined";

/** The fields of an open document that persistence uses. It changes those that aren't `readonly`. */
export interface PersistentDocument {
  readonly documentId: string;
  /** The id of the recovery data, which is new for each opening. */
  readonly recoveryId: string;
  path: string;
  canonicalPathKey: string;
  /** The stamp of the file when it was last read or written. */
  diskStamp: DiskStamp;
  ownershipLease: OwnershipLease;
  state: DocumentState;
  savedState: DocumentState;
  revision: number;
  stateId: string;
  /** The highest sequence number in the document's journal. */
  journalSequence: number;
  persistenceHealth: PersistenceHealth;
  /** The undo stack. Discarding changes empties it in place. */
  readonly undoStack: unknown[];
  readonly redoStack: unknown[];
  /** The version before a running agent's run or compound operation, which can still be undone completely. */
  readonly transactionStart?: RecoverySnapshot;
}

/** A published version of a document. States never change in place, so it stays valid during further edits. */
export interface RecoverySnapshot {
  readonly revision: number;
  readonly stateId: string;
  readonly state: DocumentState;
}

export interface SaveSnapshot extends RecoverySnapshot {
  readonly documentId: string;
  /** Whether a missing file is written again. Otherwise, a save in place fails. */
  readonly whateverIsThere?: boolean;
  /** Whether to keep the version of another program, even if it is written during this save. */
  readonly ifUnchanged?: boolean;
}

export type CheckpointResult =
  { readonly kind: "checkpointed"; readonly journalSequence: number } | { readonly kind: "superseded" };

export interface SaveResult {
  readonly saveId: string;
  readonly sourceRevision: number;
  readonly outputHash: string;
  readonly diskStamp: DiskStamp;
  /** Whether the result was only confirmed afterwards, from the file's content. */
  readonly recovered: boolean;
}

/** The change of a document's identity key when it moves to another file. */
export interface PathBindingCommit {
  readonly saveId: string;
  readonly recoveryId: string;
  readonly oldKey: string;
  readonly newKey: string;
}

export interface SaveAsResult extends Omit<SaveResult, "saveId"> {
  readonly pathBinding: PathBindingCommit;
}

export interface DiscardResult {
  readonly revisionBefore: number;
  readonly revisionAfter: number;
  readonly stateId: string;
}

/** The persistence of an open document. All writes use the save queue, which can refuse them. */
export interface PersistencePort {
  readonly durability: DurabilityPort;
  /** Stores unsaved content for recovery after a crash, unless the document changes meanwhile. */
  checkpoint(snapshot: RecoverySnapshot): Promise<CheckpointResult>;
  save(snapshot: SaveSnapshot): Promise<SaveResult>;
  /**
   * Saves to another file. The target's lease becomes the document's. If the save fails, the lease is released, except
   * in a quarantine.
   */
  saveAs(target: SaveAsTarget, snapshot: SaveSnapshot): Promise<SaveAsResult>;
  listPathBindingCommits(): Promise<PathBindingCommit[]>;
  /** Returns to the saved state as a new revision. The caller prevents edits meanwhile. */
  discard(): Promise<DiscardResult>;
  /** Marks the recovery data as no longer needed, when a document without unsaved changes is closed. */
  writeCleanClose(): Promise<void>;
}

export interface WorkspacePersistenceFactory {
  /** Called once for each opening, after the document was locked and its file was read. */
  create(document: PersistentDocument): Promise<PersistencePort>;
}
