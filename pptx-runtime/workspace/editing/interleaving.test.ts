/**
 * Tests requests that overlap, either because they are sent without waiting for an answer, or because others are
 * delayed.
 */
import { setImmediate as nextTask } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { deckWithEdges, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, refusal } from "../testing/test-workspace.ts";

type Session = Awaited<ReturnType<typeof editing>>;

const compoundId = "compound:drag";

/** Delays the workspace's mutex: another document is being closed, and releasing its lock takes a while. */
async function holdMutex({ workspace, ownership, put }: Session): Promise<() => Promise<unknown>> {
  const path = await put("other.pptx", deckWithEdges(1));
  const { accessToken } = await workspace.open(person(), { path, fitWidthPx: FIT_WIDTH });
  const [reached, gate] = [deferred(), deferred()];
  vi.spyOn(ownership, "release").mockImplementationOnce(() => {
    reached.resolve();
    return gate.promise;
  });
  const closed = workspace.beginCloseAccess(accessToken);
  await reached.promise;
  return () => {
    gate.resolve();
    return closed;
  };
}

test("completing a compound operation can wait for an edit that was sent before", async () => {
  const session = await editing();
  const { workspace, token, shown } = session;
  await workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 0 });
  const release = await holdMutex(session);
  const edited = workspace.mutateBatch(token, { runId: compoundId, expectedRevision: 0, commands: [move(0, 11)] });
  await nextTask();
  const completed = workspace.completeCompoundOperation(token, compoundId, () => edited);
  await release();
  expect(await completed).toMatchObject({ changed: true, revisionAtTerminal: 1 });
  expect(shown()).toEqual([11, 20, 30]);
});

test("edits, saves, runs and undos are applied in the order of their calls", async () => {
  const { workspace, token, edit, undo, revision, shown, onDisk } = await editing();
  const inRun = (runId: string, x: number) =>
    workspace.mutateBatch(token, { runId, expectedRevision: revision, commands: [move(1, x)] });
  await Promise.all([
    edit(move(0, 11)),
    workspace.save(token, 1),
    workspace.beginExclusiveRun(token, { runId: "kept", expectedRevision: 1 }),
    inRun("kept", 21),
    workspace.commitExclusiveRun(token, "kept", 2),
    workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 2 }),
    inRun(compoundId, 22),
    workspace.cancelCompoundOperation(token, compoundId),
    edit(move(2, 31)),
    undo(),
  ]);
  expect([revision(), shown(), await onDisk()]).toEqual([6, [11, 21, 30], [11, 20, 30]]);
});

test("an edit of a slide that was deleted, or whose creation was undone, doesn't change another slide", async () => {
  const { edit, undo, snapshot, shown } = await editing();
  await edit({ op: "deleteSlide", target: { slide: "s_3" } });
  await edit({ op: "addBlankSlide", target: { slide: "s_1" } });
  await undo();
  await edit({ op: "duplicateSlide", target: { slide: "s_1" } });
  expect(snapshot().slideIds).toEqual(["s_1", "s_5", "s_2"]);
  const late = await Promise.all(["s_3", "s_4"].map((slide) => edit(move(slide, 99))));
  expect(late.map(({ transaction }) => transaction.applied)).toEqual([false, false]);
  expect(shown()).toEqual([10, 10, 20]);
});

test("a waiting edit doesn't block other documents, and is refused if a quit begins meanwhile", async () => {
  const { workspace, token, put, edit, shown } = await editing();
  const gate = deferred<number>();
  const slow = workspace.mutate(token, { expectedRevision: () => gate.promise, command: move(0, 11) });
  const outcomes = Promise.allSettled([slow, edit(move(1, 21))]);
  const path = await put("other.pptx", deckWithEdges(1));
  const other = await workspace.open(person(), { path, fitWidthPx: FIT_WIDTH });
  await workspace.mutate(other.accessToken, { expectedRevision: 0, command: move(0, 2) });

  const status = await workspace.beginQuiesce();
  expect(status).toMatchObject({ status: "blocked", operations: [{ cancellable: false }, { cancellable: false }] });
  gate.resolve(0);
  const refused = { reason: refusal("DOCUMENT_NOT_ACCEPTING_WRITES", "The document is quiescing") };
  expect([await outcomes, shown()]).toMatchObject([
    [refused, refused],
    [10, 20, 30],
  ]);
  expect(await workspace.continueQuiesce(status.handle, { kind: "reevaluate" })).toMatchObject({
    dirtyDocumentIds: [other.documentId],
  });
});

test("cancelling a run that began during a save leaves no unsaved changes", async () => {
  const { workspace, token, edit, holdAt, snapshot, shown } = await editing();
  await edit(move(0, 11));
  const held = holdAt("after-save-intent");
  const saved = workspace.save(token);
  await held.reached;
  await workspace.beginExclusiveRun(token, { runId: "run", expectedRevision: 1 });
  await workspace.mutateBatch(token, { runId: "run", expectedRevision: 1, commands: [move(1, 21)] });
  held.release();
  expect(await saved).toMatchObject({ sourceRevision: 1, dirty: true });
  await workspace.cancelExclusiveRun(token, "run");
  expect([shown(), snapshot().dirty]).toEqual([[11, 20, 30], false]);
});

test("a compound operation that completes while a close waits isn't cancelled", async () => {
  const { workspace, token, shown } = await editing();
  await workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 0 });
  await workspace.mutateBatch(token, { runId: compoundId, expectedRevision: 0, commands: [move(0, 11)] });
  const gate = deferred();
  const completed = workspace.completeCompoundOperation(token, compoundId, () => gate.promise);
  await nextTask();
  const closing = workspace.beginCloseAccess(token);
  await nextTask();
  gate.resolve();
  expect(await Promise.all([completed, closing])).toMatchObject([{ changed: true }, { status: "decision-required" }]);
  expect(shown()).toEqual([11, 20, 30]);
});

test("an export doesn't block edits, can't start twice under one id, and is told to stop by a quit", async () => {
  const { workspace, token, edit } = await editing();
  const run = (signal?: AbortSignal) => new Promise((resolve) => signal?.addEventListener("abort", resolve));
  const start = () => workspace.runOwnedOperation(token, { operationId: "export", cancellable: true, run });
  const exporting = start();
  await expect(start()).rejects.toThrow("The operation id is already active");
  await edit(move(0, 11));
  const { handle } = await workspace.beginQuiesce();
  const status = await workspace.continueQuiesce(handle, { kind: "cancel-operations", operationIds: ["export"] });
  expect(status.status).toBe("decision-required");
  await exporting;
});
