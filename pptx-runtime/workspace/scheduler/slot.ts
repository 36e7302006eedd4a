/**
 * The one exclusive slot of a document, held by an agent's run or by a compound operation. While it is held only its
 * holder writes, and all that it writes becomes one step of history or is taken back.
 */
import { isSha256 } from "../../host-services/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { SchedulerError } from "../errors.ts";
import type { RenderChange } from "../events/records.ts";
import type { History } from "./history.ts";
import type {
  CompoundRef,
  ExclusiveLease,
  RunRef,
  ScheduledDocument,
  TerminalDecision,
  TerminalDecisionReceipt,
} from "./records.ts";

export const COMPOUND_ID = /^compound:[A-Za-z0-9._-]{1,240}$/;

/** Nothing can move the document's history while a slot is held, so a cancel has only the state to put back. */
export interface Slot {
  readonly mode: "exclusive" | "compound";
  readonly lease: ExclusiveLease;
  readonly start: DocumentState;
  /** What was written inside a run, for its holder to go back in. They are gone when it ends. */
  readonly steps: Pick<History, "undoStack" | "redoStack">;
  /** Of all mutations that were committed inside it; absent while there is none. */
  change?: RenderChange;
  /** Seals a compound operation: no further mutations, and only this ending. */
  terminalDecision?: TerminalDecisionReceipt;
}

export function rejected(message: string): SchedulerError {
  return new SchedulerError("TRANSACTION_REJECTED", message);
}

export function isHeldBy({ lease }: Slot, writer: Partial<RunRef>): boolean {
  return lease.runId === writer.runId && lease.ownerToken === writer.ownerToken;
}

export function assertSlotAdmits(slot: Slot | undefined, writer: Partial<RunRef>): void {
  if (!slot) {
    if (writer.runId !== undefined) throw rejected("The run does not hold an exclusive transaction");
  } else if (!isHeldBy(slot, writer)) {
    throw new SchedulerError("DOCUMENT_BUSY", "The document is held by an exclusive transaction");
  } else if (slot.terminalDecision) {
    throw rejected("The compound operation is sealed by its terminal decision");
  }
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

/** The same decision may be recorded again, and answers the first receipt. */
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
