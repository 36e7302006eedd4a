import { describe, expect, test } from "vitest";
import { channelOf, SLIDES_CHANNELS, SLIDES_CONTROL_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { buildDeck, shapeXml } from "../../../pptx-runtime/testing/index.ts";
import { deckWithEdges, FIT_WIDTH } from "../../../pptx-runtime/workspace/testing/edits.ts";
import { deferred } from "../../../shared/index.ts";
import { eventually, frameAt, testView } from "../testing/test-view.ts";

const shape = { slideIndex: 0, sourceId: "e_2" };
const typed = (text: string) => ({ ...shape, paragraphs: [{ runs: [{ text }] }] });

describe("an edit reaches the slide that the page showed in its place", () => {
  test.each([
    ["the page hasn't drawn the new order yet", SLIDES_CONTROL_CHANNELS.query],
    ["an earlier edit is still on its way", channelOf("setNotes")],
  ])("when others have moved it, and %s", async (_, channel) => {
    const { api, line, moveElsewhere, inDocument, onScreen } = await testView();
    const arriving = deferred();
    line.intercept(channel, (pass) => pass().finally(() => arriving.promise));
    const notes = api.setNotes({ slideIndex: 1, text: "Of the second" });
    const edits = [api.deleteSlide(1), api.editText(typed("Mine")), api.editTransform(frameAt(0, 41))];
    await moveElsewhere(2, 0);
    arriving.resolve();
    await Promise.all([notes, ...edits]);
    expect(inDocument()).toEqual([30, 41]);
    await eventually(() => expect(onScreen()).toEqual([30, 41]));
    expect(await api.getNotes(1)).toBe("");
  });

  test("also with reads, and with slides that it has moved itself", async () => {
    const { api, delayed, moveElsewhere, inDocument } = await testView();
    await api.setNotes({ slideIndex: 2, text: "Of the third" });
    const arriving = deferred();
    delayed.until = arriving.promise;
    await moveElsewhere(2, 0);
    expect(await api.getNotes(2)).toBe("Of the third");
    const ops = [
      { op: "duplicateSlide" as const, target: { slide: 2 } },
      { op: "moveSlide" as const, target: { slide: 3 }, to: 0 },
    ];
    await api.applyTxn({ ops });
    expect(inDocument()).toEqual([30, 30, 10, 20]);
    arriving.resolve();
  });

  test("also with the links in a text, which keeps its words if their slide is gone", async () => {
    const { api, workspace, token, delayed, moveElsewhere } = await testView();
    const [, second = "", third = ""] = workspace.presentDeck(token()).slideIds;
    const arriving = deferred();
    delayed.until = arriving.promise;
    await moveElsewhere(2, 0);
    const linked = async (slideIndex: number, slideId?: string) => {
      const link = { kind: "slide" as const, slideIndex, slideId };
      const slide = await api.editText({ ...shape, paragraphs: [{ runs: [{ text: "Go", link }] }] });
      expect(JSON.stringify(slide)).toContain('"text":"Go"');
      return (await api.getRunLinks(0)).map(({ target }) => target);
    };
    expect(await linked(2)).toEqual([{ kind: "slide", slideIndex: 0, slideId: third }]);
    // The link was chosen when the slides were in yet another order.
    expect(await linked(0, second)).toEqual([{ kind: "slide", slideIndex: 2, slideId: second }]);
    await workspace.mutate(token(), {
      command: { op: "deleteSlide", target: { slide: third } },
      expectedRevision: () => workspace.documentMetrics(token()).revision,
    });
    expect(await linked(2)).toEqual([]);
    arriving.resolve();
  });

  test("or none, if that slide is gone", async () => {
    const { api, workspace, token, delayed, inDocument } = await testView();
    const arriving = deferred();
    delayed.until = arriving.promise;
    const command = { op: "deleteSlide", target: { slide: 0 } };
    await workspace.mutate(token(), { command, expectedRevision: 0 });
    const gone = { code: "SLIDE_NOT_FOUND" };
    await expect(api.getNotes(0)).rejects.toMatchObject(gone);
    await expect(api.editText(typed("Mine"))).rejects.toMatchObject(gone);
    await expect(api.editTransform(frameAt(0, 41))).rejects.toMatchObject(gone);
    arriving.resolve();
    expect(inDocument()).toEqual([20, 30]);
  });
});

describe("direct edits", () => {
  test("leave together, and are applied in order with a public mutation behind them", async () => {
    const { api, line, inDocument } = await testView();
    const allSent = deferred();
    line.intercept(channelOf("editTransform"), (pass) => pass().finally(() => allSent.promise));
    const edits = [41, 42, 43].map((x) => api.editTransform(frameAt(0, x)));
    const text = api.editText(typed("Next"));
    await eventually(() => expect(inDocument()).toEqual([43, 20, 30]));
    allSent.resolve();
    expect((await Promise.all(edits)).map((ack) => ack?.revisionAfter)).toEqual([1, 2, 3]);
    expect(JSON.stringify(await text)).toContain("Next");
  });

  test("go on after somebody else's edit", async () => {
    const { api, editElsewhere, onScreen, inDocument } = await testView();
    await api.editTransform(frameAt(0, 41));
    await editElsewhere(1, 52);
    await eventually(() => expect(onScreen()).toEqual([41, 52, 30]));
    await api.editTransform(frameAt(2, 63));
    expect(inDocument()).toEqual([41, 52, 63]);
  });

  test("fail with the one that they follow; the screen is put right, and the next edit works", async () => {
    const { api, sent, inDocument } = await testView();
    const outcomes = await Promise.allSettled([
      api.editTransform({ ...frameAt(0, 41), wPx: -1 }),
      api.editTransform(frameAt(1, 52)),
    ]);
    expect(outcomes).toMatchObject([
      { reason: { code: "IPC_SCHEMA_INVALID" } },
      { reason: { code: "STALE_REVISION", message: "The predecessor mutation did not commit" } },
    ]);
    await eventually(() => expect(sent("requestFullSync")).toContainEqual({ reason: "direct-mutation-failed" }));
    await api.editTransform({ ...frameAt(2, 63), groupId: undefined });
    expect(inDocument()).toEqual([10, 20, 63]);
  });

  test("answer what was made, what was not, and what would be", async () => {
    const { api } = await testView();
    const frame = { xPx: 5, yPx: 6, wPx: 200, hPx: 80, fitWidthPx: FIT_WIDTH };
    const added = await api.addElement({ slideIndex: 1, kind: "textbox", text: "a\nb", ...frame });
    expect(added?.ack).toMatchObject({ renderImpact: "slide", affectedSlideIds: [expect.any(String)] });
    expect(await api.deleteElement({ slideIndex: 1, sourceId: added?.sourceId ?? "" })).toMatchObject({
      revisionAfter: 2,
    });
    expect(await api.deleteElement({ slideIndex: 1, sourceId: "e_99" })).toBeNull();
    const ops = [{ op: "deleteElement" as const, target: { slide: 0, el: "e_2" } }];
    expect(await api.applyTxn({ ops, dryRun: true })).toEqual({
      applied: false,
      dryRun: true,
      plan: [expect.any(String)],
    });
    expect(await api.applyTxn({ ops })).toMatchObject({ records: [{ target: "0/e_2" }], ack: { revisionAfter: 3 } });
  });
});

describe("one gesture is one step of the history", () => {
  test("a resize", async () => {
    const { api, inDocument } = await testView();
    const previews = await Promise.all([41, 42].map((x) => api.editTransform({ ...frameAt(0, x), preview: true })));
    expect(previews.map((slide) => Math.round(slide?.nodes[0]?.box.x ?? -1))).toEqual([41, 42]);
    expect(await api.editTransform(frameAt(0, 43))).toMatchObject({ revisionBefore: 0 });
    await api.undo();
    expect(inDocument()).toEqual([10, 20, 30]);
  });

  test("an adjust handle, whose commit reads its slide without a flush", async () => {
    const deck = buildDeck({ slides: [[2, 3].map((id) => shapeXml({ id, preset: "roundRect" })).join("")] });
    const { api, binding, flushForExport } = await testView({ deck });
    await api.setShapeAdjust({ ...shape, sourceId: "e_3", adjust: { adj: 100 }, preview: true });
    await api.setShapeAdjust({ ...shape, adjust: { adj: 30_000 }, preview: true });
    const slide = await api.setShapeAdjust({ ...shape, adjust: { adj: 40_000 } });
    expect(slide?.nodes[0]).toMatchObject({ adjust: { adj: 40_000 } });
    expect(binding().revision).toBe(1);
    expect(flushForExport).not.toHaveBeenCalled();
    await expect(api.setShapeAdjust({ ...shape, adjust: {} })).rejects.toThrow("Shape-adjust gesture is invalid");
  });
});

test("an undo takes back one step, also if others have written in the same moment", async () => {
  const { api, delayed, editElsewhere, inDocument } = await testView();
  await api.editTransform(frameAt(0, 41));
  const arriving = deferred();
  delayed.until = arriving.promise;
  await editElsewhere(1, 52);
  await api.undo();
  expect(inDocument()).toEqual([41, 20, 30]);
  await api.undo();
  expect(inDocument()).toEqual([10, 20, 30]);
  arriving.resolve();
});

describe("a history batch", () => {
  test("takes in edits by both roads, and leads back by its snapshot", async () => {
    const { api, inDocument } = await testView();
    expect([await api.beginHistoryBatch(), await api.beginHistoryBatch()]).toEqual([true, false]);
    await api.editTransform(frameAt(0, 41));
    await api.deleteSlide(2);
    const [ended] = await Promise.all([api.endHistoryBatch(), api.editTransform(frameAt(1, 52))]);
    expect(inDocument()).toEqual([41, 52]);
    expect(await api.endHistoryBatch()).toBeNull();
    await api.aiSnapshotRestore(ended?.snapshotId ?? -1);
    expect(inDocument()).toEqual([10, 20, 30]);
  });

  test("whose end fails leaves the document writable", async () => {
    const { api, inDocument } = await testView();
    await api.beginHistoryBatch();
    const outcomes = await Promise.allSettled([
      api.editTransform({ ...frameAt(0, 41), wPx: -1 }),
      api.endHistoryBatch(),
      api.editTransform(frameAt(1, 52)),
    ]);
    expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
    await api.editTransform(frameAt(2, 63));
    await api.undo();
    expect(inDocument()).toEqual([10, 20, 30]);
  });
});

describe("public calls", () => {
  test("a mutation whose answer was lost is sent again and applied once", async () => {
    const { api, line, inDocument } = await testView();
    line.intercept(channelOf("deleteSlide"), (pass) => pass().then(() => Promise.reject(new Error("lost"))));
    expect(await api.deleteSlide(0)).toHaveLength(2);
    expect(inDocument()).toEqual([20, 30]);
    line.intercept(channelOf("isDirty"), () => Promise.reject(new Error("lost")));
    await expect(api.isDirty()).rejects.toThrow("lost");
  });

  test("a switch rebinds the view, even when repeated, and keeps edits and old answers out", async () => {
    const view = await testView();
    const { api, line, platform } = view;
    const switched = deferred();
    line.intercept(channelOf("isDirty"), (pass) => pass().finally(() => switched.promise));
    const lateRead = api.isDirty().catch((error) => error.code);
    platform.invoke.mockImplementation(() =>
      view.switchTo(deckWithEdges(70, 80)).then(() => ({ handled: true, value: null })),
    );
    line.intercept(channelOf("openPptx"), (pass) => pass().then(() => pass()));

    const opening = api.openPptx(FIT_WIDTH);
    for (const refused of [api.openPptx(FIT_WIDTH), api.undo(), api.deleteSlide(0)]) {
      await expect(refused).rejects.toMatchObject({ code: "SLIDES_DOCUMENT_SWITCH_ACTIVE" });
    }
    await opening;
    switched.resolve();
    expect(await lateRead).toBe("SLIDES_BINDING_STALE");
    expect(platform.invoke).toHaveBeenCalledTimes(1);
    await api.editTransform(frameAt(0, 71));
    expect(view.inDocument()).toEqual([71, 80]);
  });
});

describe("a flush", () => {
  test("sends earlier edits and unfinished text, then confirms and disconnects", async () => {
    const { api, runtime, line, workspace, beginFlush, sent, inDocument } = await testView();
    const [begun, phases] = [deferred(), [] as string[]];
    line.intercept(channelOf("editTransform"), (pass) => begun.promise.then(() => pass()));
    const earlier = Promise.all([api.editTransform(frameAt(1, 52)), api.deleteSlide(2)]);
    runtime.onRendererFlush(({ phase }) => {
      phases.push(phase);
      begun.resolve();
      if (phase === "begin") void api.editText(typed("Still typing"));
    });
    const handle = await beginFlush("close");
    expect(await workspace.waitRendererFlush(handle, 60_000)).toMatchObject({
      revisionAfter: 3,
      methods: ["editText"],
    });
    await earlier;
    await eventually(() => expect(sent("detachAck")).toMatchObject([{ handle }]));
    expect([phases, inDocument()]).toEqual([
      ["begin", "end"],
      [10, 52],
    ]);
  });

  test("accepts edits of the person meanwhile", async () => {
    const { api, runtime, line, workspace, beginFlush, inDocument } = await testView();
    runtime.onRendererFlush(({ phase }) => (phase === "begin" ? api.deleteSlide(2) : undefined));
    const late: Promise<unknown>[] = [];
    line.intercept(SLIDES_CHANNELS.internalInvoke, (pass) => {
      late.push(api.editTransform(frameAt(0, 41)), api.editText(typed("Late")));
      return pass();
    });
    const flushed = await workspace.waitRendererFlush(await beginFlush("save"), 60_000);
    expect(flushed).toMatchObject({ revisionAfter: 1, methods: [] });
    expect(await Promise.all(late)).toHaveLength(2);
    expect(inDocument()).toEqual([41, 20]);
  });

  test("says which step failed", async () => {
    const { runtime, beginFlush, sent } = await testView();
    runtime.onRendererFlush(() => Promise.reject(new Error("no")));
    const handle = await beginFlush("close");
    await eventually(() => expect(sent("rendererFlushFailed")).toEqual([{ handle, reason: "transient-edit-failed" }]));
    expect(sent("detachAck")).toEqual([]);
  });

  test("refuses a second flush, and reports nothing when it is cancelled", async () => {
    const { api, runtime, beginFlush, sendInternalEvent, sent } = await testView();
    const ended = deferred();
    runtime.onRendererFlush(({ phase }) => (phase === "begin" ? deferred().promise : ended.resolve()));
    const handle = await beginFlush("save");
    sendInternalEvent("beginRendererFlush", { handle: "second", reason: "save", expectedRevision: 0 });
    sendInternalEvent("cancelRendererFlush", { handle });
    await ended.promise;
    await api.deleteSlide(0);
    expect(sent("rendererFlushFailed")).toEqual([{ handle: "second", reason: "flush-failed" }]);
  });
});
