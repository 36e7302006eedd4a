/**
 * The exclusive slot of a document, which is held by an agent's run or by a compound operation. Meanwhile only its
 * holder writes, and all of its changes become a single step of the history, or are undone.
 *
 * People can't wait for an agent, whose run may last for many minutes. So their edits are applied during a run, as
 * separate steps: the run's changes until then become a step before them, and the run continues after them. People can
 * undo steps until they reach one that belongs to the run.
 */
import { isSha256 } from "../../../machine/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { SchedulerError } from "../errors.ts";
import type { RenderChange } from "../events/records.ts";
import type { History, HistoryEntry } from "./history.ts";
import type {
  CompoundRef,
  ExclusiveLease,
  MutationRequest,
  RunRef,
  ScheduledDocument,
  TerminalDecision,
  TerminalDecisionReceipt,
} from "./records.ts";

export const COMPOUND_ID = /^compound:[A-Za-z0-9._-]{1,240}$/;

export interface Slot {
  readonly mode: "exclusive" | "compound";
  readonly lease: ExclusiveLease;
  /** The state that a cancel restores: the document's state when the run began, or after the last edit of a person. */
  start: DocumentState;
  /** The steps inside a run since `start`, in which its holder can go back. They are dropped when the run ends. */
  steps: Pick<History, "undoStack" | "redoStack">;
  /** The slides that the holder's commits have changed since `start`. Absent while there are none. */
  change?: RenderChange | undefined;
  /** The latest step before `start` that belongs to the run. */
  lastOwnStep?: HistoryEntry | undefined;
  /**
   * The decision to end a compound operation. Once it is recorded, no further mutations are admitted, and no other
   * ending.
   */
  terminalDecision?: TerminalDecisionReceipt;
}

export function rejected(message: string): SchedulerError {
  return new SchedulerError("TRANSACTION_REJECTED", message);
}

export function isHeldBy({ lease }: Slot, writer: Partial<RunRef>): boolean {
  return lease.runId === writer.runId && lease.ownerToken === writer.ownerToken;
}

export function assertSlotAdmits(
  slot: Slot | undefined,
  writer: Partial<RunRef> & Pick<MutationRequest, "isPersons">,
): void {
  if (!slot) {
    if (writer.runId !== undefined) throw rejected("The run does not hold an exclusive transaction");
  } else if (!isHeldBy(slot, writer)) {
    if (writer.isPersons && writer.runId === undefined && slot.mode === "exclusive") return;
    throw new SchedulerError("DOCUMENT_BUSY", "The document is held by an exclusive transaction");
  } else if (slot.terminalDecision) {
    throw rejected("The compound operation is sealed by its terminal decision");
  }
}

/** Throws if `step`, which a person wants to undo or replace in the document's own history, belongs to the run. */
export function assertNotOfRun(slot: Slot | undefined, step: HistoryEntry | undefined): void {
  if (!slot?.change && (!step || step !== slot?.lastOwnStep)) return;
  throw new SchedulerError("STEP_HELD_BY_RUN", "The step would take back edits of a run that has not ended");
}

export function requireExclusive(slot: Slot | undefined, holder: RunRef): Slot {
  if (!slot) throw rejected("The document has no exclusive transaction");
  if (isHeldBy(slot, holder)) return slot;
  throw new SchedulerError("DOCUMENT_BUSY", "Only the exclusive transaction owner can finish this run");
}

export function requireCompound(slot: Slot | undefined, { compoundId, ownerToken }: CompoundRef): Slot {
  const held = requireExclusive(slot, { runId: compoundId, ownerToken });
  if (held.mode !== "compound") throw rejected("The lease is not a compound operation");
  return held;
}

/** Records the decision to end a compound operation. Recording the same decision again returns the first receipt. */
export function seal(
  slot: Slot,
  { documentId, journalSequence }: ScheduledDocument,
  { compoundId, decision, effectChainHash }: TerminalDecision,
): TerminalDecisionReceipt {
  if (!isSha256(effectChainHash)) throw rejected("The effect-chain hash is invalid");
  slot.terminalDecision ??= { documentId, compoundId, decision, effectChainHash, journalSequence };
  const recorded = slot.terminalDecision;
  if (recorded.decision === decision && recorded.effectChainHash === effectChainHash) return recorded;
  throw rejected("The compound already has a different durable terminal decision");
}
