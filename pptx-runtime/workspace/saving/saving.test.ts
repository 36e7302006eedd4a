import { chmod, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { sha256 } from "../../../machine/index.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { savePptx } from "../../file/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { agent, deckWithEdges, edgesInFile, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, handleOf, refusal } from "../testing/test-workspace.ts";

test("a save without changes writes nothing, and returns the receipt of the last one", async () => {
  const onDocumentSaved = vi.fn(() => "receipt");
  const { workspace, token, path, edit, heard } = await editing({ onDocumentSaved });
  expect(await workspace.save(token)).toMatchObject({ outputHash: sha256(await readFile(path)), dirty: false });
  expect(await heard()).toEqual([]);

  await edit(move(0, 11));
  await expect(workspace.save(token, 0)).rejects.toMatchObject(refusal("STALE_REVISION"));
  const [first, second] = await Promise.all([workspace.save(token), workspace.save(token)]);
  expect(first).toMatchObject({ saveReceipt: "receipt", sourceRevision: 1, dirty: false });
  expect(second).toMatchObject({ savedFileReceipt: "receipt", outputHash: first.outputHash });
  expect(onDocumentSaved.mock.calls).toMatchObject([[{ ownerActorId: "ada", path }]]);
  expect((await heard()).at(-1)).toMatchObject({
    kind: "persistence-changed",
    payload: { sourceRevision: 1, dirty: false },
  });
});

test("edits during a save are kept as unsaved, and undoing them leads back to the saved version", async () => {
  const { workspace, token, edit, undo, redo, holdAt, onDisk, snapshot } = await editing({
    onDocumentSaved: () => Promise.reject(new Error("A failing callback fails no save")),
  });
  await edit(move(0, 11));
  const hold = holdAt("after-save-prepared");
  const saving = workspace.save(token);
  await hold.reached;
  await edit(move(0, 12));
  hold.release();
  expect(await saving).toMatchObject({ sourceRevision: 1, revision: 2, dirty: true });
  expect(await onDisk()).toEqual([11, 20, 30]);
  const dirtiness = [];
  for (const step of [undo, undo, redo, redo]) dirtiness.push(await step().then(() => snapshot().dirty));
  expect(dirtiness).toEqual([false, true, false, true]);
});

test.each(["commit", "cancel"] as const)(
  "a save beside an agent's run holds what no cancel takes back, and the file is true after a %s",
  async (end) => {
    const { workspace, token, edit, revision, onDisk, snapshot, shown } = await editing();
    const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
    const write = (x: number) =>
      workspace.mutateBatch(bot, { runId: "run", expectedRevision: revision, commands: [move(0, x)] });
    await workspace.beginExclusiveRun(bot, { runId: "run", expectedRevision: 0 });
    await edit(move(1, 21));
    await write(11);
    expect(await workspace.save(token, undefined, { besideRun: true })).toMatchObject({ dirty: true });
    expect(await onDisk()).toEqual([10, 21, 30]);
    await write(12);
    const ended = workspace.untilRunEnds(token);
    await (end === "commit" ? workspace.commitExclusiveRun(bot, "run") : workspace.cancelExclusiveRun(bot, "run"));
    await ended;
    expect([shown(), snapshot().dirty]).toEqual(end === "commit" ? [[12, 21, 30], true] : [[10, 21, 30], false]);
  },
);

test("a save after an undo is written even if it was requested during the save of the undone edit", async () => {
  const { workspace, token, edit, undo, holdAt, onDisk } = await editing();
  await edit(move(0, 11));
  const hold = holdAt("after-save-prepared");
  const first = workspace.save(token);
  await hold.reached;
  await undo();
  const second = workspace.save(token);
  hold.release();
  await first;
  expect(await second).toMatchObject({ dirty: false });
  expect(await onDisk()).toEqual([10, 20, 30]);
});

test("a failed save keeps the changes as unsaved, and sends no event", async () => {
  const { workspace, token, edit, failAt, heard, snapshot } = await editing();
  await edit(move(0, 11));
  await heard();
  failAt("after-save-prepared", "ENOSPC");
  await expect(workspace.save(token)).rejects.toMatchObject(refusal("PERSISTENCE_FAILED"));
  expect([snapshot().dirty, await heard()]).toEqual([true, []]);
});

test("a change of the file by another program is detected until a save has replaced it", async () => {
  const { workspace, token, documentId, path, edit, holdAt, onDisk } = await editing();
  const look = () => workspace.assertUnchangedElsewhere(documentId);
  await edit(move(0, 11));
  await chmod(path, 0o600);
  await look();

  await writeFile(path, "another program's");
  await expect(look()).rejects.toMatchObject(refusal("EXTERNAL_MODIFICATION"));
  const hold = holdAt("after-save-prepared");
  const saving = workspace.save(token);
  await hold.reached;
  await edit(move(0, 12));
  const looking = look();
  hold.release();
  await Promise.all([saving, looking]);
  expect(await onDisk()).toEqual([11, 20, 30]);
});

test.each([
  ["rewritten", false],
  ["rewritten", true],
  ["missing", false],
  ["missing", true],
])("a file that is %s meanwhile is only replaced on request, with unsaved changes: %s", async (condition, isDirty) => {
  const { workspace, token, path, edit, onDisk, snapshot } = await editing();
  const edges = [isDirty ? 11 : 10, 20, 30];
  if (isDirty) await edit(move(0, 11));
  await (condition === "missing" ? rm(path) : writeFile(path, deckWithEdges(77)));
  expect(await workspace.fileCondition(token)).toBe(condition);
  // A person with changes to save has seen the file's state before.
  if (condition === "missing" || !isDirty) {
    await expect(workspace.save(token)).rejects.toMatchObject(refusal("EXTERNAL_MODIFICATION"));
  }
  await workspace.save(token, undefined, { whateverIsThere: true });
  expect([await onDisk(), snapshot().dirty]).toEqual([edges, false]);
  expect(await workspace.save(token)).toMatchObject({ dirty: false });
});

test.each([
  ["close", "is gone"],
  ["close", "can't be looked at"],
  ["quit", "is gone"],
  ["quit", "can't be looked at"],
])("a %s asks about a document whose file %s", async (way, state) => {
  const { workspace, token, documentId, path } = await editing();
  await rm(path);
  // The result for a drive that doesn't respond: it is neither a file nor a missing one.
  if (state !== "is gone") await symlink(path, path, "junction");
  const status = await (way === "close" ? workspace.beginCloseAccess(token) : workspace.beginQuiesce());
  expect(status).toMatchObject({ status: "decision-required" });
  const answer =
    way === "close"
      ? workspace.resolveAccessClose(handleOf(status), "discard")
      : workspace.resolveQuiesce(handleOf(status), [{ documentId, decision: "discard" }]);
  expect(await answer).toMatchObject({ status: way === "close" ? "closed" : "ready" });
});

test("Save As moves the session to the new file and frees the old one", async () => {
  const onDocumentPathBindingCommitted = vi.fn();
  const { workspace, token, documentId, path, edit, target, onDisk } = await editing({
    onDocumentPathBindingCommitted,
  });
  await edit(move(0, 11));
  const saved = await workspace.saveAs(token, await target("copy.pptx"));
  expect([await onDisk(), await onDisk(saved.path)]).toEqual([
    [10, 20, 30],
    [11, 20, 30],
  ]);
  expect(workspace.documentPath(documentId)).toBe(saved.path);
  expect(await workspace.listDocumentPathBindingCommits(token)).toEqual(onDocumentPathBindingCommitted.mock.calls[0]);
  const open = async (file: string) =>
    (await workspace.open(person("bob"), { path: file, fitWidthPx: FIT_WIDTH })).documentId;
  expect(await open(saved.path)).toBe(documentId);
  expect(await open(path)).not.toBe(documentId);
});

test("an input file is never overwritten, and a target that is refused is released", async () => {
  const { workspace, token, folder, path, savePolicy, edit, target, onDisk } = await editing({
    name: "input/base.pptx",
  });
  await savePolicy.registerSource(path, { workspacePath: folder, sourceRole: "input" });
  await expect(workspace.saveAs(token, await target("copy.pptx"))).rejects.toThrow("未修改的源文件不能另存");
  await expect(workspace.saveAs("access:gone", await target("copy.pptx"))).rejects.toThrow("The access is not active");
  await edit(move(0, 11));
  await expect(workspace.saveAs(token, await target("input/other.pptx"))).rejects.toThrow("PROTECTED_SOURCE");
  await Promise.all([target("copy.pptx"), target("input/other.pptx")]);

  const moved = await workspace.save(token);
  expect(moved.path).toContain(join(folder, "output", "base_"));
  await edit(move(0, 12));
  expect(await workspace.save(token)).toMatchObject({ path: moved.path });
  expect([await onDisk(), await onDisk(moved.path)]).toEqual([
    [10, 20, 30],
    [12, 20, 30],
  ]);
});

test("a discard restores the saved content, and resets the views and the history", async () => {
  const { workspace, token, edit, shown, heard, snapshot } = await editing();
  await edit(move(0, 11));
  const saving = workspace.save(token);
  await edit(move(0, 12));
  shown();
  expect(await workspace.discard(token)).toMatchObject({ revisionAfter: 3 });
  await saving;
  expect([shown(), snapshot().dirty]).toEqual([[11, 20, 30], false]);
  expect((await heard()).slice(-3)).toMatchObject([
    { kind: "document-reset", payload: { reason: "discard" } },
    { payload: { canUndo: false, canRedo: false } },
    { kind: "persistence-changed" },
  ]);
  expect(await workspace.checkpointRecovery(token)).toEqual({ kind: "clean" });
});

test.each(["save", "saveAs"])("a discard right after a %s restores the content that was saved", async (method) => {
  const { workspace, token, edit, target, shown, snapshot, onDisk } = await editing();
  await edit(move(0, 11));
  const copy = await target("copy.pptx");
  const saving = method === "save" ? workspace.save(token) : workspace.saveAs(token, copy);
  await workspace.discard(token);
  expect([shown(), snapshot().dirty]).toEqual([[11, 20, 30], false]);
  expect(await onDisk((await saving).path)).toEqual([11, 20, 30]);
});

test("edits of an agent's run can be recovered during the run, and those of a compound operation after its end", async () => {
  const { workspace, token, edit, revision, recoverAll } = await editing();
  const recovered = async () => {
    expect(await workspace.checkpointRecovery(token)).toMatchObject({ kind: "checkpointed" });
    const [result] = await recoverAll();
    return result?.kind === "recovered" && edgesInFile(await savePptx(result.opened));
  };
  await edit(move(0, 11));
  const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
  await workspace.beginExclusiveRun(bot, { runId: "run", expectedRevision: revision() });
  await workspace.mutateBatch(bot, { runId: "run", expectedRevision: revision, commands: [move(0, 12)] });
  expect(await recovered()).toEqual([12, 20, 30]);
  await workspace.commitExclusiveRun(bot, "run");

  const compoundId = "compound:drag";
  await workspace.beginCompoundOperation(bot, { compoundId, expectedRevision: revision() });
  await workspace.mutateBatch(bot, { runId: compoundId, expectedRevision: revision, commands: [move(0, 13)] });
  expect(await recovered()).toEqual([12, 20, 30]);
  await workspace.completeCompoundOperation(bot, compoundId);
  expect(await recovered()).toEqual([13, 20, 30]);
});

test("recovered work is an unsaved undo step, and a file that was changed since is detected", async () => {
  const { workspace, token, path, undo, shown, snapshot } = await editing();
  const { diskStamp } = await workspace.save(token);
  const bytes = deckWithEdges(11, 20);
  await workspace.returnRecoveredWork(token, { bytes, diskStamp });
  expect([shown(), snapshot().dirty, await workspace.fileCondition(token)]).toEqual([[11, 20], true, "unchanged"]);
  await undo();
  expect([shown(), snapshot().dirty]).toEqual([[10, 20, 30], false]);

  await workspace.returnRecoveredWork(token, { bytes, diskStamp: { ...diskStamp, size: 1 } });
  expect(await workspace.fileCondition(token)).toBe("rewritten");
  await workspace.save(token, undefined, { whateverIsThere: true });
  expect(await edgesInFile(await readFile(path))).toEqual([11, 20]);
});

test("edits in the master view can be recovered", async () => {
  const deck = buildDeck({ slides: [shapeXml({ id: 2 })], masters: [{ shapes: shapeXml({ id: 9 }) }] });
  const { workspace, token, viewToken, recoverAll } = await editing({ deck });
  const { partPath, slide } = (await workspace.enterMaster(token, viewToken, FIT_WIDTH, 0))!.items[0]!;
  const commands = [{ ...move(0, 7), target: { part: partPath, el: slide.nodes[0]!.sourceId } }];
  await workspace.mutateBatch(token, { commands, expectedRevision: 0, masterViewToken: viewToken });
  expect(await workspace.checkpointRecovery(token)).toMatchObject({ kind: "checkpointed" });
  const [result] = await recoverAll();
  const master = result?.kind === "recovered" && result.opened.archive.readText(partPath);
  expect(master).toContain(`<a:off x="${7 * EMU_PER_PX}" y="0"/>`);
});

test("if the master view is opened during a save, its element ids are still valid afterwards", async () => {
  const deck = buildDeck({ slides: [shapeXml({ id: 2 })], masters: [{ shapes: shapeXml({ id: 9 }) }] });
  const { workspace, token, viewToken, edit, holdAt } = await editing({ deck });
  await edit(move(0, 11));
  const hold = holdAt("after-save-prepared");
  const saving = workspace.save(token);
  await hold.reached;
  const { partPath, slide } = (await workspace.enterMaster(token, viewToken, FIT_WIDTH, 1))!.items[0]!;
  hold.release();
  await saving;
  const commands = [{ ...move(0, 7), target: { part: partPath, el: slide.nodes[0]!.sourceId } }];
  const receipt = await workspace.mutateBatch(token, { commands, expectedRevision: 1, masterViewToken: viewToken });
  expect(receipt.kind).toBe("committed");
});
