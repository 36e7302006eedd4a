import { describe, expect, test } from "vitest";
import { MIB } from "../../shared/index.ts";
import { collectNodeInfos, layoutOf, nodeIndex } from "../analysis/index.ts";
import { deckOf, group, panel, picture, text } from "../analysis/testing/pages.ts";
import type { RenderSlide, SlidesMethod } from "../contract/index.ts";
import { buildDeck, newPackageProblems, shapeXml } from "../testing/index.ts";
import { agent, move } from "../workspace/testing/edits.ts";
import { refusal } from "../workspace/testing/test-workspace.ts";
import type { PlatformRequest } from "./index.ts";
import {
  AT_FIT_WIDTH,
  NEIGHBOUR,
  OTHER_PNG,
  PICTURE,
  paragraphsOf,
  SHAPE,
  TABLE,
  testService,
  textOf,
} from "./testing/test-service.ts";

const retyped = (text: string) => ({ ...SHAPE, paragraphs: paragraphsOf(text) });
const FRAME = { slideIndex: 0, xPx: 1, yPx: 2, wPx: 30, hPx: 40, ...AT_FIT_WIDTH };
const image = (base64: string, ext = "png") => ({ ...FRAME, base64, ext });
const STREAM = `quorvel-resource:stream:${"a".repeat(43)}`;

describe("admission", () => {
  test.each<[SlidesMethod, unknown, string]>([
    ["isDirty", {}, "slidesApi.isDirty arguments must be an array"],
    ["editText", [null], "slidesApi.editText argument 0 must be an object"],
    ["deleteSlide", [-1], "slidesApi.deleteSlide argument 0 must be a non-negative integer"],
    ["editText", [{ ...retyped(""), sourceId: 2 }], "slidesApi.editText.sourceId must be a string"],
    ["editText", [SHAPE], "slidesApi.editText.paragraphs must be an array"],
    ["editText", [retyped("x".repeat(1_000_001))], "slidesApi.editText.paragraphs is invalid"],
    ["setSlideSize", [{ cx: Number.NaN, cy: 1 }], "slidesApi.setSlideSize.cx must be a finite number"],
    ["addImageBytes", [image("AA-_")], "slidesApi.addImageBytes.base64 must be valid base64"],
    ["addImageBytes", [image("A=A=")], "slidesApi.addImageBytes.base64 must be valid base64"],
    ["addImageBytes", [image("==")], "slidesApi.addImageBytes.base64 must not be empty"],
    ["addImageBytes", [image("quorvel-resource:stream:short")], "The display capture stream token is invalid"],
    ["addImageBytes", [image(STREAM)], "The display capture resource size is invalid"],
    ["landGeneratedPages", [Array(257).fill("m"), 960], "pageMarkers must contain 1..256 opaque markers"],
    ["setShapeAdjust", [{ ...SHAPE, adjust: {}, preview: true }], "Gesture preview requires a bound gesture identity"],
  ])("%s is refused: %#", async (method, args, message) => {
    const view = await testService({ readStreamedResource: async () => new Uint8Array(64 * MIB + 1) }).open();
    await expect(view.send(method, args as unknown[])).rejects.toMatchObject({
      name: "SlidesApiRequestError",
      code: "SLIDES_API_ARGUMENT_INVALID",
      method,
      message,
    });
    expect(view.version().revision).toBe(0);
  });

  test("a request that expects an earlier revision changes nothing", async () => {
    const view = await testService().open();
    await view.send("editText", [retyped("One")], { expectedRevision: 0 });
    const stale = view.send("editText", [retyped("Two")], { expectedRevision: 0 });
    await expect(stale).rejects.toMatchObject(refusal("REVISION_CONFLICT"));
    expect([view.titles()[0], await view.call("isDirty")]).toEqual(["One", true]);
  });

  test("while the page is asked for unsaved typing, it may send that text and no other edit", async () => {
    const { workspace, open } = testService();
    const view = await open();
    const { token: flushHandle } = await workspace.beginRendererFlush(view.viewToken, "save");
    await view.send("editText", [retyped("Last words")], { flushHandle });
    await expect(view.send("deleteSlide", [0], { flushHandle })).rejects.toMatchObject(refusal("INVALID_REQUEST"));
    expect(view.titles()).toEqual(["Last words", "Second", "Third"]);
  });

  test("methods that the document service lacks are passed to the platform, and so is a save first", async () => {
    const asked: string[] = [];
    const invoke = async ({ method }: PlatformRequest) => {
      asked.push(method);
      return method === "getLanguage" ? { handled: true, value: "ja" } : ({ handled: false } as const);
    };
    const view = await testService({ invoke }).open();
    expect(await view.call("getLanguage")).toBe("ja");
    await view.call("editText", retyped("Saved"));
    expect(await view.call("save")).toMatchObject({ ok: true, sourceRevision: 1, dirty: false });
    await expect(view.call("getTheme")).rejects.toMatchObject(refusal("SLIDES_API_METHOD_NOT_MIGRATED"));
    expect(asked).toEqual(["getLanguage", "save", "getTheme"]);
  });

  test("while a master is edited, exports and edits of slides are refused, and previews aren't kept", async () => {
    const view = await testService().open();
    const sourceId = (await view.call("masterEnter", 1280))?.items[0]?.slide.nodes[0]?.sourceId ?? "";
    await expect(view.call("pickExportDir")).rejects.toMatchObject(refusal("MASTER_EDIT_ACTIVE"));
    await expect(view.call("editText", retyped("No"))).rejects.toMatchObject(refusal("MASTER_EDIT_ACTIVE"));
    const { slideIndex: _, ...frame } = FRAME;
    const preview = await view.call("masterEditTransform", { sourceId, ...frame, rotationDeg: 9, preview: true });
    expect([preview?.nodes[0]?.box.rotationDeg, view.version().revision]).toEqual([9, 0]);
  });
});

describe("edits that can't be applied", () => {
  test("are reported in the form in which the method answers", async () => {
    const { call, version } = await testService().open();
    expect(await call("editText", { ...retyped("x"), sourceId: "gone" })).toBeNull();
    expect(await call("setNotes", { slideIndex: 9, text: "x" })).toBe(false);
    expect(await call("addImageBytes", image("AAAA", "exe"))).toEqual({ error: "unsupported", ext: "exe" });
    expect(await call("applyTheme", { name: "Bad", colors: { dk1: "nope" }, ...AT_FIT_WIDTH })).toEqual({
      error: expect.stringContaining("dk1"),
    });
    await expect(call("undo")).rejects.toMatchObject(refusal("UNDO_EMPTY"));
    expect(version().revision).toBe(0);
  });

  test("are reported with a shortened reason if it is longer than an answer may be", async () => {
    const crowded = Array.from({ length: 1500 }, (_, index) => shapeXml({ id: index + 2 }));
    const { call } = await testService().open(buildDeck({ slides: [{ shapes: crowded }] }));
    const { failures } = await call("applyTxn", { ops: [{ op: "deleteElement", target: { slide: 0, el: "gone" } }] });
    expect(failures?.[0]?.error).toMatch(/no element "gone".*…$/s);
    const edits = [{ kind: "fill" as const, id: "gone", fill: "none" }];
    expect(await call("applyEditScript", { slideIndex: 0, ...AT_FIT_WIDTH, boxes: [], edits })).toHaveProperty("error");
  });

  test("stop a whole batch, but not the other ops with `isolation: per_op`, and a dry run applies nothing", async () => {
    const { call, titles } = await testService().open();
    const ops = [9, 1].map((slide) => ({ op: "deleteSlide" as const, target: { slide } }));
    const failures = [{ index: 0 }];
    expect(await call("applyTxn", { ops, dryRun: true })).toMatchObject({
      applied: false,
      plan: { length: 1 },
      failures,
    });
    expect(await call("applyTxn", { ops })).toMatchObject({ applied: false, failures });
    expect(await call("applyTxn", { ops, isolation: "per_op" })).toMatchObject({
      records: [{ target: "1" }],
      failures,
    });
    expect(titles()).toEqual(["Hello", "Third"]);
  });

  test("a preview during a drag is drawn, but not kept in the document", async () => {
    const view = await testService().open();
    const adjust = { adj: 30000 };
    const preview = await view.send("setShapeAdjust", [{ ...SHAPE, adjust, preview: true }], {
      gestureId: "gesture:1",
    });
    expect(preview).toMatchObject({ nodes: expect.arrayContaining([expect.objectContaining({ adjust })]) });
    expect(view.version().revision).toBe(0);
  });
});

test("the id that is returned for a changed table can be used for the next change", async () => {
  const view = await testService().open();
  let sourceId = view.node(TABLE.sourceId)?.sourceId ?? "";
  for (const kind of ["insert-row", "insert-col"] as const) {
    sourceId = (await view.call("tableStructure", { slideIndex: 0, sourceId, kind, index: 0 }))?.sourceId ?? "";
  }
  expect(view.node(sourceId)).toMatchObject({ cells: { length: 9 } });
});

test("text that a model writes is shrunk to fit its shape, and a chart that it plans can be added", async () => {
  const view = await testService().open();
  const words = "Words that would go on and on, had this frame the room for so many of them".repeat(4);
  const setText = {
    op: "setText" as const,
    target: { slide: 0, el: NEIGHBOUR.sourceId },
    paragraphs: paragraphsOf(words),
  };
  await view.call("applyTxn", { ops: [setText], isByModel: true });
  expect(view.node(NEIGHBOUR.sourceId)).toMatchObject({ text: { autofit: "shrink" } });

  const chart = { chartKind: "bar", categories: ["a", "b"], series: [{ name: "S", values: [1, 2] }] };
  const ops = await view.call("planBlock", { slideIndex: 1, block: { chart } });
  expect((await view.call("applyTxn", { ops, isByModel: true })).applied).toBe(true);
});

test.each([
  ["in Arabic", { headers: ["الفرع", "المدينة"], rows: [["الواحة", "الدمام"]] }],
  ["with words beside numbers", { headers: ["Site", "Cost", "Owner"], rows: [["Leeds", "420", "Ann"]] }],
])("a table %s that is planned for a model can be added", async (_, table) => {
  const view = await testService().open();
  const ops = await view.call("planBlock", { slideIndex: 1, block: { table } });
  expect((await view.call("applyTxn", { ops, isByModel: true })).applied).toBe(true);
});

test("a table and a card that a model draws are planned for their slide, and wrong fields are named in the error", async () => {
  const view = await testService().open();
  const table = { op: "addTable", target: { slide: 1 }, rows: 1, cols: 2, offset: { x: 96, y: 200, cx: 480, cy: 90 } };
  const card = {
    op: "addElement",
    target: { slide: 1 },
    kind: "rect",
    paragraphs: ["Plan", "What comes of it"].flatMap(paragraphsOf),
  };
  for (const drawn of [table, { ...card, offset: { x: 96, y: 300, cx: 300, cy: 160 } }]) {
    const { ops } = await view.call("planDrawing", [drawn]);
    expect(ops).toEqual([expect.objectContaining({ op: drawn.op, target: { slide: 1 } })]);
    expect((await view.call("applyTxn", { ops, isByModel: true })).applied).toBe(true);
  }
  for (const [fields, told] of [
    [{ rows: "many" }, "rows"],
    [{ unit: "emu" }, "geometry is px"],
  ] as const) {
    const wrong = view.call("planDrawing", [{ ...table, ...fields }]);
    await expect(wrong).rejects.toMatchObject(refusal("SLIDES_API_ARGUMENT_INVALID", expect.stringContaining(told)));
  }
});

test("a model's element without a place gets one, and the model hears if there is none", async () => {
  const view = await testService().open(buildDeck(deckOf([[], [picture(9, [60, 60, 1160, 600])]])));
  const addedTo = (slide: number) =>
    view.call("planDrawing", [
      { op: "addElement", target: { slide }, kind: "rect", paragraphs: ["Plan", "In May"].flatMap(paragraphsOf) },
    ]);
  const { ops } = await addedTo(0);
  const { slides } = await view.call("applyTxn", { ops, isByModel: true });
  const [card] = collectNodeInfos(slides![0]!);
  expect(card!.w * card!.h).toBeLessThan(0.1 * 1280 * 720);
  await expect(addedTo(1)).rejects.toMatchObject(
    refusal("SLIDES_API_ARGUMENT_INVALID", expect.stringContaining("no free room")),
  );
});

test("a text that a model adds below another keeps the font size that it gives in points", async () => {
  const view = await testService().open();
  const textAt = (y: number, run: object) => ({
    op: "addElement",
    target: { slide: 1 },
    kind: "textbox",
    offset: { x: 60, y, cx: 280, cy: 120 },
    paragraphs: [{ runs: [{ text: "Plan", ...run }] }],
  });
  const [first, second] = [textAt(260, { fontSize: 24 }), textAt(400, { fontSizePt: 20 })];
  await view.call("applyTxn", { ops: (await view.call("planDrawing", [first])).ops, isByModel: true });
  const { ops } = await view.call("planDrawing", [second]);
  expect(ops).toMatchObject([{ paragraphs: [{ runs: [{ fontSize: 20 }] }] }]);
});

test("a card that a model adds to a row gets a picture and font sizes like its neighbours", async () => {
  const card = (at: number) => [
    panel(10 + 10 * at, [60 + 300 * at, 200, 260, 200], "EEF2F7"),
    picture(11 + 10 * at, [80 + 300 * at, 220, 50, 50]),
    text(
      12 + 10 * at,
      [80 + 300 * at, 300, 220, 60],
      [
        ["Plan", { px: 24 }],
        ["In May", { px: 16 }],
      ],
    ),
  ];
  const view = await testService().open(buildDeck(deckOf([[0, 1, 2].flatMap(card)])));
  const added = {
    ...{ op: "addElement", target: { slide: 0 }, kind: "rect", offset: { x: 960, y: 200, cx: 260, cy: 200 } },
    paragraphs: ["Sell", "In June"].flatMap(paragraphsOf),
  };
  const setFont = { op: "setFont", target: { slide: 0, el: "e_12" }, font: { fontSize: 36 } };
  const { ops } = await view.call("planDrawing", [added, setFont]);
  const { applied, slides } = await view.call("applyTxn", { ops, isByModel: true });
  expect(applied).toBe(true);
  const infos = collectNodeInfos(slides![0]!);
  expect(infos.filter(({ x, type }) => x >= 960 && type === "picture")).toMatchObject([{ x: 980, y: 220, w: 50 }]);
  expect(infos.find(({ text }) => text === "Sell\nIn June")).toMatchObject({ x: 980, fontSizePx: 24 });
  const sizes = layoutOf(nodeIndex(slides![0]!).get("e_12"))!.lines.map(({ runs }) => Math.round(runs[0]!.fontSizePx));
  expect(sizes).toEqual([36, 24]);
});

test("a row closes up after a model has deleted an entry by the id that the page shows", async () => {
  const cards = [0, 1, 2, 3].map((at) =>
    text(10 + at, [60 + 300 * at, 200, 260, 200], `Card ${at}`, { fill: "EEF2F7" }),
  );
  const view = await testService().open(buildDeck(deckOf([cards])));
  const [, second] = (await view.call("getRenderSlides"))![0]!.nodes;
  const deleted = { op: "deleteElement", target: { slide: 0, el: second!.sourceId } };
  const { ops } = await view.call("planDrawing", [deleted]);
  const { slides } = await view.call("applyTxn", { ops, isByModel: true });
  const [one, two, three] = collectNodeInfos(slides![0]!).map(({ x }) => x);
  expect(Math.abs(three! - two! - (two! - one!))).toBeLessThanOrEqual(1);
});

test("a model that sets a font which isn't installed gets a notice", async () => {
  const view = await testService().open();
  const setFont = { op: "setFont", target: { slide: 0, el: NEIGHBOUR.sourceId }, font: { fontFamily: "Brand Sans" } };
  const { notices } = await view.call("planDrawing", [setFont]);
  expect(notices).toEqual([expect.stringContaining('no font "Brand Sans"')]);
  expect(await view.call("getFontNotices", ["Brand Sans"])).toEqual(notices);
});

test("an icon in a group keeps its proportions when a model makes the group narrower, by an op or by a script", async () => {
  const banner = group(20, [60, 500, 400, 100], panel(21, [60, 500, 400, 100]), picture(22, [80, 520, 60, 60]));
  const view = await testService().open(buildDeck(deckOf([[banner]])));
  const shown = (slide: RenderSlide | undefined) =>
    collectNodeInfos(slide ?? { nodes: [], scale: 1 }).filter(({ type }) => type === "group" || type === "picture");
  const [before] = (await view.call("getRenderSlides")) ?? [];
  const id = String(before?.nodes.find(({ type }) => type === "group")?.sourceId);

  const offset = { x: 60, y: 500, cx: 200, cy: 100 };
  const narrowed = { op: "setTransform", target: { slide: 0, el: id }, box: offset, rotDeg: 0 };
  const { ops } = await view.call("planDrawing", [narrowed]);
  const { slides } = await view.call("applyTxn", { ops, isByModel: true });
  expect(shown(slides?.[0])).toMatchObject([{ w: 200 }, { w: 60, h: 60 }]);

  const box = { id, x: 60, y: 500, w: 300, h: 100, rotation: 0 };
  const scripted = await view.call("applyEditScript", { slideIndex: 0, fitWidthPx: 1280, boxes: [box], edits: [] });
  expect(shown(scripted && "slide" in scripted ? scripted.slide : undefined)).toMatchObject([
    { w: 300 },
    { w: 60, h: 60 },
  ]);
});

test("a bar chart can be changed from horizontal to vertical bars and back", async () => {
  const { call, node } = await testService().open();
  const data = { categories: ["x"], series: [{ name: "s", values: [4] }] };
  let sourceId = (await call("addChart", { ...FRAME, wPx: 400, hPx: 400, kind: "barH", ...data }))?.sourceId ?? "";
  const lying: boolean[] = [];
  for (const kind of [undefined, "bar", "barH"] as const) {
    sourceId = (await call("editChart", { slideIndex: 0, sourceId, kind, title: "T" }))?.sourceId ?? "";
    const chart = node(sourceId);
    if (chart?.type === "chart") lying.push(...chart.bars.map(({ w, h }) => w > h));
  }
  expect(lying).toEqual([true, false, true]);
});

describe("a history batch", () => {
  test("combines edits by the page and by the workspace in one undo step, and its snapshot can be restored", async () => {
    const { service, workspace, open } = testService();
    const view = await open();
    expect(await service.historyBatches.begin(view.accessToken)).toBe(true);
    expect(await view.call("beginHistoryBatch")).toBe(false);
    await view.call("editText", retyped("Batched"));
    const runId = service.historyBatches.runId(view.accessToken);
    await workspace.mutateBatch(view.accessToken, { commands: [move(0, 77)], expectedRevision: 1, runId });
    await expect(view.call("undo")).rejects.toMatchObject(refusal("SLIDES_API_COMPOUND_COMMAND_REJECTED"));
    const snapshotId = await view.call("endHistoryBatch");
    const state = () => [view.titles()[0], view.node("e_2")?.box.x];

    await view.call("undo");
    expect(state()).toEqual(["Hello", 10]);
    await view.call("redo");
    await view.call("aiSnapshotRestore", snapshotId ?? -1);
    expect(state()).toEqual(["Hello", 10]);
    expect(await view.call("endHistoryBatch")).toBeNull();
  });

  test("doesn't begin while an agent holds the document", async () => {
    const { workspace, open } = testService();
    const view = await open();
    const { accessToken } = await workspace.attachActorToAccess(view.accessToken, agent());
    await workspace.beginExclusiveRun(accessToken, { runId: "run", expectedRevision: 0 });
    expect(await view.call("beginHistoryBatch")).toBe(false);
  });

  test.each([
    ["whose end fails keeps its edits", "end", "Batched"],
    ["whose page went away is taken back", "release", "Hello"],
  ] as const)("%s, and frees the document", async (_, ending, title) => {
    const { service, open } = testService();
    const view = await open();
    await view.call("beginHistoryBatch");
    await view.call("editText", retyped("Batched"));
    const refuse = () => Promise.reject(new Error("stale"));
    if (ending === "end") await expect(service.historyBatches.end(view.accessToken, refuse)).rejects.toThrow("stale");
    else await service.historyBatches.release(view.accessToken);
    await view.call("deleteSlide", 1);
    expect(view.titles()).toEqual([title, "Third"]);
  });
});

describe("text that is being typed", () => {
  const typed = (text: string, step: number, isUndone = false) => ({ ...retyped(text), typing: { step, isUndone } });

  test("is undone in the steps in which it was typed, and another edit in between starts a new step", async () => {
    const view = await testService().open();
    for (const text of ["H", "Ho", "How"]) await view.call("editText", typed(text, 1));
    await view.call("editText", typed("Two", 2));
    await view.call("deleteSlide", 2);
    await view.call("editText", typed("Twofold", 2));
    const seen = [];
    for (let step = 0; step < 4; step++) {
      await view.call("undo");
      seen.push(view.titles()[0]);
    }
    expect(seen).toEqual(["Two", "Two", "How", "Hello"]);
    await view.call("redo");
    expect(view.titles()[0]).toBe("How");
  });

  test("can be redone step by step after it was undone in the text field", async () => {
    const view = await testService().open();
    await view.call("editText", retyped("Before"));
    for (const [step, text] of ["One", "One two", "One two three"].entries()) {
      await view.call("editText", typed(text, step));
    }
    await view.call("editText", typed("One", 1, true));
    await view.call("editText", typed("Before", 0, true));
    const seen = [];
    for (const way of ["undo", "redo", "redo", "redo", "redo"] as const) {
      await view.call(way);
      seen.push(view.titles()[0]);
    }
    expect(seen).toEqual(["Hello", "Before", "One", "One two", "One two three"]);
  });

  test("is restored by an edit if the history has no single step that undoes it", async () => {
    const view = await testService().open();
    await view.call("editText", typed("How", 1));
    await view.call("deleteSlide", 2);
    await view.call("editText", typed("However", 1));
    await view.call("editText", typed("Hello", 1, true));
    expect(view.titles()).toEqual(["Hello", "Second"]);

    for (let step = 2; step < 60; step++) await view.call("editText", typed(`Line ${step}`, step));
    await view.call("editText", typed("Hello", 2, true));
    expect(view.titles()).toEqual(["Hello", "Second"]);
  });
});

describe("the clipboard", () => {
  const paste = (mode: "theme" | "source" | "picture") => ({ afterIndex: 0, mode, ...AT_FIT_WIDTH });
  const repaste = (mode: "source" | "picture") => ({ mode, ...AT_FIT_WIDTH });

  test.each(["theme", "source"] as const)("pastes a slide into another deck, in the design of the %s", async (mode) => {
    const { open } = testService();
    const [from, to] = [await open(), await open(buildDeck())];
    expect([await to.call("pasteSlide", paste(mode)), await from.call("copySlide", 9)]).toEqual([null, false]);
    await from.call("copySlide", 0);
    expect(await to.call("pasteSlide", paste(mode))).toMatchObject({ index: 1 });

    const file = await to.saved();
    const reopened = await open(file);
    expect(await newPackageProblems(buildDeck(), file)).toEqual([]);
    expect(reopened.node("e_4", 1)).toMatchObject({ dataUrl: expect.stringMatching(/^data:image\/png/) });
    const decorations = (await reopened.call("getRenderSlides"))?.[1]?.nodes.filter((node) => node.decoration);
    expect(decorations?.map(textOf)).toEqual(mode === "source" ? ["Footer"] : []);
  });

  test("pastes a picture and a chart into another deck, each paste further to the right", async () => {
    const marks: string[] = [];
    const { open } = testService({ markClipboard: (kind) => marks.push(kind) });
    const [from, to] = [await open(), await open(buildDeck())];
    const chart = { ...FRAME, kind: "bar" as const, categories: ["x"], series: [{ name: "s", values: [4] }] };
    const chartId = (await from.call("addChart", chart))?.sourceId ?? "";
    expect(await from.call("copyElements", { slideIndex: 0, sourceIds: ["e_4", "gone", chartId] })).toBe(2);
    expect(await from.call("copyElements", { slideIndex: 0, sourceIds: ["gone"] })).toBe(0);
    for (const slideIndex of [0, 9, 0])
      await to.send("pasteElements", [{ slideIndex, ...AT_FIT_WIDTH }], { viewPageId: 1 });

    const file = await to.saved();
    const picture = (x: number) => ({ box: { x }, dataUrl: expect.stringMatching(/^data:/) });
    const bars = { bars: { length: 1 } };
    expect((await (await open(file)).call("getRenderSlides"))?.[0]?.nodes).toMatchObject([
      picture(10),
      bars,
      picture(26),
      bars,
    ]);
    expect([await newPackageProblems(buildDeck(), file), marks]).toEqual([[], ["elements"]]);
  });

  test("pastes a cut element where it was, and the next copy beside it", async () => {
    const { call, node } = await testService().open();
    await call("copyElements", { slideIndex: 0, sourceIds: ["e_4"] });
    await call("deleteElement", { slideIndex: 0, sourceId: "e_4" });
    const lefts = [];
    for (const _ of [1, 2]) {
      const pasted = await call("pasteElements", { slideIndex: 0, ...AT_FIT_WIDTH });
      lefts.push(node(pasted?.sourceIds[0] ?? "")?.box.x);
    }
    expect(lefts).toEqual([10, 26]);
  });

  test("keeps links to a slide that is cut and pasted in the same deck, but not those of another deck", async () => {
    const { open } = testService();
    const [other, view] = [await open(), await open()];
    const { call } = view;
    const slide = (slideIndex: number) => ({ kind: "slide" as const, slideIndex });
    const leadsTo = async (where = view) => {
      const nodes = (await where.call("getRenderSlides"))?.[0]?.nodes ?? [];
      return where.call("getLink", 0, nodes.find((node) => textOf(node) === "Hello")?.sourceId ?? "");
    };
    for (const one of [other, view]) {
      await one.call("setLink", { ...SHAPE, target: slide(2) });
      expect(await leadsTo(one)).toEqual(slide(2));
      await one.call("copySlide", 2, "", true);
      await one.call("deleteSlide", 2);
    }
    await other.call("pasteSlide", paste("theme"));
    expect(await leadsTo(other)).toBeNull();

    await call("pasteSlide", paste("theme"));
    expect(await leadsTo()).toEqual(slide(1));
    await call("repasteSlide", repaste("source"));
    expect(await leadsTo()).toEqual(slide(1));
    await call("undo");
    expect(await leadsTo()).toBeNull();
    for (const _ of ["first", "copy"]) await call("pasteSlide", paste("theme"));
    expect(await leadsTo()).toEqual(slide(2));
    expect(await leadsTo(await open(await view.saved()))).toEqual(slide(2));

    // The cut is undone as well, so the slide exists again, and keeps its button if a copy is pasted.
    for (const _ of ["copy", "first", "cut"]) await call("undo");
    await call("pasteSlide", paste("theme"));
    expect(await leadsTo()).toEqual(slide(3));
  });

  test("replaces the last paste by one with another paste option, until another edit follows", async () => {
    const { call, titles, node } = await testService().open();
    await call("copySlide", 2, OTHER_PNG.toString("base64"));
    await call("pasteSlide", paste("theme"));
    const asPicture = await call("repasteSlide", repaste("picture"));
    expect([titles().length, node(asPicture?.sourceId ?? "")?.type]).toEqual([3, "picture"]);
    await call("repasteSlide", repaste("source"));
    expect(titles()).toEqual(["Hello", "Third", "Second", "Third"]);
    await call("undo");
    expect([titles().length, await call("repasteSlide", repaste("source"))]).toEqual([3, null]);
  });

  test("doesn't undo a whole history batch when a paste option is changed", async () => {
    const { call, titles } = await testService().open();
    await call("copySlide", 2);
    await call("beginHistoryBatch");
    await call("editText", retyped("Kept"));
    await call("pasteSlide", paste("theme"));
    await expect(call("repasteSlide", repaste("source"))).rejects.toMatchObject(refusal("DOCUMENT_BUSY"));
    await call("endHistoryBatch");
    expect(await call("repasteSlide", repaste("source"))).toBeNull();
    expect(titles()).toEqual(["Kept", "Third", "Second", "Third"]);
  });
});

describe("pictures, media and generated pages", () => {
  test("a picked picture isn't inserted if its slide was deleted while the picker was open", async () => {
    const pickInsertFile = async () => {
      await view.call("deleteSlide", 0);
      return { bytes: OTHER_PNG, ext: "png", name: "late.png" };
    };
    const view = await testService({ pickInsertFile }).open();
    await expect(view.call("insertImage", 0, 960)).rejects.toMatchObject(refusal("SLIDE_NOT_FOUND"));
    expect(view.version().revision).toBe(1);
  });

  test("a picked picture is inserted on its slide even if that was moved while the picker was open", async () => {
    const pickInsertFile = async () => {
      await view.call("moveSlide", { fromIndex: 0, toIndex: 2 });
      return { bytes: OTHER_PNG, ext: "png", name: "late.png" };
    };
    const view = await testService({ pickInsertFile }).open();
    const answer = await view.call("insertImage", 0, 960);
    expect(view.node(answer && "slide" in answer ? answer.sourceId : "", 2)?.type).toBe("picture");
  });

  test("a picked picture is applied although slides were added and changed while the picker was open", async () => {
    const pickInsertFile = async () => {
      for (const slideIndex of [0, 1]) await view.call("editText", { ...retyped("Meanwhile"), slideIndex });
      await view.call("addBlankSlide", { sourceIndex: 2, ...AT_FIT_WIDTH });
      return { bytes: OTHER_PNG, ext: "png", name: "late.png" };
    };
    const view = await testService({ pickInsertFile }).open();
    const fill = { slideIndex: 0, targets: [{ sourceId: SHAPE.sourceId }], mode: "stretch" as const };
    expect(await view.call("insertImage", 0, 960)).toHaveProperty("slide");
    await view.call("editImageFill", fill);
    expect(view.node(SHAPE.sourceId)).toMatchObject({ fill: { kind: "image" } });
    const behind = { slideIndex: 0, kind: "image", mode: "stretch", ...AT_FIT_WIDTH } as const;
    expect((await view.call("editBackground", behind))?.[0]?.background.kind).toBe("image");
  });

  test("a screen recording is inserted on the slide where it was started, in its own proportions", async () => {
    const pickInsertFile = async () => {
      await view.call("editText", { ...retyped("Meanwhile"), slideIndex: 1 });
      await view.call("moveSlide", { fromIndex: 1, toIndex: 2 });
      return { bytes: OTHER_PNG, ext: "mp4", name: "screen.mp4", natural: { width: 500, height: 1000 } };
    };
    const view = await testService({ pickInsertFile }).open();
    const answer = await view.call("insertMedia", 1, "recording");
    const { w = 0, h = 0 } = view.node(answer && "slide" in answer ? answer.sourceId : "", 2)?.box ?? {};
    expect(h / w).toBeCloseTo(2);
  });

  test.each([
    [{ width: 30, height: 15 }, 40],
    [{ width: 3000, height: 1500 }, 180],
  ])("a picture of %j is centred in its placeholder, and never enlarged", async (natural, width) => {
    const pickInsertFile = async () => ({ bytes: OTHER_PNG, ext: "png", name: "logo.png", natural });
    const view = await testService({ pickInsertFile }).open();
    const room = view.node("e_3")?.box;
    const answer = await view.call("insertImage", 0, 960, "e_3");
    const box = answer && "slide" in answer ? answer.slide.nodes.at(-1)?.box : undefined;
    expect(box?.w).toBeCloseTo(width, 1);
    expect((box?.x ?? 0) + width / 2).toBeCloseTo((room?.x ?? 0) + (room?.w ?? 0) / 2, 1);
  });

  test("a picture can be sent as a stream, and a slide's background picture applied to all slides", async () => {
    const { call, node } = await testService({ readStreamedResource: async () => OTHER_PNG }).open();
    await call("replacePictureBytes", { ...PICTURE, base64: STREAM, ext: "png" });
    expect(node("e_4")).toMatchObject({ dataUrl: `data:image/png;base64,${OTHER_PNG.toString("base64")}` });

    const background = { kind: "image", mode: "stretch", ...AT_FIT_WIDTH } as const;
    await call("editBackground", { ...background, slideIndex: 1 });
    expect(await call("editBackground", { ...background, slideIndex: -1, pick: false })).toBeNull();
    const slides = await call("editBackground", { ...background, slideIndex: -1, pick: false, sourceSlideIndex: 1 });
    expect(slides?.map((slide) => slide.background.kind)).toEqual(["image", "image", "image"]);
  });

  test.each([
    [undefined, undefined, "A B", "A B", {}],
    ["insert_at", 3, "A", "Hello Second Third A", { insertedIndex: 3 }],
    ["replace_at", 1, "A", "Hello A Third", { replacedIndex: 1 }],
    ["replace_at", 3, "A", "Hello Second Third", { error: "generated-page target index is out of range" }],
    ["insert_at", 0, "A B", "Hello Second Third", { error: "insert_at requires exactly one generated page" }],
  ] as const)("generated pages: %s %s %s", async (mode, at, markers, deck, answer) => {
    const { call, titles } = await testService().open();
    expect(await call("landGeneratedPages", markers.split(" "), 960, mode, at, undefined)).toMatchObject(answer);
    expect(titles().join(" ")).toBe(deck);
  });

  test.each([
    [16 * MIB, "data:video/mp4;base64,AA"],
    [16 * MIB + 1, "media://16777217"],
  ])("a video of %i bytes is played from %s", async (size, address) => {
    const { call } = await testService({ issueMediaResource: ({ bytes }) => `media://${bytes.length}` }).open();
    const video = {
      kind: "video",
      bytes: new Uint8Array(size),
      ext: "mp4",
      offset: { x: 0, y: 0, cx: 9, cy: 9 },
    } as const;
    const { records } = await call("applyTxn", { ops: [{ op: "addMedia", target: { slide: 1 }, ...video }] });
    const media = await call("getMediaData", 1, records?.[0]?.created?.[0] ?? "");
    expect(media?.dataUrl.slice(0, 24)).toBe(address);
  });
});
