/**
 * Replays a compound operation of the journal. It has a beginning, changes, possibly a recorded decision, and an end: a
 * commit or a rollback. Only earlier versions wrote all of these. Today, only the end of an operation that they left
 * open is written.
 */
import { isSha256 } from "../../../../machine/index.ts";
import type { NewRecoveryRecord, RecoveryRecord } from "../journal/records.ts";
import { inconsistent, integerField, requiredCheckpoint, stringField } from "./record-fields.ts";
import { type CompoundTerminal, chainStep, type OpenCompound, type Replay, type ReplayState } from "./state.ts";

export function beginCompound(replay: Replay, record: RecoveryRecord): void {
  const compoundId = stringField(record, "compoundId");
  if (replay.activeCompound || replay.terminals.some((ended) => ended.compoundId === compoundId)) {
    throw inconsistent(`Compound ${compoundId} begins more than once or before another terminal`);
  }
  const baseRevision = integerField(record, "baseRevision");
  if (baseRevision !== replay.state.revision) throw inconsistent(`Compound ${compoundId} begins at a stale revision`);
  replay.activeCompound = {
    compoundId,
    documentId: stringField(record, "documentId"),
    ownerToken: stringField(record, "ownerToken"),
    baseRevision,
    baseStateId: stringField(record, "baseStateId"),
    beforeCheckpoint: requiredCheckpoint(record),
    operationCount: 0,
  };
}

export function mutateCompound(replay: Replay, record: RecoveryRecord): void {
  const compound = compoundOf(replay, record);
  if (!compound) throw inconsistent(`Compound mutation ${record.journalSequence} has no matching begin`);
  if (compound.terminalDecision) throw broken(compound, "mutates after its durable terminal decision");
  if (integerField(record, "operationSequence") !== compound.operationCount + 1) {
    throw broken(compound, "operation sequence is discontinuous");
  }
  replay.state = chainStep(replay.state, record);
  if (integerField(record, "resultingRevision") !== replay.state.revision) {
    throw broken(compound, "reports the wrong resulting revision");
  }
  compound.operationCount++;
}

export function decideCompound(replay: Replay, record: RecoveryRecord): void {
  const compound = compoundOf(replay, record);
  if (!compound || compound.terminalDecision) throw unmatched("decision", record);
  const { documentId, ownerToken, baseRevision, operationCount } = compound;
  const { decision, effectChainHash, journalSequence } = record;
  const expected = { documentId, ownerToken, baseRevision, currentRevision: replay.state.revision, operationCount };
  // The hash is kept as it is. Only its form is checked.
  const fits = record.kindVersion === 1 && agrees(record, expected);
  if (!fits || (decision !== "commit" && decision !== "cancel") || !isSha256(effectChainHash)) {
    throw broken(compound, "terminal decision is invalid");
  }
  compound.terminalDecision = { decision, effectChainHash, journalSequence };
}

/** Commits a compound. The state doesn't change, since the mutations are already included. */
export function commitCompound(replay: Replay, record: RecoveryRecord): void {
  const compound = compoundOf(replay, record);
  if (!compound) throw unmatched("commit", record);
  if (!agrees(record, commitReceipt(compound, replay.state))) {
    throw broken(compound, "commit receipt disagrees with its mutations");
  }
  if (compound.terminalDecision?.decision === "cancel") {
    throw broken(compound, "committed against its durable cancel decision");
  }
  end(replay, compound, "committed", record);
}

export function cancelCompound(replay: Replay, record: RecoveryRecord): void {
  const compound = compoundOf(replay, record);
  if (!compound) throw unmatched("cancel", record);
  const receipt = cancelReceipt(compound, replay.state);
  if (!agrees(record, receipt)) throw broken(compound, "cancel receipt disagrees with its mutations");
  if (compound.terminalDecision?.decision === "commit") {
    throw broken(compound, "cancelled against its durable commit decision");
  }
  const checkpoint = compound.beforeCheckpoint;
  if (receipt.changed && requiredCheckpoint(record) !== checkpoint) {
    throw broken(compound, "rollback does not restore its before-snapshot");
  }
  replay.state = { revision: receipt.revisionAfter, stateId: stringField(record, "stateId"), checkpoint };
  end(replay, compound, "cancelled", record);
}

/** The record that ends an interrupted compound: a commit if that decision was recorded, or else a rollback. */
export function closingRecord(compound: OpenCompound, state: ReplayState): NewRecoveryRecord {
  const { compoundId, documentId, terminalDecision } = compound;
  if (terminalDecision?.decision === "commit") {
    return {
      kind: "compound-committed",
      compoundId,
      documentId,
      ...commitReceipt(compound, state),
      recoveredFromDecisionSequence: terminalDecision.journalSequence,
    };
  }
  const receipt = cancelReceipt(compound, state);
  return {
    kind: "compound-cancelled",
    compoundId,
    documentId,
    ...receipt,
    stateId: receipt.changed ? `state:${receipt.revisionAfter}` : compound.baseStateId,
    reason: terminalDecision ? "recovery-terminal-decision" : "recovery-incomplete",
    blobs: receipt.changed ? [{ hash: compound.beforeCheckpoint, role: "checkpoint" }] : [],
  };
}

function commitReceipt({ baseRevision, operationCount }: OpenCompound, { revision }: ReplayState) {
  return { baseRevision, finalRevision: revision, operationCount, changed: operationCount > 0 };
}

/** The receipt of a rollback. It is a new revision with the content from before the compound. */
function cancelReceipt({ baseRevision, operationCount }: OpenCompound, { revision }: ReplayState) {
  const changed = operationCount > 0;
  const revisionAfter = changed ? revision + 1 : revision;
  return { baseRevision, revisionBefore: revision, revisionAfter, operationCount, changed };
}

/** Whether the record has these values. An invalid number or text is an error of its own. */
function agrees(record: RecoveryRecord, expected: Record<string, number | string | boolean>): boolean {
  return Object.entries(expected).every(([field, value]) => {
    if (typeof value === "number") return integerField(record, field) === value;
    if (typeof value === "string") return stringField(record, field) === value;
    return record[field] === value;
  });
}

function compoundOf({ activeCompound }: Replay, record: RecoveryRecord): OpenCompound | undefined {
  return stringField(record, "compoundId") === activeCompound?.compoundId ? activeCompound : undefined;
}

function end(
  replay: Replay,
  { compoundId }: OpenCompound,
  terminal: CompoundTerminal["terminal"],
  { journalSequence }: RecoveryRecord,
): void {
  replay.terminals.push({ compoundId, terminal, revision: replay.state.revision, journalSequence });
  delete replay.activeCompound;
}

function broken({ compoundId }: OpenCompound, how: string): Error {
  return inconsistent(`Compound ${compoundId} ${how}`);
}

function unmatched(what: string, { journalSequence }: RecoveryRecord): Error {
  return inconsistent(`Compound ${what} ${journalSequence} has no unique matching begin`);
}
