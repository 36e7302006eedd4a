/** Reads a journal's records of saves. These functions never fail, and ignore invalid fields. */

import { isSha256 } from "../../../../machine/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  checkpointOf,
  isDiscard,
  isSaveCommit,
  isText,
  isWholeNumber,
  type RecoveryRecord,
} from "../journal/records.ts";
import type { ReplayState } from "./state.ts";

interface SavedState {
  readonly savedRevision: number;
  /** The digest of the file after the last save. */
  readonly sourceHash?: string;
  /** Whether the journal has content that wasn't saved. */
  readonly dirty: boolean;
}

interface Tally {
  revision: number;
  savedRevision: number;
  dirty: boolean;
  sourceHash?: string;
  dirtyBeforeCompound?: boolean;
}

/** The ids of saves whose result isn't in the journal, in ascending order. */
export function incompleteSaveIds(records: readonly RecoveryRecord[]): string[] {
  const open = new Set<string>();
  for (const record of records) {
    if (typeof record.saveId !== "string") continue;
    if (record.kind === "save-intent") open.add(record.saveId);
    else if (isSaveCommit(record) || record.kind === "save-aborted") open.delete(record.saveId);
  }
  return [...open].sort();
}

/**
 * The states after `revision` that saves began to write, the newest first. A save stores its blob before it changes the
 * file, so this may exist even if the save was interrupted or failed.
 */
export function savesAttemptedAfter(records: readonly RecoveryRecord[], revision: number): Required<ReplayState>[] {
  const states = records.flatMap(({ kind, sourceRevision, sourceStateId: stateId, outputHash: checkpoint }) => {
    const complete = isWholeNumber(sourceRevision) && isText(stateId) && isSha256(checkpoint);
    return kind === "save-intent" && complete ? { revision: sourceRevision, stateId, checkpoint } : [];
  });
  return states.filter((state) => state.revision > revision).sort((a, b) => b.revision - a.revision);
}

export function savedState(records: readonly RecoveryRecord[]): SavedState {
  const tally: Tally = { revision: 0, savedRevision: 0, dirty: false };
  for (const record of records) {
    if (isSaveCommit(record)) countSave(tally, record);
    else countChange(tally, record);
  }
  return compact({ savedRevision: tally.savedRevision, sourceHash: tally.sourceHash, dirty: tally.dirty });
}

/** Counts a save. If there was a later revision by then, that is still unsaved. */
function countSave(tally: Tally, record: RecoveryRecord): void {
  const { sourceRevision, sourceStateId, outputHash } = record;
  if (isSha256(outputHash)) tally.sourceHash = outputHash;
  if (!isWholeNumber(sourceRevision)) return;
  tally.savedRevision = Math.max(tally.savedRevision, sourceRevision);
  if (checkpointOf(record) && isText(sourceStateId)) {
    tally.dirty = tally.revision > sourceRevision;
    tally.revision = Math.max(tally.revision, sourceRevision);
  } else if (tally.revision === sourceRevision) {
    tally.dirty = false;
  }
}

function countChange(tally: Tally, record: RecoveryRecord): void {
  const moveTo = (revision: unknown) => {
    if (isWholeNumber(revision)) tally.revision = revision;
  };
  switch (record.kind) {
    case "checkpoint":
      moveTo(record.revision);
      tally.dirty = tally.revision !== tally.savedRevision;
      break;
    case "txn":
    case "reset":
      moveTo(record.revisionAfter);
      tally.dirty = !isDiscard(record);
      break;
    case "compound-began":
      tally.dirtyBeforeCompound = tally.dirty;
      break;
    case "compound-mutation":
      moveTo(record.revisionAfter);
      break;
    case "compound-committed":
      tally.dirty ||= record.changed === true;
      delete tally.dirtyBeforeCompound;
      break;
    case "compound-cancelled":
      moveTo(record.revisionAfter);
      tally.dirty = tally.dirtyBeforeCompound ?? true;
      delete tally.dirtyBeforeCompound;
      break;
  }
}
