import { expect, test } from "vitest";
import { copySlide, createBlankPptx, openPptx } from "../../file/index.ts";
import { buildDeck, groupXml, shapeXml, solidFillXml, TINY_PNG } from "../../testing/index.ts";
import { deckWithEdges } from "../testing/edits.ts";
import { editing, refusal } from "../testing/test-workspace.ts";

const OFFSET = { x: 0, y: 0, cx: 914400, cy: 914400 };
const target = { slide: 0 };

test("the results of queries have exactly the keys that pages accept", async () => {
  const deck = buildDeck({ slides: [shapeXml({ box: [1, 2, 3, 4], properties: solidFillXml("112233") })] });
  const { workspace, token, snapshot } = await editing({ deck });
  const keys = async (...query: Parameters<typeof workspace.query>) =>
    Object.keys(await workspace.query(...query))
      .sort()
      .join(" ");
  expect(await keys(token, { kind: "document-status" })).toBe(
    "actorCount dirty documentId fingerprint kind revision stateId viewCount",
  );
  expect(await keys(token, { kind: "full-state" })).toBe("documentId kind revision slides stateId");
  expect(await keys(token, { kind: "slide", slideIndex: 0 })).toBe("documentId kind revision slide slideIndex stateId");
  await expect(keys(token, { kind: "slide", slideIndex: 1 })).rejects.toMatchObject(refusal("SLIDE_NOT_FOUND"));
  expect(snapshot().outlineSlides[0]?.elements).toStrictEqual([
    {
      id: expect.any(String),
      type: "shape",
      box: { x: 1, y: 2, cx: 3, cy: 4 },
      fill: { type: "solid", color: "#112233" },
    },
  ]);
});

test("the outline of a moved slide shows its new slide number", async () => {
  const paragraphs = '<a:p><a:fld id="{1}" type="slidenum"><a:rPr/><a:t>1</a:t></a:fld></a:p>';
  const { edit, snapshot } = await editing({ deck: buildDeck({ slides: [shapeXml({ paragraphs }), shapeXml()] }) });
  const numberAt = (place: number) =>
    snapshot().outlineSlides[place]?.elements[0]?.text?.paragraphs[0]?.runs.map(({ text }) => text);
  expect(numberAt(0)).toEqual(["1"]);
  await edit({ op: "moveSlide", target, to: 1 });
  expect(numberAt(1)).toEqual(["2"]);
});

test("a slide's state lists group members after their group, and resolves animations", async () => {
  const shapes = [
    shapeXml({ id: 2, placeholder: 'idx="1"', text: "Body" }),
    groupXml([shapeXml({ id: 4 })], { id: 3 }),
  ];
  const { workspace, token, edit } = await editing({ deck: buildDeck({ slides: [{ shapes }] }) });
  const fade = (sourceId: string) => ({ sourceId, effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 });
  await edit(
    { op: "setAnimations", target, items: [fade("e_3")] },
    { op: "setNotes", target, text: "Say this" },
    { op: "setFont", target: { ...target, el: "e_2" }, font: { eaFont: "SimSun" } },
    {
      op: "addChart",
      target,
      kind: "bar",
      title: "Sales",
      categories: ["A"],
      series: [{ name: "S", values: [1] }],
      offset: OFFSET,
    },
  );
  const state = workspace.querySlideState(token, 0);
  const [body, group, child, chart] = state.elements;
  expect(state).toMatchObject({
    slideId: "s_1",
    notes: "Say this",
    animations: [{ effect: "fade", sourceId: group?.aliases[0] }],
  });
  expect(body).toMatchObject({ placeholder: { type: "obj", idx: "1" }, paragraphs: [{ runs: [{ text: "Body" }] }] });
  expect(JSON.stringify(body)).not.toContain("eaFontExplicit");
  expect(child).toMatchObject({ groupId: group?.id, aliases: expect.arrayContaining(["e_4"]) });
  expect(chart?.chartText).toContainEqual(expect.objectContaining({ text: "Sales", editable: true }));
  expect(workspace.querySlidesApi(token, "getAnimations", [0])).toMatchObject({ value: [{ sourceId: group?.id }] });
  for (const index of [-1, 0.5, 1])
    expect(() => workspace.querySlideState(token, index)).toThrow(`slideIndex ${index} is out`);
});

test("queries about a missing slide return empty defaults, and unknown methods aren't handled", async () => {
  const { workspace, token } = await editing();
  const ask = (method: string, ...args: unknown[]) => workspace.querySlidesApi(token, method, args);
  const fallbacks = {
    getNotes: "",
    getComments: [],
    hasThreadedComments: false,
    getTransition: "none",
    getLink: null,
    getChartData: null,
    getRunLinks: [],
  };
  for (const [method, value] of Object.entries(fallbacks)) {
    for (const index of [7, -1, "0"]) expect(ask(method, index, "id")).toEqual({ handled: true, value });
  }
  expect([ask("constructor"), ask("setText")]).toEqual([{ handled: false }, { handled: false }]);
  expect(ask("getShapeKeys", 0)).toMatchObject({ value: [{ spid: 2 }] });
  expect(ask("getLayouts")).toMatchObject({ value: { size: { cx: 12192000 } } });
});

test("each master's own layouts are offered, and the built-in ones for a master that has no others", async () => {
  const title = shapeXml({ placeholder: 'type="title"', box: [1, 2, 3, 4] });
  const layouts = [
    { name: "Title Only", shapes: title },
    { name: "Their own", shapes: title, master: 1 },
  ];
  const { workspace, token, edit } = await editing({ deck: buildDeck({ layouts, masters: [{}, {}] }) });
  const offered = () => {
    const answer = workspace.querySlidesApi(token, "getLayouts", []) as { value: { layouts: object[] } };
    return answer.value.layouts;
  };
  const [own, theirs] = [1, 2].map((number) => ({
    masterPath: `ppt/slideMasters/slideMaster${number}.xml`,
    design: number === 1 ? "Test" : "1_Test",
  }));
  expect(offered()).toMatchObject([...Array(6).fill(own), { ...theirs, name: "Their own" }]);
  await edit({ op: "setSlideLayout", target, layoutPath: "builtin:twoContent" });
  expect(offered()).toContainEqual(expect.objectContaining({ ...own, path: "ppt/slideLayouts/slideLayout3.xml" }));
});

test("a slide that is pasted from another deck adds its layout to the list, and removes none", async () => {
  const lines = [13, 14].map((idx) => shapeXml({ placeholder: `type="body" idx="${idx}"`, box: [1, idx, 3, 4] }));
  const page = lines.map((line) => line.replace(/<a:xfrm>.*?<\/a:xfrm>/, "")).join("");
  const source = buildDeck({ slides: [page], layouts: [{ name: "Two Content", shapes: lines }] });
  const bundle = copySlide(await openPptx(source), 0);
  const { workspace, token, edit } = await editing({ deck: await createBlankPptx() });
  const offered = () => {
    const answer = workspace.querySlidesApi(token, "getLayouts", []) as { value: { layouts: { name: string }[] } };
    return answer.value.layouts;
  };
  const before = offered();
  await edit({ op: "pasteSlide", afterIndex: 0, mode: "theme", bundle });
  expect(offered()).toEqual([...before, expect.objectContaining({ name: "1_Two Content" })]);
  await edit({ op: "setSlideLayout", target, layoutPath: "builtin:twoContent" });
  expect(offered().map(({ name }) => name)).toEqual([...before.map(({ name }) => name), "1_Two Content"]);
});

test("chart palettes are mixed from the theme's accents", async () => {
  const { workspace, token, edit } = await editing();
  await edit({ op: "applyTheme", name: "Blue", colors: { accent1: "#4472C4" } });
  const colors = ["#335693", "#4472C4", "#7395D3", "#98B1DF", "#BECEEA"];
  expect(workspace.querySlidesApi(token, "getChartColorSchemes", [])).toMatchObject({
    value: expect.arrayContaining([{ key: "mono-accent1", label: "Monochromatic 1", colors }]),
  });
});

test("the theme colours for colour pickers begin with those of backgrounds and texts", async () => {
  const { workspace, token, edit } = await editing();
  await edit({ op: "applyTheme", name: "Own", colors: { lt1: "#FAF0E6", dk1: "#102030", accent1: "#AA3311" } });
  const [bg1, tx1] = [
    { slot: "bg1", color: "#FAF0E6" },
    { slot: "tx1", color: "#102030" },
  ];
  expect(workspace.querySlidesApi(token, "getThemeColors", [0])).toMatchObject({
    value: { 0: bg1, 1: tx1, 4: { slot: "accent1", color: "#AA3311" }, length: 10 },
  });
});

test("the template structure has the master and the placeholders of each layout", async () => {
  const { workspace, token } = await editing();
  expect(workspace.queryTemplateStructure(token)).toMatchObject({
    masters: [{ kind: "master", themePath: "ppt/theme/theme1.xml" }],
    layouts: [{ masterPath: "ppt/slideMasters/slideMaster1.xml", slots: [{ type: "title", idx: "0" }, { idx: "1" }] }],
  });
});

test("a video is returned with the stored bytes and its media type", async () => {
  const video =
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name="Clip"/><p:cNvPicPr/><p:nvPr><a:videoFile r:link="rId3"/></p:nvPr></p:nvPicPr>' +
    '<p:blipFill><a:blip r:embed="rId2"/></p:blipFill><p:spPr/></p:pic>';
  const rels = [
    { id: "rId2", type: "image", target: "../media/poster.png" },
    { id: "rId3", type: "video", target: "../media/clip.MOV" },
  ];
  const parts = { "ppt/media/poster.png": TINY_PNG, "ppt/media/clip.MOV": new Uint8Array([1, 2, 3]) };
  const { workspace, token } = await editing({ deck: buildDeck({ slides: [{ shapes: video, rels }], parts }) });
  expect(workspace.readMediaResource(token, 0, "e_2")).toMatchObject({
    kind: "embedded",
    mime: "video/mp4",
    bytes: { length: 3 },
  });
  expect(workspace.readMediaResource(token, 0, "e_3")).toBeNull();
});

test("copied elements and generated pages can be pasted", async () => {
  const { workspace, token, edit, shown, snapshot } = await editing();
  const items = workspace.copyElementsData(token, 0, ["e_2", "e_99"]);
  const source = await workspace.prepareGeneratedPage(token, deckWithEdges(40));
  await edit({ op: "pasteElements", target: { slide: 1 }, items, dx: 0, dy: 0 }, { op: "insertSlidePptx", source });
  expect([shown(), snapshot().outlineSlides[1]?.elements.length]).toEqual([[10, 20, 30, 40], 2]);
  const copies = [3, 4, "0", "length"].map((index) => workspace.copySlideData(token, index as number));
  expect(copies).toMatchObject([{ bundle: {} }, null, null, null]);
  await expect(workspace.prepareGeneratedPage(token, new Uint8Array())).rejects.toThrow(
    "Generated page bytes are invalid",
  );
});

test("a suggested font size can be applied, and is only given for the current revision of the slide", async () => {
  const { workspace, token, edit } = await editing();
  const advise = (expectedSlideRevision: number) =>
    workspace.queryFontSizeSuggestion(token, { elementId: "e_2", slideId: "s_2", expectedSlideRevision });
  const advice = advise(0);
  expect(await edit(...(advice.status === "fits" ? advice.operations : []))).toMatchObject({ kind: "committed" });
  expect(() => advise(0)).toThrow("Page revision changed");
  expect(() =>
    workspace.queryFontSizeSuggestion(token, { elementId: "e_2", slideIndex: 1, expectedRevision: 0 }),
  ).toThrow("Revision changed");
});

test("an equation has no editable text, not even that of its fallback for older programs", async () => {
  const equation = "<a:p><a14:m><m:oMath/></a14:m></a:p>";
  const boxes = [equation, "<a:p/>"].map((paragraphs) => shapeXml({ id: 2, paragraphs }));
  const shapes = [
    `<mc:AlternateContent><mc:Choice Requires="a14">${boxes[0]}</mc:Choice><mc:Fallback>${boxes[1]}</mc:Fallback></mc:AlternateContent>`,
    shapeXml({ id: 3, text: "Words" }),
  ];
  const { workspace, token, snapshot } = await editing({ deck: buildDeck({ slides: [{ shapes }] }) });
  const addresses = snapshot().slides[0]?.nodes.map(({ sourceId }) => ({ slideIndex: 0, sourceId })) ?? [];
  const texts = workspace.readEditableTexts(token, addresses);
  expect(texts).toMatchObject([null, { paragraphs: [{ runs: [{ text: "Words" }] }] }]);
});
