import { describe, expect, test, vi } from "vitest";
import type { OpRecord } from "../../ops/index.ts";
import { agent, FIT_WIDTH, move, person, retype } from "../testing/edits.ts";
import { editing, refusal } from "../testing/test-workspace.ts";

describe("batches", () => {
  test("a batch reports the slides that it changed, and only those are rendered again", async () => {
    const { edit, heard, snapshot, shown } = await editing();
    const before = snapshot();
    await edit(move(2, 31), move(0, 11));
    await edit(retype(0, "Again"));
    expect(await heard()).toMatchObject([
      { kind: "document-changed", revision: 1, payload: { slideIndices: [0, 2], slideIds: ["s_3", "s_1"] } },
      { kind: "history-changed", payload: { canUndo: true, canRedo: false } },
      { kind: "document-changed", revision: 2 },
    ]);
    expect(shown()).toEqual([11, 20, 31]);
    expect(snapshot().slides[1]).toBe(before.slides[1]);
    expect(snapshot()).toMatchObject({ dirty: true, slideRevisions: [2, 0, 1] });

    await edit({ op: "deleteSlide", target: { slide: 0 } });
    expect(await heard()).toMatchObject([{ payload: { fullSync: true } }]);
    expect([shown(), snapshot().slideRevisions]).toEqual([
      [20, 31],
      [0, 1],
    ]);
  });

  test("an undo reports the slides that it changed, and those to be redrawn since a save has rewritten them", async () => {
    const { workspace, token, edit, heard, shown } = await editing();
    await edit(move(2, 31));
    await edit(move(0, 11));
    await workspace.save(token);
    await heard();
    const undo = () => workspace.undo(token, () => workspace.documentMetrics(token).revision);
    await undo();
    expect(await heard()).toMatchObject([{ payload: { reach: { changed: [0], redrawn: [0, 2] } } }, {}]);
    await undo();
    expect(await heard()).toMatchObject([{ payload: { reach: { changed: [2], redrawn: [2] } } }, {}]);
    expect(shown()).toEqual([10, 20, 30]);
    for (const step of [{ op: "deleteSlide" }, { op: "setSlideLayout", layoutPath: "builtin:titleSlide" }]) {
      await edit({ ...step, target: { slide: 0 } });
      await undo();
      expect((await heard()).at(-2)).toEqual(expect.objectContaining({ payload: { direction: "undo" } }));
    }
  });

  test("a batch with an invalid edit changes nothing, unless each edit is applied by itself", async () => {
    const { workspace, token, edit, heard, shown } = await editing();
    const commands = [move(0, 11), move(0, 12, "e_99")];
    const batch = (options: object) => workspace.mutateBatch(token, { commands, expectedRevision: 0, ...options });
    expect(await edit(...commands)).toMatchObject({ kind: "no-change", transaction: { failures: [{ index: 1 }] } });
    expect(await batch({ dryRun: true })).toMatchObject({ kind: "no-change", transaction: { dryRun: true } });
    await expect(workspace.mutate(token, { expectedRevision: 0, command: commands[1]! })).rejects.toThrow(
      'no element "e_99"',
    );
    expect([await heard(), shown()]).toEqual([[], [10, 20, 30]]);
    expect(await batch({ isolation: "per_op" })).toMatchObject({ kind: "committed", transaction: { failures: [{}] } });
  });

  test("the expected revision is checked when an edit is applied, and not when it is queued", async () => {
    const { workspace, token, edit, path, shown } = await editing();
    const fixed = (x: number) => workspace.mutate(token, { expectedRevision: 0, command: move(0, x) });
    const [first, stale, resolved] = await Promise.allSettled([fixed(11), fixed(12), edit(move(1, 21))]);
    expect([first.status, resolved.status, shown()]).toEqual(["fulfilled", "fulfilled", [11, 21, 30]]);
    expect(stale).toMatchObject({ reason: { name: "SlidesWorkspaceError", code: "STALE_REVISION" } });
    const reader = await workspace.open(person("eve", "read"), { path, fitWidthPx: FIT_WIDTH });
    await expect(workspace.undo(reader.accessToken, 2)).rejects.toThrow("The actor cannot mutate the document");
  });

  test("a batch for one slide only depends on that slide's revision, and can't edit others", async () => {
    const { workspace, token, edit, snapshot } = await editing();
    const onPage = (expectedSlideRevision: number, ...commands: ReturnType<typeof move>[]) =>
      workspace.mutateBatch(token, { slideId: "s_2", expectedSlideRevision, commands });
    await edit(move(0, 11));
    expect(await onPage(0, move(1, 21))).toMatchObject({
      transaction: { records: [{ op: { target: { slide: "s_2" } } }] },
      committedSnapshot: { revision: 2, slideRevisions: [1, 1, 0] },
    });
    await expect(onPage(0, move(1, 22))).rejects.toMatchObject(refusal("STALE_SLIDE_REVISION"));
    for (const foreign of [move(0, 12), { op: "deleteSlide", target: { slide: 1 } }]) {
      await expect(onPage(1, foreign)).rejects.toThrow("page-local operations");
    }
    await edit({ op: "applyTheme", name: "Other", colors: { accent1: "#123456" } });
    expect(snapshot().slideRevisions).toEqual([2, 2, 1]);
  });

  test("a save or an undo on another slide doesn't change a slide's revision", async () => {
    const { workspace, token, edit, undo, snapshot } = await editing();
    await edit(move(0, 11));
    await edit(move(1, 21));
    await workspace.save(token);
    await edit(move(2, 31));
    await undo();
    await undo();
    expect(snapshot().slideRevisions).toEqual([1, 2, 2]);
  });

  test("replacing the last batch undoes it on all slides, and leaves one undo step", async () => {
    const { workspace, token, edit, undo, shown, heard } = await editing();
    await edit(move(0, 11));
    expect([shown(), await heard()]).toMatchObject([
      [11, 20, 30],
      [{}, {}],
    ]);
    await workspace.replaceLastMutationBatch(token, { expectedRevision: 1, commands: [move(1, 21)] });
    expect([shown(), await heard()]).toMatchObject([[10, 21, 30], [{ payload: { fullSync: true } }]]);
    await undo();
    expect(shown()).toEqual([10, 20, 30]);
    await expect(undo()).rejects.toMatchObject({ name: "SchedulerError", code: "UNDO_EMPTY" });
  });

  test("the coordinates of an edit script are pixels at the page's width", async () => {
    const { workspace, token, shown } = await editing();
    const boxes = [{ id: "e_2", x: 50, y: 0, w: 10, h: 10, rotation: 0 }];
    const script = { slideIndex: 1, fitWidthPx: FIT_WIDTH / 2, boxes, edits: [] };
    await workspace.mutateEditScript(token, { script, expectedRevision: 0 });
    expect(shown()).toEqual([10, 100, 30]);
  });
});

describe("runs and compound operations", () => {
  async function withAgent(options?: Parameters<typeof editing>[0]) {
    const session = await editing(options);
    const { workspace, token, revision } = session;
    const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
    const run = async (runId: string, ...edges: number[]) => {
      await workspace.beginExclusiveRun(bot, { runId, expectedRevision: revision() });
      for (const x of edges)
        await workspace.mutateBatch(bot, { runId, expectedRevision: revision, commands: [move(0, x)] });
    };
    return { ...session, bot, run };
  }

  test("an agent's run blocks other agents, and is one undo step", async () => {
    const { workspace, token, revision, bot, documentId, run, undo, shown, heard } = await withAgent();
    const { accessToken: other } = await workspace.attachActorToAccess(token, agent("other"));
    await run("run", 11, 12, 13);
    const theirs = workspace.mutateBatch(other, { commands: [move(1, 21)], expectedRevision: revision });
    for (const refused of [theirs, workspace.save(token)]) {
      await expect(refused).rejects.toMatchObject(refusal("DOCUMENT_BUSY"));
    }
    expect(await workspace.commitExclusiveRun(bot, "run")).toMatchObject({ changed: true, snapshotId: 1 });
    expect((await heard()).at(-1)).toMatchObject({ kind: "history-changed", payload: { canUndo: true } });
    expect(workspace.documentMutationOwner(documentId)).toBe("ada");
    await undo();
    expect(shown()).toEqual([10, 20, 30]);
  });

  test.each(["commit", "cancel"])("a person's edit during an agent's run is kept after its %s", async (end) => {
    const { workspace, revision, bot, documentId, run, edit, undo, shown } = await withAgent();
    const write = (x: number) =>
      workspace.mutateBatch(bot, { runId: "run", expectedRevision: revision, commands: [move(0, x)] });
    await run("run", 11, 12);
    await edit(move(1, 21));
    await write(13);
    await write(14);
    if (end === "commit") {
      await workspace.commitExclusiveRun(bot, "run");
      expect(shown()).toEqual([14, 21, 30]);
      await undo();
    } else await workspace.cancelExclusiveRun(bot, "run");
    expect(shown()).toEqual([12, 21, 30]);
    expect(workspace.documentMutationOwner(documentId)).toBe("ada");
    await undo();
    expect(shown()).toEqual([12, 20, 30]);
    await undo();
    expect(shown()).toEqual([10, 20, 30]);
  });

  test("during an agent's run, a person can undo and redo their own edits, but not the agent's", async () => {
    const { workspace, bot, revision, run, edit, undo, redo, shown } = await withAgent();
    const held = refusal("STEP_HELD_BY_RUN");
    await edit(move(2, 31));
    await run("run", 11);
    await expect(undo()).rejects.toMatchObject(held);
    await edit(move(1, 21));
    await undo();
    expect(shown()).toEqual([11, 20, 31]);
    await expect(undo()).rejects.toMatchObject(held);
    await redo();
    await undo();
    await workspace.mutateBatch(bot, { runId: "run", expectedRevision: revision, commands: [move(0, 12)] });
    await expect(redo()).rejects.toMatchObject(held);
    await workspace.cancelExclusiveRun(bot, "run");
    expect(shown()).toEqual([11, 20, 31]);
    for (const _ of [1, 2]) await undo();
    expect(shown()).toEqual([10, 20, 30]);
  });

  test("a cancelled run restores the content, and adds no undo step or unsaved change", async () => {
    const { workspace, bot, documentId, run, snapshot, shown } = await withAgent();
    await run("run", 11);
    expect(await workspace.cancelExclusiveRun(bot, "run", "timeout")).toMatchObject({ revisionAfter: 2 });
    expect([shown(), snapshot().dirty, workspace.documentMutationOwner(documentId)]).toEqual([
      [10, 20, 30],
      false,
      undefined,
    ]);
    expect(workspace.settledExclusiveRun(bot, "run")).toEqual({
      runId: "run",
      status: "rolled_back",
      reason: "timeout",
    });
    expect(workspace.inspectMemory()).toMatchObject([{ undoCount: 0, aiSnapshotCount: 0, bindingCount: 1 }]);
  });

  test("each of the last four runs can be undone once, within 15 minutes", async () => {
    const { workspace, token, bot, run, revision, shown } = await withAgent();
    for (const x of [11, 12, 13, 14, 15]) {
      await run(`run${x}`, x);
      await workspace.commitExclusiveRun(bot, `run${x}`);
    }
    expect(workspace.listAiSnapshots(token)).toEqual([2, 3, 4, 5]);
    const restore = () => workspace.restoreAiSnapshot(token, { snapshotId: 3, expectedRevision: revision() });
    await restore();
    expect(shown()[0]).toBe(12);
    await expect(restore()).rejects.toThrow("AI snapshot 3 does not exist");
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 15 * 60_000);
    expect(workspace.listAiSnapshots(token)).toEqual([]);
    clock.mockRestore();
  });

  test("during a compound operation, reads are current, but views are only notified at its end", async () => {
    const { workspace, token, shown, heard } = await editing();
    const compoundId = "compound:drag";
    shown();
    await workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 0 });
    await workspace.mutateBatch(token, { runId: compoundId, expectedRevision: 0, commands: [move(0, 11)] });
    expect([shown(), await heard()]).toEqual([[11, 20, 30], []]);
    const refuse = () => Promise.reject(new Error("not yet"));
    await expect(workspace.completeCompoundOperation(token, compoundId, refuse)).rejects.toThrow("not yet");
    await workspace.cancelCompoundOperation(token, compoundId);
    expect(await heard()).toMatchObject([{ payload: { direction: "compound-cancel", compoundId } }]);
    expect(shown()).toEqual([10, 20, 30]);
  });

  test("a compound operation that adds a slide doesn't render the others again", async () => {
    const { workspace, token, revision, snapshot } = await editing();
    const before = snapshot().slides;
    const compoundId = "compound:add";
    const edit = (command: OpRecord) =>
      workspace.mutateBatch(token, { runId: compoundId, expectedRevision: revision, commands: [command] });
    await workspace.beginCompoundOperation(token, { compoundId, expectedRevision: 0 });
    await edit({ op: "duplicateSlide", target: { slide: 0 } });
    await edit(move(1, 11));
    await workspace.completeCompoundOperation(token, compoundId);
    const after = snapshot().slides;
    expect(before.map((slide) => after.indexOf(slide))).toEqual([0, 2, 3]);
  });
});
