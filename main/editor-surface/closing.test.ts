import { expect, test } from "vitest";
import { deferred } from "../../shared/index.ts";
import type { SurfaceHandle } from "../../shared/surfaces/index.ts";
import type { HostedCloseResult, HostedFlushResult } from "./hosted-editor.ts";
import { testShell } from "./testing/test-shell.ts";

const CLOSED = { kind: "closed", documentRetained: false } as const;
const NO_WAY_BACK = "The close operation cannot safely return to the editor";

async function asked() {
  const shell = testShell();
  const deck = await shell.open({ dirty: true });
  expect(await shell.manager.beginClose(deck.handle, "tab-close")).toMatchObject({ kind: "decision-required" });
  return { ...shell, ...deck };
}

test("a decision is carried out once, however often it is sent", async () => {
  const { manager, handle, editor, seen } = await asked();
  expect(editor.visible).toBe(true);
  const answers = [
    manager.resolveClose(handle, "save"),
    manager.resolveClose(handle, "save"),
    manager.inspectClose(handle),
  ];
  expect(seen()?.pendingClose).toEqual({ kind: "processing", decision: "save", phase: "persist" });
  const refusals = Promise.allSettled([manager.resolveClose(handle, "discard"), manager.cancelClose(handle)]);
  expect(await Promise.all(answers)).toEqual([CLOSED, CLOSED, CLOSED]);
  expect(await refusals).toMatchObject([
    { reason: { message: "The close decision has already been submitted" } },
    { reason: { message: NO_WAY_BACK } },
  ]);
  expect(await manager.beginClose(handle, "tab-close")).toEqual(CLOSED);
  expect([editor.history, seen()?.lifecycle]).toEqual([["save", "destroyed"], "disposed"]);
});

test("a cancel leaves the surface hidden if another was shown meanwhile", async () => {
  const { manager, open, handle, editor, seen } = await asked();
  await open();
  expect(await manager.resolveClose(handle, "cancel")).toMatchObject({ kind: "cancelled" });
  expect([seen()?.lifecycle, editor.visible, editor.history]).toEqual(["inactive-hidden", false, ["cancelled"]]);
});

test("after a failed save, people can only choose what its reason allows, and nothing without a reason", async () => {
  const { manager, host, handle, editor } = await asked();
  const closeFailure = {
    decision: "save",
    stage: "persist",
    outcome: "not-applied",
    code: "NO_SPACE",
    retryable: true,
    canReturnToEditor: true,
  };
  host.resolveClose = () => Promise.reject(Object.assign(new Error("full"), { closeFailure }));
  expect(await manager.resolveClose(handle, "save")).toEqual({ kind: "close-failed", failure: closeFailure });
  expect(await manager.cancelClose(handle)).toMatchObject({ lifecycle: "active-visible", visibility: "visible" });

  await manager.beginClose(handle, "tab-close");
  await manager.resolveClose(handle, "save");
  host.resolveClose = () => Promise.reject(new Error("who knows"));
  const unknown = await manager.resolveClose(handle, "save");
  expect(unknown).toMatchObject({ failure: { code: "CLOSE_RESULT_UNKNOWN", outcome: "unknown" } });
  host.resolveClose = async () => CLOSED;
  expect(await manager.resolveClose(handle, "save")).toEqual(unknown);
  await expect(manager.cancelClose(handle)).rejects.toThrow(NO_WAY_BACK);
  expect(editor.history).not.toContain("destroyed");
});

test("a view that could not be released is retried without deciding again", async () => {
  const { manager, host, handle, editor, seen } = await asked();
  const { destroyHostedEditor } = host;
  host.destroyHostedEditor = () => Promise.reject(new Error("stuck"));
  const failure = { code: "VIEW_RELEASE_FAILED", outcome: "discarded", retryable: true, canReturnToEditor: false };
  expect(await manager.resolveClose(handle, "discard")).toMatchObject({ failure });
  expect(() => manager.activate(handle)).toThrow("PPT 正在保存并释放");
  host.destroyHostedEditor = destroyHostedEditor;
  await manager.reclaimIdleSurfaces();
  expect([editor.history, seen()?.lifecycle]).toEqual([["discard", "destroyed"], "disposed"]);
});

test("if a close asks for a decision again, the earlier decision isn't used as the answer", async () => {
  const { manager, host, handle, editor } = await asked();
  const { resolveClose } = host;
  host.resolveClose = async (close) => ({ kind: "decision-required", handle: close, dirty: true });
  await manager.resolveClose(handle, "save");
  host.resolveClose = resolveClose;
  expect(await manager.resolveClose(handle, "discard")).toEqual(CLOSED);
  expect(editor.history).toEqual(["discard", "destroyed"]);
});

test("people can wait for a blocked flush or cancel it, and a late one closes nothing", async () => {
  const { manager, host, open } = testShell();
  const { handle, editor, seen } = await open();
  host.flushHostedEditor = async () => ({ kind: "blocked", reason: "renderer-busy" });
  const blocked = { kind: "blocked", handle: `flush:${handle.surfaceId}`, reason: "renderer-busy", cancellable: true };
  expect(await manager.beginClose(handle, "tab-close")).toEqual(blocked);
  expect(await manager.inspectClose(handle)).toEqual(blocked);
  expect(await manager.continueClose(handle, "cancel-operation")).toMatchObject({ kind: "cancelled" });

  await manager.beginClose(handle, "tab-close");
  const flush = deferred<HostedFlushResult>();
  host.flushHostedEditor = () => flush.promise;
  const waiting = manager.continueClose(handle, "wait");
  await manager.cancelClose(handle);
  flush.resolve({ kind: "flushed" });
  expect(await waiting).toMatchObject({ kind: "cancelled" });
  expect([seen()?.lifecycle, editor.history]).toEqual(["active-visible", []]);
});

test.each([
  [{ kind: "decision-required", handle: "deck1", dirty: true }, "active-visible", ["cancelled"]],
  [CLOSED, "disposed", ["destroyed"]],
] as const)("a host answers %j to a close that was cancelled", async (late, lifecycle, history) => {
  const { manager, host, open } = testShell();
  const { handle, editor, seen } = await open();
  host.beginClose = (): Promise<HostedCloseResult> => manager.cancelClose(handle).then(() => late);
  await manager.beginClose(handle, "tab-close");
  expect([seen()?.lifecycle, editor.history]).toEqual([lifecycle, history]);
});

test("an editor is closed even if it has got another file meanwhile", async () => {
  const { manager, host, open } = testShell();
  const { handle, editor, seen } = await open();
  host.beginClose = async () => {
    editor.rebind();
    editor.emit({ kind: "editor-closed" });
    return CLOSED;
  };
  expect(await manager.beginClose(handle, "tab-close")).toEqual(CLOSED);
  expect(seen()?.lifecycle).toBe("disposed");
});

test.each(["flushHostedEditor", "beginClose"] as const)(
  "after a failed %s, the editor can be used again",
  async (step) => {
    const { manager, host, open } = testShell();
    const { handle, editor, seen } = await open();
    const work = host[step];
    Object.assign(host, { [step]: () => Promise.reject(new Error("no")) });
    await expect(manager.beginClose(handle, "tab-close")).rejects.toThrow("no");
    expect([seen()?.lifecycle, editor.visible]).toEqual(["active-visible", true]);
    Object.assign(host, { [step]: work });
    expect(await manager.beginClose(handle, "tab-close")).toEqual(CLOSED);
  },
);

test("an editor that crashes while it is being flushed can be recovered", async () => {
  const { manager, host, open } = testShell();
  const { handle, editor, seen } = await open();
  const recovery = editor.handle;
  host.flushHostedEditor = async () => {
    editor.emit({ kind: "renderer-crash-contained", reason: "oom", recovery });
    return { kind: "crash-contained", recovery };
  };
  expect(await manager.beginClose(handle, "tab-close")).toMatchObject({ kind: "failed-recoverable", recovery });
  expect(seen()?.lifecycle).toBe("failed-recoverable");
  expect(await manager.recover(handle, "rebuild-view")).toMatchObject({ kind: "rebuilt" });
});

test("a surface isn't replaced if it is busy or a task needs it, but can be if only its thread has a task", async () => {
  const { manager, open } = testShell();
  const [busy, named, ofThread] = [await open(), await open(), await open()];
  busy.editor.activity = { ...busy.editor.activity, busy: true };
  manager.registerThread(ofThread.handle, "main", "t2");
  const owners = [
    { ownerKey: "a", threadId: "t1", surface: named.handle },
    { ownerKey: "b", threadId: "t2" },
  ];
  manager.updateTaskUsage({ generation: "g", revision: 1, owners });
  const results = await Promise.all([busy, named, ofThread].map(({ handle }) => manager.beginReplacement(handle)));
  expect(results.map(({ kind }) => kind)).toEqual(["task-protected", "task-protected", "closed"]);
  const start = (surface: SurfaceHandle) => () =>
    manager.updateTaskUsage({
      generation: "g",
      revision: 2,
      acquire: "c",
      owners: [{ ownerKey: "c", threadId: "t2", surface }],
    });
  expect(start(ofThread.handle)).toThrow("not available");
  expect(start(named.handle)).not.toThrow();
  manager.beginQuiesce();
  expect(start(named.handle)).toThrow("not available");
});
