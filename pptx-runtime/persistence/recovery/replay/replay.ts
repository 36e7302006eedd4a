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

/** Computes the document state from a journal's records. It fails at the first record that contradicts earlier ones. */
export function analyzeContentRecords(records: readonly RecoveryRecord[]): Replay {
  const replay: Replay = { state: { revision: 0, stateId: "state:0" }, terminals: [] };
  for (const record of records) replayRecord(replay, record);
  return replay;
}

export function replayRecord(replay: Replay, record: RecoveryRecord): void {
  if (isRecoveryRecordKind(record.kind)) EFFECTS[record.kind]?.(replay, record);
}

/** Replays a save. Edits continue during a save, so the journal may already have a later revision. */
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
