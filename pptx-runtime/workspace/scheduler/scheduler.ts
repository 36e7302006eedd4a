import { compact, runUnobserved } from "../../../shared/index.ts";
import { type DocumentState, newStateId } from "../../persistence/index.ts";
import { SchedulerError, staleRevisionMessage } from "../errors.ts";
import type { RenderChange, ResetCause } from "../events/records.ts";
import {
  type History,
  type HistoryLimits,
  type HistoryUsage,
  historyEntry,
  historyUsage,
  isSameVersion,
  recordStep,
  stateOf,
  stepBetween,
  trimHistory,
} from "./history.ts";
import type {
  CompoundLease,
  CompoundRef,
  CompoundTerminalReceipt,
  ExclusiveLease,
  MutationReceipt,
  MutationRequest,
  OutboxEvent,
  RunCommitReceipt,
  RunRef,
  ScheduledDocument,
  TerminalDecision,
  TerminalDecisionReceipt,
  WriteRequest,
} from "./records.ts";
import {
  assertNotOfRun,
  assertSlotAdmits,
  COMPOUND_ID,
  isHeldBy,
  rejected,
  requireCompound,
  requireExclusive,
  type Slot,
  seal,
} from "./slot.ts";
import { changeIn, joinedChange, reachOf, WHOLE_DECK } from "./step-change.ts";

type Requester = Partial<RunRef> & Pick<MutationRequest, "isPersons">;

const DEFAULT_MAX_HISTORY = 50;
const DEFAULT_MAX_HISTORY_BYTES = 192 * 1024 * 1024;

/** Called once the document has its new state. A failure is ignored, and the change stays. */
type Hook<Document> = (outbox: readonly OutboxEvent[], document: Document) => void;

interface SchedulerOptions<Document> extends Partial<HistoryLimits> {
  /** Updates what is derived from the state. Called first, and for every change. */
  readonly afterChange?: Hook<Document>;
  /**
   * Publishes the change to the views. Not called for mutations inside a compound operation, which views hear of when
   * it ends.
   */
  readonly publishEvents: Hook<Document>;
}

/**
 * Changes the revisions of documents, which nothing else does. A document's scheduler only waits while a mutation is
 * staged. Meanwhile, other calls for that document are refused and not queued. A refused call changes nothing.
 */
export class DocumentScheduler<Document extends ScheduledDocument = ScheduledDocument> {
  readonly #options: SchedulerOptions<Document>;
  readonly #limits: HistoryLimits;
  readonly #inProgress = new WeakSet<Document>();
  readonly #slots = new WeakMap<Document, Slot>();

  constructor(options: SchedulerOptions<Document>) {
    const { maxHistory = DEFAULT_MAX_HISTORY, maxHistoryBytes = DEFAULT_MAX_HISTORY_BYTES } = options;
    if (!Number.isFinite(maxHistoryBytes) || maxHistoryBytes < 0) throw new RangeError("Invalid history byte budget");
    this.#options = options;
    this.#limits = { maxHistory, maxHistoryBytes };
  }

  async mutate(document: Document, request: MutationRequest): Promise<MutationReceipt> {
    this.#admit(document, request.expectedRevision, request);
    const base = document.state;
    return this.#stageAndCommit(document, base, request, (change) => {
      const isPersons = request.isPersons === true;
      const record = (history: History, continues = false, editCount = 1) => {
        const last = continues ? history.undoStack.at(-1) : undefined;
        if (last) {
          const step = { ...last.step, change: joinedChange(last.step.change, change) };
          last.step = stepBetween(stateOf(last), history.state, step);
          history.redoStack.length = 0;
        } else recordStep(history, base, { change, isPersons, editCount }, this.#limits);
      };
      const slot = this.#slots.get(document);
      if (slot && isHeldBy(slot, request)) {
        slot.change = slot.change ? joinedChange(slot.change, change) : change;
        if (slot.mode === "exclusive") {
          record(stepsOf(slot, document), request.continuesLastStep, editsOf(slot) + 1);
        }
        return;
      }
      const hasRunWritten = slot?.change !== undefined;
      if (slot?.change) {
        this.#recordRun(document, slot, slot.change);
        slot.lastOwnStep = document.undoStack.at(-1);
      }
      record(document, request.continuesLastStep && !hasRunWritten);
      moveStartHere(slot, document);
    });
  }

  /** Undoes the last step and applies a mutation in a single revision, so that no other writer can come in between. */
  async replaceLast(document: Document, request: Omit<MutationRequest, "runId">): Promise<MutationReceipt> {
    const { ownerToken, isPersons } = request;
    this.#admit(document, request.expectedRevision, { ownerToken, isPersons });
    const slot = this.#slots.get(document);
    const entry = document.undoStack.at(-1);
    if (!entry) throw new SchedulerError("UNDO_EMPTY", "There is no mutation to replace");
    assertNotOfRun(slot, entry);
    return this.#stageAndCommit(document, stateOf(entry), request, (change) => {
      const step = { change, isPersons: isPersons === true, editCount: 1 };
      entry.step = stepBetween(stateOf(entry), document.state, step);
      document.redoStack.length = 0;
      moveStartHere(slot, document);
    });
  }

  /** Undoes the last step. For the holder of a run, this is the last step within the run. */
  undo(document: Document, expectedRevision: number, requester?: Requester): MutationReceipt {
    return this.#undoOrRedo(document, expectedRevision, "undo", requester);
  }

  redo(document: Document, expectedRevision: number, requester?: Requester): MutationReceipt {
    return this.#undoOrRedo(document, expectedRevision, "redo", requester);
  }

  /** The steps that undo and redo reach: those of the document, or for the holder of a run those within it. */
  stepsInReach(document: Document, requester: Requester): Pick<History, "undoStack" | "redoStack"> {
    const slot = this.#slots.get(document);
    return slot && isHeldBy(slot, requester) ? slot.steps : document;
  }

  /** Returns to a snapshot, as a step that can be undone. */
  restoreSnapshot(
    document: Document,
    request: WriteRequest & { snapshot: DocumentState; reason: string; isPersons: boolean },
  ): MutationReceipt {
    this.#admit(document, request.expectedRevision);
    const earlier = document.state;
    const receipt = advance(document, request.snapshot);
    const { isPersons } = request;
    recordStep(document, earlier, { change: WHOLE_DECK, isPersons, editCount: 1 }, this.#limits);
    this.#announceReset(document, { direction: request.reason });
    return receipt;
  }

  beginExclusive(document: Document, request: WriteRequest & RunRef): ExclusiveLease {
    if (request.runId.trim() === "") throw rejected("The run id must not be empty");
    return this.#takeSlot(document, "exclusive", request);
  }

  commitExclusive(document: Document, run: RunRef): RunCommitReceipt {
    const slot = requireExclusive(this.#slotAtRest(document), run);
    if (slot.mode === "compound") throw rejected("A compound operation requires its terminal decision");
    this.#commitSlot(document, slot);
    this.#announce(document, [{ kind: "history-changed" }]);
    const { documentId, revision: revisionAtCommit, stateId } = document;
    const { runId, revisionAtStart } = slot.lease;
    return { documentId, runId, revisionAtStart, revisionAtCommit, stateId, changed: slot.change !== undefined };
  }

  cancelExclusive(document: Document, run: RunRef): MutationReceipt {
    const slot = requireExclusive(this.#slotAtRest(document), run);
    if (slot.mode === "compound") throw rejected("A compound operation requires its durable terminal");
    return this.#cancelSlot(document, slot, { direction: "exclusive-cancel", runId: run.runId });
  }

  beginCompound(document: Document, request: WriteRequest & CompoundRef): CompoundLease {
    const { compoundId } = request;
    if (!COMPOUND_ID.test(compoundId)) throw rejected("The compound id is invalid");
    const lease = this.#takeSlot(document, "compound", { ...request, runId: compoundId });
    return Object.assign(lease, { compoundId, journalSequence: document.journalSequence });
  }

  recordCompoundTerminalDecision(document: Document, request: CompoundRef & TerminalDecision): TerminalDecisionReceipt {
    return seal(requireCompound(this.#slotAtRest(document), request), document, request);
  }

  commitCompound(document: Document, compound: CompoundRef): CompoundTerminalReceipt {
    const slot = requireCompound(this.#slotAtRest(document), compound);
    if (slot.terminalDecision?.decision === "cancel") throw rejected("The compound decision is cancel");
    this.#commitSlot(document, slot);
    this.#announceReset(document, { direction: "compound-commit", compoundId: compound.compoundId });
    return terminalReceipt(document, slot, "committed");
  }

  cancelCompound(document: Document, compound: CompoundRef): CompoundTerminalReceipt {
    const slot = requireCompound(this.#slotAtRest(document), compound);
    if (slot.terminalDecision?.decision === "commit") throw rejected("The compound decision is commit");
    this.#cancelSlot(document, slot, { direction: "compound-cancel", compoundId: compound.compoundId });
    return terminalReceipt(document, slot, "cancelled");
  }

  exclusiveLease(document: Document): ExclusiveLease | undefined {
    return this.#slots.get(document)?.lease;
  }

  ownsExclusiveRun(document: Document, run: RunRef): boolean {
    const slot = this.#slots.get(document);
    return slot?.mode === "exclusive" && isHeldBy(slot, run);
  }

  isHeldByRun(document: Document): boolean {
    return this.#slots.get(document)?.mode === "exclusive";
  }

  historyUsage(document: Document): HistoryUsage {
    return historyUsage(document);
  }

  /** Checks that a call is admitted. Without a `writer`, a held slot refuses even its own holder. */
  #admit(document: Document, expectedRevision: number, writer: Parameters<typeof assertSlotAdmits>[1] = {}): void {
    const slot = this.#slotAtRest(document);
    const isAwaited = document.admission === "quiescing" && slot?.mode === "exclusive" && isHeldBy(slot, writer);
    if (document.admission !== "accepting" && !isAwaited) {
      throw new SchedulerError("DOCUMENT_NOT_ACCEPTING_WRITES", `The document is ${document.admission}`);
    }
    if (document.persistenceHealth === "quarantined") {
      throw new SchedulerError("PERSISTENCE_QUARANTINED", "The document is read-only");
    }
    assertSlotAdmits(slot, writer);
    if (document.revision !== expectedRevision) {
      throw new SchedulerError("STALE_REVISION", staleRevisionMessage(expectedRevision, document.revision));
    }
  }

  #slotAtRest(document: Document): Slot | undefined {
    if (!this.#inProgress.has(document)) return this.#slots.get(document);
    throw new SchedulerError("DOCUMENT_BUSY", "The document already has an active operation");
  }

  async #stageAndCommit(
    document: Document,
    base: DocumentState,
    request: Pick<MutationRequest, "stage">,
    updateHistory: (change: RenderChange) => void,
  ): Promise<MutationReceipt> {
    this.#inProgress.add(document);
    try {
      const staged = await request.stage(base);
      if (staged.kind === "no-change") return receiptSince(document, document.revision);
      const receipt = advance(document, staged.draft);
      updateHistory(changeIn(staged.eventOutbox));
      this.#announce(document, staged.eventOutbox);
      return receipt;
    } finally {
      this.#inProgress.delete(document);
    }
  }

  #undoOrRedo(
    document: Document,
    expectedRevision: number,
    direction: "undo" | "redo",
    requester: Requester = {},
  ): MutationReceipt {
    this.#admit(document, expectedRevision, requester);
    const slot = this.#slots.get(document);
    const ownSlot = slot && isHeldBy(slot, requester) ? slot : undefined;
    const { undoStack, redoStack } = this.stepsInReach(document, requester);
    const [source, target] = direction === "undo" ? [undoStack, redoStack] : [redoStack, undoStack];
    const entry = source.at(-1);
    if (!ownSlot) assertNotOfRun(slot, entry);
    if (!entry && direction === "undo" && ownSlot?.lastOwnStep) {
      const message =
        "Nothing was undone, and your earlier edits stand: the person has edited the deck since, so undo no longer reaches them. Change back just what you want undone.";
      throw new SchedulerError("UNDO_OVERTAKEN", message);
    }
    if (!entry) {
      throw new SchedulerError(direction === "undo" ? "UNDO_EMPTY" : "REDO_EMPTY", `There is nothing to ${direction}`);
    }
    source.pop();
    const left = document.state;
    const { change } = entry.step;
    target.push(historyEntry(left, entry, entry.step));
    const receipt = advance(document, stateOf(entry));
    if (!ownSlot) moveStartHere(slot, document);
    else if (isSameVersion(document.state, ownSlot.start)) ownSlot.change = undefined;
    else ownSlot.change = ownSlot.change ? joinedChange(ownSlot.change, change) : change;
    trimHistory(ownSlot ? stepsOf(ownSlot, document) : document, this.#limits);
    this.#announceReset(document, compact({ direction, reach: reachOf(change, left, document.state) }));
    return receipt;
  }

  #takeSlot(document: Document, mode: Slot["mode"], request: WriteRequest & RunRef): ExclusiveLease {
    this.#admit(document, request.expectedRevision);
    const { runId, ownerToken } = request;
    const { documentId, revision: revisionAtStart, stateId: stateIdAtStart } = document;
    const lease = { runId, ownerToken, documentId, revisionAtStart, stateIdAtStart };
    this.#slots.set(document, { mode, lease, start: document.state, steps: noSteps() });
    return lease;
  }

  #commitSlot(document: Document, slot: Slot): void {
    this.#slots.delete(document);
    if (slot.change) this.#recordRun(document, slot, slot.change);
  }

  /** Adds what the holder of the slot has changed since its start to the document's history, as a single step. */
  #recordRun(document: Document, slot: Slot, change: RenderChange): void {
    // Agents edit in runs. Compound operations are those of the editor's pages.
    const isPersons = slot.mode === "compound";
    recordStep(document, slot.start, { change, isPersons, editCount: editsOf(slot) || 1 }, this.#limits);
  }

  #cancelSlot(document: Document, slot: Slot, cause: ResetCause): MutationReceipt {
    this.#slots.delete(document);
    if (!slot.change) return receiptSince(document, document.revision);
    const receipt = advance(document, slot.start);
    this.#announceReset(document, cause);
    return receipt;
  }

  #announceReset(document: Document, payload: ResetCause): void {
    this.#announce(document, [{ kind: "document-reset", payload }, { kind: "history-changed" }]);
  }

  #announce(document: Document, outbox: readonly OutboxEvent[]): void {
    const { afterChange, publishEvents } = this.#options;
    const inCompound = this.#slots.get(document)?.mode === "compound";
    runUnobserved(() => afterChange?.(outbox, document));
    if (!inCompound) runUnobserved(() => publishEvents(outbox, document));
  }
}

/** Moves the start of a run to the present state after a person has changed the document in the middle of it. */
function moveStartHere(slot: Slot | undefined, { state }: ScheduledDocument): void {
  if (slot) Object.assign(slot, { start: state, steps: noSteps(), change: undefined });
}

function editsOf({ steps }: Slot): number {
  return steps.undoStack.at(-1)?.step.editCount ?? 0;
}

function noSteps(): Slot["steps"] {
  return { undoStack: [], redoStack: [] };
}

function stepsOf({ steps }: Slot, { state }: ScheduledDocument): History {
  return { ...steps, state };
}

function advance(document: ScheduledDocument, state: DocumentState): MutationReceipt {
  document.state.opened.archive.forgetReadings(state.opened.archive);
  state.opened.archive.keepSlideNumbersOf(document.state.opened.archive);
  document.state = state;
  document.stateId = newStateId(++document.revision);
  return receiptSince(document, document.revision - 1);
}

function receiptSince(document: ScheduledDocument, revisionBefore: number): MutationReceipt {
  const { documentId, revision: revisionAfter, stateId, journalSequence } = document;
  const kind = revisionAfter === revisionBefore ? "no-change" : "committed";
  return { kind, documentId, revisionBefore, revisionAfter, stateId, journalSequence };
}

function terminalReceipt(
  { documentId, revision: revisionAtTerminal, stateId, journalSequence }: ScheduledDocument,
  { lease: { runId: compoundId, revisionAtStart }, change }: Slot,
  terminal: CompoundTerminalReceipt["terminal"],
): CompoundTerminalReceipt {
  const changed = change !== undefined;
  return { documentId, compoundId, revisionAtStart, revisionAtTerminal, stateId, changed, terminal, journalSequence };
}
