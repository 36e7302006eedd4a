import {
  checkpointOf,
  isRecoveryRecordKind,
  isText,
  isWholeNumber,
  type RecoveryRecord,
  type RecoveryRecordKind,
} from "../journal/records.ts";
import { beginCompound, cancelCompound, commitCompound, decideCompound, mutateCompound } from "./compounds.ts";
import { inconsistent, integerField, requiredCheckpoint, stringField } from "./record-fields.ts";
import { chainStep, type Replay } from "./state.ts";

const EFFECTS: Partial<Record<RecoveryRecordKind, (replay: Replay, record: RecoveryRecord) => void>> = {
  checkpoint: takeCheckpoint,
  txn: takeRevision,
  reset: takeRevision,
  "save-committed": takeSave,
  "save-recovered-commit": takeSave,
  "compound-began": beginCompound,
  "compound-mutation": mutateCompound,
  "compound-terminal-decision": decideCompound,
  "compound-committed": commitCompound,
  "compound-cancelled": cancelCompound,
};

/** The document state that a journal's records establish; fails at the first record that contradicts those before. */
export function analyzeContentRecords(records: readonly RecoveryRecord[]): Replay {
  const replay: Replay = { state: { revision: 0, stateId: "state:0" }, terminals: [] };
  for (const record of records) replayRecord(replay, record);
  return replay;
}

export function replayRecord(replay: Replay, record: RecoveryRecord): void {
  if (isRecoveryRecordKind(record.kind)) EFFECTS[record.kind]?.(replay, record);
}

/** A save is written beside further edits, so a later revision may already be in the journal. */
function takeSave(replay: Replay, record: RecoveryRecord): void {
  const { sourceRevision: revision, sourceStateId: stateId } = record;
  const checkpoint = checkpointOf(record);
  if (checkpoint && isWholeNumber(revision) && isText(stateId) && revision >= replay.state.revision) {
    replay.state = { revision, stateId, checkpoint };
  }
}

function takeCheckpoint(replay: Replay, record: RecoveryRecord): void {
  const name = `Checkpoint ${record.journalSequence}`;
  if (replay.activeCompound) throw inconsistent(`${name} was captured during ${replay.activeCompound.compoundId}`);
  const state = {
    revision: integerField(record, "revision"),
    stateId: stringField(record, "stateId"),
    checkpoint: requiredCheckpoint(record),
  };
  if (state.revision >= replay.state.revision) replay.state = state;
  else if (record.checkpointMode !== "background") throw inconsistent(`${name} moves the document backwards`);
}

function takeRevision(replay: Replay, record: RecoveryRecord): void {
  if (replay.activeCompound) {
    throw inconsistent(`Non-compound content record appears inside ${replay.activeCompound.compoundId}`);
  }
  replay.state = chainStep(replay.state, record);
}
