import { describe, expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { CloseOperationError, type QuiesceStatus } from "../index.ts";
import { agent, deckWithEdges, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, handleOf, refusal } from "../testing/test-workspace.ts";

const EMPTY = { documents: 0, actors: 0, views: 0, pending: 0 };

async function dirtyDocument() {
  const session = await editing();
  await session.edit(move(0, 11));
  const openAs = async (actor = person("bob"), path = session.path) =>
    (await session.workspace.open(actor, { path, fitWidthPx: FIT_WIDTH })).accessToken;
  return { ...session, openAs };
}

describe("closing an access", () => {
  test("an agent's access closes at once, and a person's also closes the document and their agents' accesses", async () => {
    const { workspace, token, edit, onDisk, recoverAll } = await dirtyDocument();
    const [first] = await Promise.all(["a", "b"].map((name) => workspace.attachActorToAccess(token, agent(name))));
    expect(await workspace.beginCloseAccess(first!.accessToken)).toMatchObject({ status: "closed" });

    const status = await workspace.beginCloseAccess(token);
    expect(status).toMatchObject({ status: "decision-required", decisions: ["save", "discard", "cancel"] });
    await workspace.resolveAccessClose(handleOf(status), "cancel");
    await edit(move(0, 12));
    const handle = handleOf(await workspace.beginCloseAccess(token));
    expect(await workspace.beginCloseAccess(token)).toMatchObject({ handle });
    const both = await Promise.all([1, 2].map(() => workspace.resolveAccessClose(handle, "save")));
    expect(both).toMatchObject([{ status: "closed" }, { status: "closed" }]);
    expect([workspace.inspect(), await onDisk(), await recoverAll()]).toEqual([
      EMPTY,
      [12, 20, 30],
      [{ kind: "clean" }],
    ]);
  });

  test("if two writers close at the same time, only the last one is asked about the unsaved changes", async () => {
    const { workspace, token, openAs } = await dirtyDocument();
    const statuses = await Promise.all([token, await openAs()].map((each) => workspace.beginCloseAccess(each)));
    expect(statuses.map(({ status }) => status)).toEqual(["closed", "decision-required"]);
    await expect(openAs()).rejects.toThrow("not accepting new access");
  });

  test("running work blocks the close until it ends or is cancelled", async () => {
    const { workspace, token, shown } = await dirtyDocument();
    const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
    const exported = deferred();
    const exporting = workspace.runOwnedOperation(token, {
      operationId: "export",
      cancellable: false,
      run: () => exported.promise,
    });
    await workspace.beginExclusiveRun(bot, { runId: "run", expectedRevision: 1 });
    await workspace.mutateBatch(bot, { runId: "run", expectedRevision: 1, commands: [move(1, 21)] });

    const status = await workspace.beginCloseAccess(token);
    const operations = [
      { operationId: "export", cancellable: false },
      { operationId: "ai-run:run", cancellable: true },
    ];
    expect(status).toMatchObject({ status: "blocked", operations });
    const cancel = (id: string) =>
      workspace.continueAccessClose(handleOf(status), { kind: "cancel-operations", operationIds: [id] });
    await expect(cancel("export")).rejects.toThrow("Operation export is not an approved cancellable operation");
    expect(await cancel("ai-run:run")).toMatchObject({ operations: [operations[0]] });
    const waiting = workspace.continueAccessClose(handleOf(status), { kind: "wait", timeoutMs: 1e10 });
    setTimeout(exported.resolve, 20);
    expect([await waiting, shown()]).toMatchObject([{ status: "decision-required" }, [11, 20, 30]]);
    await exporting;
  });

  test("a close without unsaved changes marks the recovery data as clean, also if it had to wait for a run", async () => {
    const { workspace, token, recoverAll } = await dirtyDocument();
    await workspace.save(token);
    await workspace.beginExclusiveRun(token, { runId: "run", expectedRevision: 1 });
    const handle = handleOf(await workspace.beginCloseAccess(token));
    await workspace.continueAccessClose(handle, { kind: "cancel-operations", operationIds: ["ai-run:run"] });
    expect([workspace.inspect(), await recoverAll()]).toEqual([EMPTY, [{ kind: "clean" }]]);
  });

  test("a close that saves while another save is being written ends, and the file has the latest changes", async () => {
    const { workspace, token, edit, holdAt, onDisk } = await dirtyDocument();
    const hold = holdAt("after-save-prepared");
    const saving = workspace.save(token);
    await hold.reached;
    await edit(move(0, 12));
    const closing = workspace.resolveAccessClose(handleOf(await workspace.beginCloseAccess(token)), "save");
    hold.release();
    await Promise.all([saving, closing]);
    expect(await onDisk()).toEqual([12, 20, 30]);
  });

  test("a writer who closes while others stay doesn't mark the recovery data as clean", async () => {
    const { workspace, token, openAs, recoverAll } = await dirtyDocument();
    const bob = await openAs();
    await workspace.beginExclusiveRun(bob, { runId: "run", expectedRevision: 1 });
    const handle = handleOf(await workspace.beginCloseAccess(bob));
    await workspace.cancelExclusiveRun(bob, "run");
    await workspace.resolveAccessClose(handle, "save");
    expect(workspace.documentMetrics(token).revision).toBe(1);
    expect(await recoverAll()).toMatchObject([{ kind: "recovered" }]);
  });

  test("a close that failed half-way can be repeated with the same decision, but not with another one", async () => {
    const { workspace, token, failAt, snapshot, onDisk } = await dirtyDocument();
    const handle = handleOf(await workspace.beginCloseAccess(token));
    failAt("clean-close", "ENOSPC");
    await expect(workspace.resolveAccessClose(handle, "discard")).rejects.toMatchObject({
      closeFailure: {
        stage: "clean-close",
        outcome: "discarded",
        code: "NO_SPACE",
        retryable: true,
        canReturnToEditor: false,
      },
    });
    await expect(workspace.resolveAccessClose(handle, "save")).rejects.toThrow("不能切换保存或丢弃");
    await expect(workspace.cancelAccessClose(handle)).rejects.toThrow("不能返回可写编辑");
    failAt("clean-close", "EACCES");
    await expect(workspace.resolveAccessClose(handle, "discard")).rejects.toMatchObject(refusal("PERMISSION_DENIED"));
    expect(snapshot().revision).toBe(2);
    await workspace.resolveAccessClose(handle, "discard");
    expect([workspace.inspect(), await onDisk()]).toEqual([EMPTY, [10, 20, 30]]);
  });

  test("a user without the permission to save can cancel a close", async () => {
    const { workspace, token, openAs } = await dirtyDocument();
    const typist = await openAs(person("typist", "read", "write"));
    await workspace.beginCloseAccess(token);
    const handle = handleOf(await workspace.beginCloseAccess(typist));
    await expect(workspace.resolveAccessClose(handle, "save")).rejects.toMatchObject(refusal("PERMISSION_DENIED"));
    expect(await workspace.cancelAccessClose(handle)).toEqual({ status: "cancelled" });
  });

  const chain = (...codes: (string | undefined)[]) =>
    codes.reduceRight<unknown>((cause, code) => ({ code, cause }), undefined);
  const circle: { cause?: unknown } = {};
  circle.cause = circle;
  test.each([
    [
      chain("EXTERNAL_MODIFICATION", "ENOSPC"),
      { code: "EXTERNAL_MODIFICATION", retryable: false, canReturnToEditor: true },
    ],
    [chain(undefined, "EACCES", "ENOENT"), { code: "PATH_UNAVAILABLE", retryable: true }],
    [chain("SERIALIZATION_FAILED", "PERSISTENCE_QUARANTINED"), { outcome: "unknown", canReturnToEditor: false }],
    ["text", { code: "PERSISTENCE_FAILED" }],
    [circle, { code: "PERSISTENCE_FAILED" }],
  ])("a failure is classified by all its causes: %j", (cause, expected) => {
    const { closeFailure } = new CloseOperationError(cause, {
      decision: "save",
      stage: "persist",
      outcome: "not-applied",
    });
    expect(closeFailure).toMatchObject(expected);
  });
});

describe("quitting", () => {
  const permitOf = (status: QuiesceStatus) => (status.status === "ready" ? status.permit : status.status);

  test("a quit cancels runs on request, saves or discards each changed document, and releases all files", async () => {
    const { workspace, token, documentId, path, put, edit, openAs, onDisk, target, ownership } = await dirtyDocument();
    const otherPath = await put("other.pptx", deckWithEdges(50));
    const bob = await openAs(person("bob"), otherPath);
    const { documentId: otherId } = await workspace.mutate(bob, { expectedRevision: 0, command: move(0, 51) });
    await workspace.beginCompoundOperation(token, { compoundId: "compound:drag", expectedRevision: 1 });
    await workspace.beginExclusiveRun(bob, { runId: "run", expectedRevision: 1 });

    const { handle, ...status } = await workspace.beginQuiesce();
    expect(status).toMatchObject({ status: "blocked", operations: [{ operationId: "ai-run:run", cancellable: true }] });
    await expect(edit(move(0, 12))).rejects.toMatchObject(refusal("DOCUMENT_NOT_ACCEPTING_WRITES"));
    const cancel = (...operationIds: string[]) =>
      workspace.continueQuiesce(handle, { kind: "cancel-operations", operationIds });
    for (const ids of [[], ["other"], ["ai-run:run", "ai-run:run"]])
      await expect(cancel(...ids)).rejects.toThrow("Only operations");
    expect(await cancel("ai-run:run")).toMatchObject({ dirtyDocumentIds: [documentId, otherId] });
    const save = { documentId, decision: "save" } as const;
    await expect(workspace.resolveQuiesce(handle, [save, save])).rejects.toThrow("exactly once");
    const permit = permitOf(
      await workspace.resolveQuiesce(handle, [save, { documentId: otherId, decision: "discard" }]),
    );

    vi.spyOn(ownership, "release").mockRejectedValueOnce(new Error("stuck"));
    await expect(workspace.shutdown(permit)).rejects.toThrow("stuck");
    expect(workspace.isShutdownCommitted(permit)).toBe(true);
    await expect(workspace.cancelQuiesce(handle)).rejects.toThrow("already committed");
    await Promise.all([workspace.shutdown(permit), workspace.shutdown(permit)]);
    expect([workspace.inspect(), await onDisk(path), await onDisk(otherPath)]).toEqual([EMPTY, [11, 20, 30], [50]]);
    await Promise.all([target("deck.pptx"), target("other.pptx")]);
    await expect(workspace.beginQuiesce()).rejects.toThrow("The workspace is closed");
  });

  test("a quit that waits for an agent's run lets the agent finish its edits", async () => {
    const { workspace, token, edit, shown, documentId } = await dirtyDocument();
    const { accessToken: bot } = await workspace.attachActorToAccess(token, agent("bot"));
    await workspace.beginExclusiveRun(bot, { runId: "run", expectedRevision: 1 });
    const { handle } = await workspace.beginQuiesce();
    const waiting = workspace.continueQuiesce(handle, { kind: "wait", timeoutMs: 60_000 });
    await workspace.mutateBatch(bot, { runId: "run", expectedRevision: 1, commands: [move(1, 21)] });
    await expect(edit(move(0, 12))).rejects.toMatchObject(refusal("DOCUMENT_NOT_ACCEPTING_WRITES"));
    await workspace.commitExclusiveRun(bot, "run");
    expect(await waiting).toMatchObject({ status: "decision-required", dirtyDocumentIds: [documentId] });
    expect(shown()).toEqual([11, 21, 30]);
    const next = workspace.beginExclusiveRun(bot, { runId: "next", expectedRevision: 2 });
    await expect(next).rejects.toMatchObject(refusal("DOCUMENT_NOT_ACCEPTING_WRITES"));
  });

  test("a document that was closed during a quit doesn't prevent it", async () => {
    const { workspace, token } = await dirtyDocument();
    const { handle } = await workspace.beginQuiesce();
    await workspace.resolveAccessClose(handleOf(await workspace.beginCloseAccess(token)), "save");
    await workspace.shutdown(permitOf(await workspace.continueQuiesce(handle, { kind: "wait", timeoutMs: 0 })));
  });

  test("after a quit failed and was cancelled, new edits can be recovered", async () => {
    const { workspace, token, edit, put, holdAt, failAt, recoverAll } = await editing();
    await workspace.open(person("bob"), { path: await put("other.pptx", deckWithEdges(50)), fitWidthPx: FIT_WIDTH });
    const status = await workspace.beginQuiesce();
    const first = holdAt("clean-close");
    const quitting = workspace.shutdown(permitOf(status));
    await first.reached;
    failAt("clean-close", "ENOSPC");
    first.release();
    await expect(quitting).rejects.toThrow("ENOSPC");
    await workspace.cancelQuiesce(status.handle);

    await edit(move(0, 11));
    await workspace.checkpointRecovery(token);
    expect(await recoverAll()).toContainEqual(expect.objectContaining({ kind: "recovered", revision: 1 }));
  });

  test("a quit is refused if a document was opened since it was permitted", async () => {
    const { workspace, put } = await editing();
    const [older, newer] = [await workspace.beginQuiesce(), await workspace.beginQuiesce()];
    await workspace.cancelQuiesce(older.handle);
    await workspace.open(person("bob"), { path: await put("other.pptx", deckWithEdges(50)), fitWidthPx: FIT_WIDTH });
    await expect(workspace.shutdown(permitOf(newer))).rejects.toThrow("The workspace is not ready to shut down");
  });

  test("a quit that can't begin leaves the documents writable", async () => {
    const { workspace, token } = await editing();
    const compoundId = "compound:sealed";
    await workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 0 });
    await workspace.recordCompoundTerminalDecision(token, {
      compoundId,
      decision: "commit",
      effectChainHash: "0".repeat(64),
    });
    await expect(workspace.beginQuiesce()).rejects.toThrow("The compound decision is commit");
    await workspace.completeCompoundOperation(token, compoundId);
  });
});
