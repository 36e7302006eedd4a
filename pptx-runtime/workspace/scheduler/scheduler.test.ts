import { expect, test } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { openPptx } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { buildDeck } from "../../testing/index.ts";
import { cloneFullDocumentState, DocumentScheduler } from "../index.ts";
import type { ScheduledDocument, StageResult } from "./records.ts";

const HASH = "a".repeat(64);
const ownerToken = "owner";

/** The document has a single part. Each write changes the part's length. */
async function setUp(options: { maxHistoryBytes?: number } = {}) {
  const opened = await openPptx(buildDeck());
  opened.archive.entries.set("content", new Uint8Array(1));
  const document: { -readonly [Key in keyof ScheduledDocument]: ScheduledDocument[Key] } = {
    documentId: "doc",
    state: { opened, parsedParts: new Map(), dirty: false },
    revision: 0,
    stateId: "state:0",
    journalSequence: 0,
    admission: "accepting",
    persistenceHealth: "healthy",
    undoStack: [],
    redoStack: [],
  };
  const published: string[] = [];
  const scheduler = new DocumentScheduler({
    ...options,
    publishEvents(outbox) {
      published.push(...outbox.map(({ kind }) => kind));
      throw new Error("A failing hook changes nothing");
    },
  });
  const write = (length?: number, runId?: string, wait?: Promise<void>, continuesLastStep = false) => {
    const stage = async (base: DocumentState): Promise<StageResult> => {
      await wait;
      const draft = cloneFullDocumentState(base);
      if (length) draft.opened.archive.entries.set("content", new Uint8Array(length));
      return { kind: "staged", draft, eventOutbox: [{ kind: "document-changed", payload: { fullSync: true } }] };
    };
    const request = { ownerToken, runId, expectedRevision: document.revision, continuesLastStep, stage };
    return scheduler.mutate(document, request);
  };
  const content = () => document.state.opened.archive.readBytes("content")?.length;
  return { document, scheduler, published, write, content };
}

test("a write during another one is refused, and a failed write changes nothing", async () => {
  const { document, scheduler, write, content } = await setUp();
  const gate = deferred();
  const slow = write(2, undefined, gate.promise);
  const busy = { code: "DOCUMENT_BUSY", message: "The document already has an active operation" };
  await expect(write(3)).rejects.toMatchObject(busy);
  expect(() => scheduler.undo(document, 0)).toThrow(busy.message);

  gate.reject(new Error("stage failed"));
  await expect(slow).rejects.toThrow("stage failed");
  expect([document.revision, content()]).toEqual([0, 1]);
  expect(await write(3)).toMatchObject({ kind: "committed", revisionBefore: 0, revisionAfter: 1 });
});

test("a refused undo names the first of several reasons in a fixed order", async () => {
  const { document, scheduler } = await setUp();
  scheduler.beginExclusive(document, { runId: "run", ownerToken, expectedRevision: 0 });
  Object.assign(document, { admission: "quiescing", persistenceHealth: "quarantined" });
  const attempt = () => scheduler.undo(document, 7);
  expect(attempt).toThrow("The document is quiescing");
  document.admission = "accepting";
  expect(attempt).toThrow("The document is read-only");
  document.persistenceHealth = "commit-uncertain";
  expect(attempt).toThrow("The document is held by an exclusive transaction");
  expect(scheduler.cancelExclusive(document, { runId: "run", ownerToken }).kind).toBe("no-change");
  expect(attempt).toThrow("Expected revision 7, current revision is 0");
  expect(() => scheduler.undo(document, 0)).toThrow("There is nothing to undo");
});

test("the history keeps 50 steps, and counts the bytes of each part once, unless the document still has it", async () => {
  const { document, scheduler, write, content } = await setUp();
  await write(10);
  await write();
  await write(100);
  await write();
  expect(scheduler.historyUsage(document)).toMatchObject({ undoCount: 4, undoBytes: 11, redoBytes: 0 });
  for (const _ of [1, 2]) scheduler.undo(document, document.revision);
  expect(content()).toBe(10);
  expect(scheduler.historyUsage(document)).toMatchObject({ undoBytes: 1, redoCount: 2, redoBytes: 100 });
  for (let step = 0; step < 60; step++) await write();
  expect(scheduler.historyUsage(document)).toMatchObject({ undoCount: 50, redoCount: 0, historyBytes: 0 });
});

test("the oldest steps are removed when the history exceeds its byte budget", async () => {
  const { document, scheduler, write } = await setUp({ maxHistoryBytes: 100 });
  for (const length of [60, 70, 80]) await write(length);
  expect(scheduler.historyUsage(document)).toMatchObject({ undoCount: 1, historyBytes: 70 });
  await write();
  expect(document.undoStack).toHaveLength(2);
  expect(() => new DocumentScheduler({ maxHistoryBytes: -1, publishEvents() {} })).toThrow(
    "Invalid history byte budget",
  );
});

test("a compound operation publishes its events at its end, and accepts no writes after its decision", async () => {
  const { document, scheduler, write, published, content } = await setUp();
  const compound = { compoundId: `compound:${"x".repeat(240)}`, ownerToken };
  const begin = (compoundId: string) =>
    scheduler.beginCompound(document, { compoundId, ownerToken, expectedRevision: 0 });
  for (const id of ["compound:", `${compound.compoundId}x`])
    expect(() => begin(id)).toThrow("The compound id is invalid");
  begin(compound.compoundId);
  await write(2, compound.compoundId);
  await write(3, compound.compoundId);
  expect(published).toEqual([]);

  const decide = (decision: "commit" | "cancel") =>
    scheduler.recordCompoundTerminalDecision(document, { ...compound, decision, effectChainHash: HASH });
  expect(decide("commit")).toBe(decide("commit"));
  expect(() => decide("cancel")).toThrow("already has a different durable terminal decision");
  await expect(write(4, compound.compoundId)).rejects.toThrow("sealed by its terminal decision");
  expect(() => scheduler.cancelCompound(document, compound)).toThrow("The compound decision is commit");
  expect(() => scheduler.commitCompound(document, { ...compound, ownerToken: "other" })).toThrow("Only the exclusive");

  expect(scheduler.commitCompound(document, compound)).toMatchObject({ changed: true, revisionAtTerminal: 2 });
  expect(published).toEqual(["document-reset", "history-changed"]);
  scheduler.undo(document, 2);
  expect([content(), document.undoStack.length]).toEqual([1, 0]);
});

test("a run that has undone all its own edits keeps the person's redo steps", async () => {
  const { document, scheduler, write, content } = await setUp();
  const run = { runId: "run", ownerToken };
  const undoOrRedo = (direction: "undo" | "redo") => scheduler[direction](document, document.revision, run);
  await write(10);
  scheduler.undo(document, document.revision);
  scheduler.beginExclusive(document, { ...run, expectedRevision: document.revision });
  await write(20, "run");
  await write(30, "run");
  undoOrRedo("undo");
  undoOrRedo("undo");
  expect(scheduler.commitExclusive(document, run).changed).toBe(false);
  scheduler.redo(document, document.revision);
  expect(content()).toBe(10);

  scheduler.beginExclusive(document, { ...run, expectedRevision: document.revision });
  await write(20, "run");
  undoOrRedo("undo");
  undoOrRedo("redo");
  expect(scheduler.commitExclusive(document, run).changed).toBe(true);
  scheduler.undo(document, document.revision);
  expect(content()).toBe(10);
});

test.each([undefined, "run"])("a write that continues the last step is undone with it (run: %s)", async (runId) => {
  const { document, scheduler, write, content } = await setUp();
  if (runId) scheduler.beginExclusive(document, { runId, ownerToken, expectedRevision: 0 });
  await write(2, runId);
  await write(3, runId);
  await write(4, runId, undefined, true);
  scheduler.undo(document, 3, { runId, ownerToken });
  expect(content()).toBe(2);
});
