import { expect, onTestFinished, test, vi } from "vitest";
import { agent, edgesShown, move } from "../../workspace/testing/edits.ts";
import { editing } from "../../workspace/testing/test-workspace.ts";
import { LiveMcpSessionAdapter } from "./live-session-adapter.ts";
import type { AdapterOptions } from "./records.ts";

async function bound(options: Partial<AdapterOptions> = {}) {
  const editor = await editing();
  const adapter = new LiveMcpSessionAdapter({ workspace: editor.workspace, ...options });
  const bind = (ttlMs?: number) => adapter.bindExactSession({ sourceAccessToken: editor.token, ttlMs });
  const { capability, bindingId } = await bind();
  const write = (x: number) => adapter.mutate(capability, { commands: [move(0, x)] });
  return { ...editor, adapter, bind, capability, bindingId, write };
}

test("agents of one document share one workspace actor, which stays until their binding is released", async () => {
  const { workspace, token } = await editing();
  const adapter = new LiveMcpSessionAdapter({ workspace });
  const bind = () => adapter.bindExactSession({ sourceAccessToken: token });
  const [first, second] = await Promise.all([bind(), bind()]);
  expect([second.bindingId, workspace.inspect().actors]).toEqual([first.bindingId, 2]);

  adapter.revoke(first.capability);
  await adapter.releaseBinding(first.bindingId);
  adapter.revoke(second.capability);
  expect(() => adapter.read(second.capability)).toThrow("capability is invalid");
  const renewed = await adapter.renewExactSession({ bindingId: first.bindingId });
  adapter.revoke(renewed.capability);
  await adapter.releaseBinding(first.bindingId);
  expect(workspace.inspect().actors).toBe(1);
});

test("a capability expires even while it is in use, unless it is renewed", async () => {
  let now = 0;
  const { adapter, bind, capability } = await bound({ now: () => now });
  expect([(await bind(500)).expiresAt, (await bind(1e9)).expiresAt]).toEqual([1000, 7_200_000]);
  expect(adapter.touch(capability, 5000)).toEqual({ expiresAt: 600_000, cappedByAbsoluteMax: false });
  now = 599_999;
  adapter.read(capability);
  now++;
  expect(() => adapter.read(capability)).toThrow("capability expired");
});

test("an agent's run is shown in the editor, blocks saving until it is committed, and becomes one undo step", async () => {
  const { adapter, capability, write, undo, shown, heard, revision } = await bound();
  await adapter.beginRun(capability, { expectedRevision: 0 });
  await write(40);
  await write(50);
  await write(60);
  for (const step of ["undo", "undo", "redo"] as const) await adapter[step](capability, revision());
  await expect(undo()).rejects.toMatchObject({ code: "STEP_HELD_BY_RUN" });
  await expect(adapter.save(capability, revision())).rejects.toMatchObject({ code: "DOCUMENT_BUSY" });
  await expect(adapter.commitRun(capability, 0)).rejects.toMatchObject({ code: "STALE_REVISION" });
  expect((await adapter.commitRun(capability, revision())).snapshotId).toBe(1);
  expect((await heard()).filter(({ kind }) => kind === "ai-editing-changed")).toHaveLength(2);
  expect(shown()).toEqual([50, 20, 30]);
  await undo();
  expect(shown()).toEqual([10, 20, 30]);
});

test("cancelling an agent's run rolls back its edits, and the agent can write again", async () => {
  const { adapter, capability, write, shown, revision } = await bound();
  await adapter.beginRun(capability, { expectedRevision: 0 });
  await write(40);
  await adapter.cancelRun(capability, revision());
  expect(shown()).toEqual([10, 20, 30]);
  await write(60);
  await expect(adapter.cancelRun(capability, revision())).rejects.toMatchObject({ code: "RUN_NOT_ACTIVE" });
});

test("after a run has timed out, writes are refused until the agent acknowledges the rollback", async () => {
  const timeoutMs = 3000;
  const { adapter, capability, write, shown, revision, snapshot } = await bound({
    async beforePage() {
      vi.advanceTimersByTime(timeoutMs);
      await expect.poll(() => adapter.read(capability).aiRun).toMatchObject({ reason: "timeout" });
    },
  });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await adapter.beginRun(capability, { expectedRevision: 0, timeoutMs });
  await write(40);
  const page = { slideId: snapshot().slideIds[1] ?? "", expectedSlideRevision: snapshot().slideRevisions[1] ?? 0 };
  const late = adapter.mutate(capability, { commands: [move(1, 70)], page });
  await expect(late).rejects.toMatchObject({ code: "RUN_ROLLED_BACK" });
  await expect(write(50)).rejects.toMatchObject({ code: "RUN_ROLLED_BACK" });
  expect(shown()).toEqual([10, 20, 30]);

  await adapter.beginRun(capability, { expectedRevision: revision(), acknowledgeRollback: true });
  expect(edgesShown((await write(50)).snapshot)).toEqual([50, 20, 30]);
});

test("an unfinished run is rolled back when its agent's binding is released", async () => {
  const { adapter, capability, bindingId, write, shown, edit } = await bound();
  await adapter.beginRun(capability, { expectedRevision: 0 });
  await write(40);
  adapter.revoke(capability);
  await adapter.releaseBinding(bindingId);
  await edit(move(1, 99));
  expect(shown()).toEqual([10, 99, 30]);
});

test("an agent's save is refused when the editor hands in edits first that the agent hasn't seen", async () => {
  const { adapter, capability, write, onDisk, edit } = await bound({
    beforeSave: (): Promise<unknown> => edit(move(1, 99)),
  });
  await write(40);
  await expect(adapter.save(capability, 1)).rejects.toMatchObject({ code: "STALE_REVISION" });
  expect(await onDisk()).toEqual([10, 20, 30]);
});

test("a changed document is saved when its last actor leaves, but not when the adapter is disposed of", async () => {
  const { workspace, token, onDisk, path } = await editing();
  await workspace.beginCloseAccess(token);
  const { accessToken } = await workspace.open(agent(), { path, fitWidthPx: 1280 });
  const adapter = new LiveMcpSessionAdapter({ workspace });
  const { capability, bindingId } = await adapter.bindExactSession({ sourceAccessToken: accessToken });
  await workspace.beginCloseAccess(accessToken);
  await adapter.mutate(capability, { commands: [move(0, 40)] });
  await expect(adapter.dispose()).rejects.toMatchObject({ code: "DOCUMENT_BUSY" });
  expect(await onDisk()).toEqual([10, 20, 30]);
  await adapter.releaseBinding(bindingId);
  expect(await onDisk()).toEqual([40, 20, 30]);
});
