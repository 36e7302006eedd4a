/** Tests closes and quits that are overtaken by other work while they wait. */
import { setTimeout as sleep } from "node:timers/promises";
import { describe, expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { agent, deckWithEdges, edgesShown, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, handleOf, refusal } from "../testing/test-workspace.ts";

async function dirtyDocument(options?: Parameters<typeof editing>[0]) {
  const session = await editing(options);
  const { workspace, token } = session;
  await session.edit(move(0, 11));
  return {
    ...session,
    openAs: async (actor = person("bob"), path = session.path) =>
      (await workspace.open(actor, { path, fitWidthPx: FIT_WIDTH })).accessToken,
    attach: async (actor = agent()) => (await workspace.attachActorToAccess(token, actor)).accessToken,
    beginClose: async (closing = token) => handleOf(await workspace.beginCloseAccess(closing)),
    /** Moves the second page's shape to 21, and leaves the run open. */
    async startRun(runner: string) {
      const run = { runId: "run", expectedRevision: session.revision() };
      await workspace.beginExclusiveRun(runner, run);
      await workspace.mutateBatch(runner, { ...run, commands: [move(1, 21)] });
    },
  };
}

describe("a close while other users of the document come and go", () => {
  test("discards nothing if another writer stays", async () => {
    const { workspace, openAs, startRun, beginClose, shown } = await dirtyDocument();
    const bob = await openAs();
    await startRun(bob);
    const handle = await beginClose(bob);
    await workspace.cancelExclusiveRun(bob, "run");
    expect(await workspace.beginCloseAccess(bob)).toMatchObject({ status: "decision-required" });
    await workspace.resolveAccessClose(handle, "discard");
    expect([shown(), workspace.inspect().actors]).toEqual([[11, 20, 30], 1]);
  });

  test("asks the last writer about unsaved changes, even if readers stay", async () => {
    const { workspace, token, openAs, attach, startRun, beginClose } = await dirtyDocument();
    const bob = await openAs();
    await attach(person("audience", "read"));
    await startRun(token);
    const handle = await beginClose();
    await workspace.beginCloseAccess(bob);
    const status = await workspace.continueAccessClose(handle, {
      kind: "cancel-operations",
      operationIds: ["ai-run:run"],
    });
    expect(status).toMatchObject({ status: "decision-required" });
  });

  test("refuses edits as long as any pending close would close the document", async () => {
    const { workspace, token, openAs, attach, beginClose } = await dirtyDocument();
    const bot = await attach();
    const screens = [await attach(person("left", "read")), await attach(person("right", "read"))];
    const bob = await openAs();
    for (const leaving of [token, bob]) await workspace.beginCloseAccess(leaving);
    const [first, second] = [await beginClose(screens[0]), await beginClose(screens[1])];
    const edit = () => workspace.mutate(bot, { expectedRevision: 1, command: move(1, 21) });
    await workspace.cancelAccessClose(second);
    await expect(edit()).rejects.toMatchObject(refusal("DOCUMENT_NOT_ACCEPTING_WRITES"));
    await workspace.cancelAccessClose(first);
    await edit();
  });
});

describe("a close that waits", () => {
  test("can be told to cancel a run although it has ended meanwhile", async () => {
    const { workspace, attach, startRun, beginClose } = await dirtyDocument();
    const bot = await attach();
    await startRun(bot);
    const handle = await beginClose(bot);
    await workspace.cancelExclusiveRun(bot, "run");
    const statuses = await Promise.all([
      workspace.continueAccessClose(handle, { kind: "reevaluate" }),
      workspace.continueAccessClose(handle, { kind: "cancel-operations", operationIds: ["ai-run:run"] }),
    ]);
    expect(statuses).toMatchObject([{ status: "closed" }, { status: "closed" }]);
  });

  test("refuses edits until a quit that began meanwhile is cancelled, too, and the other way round", async () => {
    const { workspace, beginClose, edit } = await dirtyDocument();
    for (const closeFirst of [true, false]) {
      const [closeHandle, { handle }] = [await beginClose(), await workspace.beginQuiesce()];
      const cancels = [() => workspace.cancelAccessClose(closeHandle), () => workspace.cancelQuiesce(handle)];
      for (const cancel of closeFirst ? cancels : cancels.toReversed()) {
        await expect(edit(move(0, 12))).rejects.toThrow(/closing|quiescing/);
        await cancel();
      }
      await edit(move(0, 12));
    }
  });
});

describe("a decision to close during a run", () => {
  test("leaves the document writable for the users who stay", async () => {
    const { workspace, openAs, startRun, beginClose, edit, shown } = await dirtyDocument();
    const bob = await openAs();
    await startRun(bob);
    await workspace.resolveAccessClose(await beginClose(bob), "save");
    await edit(move(2, 31));
    expect(shown()).toEqual([11, 20, 31]);
  });

  test("doesn't block a quit that waits for the same run", async () => {
    const { workspace, attach, startRun, beginClose, holdAt } = await dirtyDocument();
    await startRun(await attach());
    const { handle } = await workspace.beginQuiesce();
    const hold = holdAt("clean-close");
    const closing = workspace.resolveAccessClose(await beginClose(), "save");
    await hold.reached;
    const cancelling = workspace.continueQuiesce(handle, { kind: "cancel-operations", operationIds: ["ai-run:run"] });
    hold.release();
    await closing;
    expect(await cancelling).toMatchObject({ status: "ready" });
  });

  test("can be repeated after a failure, even if the run was cancelled meanwhile", async () => {
    const { workspace, attach, startRun, beginClose, failAt, recoverAll } = await dirtyDocument();
    const bot = await attach();
    await startRun(bot);
    const handle = await beginClose();
    failAt("clean-close", "ENOSPC");
    await expect(workspace.resolveAccessClose(handle, "discard")).rejects.toMatchObject(refusal("NO_SPACE"));
    await workspace.cancelExclusiveRun(bot, "run");
    await workspace.resolveAccessClose(handle, "discard");
    expect(await recoverAll()).toEqual([{ kind: "clean" }]);
  });
});

describe("a close that retains the recovery data", () => {
  test("waits for an agent's save before it releases the files", async () => {
    const { workspace, token, viewToken, attach, beginClose, holdAt, target, onDisk } = await dirtyDocument();
    const bot = await attach();
    await workspace.containRendererCrash(token, viewToken);
    const hold = holdAt("after-save-prepared");
    const saving = workspace.saveAs(bot, await target("copy.pptx"));
    await hold.reached;
    const closing = workspace.retainCrashRecoveryAndCloseAccess(await beginClose());
    await sleep(20);
    hold.release();
    const [{ path }] = await Promise.all([saving, closing]);
    expect([await onDisk(path), workspace.inspect().documents]).toEqual([[11, 20, 30], 0]);
    await Promise.all([target("deck.pptx"), target("copy.pptx")]);
  });

  test("is refused while the recovery copy is being written", async () => {
    const { workspace, token, viewToken, beginClose, holdAt, target } = await dirtyDocument();
    await workspace.containRendererCrash(token, viewToken);
    const hold = holdAt("after-save-prepared");
    const saving = workspace.saveCrashRecoveryAs(token, await target("copy.pptx"));
    await hold.reached;
    const handle = await beginClose();
    await expect(workspace.retainCrashRecoveryAndCloseAccess(handle)).rejects.toThrow("still block recovery close");
    hold.release();
    await saving;
    expect(await workspace.retainCrashRecoveryAndCloseAccess(handle)).toMatchObject({ status: "closed" });
  });
});

describe("the decisions of a quit", () => {
  test("are no longer applied after the quit was cancelled", async () => {
    const { workspace, documentId, openAs, put, holdAt } = await dirtyDocument();
    const bob = await openAs(person("bob"), await put("other.pptx", deckWithEdges(50)));
    const { documentId: otherId } = await workspace.mutate(bob, { expectedRevision: 0, command: move(0, 51) });
    const { handle } = await workspace.beginQuiesce();
    const hold = holdAt("after-save-prepared");
    const resolving = workspace.resolveQuiesce(handle, [
      { documentId, decision: "save" },
      { documentId: otherId, decision: "discard" },
    ]);
    await hold.reached;
    await workspace.cancelQuiesce(handle);
    await workspace.mutate(bob, { expectedRevision: 1, command: move(0, 52) });
    hold.release();
    await expect(resolving).rejects.toThrow("Unknown or consumed quiesce handle");
    expect(edgesShown(workspace.querySnapshot(bob))).toEqual([52]);
  });

  test("don't reopen a document that was closed while its save moved it to another file", async () => {
    const session = await dirtyDocument({ name: "input/base.pptx" });
    const { workspace, documentId, openAs, put, beginClose, holdAt, ownership } = session;
    await session.savePolicy.registerSource(session.path, { workspacePath: session.folder, sourceRole: "input" });
    const bob = await openAs(person("bob"), await put("other.pptx", deckWithEdges(50)));
    const closeHandle = await beginClose();
    const { handle } = await workspace.beginQuiesce();
    const hold = holdAt("before-ownership-transfer");
    const resolving = workspace.resolveQuiesce(handle, [{ documentId, decision: "save" }]);
    await hold.reached;

    // The release of another document keeps the mutex until the save is complete.
    const [releasing, released] = [deferred(), deferred()];
    vi.spyOn(ownership, "release").mockImplementationOnce(() => {
      releasing.resolve();
      return released.promise;
    });
    const otherClosing = workspace.beginCloseAccess(bob);
    await releasing.promise;
    const closing = workspace.continueAccessClose(closeHandle, { kind: "reevaluate" });
    hold.release();
    await expect.poll(() => workspace.documentPath(documentId)).toContain("output");
    released.resolve();
    await Promise.all([resolving, closing, otherClosing]);
    expect(workspace.inspect().documents).toBe(0);
  });
});
