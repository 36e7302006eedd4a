import { writeFile } from "node:fs/promises";
import { describe, expect, test } from "vitest";
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import type { WorkspaceRenderSlide } from "../index.ts";
import { agent, deckWithEdges, edgesShown, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, handleOf, refusal } from "../testing/test-workspace.ts";

describe("views", () => {
  test("a view's selection is reported with the ids that agents use, and as changed if its element was deleted", async () => {
    const { workspace, viewToken, edit, snapshot } = await editing();
    const { sourceId } = snapshot().slides[1]!.nodes.at(-1)!;
    await workspace.updateView(viewToken, { page: 1, selectedIds: [sourceId] });
    expect(workspace.inspectView(viewToken)).toStrictEqual({ page: 1, zoom: 1, selectedIds: [sourceId] });
    expect(workspace.selectionEditRefs(viewToken)).toEqual([{ sourceId, toolId: "e_2" }]);
    await edit({ op: "deleteElement", target: { slide: 1, el: sourceId } });
    expect(() => workspace.selectionEditRefs(viewToken)).toThrow("选区已变化");
  });

  test("a view that can't receive events is detached", async () => {
    const { workspace, token } = await editing();
    const { viewToken } = await workspace.attachView(token, {
      fitWidthPx: 1,
      sink: () => Promise.reject(new Error("gone")),
    });
    await expect.poll(() => workspace.inspect().views).toBe(1);
    expect(await workspace.detachView(viewToken)).toBe(false);
  });

  test("a view that has missed events gets the full state, and then further events", async () => {
    const { workspace, token, edit, heard } = await editing();
    for (let x = 0; x < 70; x++) await edit(move(0, x));
    expect(await heard()).toMatchObject([
      { kind: "resync-required" },
      { kind: "full-state", revision: 70, payload: { canUndo: true } },
    ]);
    for (const _ of [1, 2]) workspace.setAiEditingActivity(token, true);
    expect(await heard()).toMatchObject([{ kind: "ai-editing-changed", payload: { active: true } }]);
  });
});

describe("renderer flushes", () => {
  test("a flush accepts three calls of the allowed methods, and reports the new revision", async () => {
    const { workspace, viewToken, edit } = await editing();
    const flush = await workspace.beginRendererFlush(viewToken, "save");
    await expect(workspace.beginRendererFlush(viewToken, "save")).rejects.toMatchObject(refusal("DOCUMENT_BUSY"));
    const call = (method: string) => () => workspace.authorizeRendererFlushInvocation(viewToken, flush.token, method);
    expect(call("setText")).toThrow("slidesApi.setText is not allowed during renderer flush");
    const methods = ["editText", "setNotes", "editText"];
    for (const method of methods) call(method)();
    expect(call("editText")).toThrow("budget is exhausted");
    await expect(workspace.waitRendererFlush(flush.token, 0)).rejects.toThrow("before the deadline");

    const waiting = workspace.waitRendererFlush(flush.token);
    await edit(move(0, 11));
    await expect(workspace.applyRendererFlush(flush.token, { viewToken, expectedRevision: 1 })).rejects.toThrow(
      "is stale",
    );
    await workspace.applyRendererFlush(flush.token, flush);
    expect(await waiting).toMatchObject({ revisionBefore: 0, revisionAfter: 1, methods });
    expect(call("editText")).toThrow("invalid or stale");
  });

  test("a flush fails at once if its view is detached", async () => {
    const { workspace, viewToken } = await editing();
    const waiting = workspace.waitRendererFlush((await workspace.beginRendererFlush(viewToken, "close")).token);
    await Promise.all([expect(waiting).rejects.toThrow("detached during flush"), workspace.detachView(viewToken)]);
  });
});

describe("gestures", () => {
  test("previews don't change the document, and the end of the gesture is one edit", async () => {
    const { workspace, viewToken, shown } = await editing();
    await workspace.beginGesture(viewToken, 0, move(1, 21), "gesture:drag");
    const previews = [22, 23].map((x) => workspace.renderGesturePreview(viewToken, move(1, x))!);
    expect([edgesShown({ slides: previews }), shown()]).toEqual([
      [22, 23],
      [10, 20, 30],
    ]);
    for (const op of [move("s_2", 24), move(1, 24, "e_99")])
      expect(workspace.renderGesturePreview(viewToken, op)).toBeNull();
    await expect(workspace.commitGesture(viewToken, move(1, 25), "gesture:old")).rejects.toThrow("invalid or stale");
    expect(await workspace.commitGesture(viewToken, move(1, 25), "gesture:drag")).toMatchObject({ revisionAfter: 1 });
    expect([shown(), workspace.inspectGesture(viewToken)]).toEqual([[10, 25, 30], undefined]);
  });

  test("the end of a gesture doesn't end another one that began meanwhile", async () => {
    const { workspace, viewToken } = await editing();
    await workspace.beginGesture(viewToken, 0, move(1, 21), "gesture:first");
    await Promise.all([
      workspace.commitGesture(viewToken, move(1, 21), "gesture:first"),
      workspace.beginGesture(viewToken, 0, move(2, 31), "gesture:second"),
    ]);
    expect(workspace.inspectGesture(viewToken)).toEqual(move(2, 31));
  });

  test("a gesture fails if the document was edited meanwhile", async () => {
    const { workspace, viewToken, edit } = await editing();
    await workspace.beginGesture(viewToken, 0, move(1, 21));
    await edit(move(0, 11));
    await expect(workspace.commitGesture(viewToken, move(1, 21))).rejects.toMatchObject(refusal("STALE_REVISION"));
    expect(workspace.inspectGesture(viewToken)).toBeUndefined();
  });
});

describe("master editing", () => {
  const deck = buildDeck({ masters: [{ shapes: shapeXml({ id: 9, box: [5 * EMU_PER_PX, 0, 9525, 9525] }) }] });
  const logoEdge = (slide: WorkspaceRenderSlide | null | undefined) => Math.round(slide!.nodes[0]!.box.x);

  test("element ids stay valid from edit to edit, and layouts and slides show the changed master", async () => {
    const { workspace, token, viewToken, revision, heard, undo, snapshot } = await editing({ deck });
    const [master, layout] = (await workspace.enterMaster(token, viewToken, FIT_WIDTH, 0))!.items;
    const moveLogo = (x: number): OpRecord => ({
      ...move(0, x),
      target: { part: master!.partPath, el: master!.slide.nodes[0]!.sourceId },
    });
    expect(logoEdge(workspace.previewActiveMaster(token, viewToken, moveLogo(6)))).toBe(6);
    expect(logoEdge(workspace.renderActiveMaster(token, viewToken))).toBe(5);
    for (const x of [7, 8]) {
      await workspace.mutateBatch(token, {
        commands: [moveLogo(x)],
        expectedRevision: revision,
        masterViewToken: viewToken,
      });
      expect(logoEdge(workspace.renderActiveMaster(token, viewToken))).toBe(x);
    }
    expect(logoEdge(await workspace.openMaster(token, viewToken, layout!.partPath))).toBe(8);
    expect(logoEdge((await workspace.closeMaster(token, viewToken))[0])).toBe(8);
    expect((await heard()).at(-1)).toMatchObject({ payload: { fullSync: true, reason: "master-close" } });
    await undo();
    expect([logoEdge(snapshot().slides[0]), snapshot().slideRevisions]).toEqual([7, [3]]);
  });

  test("other edits and saves are refused until the master view is closed", async () => {
    const { workspace, token, viewToken, edit, undo } = await editing({ deck });
    const other = await workspace.attachView(token, { fitWidthPx: FIT_WIDTH });
    await workspace.enterMaster(token, viewToken, FIT_WIDTH, 0);
    const attempts = [
      edit(move(0, 1)),
      undo(),
      workspace.save(token),
      workspace.enterMaster(token, other.viewToken, 1, 0),
    ];
    await Promise.all(attempts.map((attempt) => expect(attempt).rejects.toMatchObject(refusal("MASTER_EDIT_ACTIVE"))));
    await expect(workspace.openMaster(token, viewToken, "ppt/slides/slide1.xml")).rejects.toThrow("not granted");
    await workspace.detachView(viewToken);
    expect(workspace.hasActiveMasterEdit(token)).toBe(false);
  });
});

describe("a page that crashed", () => {
  test("loses its unfinished edits and can't edit until it is attached again, while others can", async () => {
    const { workspace, token, viewToken, edit, shown } = await editing();
    const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
    await workspace.beginCompoundOperation(token, { compoundId: "compound:drag", expectedRevision: 0 });
    await workspace.mutateBatch(token, { runId: "compound:drag", expectedRevision: 0, commands: [move(0, 11)] });
    await workspace.containRendererCrash(token, viewToken);
    await expect(edit(move(0, 12))).rejects.toMatchObject(refusal("ACCESS_CLOSING"));
    await workspace.mutate(bot, { expectedRevision: 2, command: move(1, 21) });
    await workspace.reattachCrashContainedView(token, { fitWidthPx: FIT_WIDTH });
    await edit(move(2, 31));
    expect(shown()).toEqual([10, 21, 31]);
  });

  test("can be saved as a recovery copy, unlike a page that runs", async () => {
    const { workspace, token, viewToken, edit, target, onDisk } = await editing();
    await edit(move(0, 11));
    await expect(workspace.saveCrashRecoveryAs(token, await target("copy.pptx"))).rejects.toThrow(
      "Only crash-contained",
    );
    await workspace.containRendererCrash(token, viewToken);
    const { path } = await workspace.saveCrashRecoveryAs(token, await target("copy.pptx"));
    expect(await onDisk(path)).toEqual([11, 20, 30]);
  });

  test("can be saved in its own file, even if another program has changed that", async () => {
    const { workspace, token, viewToken, edit, path, onDisk, snapshot } = await editing();
    await edit(move(0, 11));
    await workspace.containRendererCrash(token, viewToken);
    await writeFile(path, deckWithEdges(77));
    await workspace.saveCrashRecovery(token, { whateverIsThere: true });
    expect([await onDisk(), snapshot().dirty]).toEqual([[11, 20, 30], false]);
    expect(await workspace.beginCloseAccess(token)).toMatchObject({ status: "closed" });
  });

  test("can be closed without a decision, and its last checkpoint recovered", async () => {
    const { workspace, token, viewToken, edit, recoverAll } = await editing();
    await workspace.attachActorToAccess(token, person("audience", "read"));
    await edit(move(0, 11));
    await workspace.checkpointRecovery(token);
    const early = handleOf(await workspace.beginCloseAccess(token));
    await expect(workspace.retainCrashRecoveryAndCloseAccess(early)).rejects.toThrow("Only a crash-contained access");
    await workspace.cancelAccessClose(early);
    await workspace.containRendererCrash(token, viewToken);
    await workspace.retainCrashRecoveryAndCloseAccess(handleOf(await workspace.beginCloseAccess(token)));
    expect(workspace.inspect()).toMatchObject({ documents: 0, actors: 0 });
    expect(await recoverAll()).toMatchObject([{ kind: "recovered", revision: 1 }]);
  });
});
