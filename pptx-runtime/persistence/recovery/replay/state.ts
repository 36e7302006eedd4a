import { isDiscard, type RecoveryRecord } from "../journal/records.ts";
import { inconsistent, integerField, requiredCheckpoint, stringField } from "./record-fields.ts";

/** The document's state after the records so far. */
export interface ReplayState {
  readonly revision: number;
  readonly stateId: string;
  /** The hash of the blob from which the deck is restored. */
  readonly checkpoint?: string;
}

export interface OpenCompound {
  readonly compoundId: string;
  readonly documentId: string;
  readonly ownerToken: string;
  readonly baseRevision: number;
  readonly baseStateId: string;
  readonly beforeCheckpoint: string;
  operationCount: number;
  terminalDecision?: {
    readonly decision: "commit" | "cancel";
    readonly effectChainHash: string;
    readonly journalSequence: number;
  };
}

export interface CompoundTerminal {
  readonly compoundId: string;
  readonly terminal: "committed" | "cancelled";
  readonly revision: number;
  readonly journalSequence: number;
}

export interface Replay {
  state: ReplayState;
  activeCompound?: OpenCompound;
  readonly terminals: CompoundTerminal[];
}

/**
 * The state after a record with the next revision. It must begin at the replayed revision. A discard can begin at any
 * later one, since the discarded edits needn't have been stored.
 */
export function chainStep(state: ReplayState, record: RecoveryRecord): ReplayState {
  const revisionBefore = integerField(record, "revisionBefore");
  const revision = integerField(record, "revisionAfter");
  const continues = isDiscard(record) ? revisionBefore >= state.revision : revisionBefore === state.revision;
  if (!continues || revision !== revisionBefore + 1) {
    throw inconsistent(`Content revision chain breaks at JournalSequence ${record.journalSequence}`);
  }
  return { revision, stateId: stringField(record, "stateId"), checkpoint: requiredCheckpoint(record) };
}
