import { expect, test } from "vitest";
import { collectNodeInfos, layoutOf, nodeIndex } from "../../analysis/index.ts";
import { buildDeck, groupXml, pictureXml, shapeXml, solidFillXml, TINY_PNG } from "../../testing/index.ts";
import { px, textBox } from "../testing/decks.ts";
import { agentOn } from "../testing/test-server.ts";

const run = (text: string, looks: string) => `<a:p><a:r><a:rPr ${looks}</a:rPr><a:t>${text}</a:t></a:r></a:p>`;
const titled = (text: string) =>
  shapeXml({
    id: 2,
    placeholder: 'type="title"',
    box: px(60, 40, 1100, 70),
    paragraphs: run(text, `b="1" sz="2800">${solidFillXml("C00000")}`),
  });
const body = shapeXml({
  id: 3,
  placeholder: 'idx="1"',
  box: px(60, 160, 1100, 440),
  paragraphs: run("Old point", 'sz="2400">').repeat(2),
});
const number =
  '<a:p><a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr/><a:t>2</a:t></a:fld></a:p>';
const footer = shapeXml({
  id: 4,
  placeholder: 'type="sldNum" idx="12"',
  box: px(1100, 680, 100, 30),
  paragraphs: number,
});
const note = shapeXml({ id: 5, box: px(700, 610, 400, 40), text: "Only on this page" });
const cover = shapeXml({ id: 2, placeholder: 'type="ctrTitle"', box: px(100, 200, 900, 100), text: "Cover" });
const DECK = buildDeck({
  slides: [cover, [titled("First"), body, footer, note], [cover]].map((shapes) => ({ shapes })),
});

const heading = {
  ...textBox("Summary", 30),
  paragraphs: [{ runs: [{ text: "Summary", fontSize: 60, color: "#00FF00" }] }],
};
const points = {
  ...textBox("", 200),
  paragraphs: ["• Costs fell", "• Sales rose", "• Two open points"].map((text) => ({ runs: [{ text, fontSize: 12 }] })),
};

test.each([
  ["as text boxes", [heading, points]],
  [
    "for @title and @body",
    [
      { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Summary" }] }] },
      {
        op: "setText",
        target: { el: "@body" },
        paragraphs: ["Costs fell", "Sales rose", "Two open points"].map((text) => ({ runs: [{ text }] })),
      },
    ],
  ],
  [
    "for @title and @body, with their own formatting and bullets",
    [
      { op: "setText", target: { el: "@title" }, paragraphs: heading.paragraphs },
      { op: "setText", target: { el: "@body" }, paragraphs: points.paragraphs },
    ],
  ],
])("a new page's title, body text and page number look like the deck's, with the texts sent %s", async (_, ops) => {
  const { agent, snapshot } = await agentOn(DECK);
  const { json } = await agent.call("append_slide", { ops });
  expect([json.slideIndex, json.records.length]).toEqual([3, 2]);
  const slide = snapshot().slides[3]!;
  expect(collectNodeInfos(slide)).toMatchObject([
    { text: "Summary", fontSizePt: 28, textColor: "#C00000", y: 40 },
    { text: "Costs fell\nSales rose\nTwo open points", fontSizePt: 24, y: 160 },
    { text: "4", y: 680 },
  ]);
  expect(slide.nodes.map((node) => "placeholder" in node && node.placeholder)).toEqual(["title", "body", "sldNum"]);
});

test.each([
  ["with a text placeholder", DECK],
  [
    "without a text placeholder",
    buildDeck({ layouts: [{}], slides: [shapeXml({ id: 2, box: px(60, 40, 900, 70), text: "Sales" })] }),
  ],
])("append_slide refuses a paragraph that has text but no runs, on a page %s", async (_, deck) => {
  const { agent, snapshot } = await agentOn(deck);
  const before = snapshot().slides.length;
  const ops = [{ op: "setText", target: { el: "@body" }, paragraphs: [{ text: "Costs fell" }] }];
  expect(await agent.refusal("append_slide", { ops })).toContain("ops[0].paragraphs: expected [{runs:");
  expect(snapshot().slides).toHaveLength(before);
});

test("a new page's title can be filled with a colour before its text is set", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const target = { el: "@title" };
  const words = { op: "setText", target, paragraphs: [{ runs: [{ text: "Summary" }] }] };
  await agent.call("append_slide", { ops: [{ op: "setFill", target, fill: "#EEEEEE" }, words] });
  expect(collectNodeInfos(snapshot().slides[3]!)[0]).toMatchObject({ text: "Summary", fill: "#EEEEEE" });
});

test("a new page has no empty placeholders, and its shapes keep the position that was sent", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const card = { op: "addElement", kind: "rect", fill: "#EEEEEE", offset: { x: 60, y: 200, cx: 300, cy: 200 } };
  const { json } = await agent.call("compose_slide", { insertAfterSlideId: "s_1", ops: [card] });
  expect(json.pageNumber).toBe(2);
  const infos = collectNodeInfos(snapshot().slides[1]!);
  expect(infos.map(({ text, x, y }) => [text, x, y])).toEqual([
    ["2", 1100, 680],
    ["", 60, 200],
  ]);
});

test("text on a new page's cards keeps the font size that was sent in points", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const cards = ["Plan", "Build"].map((text, at) => ({
    ...{ op: "addElement", kind: "rect", fill: "#EEEEEE", offset: { x: 60 + 400 * at, y: 200, cx: 300, cy: 200 } },
    paragraphs: [{ runs: [{ text, fontSizePt: 15 }] }],
  }));
  await agent.call("append_slide", { ops: [heading, ...cards] });
  const sizes = collectNodeInfos(snapshot().slides[3]!).flatMap(({ fill, fontSizePt }) => (fill ? fontSizePt : []));
  expect(sizes).toEqual([15, 15]);
});

test("cards that are sent over the template's bars are moved beside them, in the same order", async () => {
  const bars = [px(0, 0, 180, 720), px(200, 560, 1080, 100)].map((box, at) =>
    shapeXml({ id: 10 + at, box, properties: solidFillXml("884422") }),
  );
  const places = [
    shapeXml({ id: 2, placeholder: 'type="title"', box: px(220, 40, 1000, 70) }),
    shapeXml({ id: 3, placeholder: 'idx="1"', box: px(220, 150, 1000, 390) }),
  ];
  const page = shapeXml({ id: 2, placeholder: 'type="title"', text: "Gaps" });
  const { agent, snapshot } = await agentOn(
    buildDeck({ layouts: [{ shapes: [...bars, ...places] }], slides: [page, page] }),
  );
  const card = (text: string, x: number) => ({
    op: "addElement",
    kind: "rect",
    offset: { x, y: 250, cx: 340, cy: 330 },
    paragraphs: [{ runs: [{ text }] }],
  });
  const title = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Plans" }] }] };
  const { json } = await agent.call("append_slide", { ops: [title, card("A", 80), card("B", 440), card("C", 800)] });
  expect(json.notices).toContainEqual(expect.stringContaining("was moved there"));
  const cards = collectNodeInfos(snapshot().slides[2]!).filter(({ text }) => /^[ABC]$/.test(text));
  expect(cards.map(({ text }) => text)).toEqual(["A", "B", "C"]);
  for (const [at, { x, y, h, w }] of cards.entries()) {
    expect(x).toBeGreaterThanOrEqual(180);
    expect(y + h).toBeLessThanOrEqual(560);
    expect(x + w).toBeLessThanOrEqual(cards[at + 1]?.x ?? 1280);
  }
});

test("where the layout has titles beside the text area, new charts, cards and texts go into that area", async () => {
  const kicker = shapeXml({ id: 4, placeholder: 'type="body" idx="13"', box: px(50, 60, 320, 30), text: "Why" });
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: px(50, 110, 320, 520), text: "Costs" });
  const text = shapeXml({ id: 3, placeholder: 'idx="1"', box: px(440, 80, 780, 550), text: "They fell" });
  const panel = shapeXml({ id: 9, box: px(0, 0, 400, 720), properties: solidFillXml("DDE8E0") });
  const layouts = [{ shapes: [panel, kicker, title, text] }];
  const { agent, snapshot } = await agentOn(buildDeck({ layouts, slides: [cover, kicker + title + text] }));
  const card = (text: string, x: number) => ({ ...textBox(text, 200), offset: { x, y: 200, cx: 340, cy: 300 } });
  const named = (el: string) => ({ op: "setText", target: { el }, paragraphs: [{ runs: [{ text: "Summary" }] }] });
  const series = [{ name: "Costs", values: [5, 3] }];
  await agent.call("add_chart_to_slide", { slideIndex: 1, chartKind: "bar", categories: ["Q1", "Q2"], series });
  await agent.call("append_slide", { ops: [named("@title"), card("A", 80), card("B", 450), card("C", 820)] });
  await agent.call("append_slide", { ops: [named("@title"), named("@body")] });
  const added = snapshot()
    .slides.slice(1)
    .map((slide) => collectNodeInfos(slide));
  expect(added.map((infos) => infos.filter(({ x, locked }) => x < 440 && !locked).map((info) => info.text))).toEqual([
    ["Why", "Costs"],
    ["Summary"],
    ["Summary"],
  ]);
  expect(added[2]?.at(-1)).toMatchObject({ text: "Summary", x: 440, y: 80 });
});

test("where the deck's titles are text boxes beside the text, a new page has its title there and its cards beside it", async () => {
  const drawn = (id: number, box: ReturnType<typeof px>, text: string, size: number) =>
    shapeXml({ id, box, paragraphs: run(text, `sz="${size}">`) });
  const page = (title: string, text: string) =>
    drawn(2, px(50, 110, 300, 270), title, 3000) + drawn(3, px(430, 90, 800, 530), text, 2000);
  const { agent, snapshot } = await agentOn(
    buildDeck({
      slides: [drawn(2, px(50, 200, 900, 200), "Cover", 4800), page("Costs", "They fell"), page("Sales", "Up")],
    }),
  );
  const named = (el: string) => ({ op: "setText", target: { el }, paragraphs: [{ runs: [{ text: "Summary" }] }] });
  const card = { ...textBox("A", 200), kind: "rect", offset: { x: 80, y: 200, cx: 340, cy: 300 } };
  await agent.call("append_slide", { ops: [named("@title"), named("@body")] });
  await agent.call("append_slide", { ops: [named("@title"), card] });
  const [withText, withCard] = snapshot()
    .slides.slice(3)
    .map((slide) => collectNodeInfos(slide));
  const title = { text: "Summary", x: 50, y: 110, w: 300, fontSizePt: 30 };
  expect(withText).toMatchObject([title, { text: "Summary", x: 430, y: 90, fontSizePt: 20 }]);
  expect(withCard).toMatchObject([title, { text: "A" }]);
  expect(withCard?.[1]?.x).toBeGreaterThan(350);
});

test("a new chart keeps a margin also where the text frame runs to the page's edge", async () => {
  const long = shapeXml({ id: 3, placeholder: 'idx="1"', box: px(60, 160, 1220, 560), text: "One point" });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("First") + long] }));
  const series = [{ name: "Costs", values: [5, 3] }];
  await agent.call("add_chart_to_slide", { slideIndex: 0, chartKind: "bar", categories: ["Q1", "Q2"], series });
  const { x, y, w, h } = snapshot().slides[0]!.nodes.at(-1)!.box;
  expect(x + w).toBeLessThan(1240);
  expect(y + h).toBeLessThan(690);
});

test("a new chart isn't squeezed into the layout's text area when the page's title isn't where the layout has it", async () => {
  const place = (id: number, type: string, y: number) => shapeXml({ id, placeholder: type, box: px(60, y, 1100, 120) });
  const layouts = [{ shapes: [place(2, 'type="title"', 420), place(3, 'idx="1"', 550)] }];
  const { agent, snapshot } = await agentOn(buildDeck({ layouts, slides: [titled("Sales")] }));
  const series = [{ name: "Sales", values: [3, 5] }];
  await agent.call("add_chart_to_slide", { slideIndex: 0, chartKind: "bar", categories: ["Q1", "Q2"], series });
  expect(snapshot().slides[0]!.nodes.at(-1)!.box.h).toBeGreaterThan(400);
});

test("a page that is added after a thank-you page looks like the content pages before that", async () => {
  const thanks = shapeXml({ id: 2, placeholder: 'type="title"', box: px(100, 300, 900, 100), text: "Thank you" });
  const layouts = [{}, { shapes: shapeXml({ id: 9, box: px(0, 0, 1280, 90), properties: solidFillXml("C00000") }) }];
  const content = { shapes: [titled("First"), body] };
  const { agent, snapshot } = await agentOn(
    buildDeck({ layouts, slides: [content, content, { shapes: thanks, layout: 1 }] }),
  );
  await agent.call("append_slide", { ops: [heading, points] });
  expect(collectNodeInfos(snapshot().slides[3]!)).toMatchObject([
    { text: "Summary", y: 40 },
    { fontSizePt: 24, y: 160 },
  ]);
});

test("append_slide lists the pages that are still blank, until they are filled", async () => {
  const untouched = shapeXml({ id: 2, placeholder: 'type="ctrTitle"', box: px(100, 200, 900, 100) });
  const { agent } = await agentOn(buildDeck({ slides: [untouched] }));
  const card = { op: "addElement", kind: "rect", fill: "#EEEEEE", offset: { x: 60, y: 200, cx: 300, cy: 200 } };
  const add = async () => (await agent.call("append_slide", { ops: [card] })).json.notices;
  expect(await add()).toEqual([expect.stringContaining("Page 1 is still blank")]);
  expect(await add()).toEqual([expect.stringContaining("Page 1 is still blank")]);
  const addBlank = { op: "addBlankSlide", target: { slide: 2 } };
  const { json } = await agent.call("apply_ops", { ops: [addBlank, { ...addBlank, target: { slide: 3 } }] });
  expect(json.notices).toEqual([expect.stringContaining("Page 1 is still blank")]);
  expect(await add()).toEqual([expect.stringContaining("Pages 1, 4, 5 are still blank")]);
  await agent.call("apply_ops", { ops: [{ ...card, target: { slide: 0 } }] });
  expect(await add()).toBeUndefined();
});

test.each([
  ["谢谢大家", "title"],
  ["今天就可以预约", "ctrTitle"],
])("append_slide after the closing page %s says how to make that the last one again", async (words, type) => {
  const goodbye = shapeXml({ id: 2, placeholder: `type="${type}"`, box: px(100, 200, 900, 100), text: words });
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [cover, [titled("First"), body], goodbye].map((shapes) => ({ shapes })) }),
  );
  const ops = [{ op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Summary" }] }] }];
  const [notice] = (await agent.call("append_slide", { ops })).json.notices;
  const [, move, next] =
    /^Page 3 \(".*"\) .* move_slide with ({.*?}), .* compose_slide with ({.*?})\.$/.exec(notice) ?? [];
  await agent.call("move_slide", JSON.parse(move ?? ""));
  expect((await agent.call("compose_slide", { ...JSON.parse(next ?? ""), ops })).json.notices).toBeUndefined();
  expect(snapshot().slideIds).toEqual(["s_1", "s_2", "s_4", "s_5", "s_3"]);
});

test("in a deck of pictures with captions, new texts and cards take their font size from the template", async () => {
  const captioned = (at: number) => [
    shapeXml({ id: 2, box: px(100 + at * 30, 100, 500, 300), properties: solidFillXml("00AA00") }),
    shapeXml({ id: 3, box: px(100 + at * 30, 420, 300, 30), paragraphs: run("The mill", 'sz="1200">') }),
  ];
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [0, 1].map((at) => captioned(at).join("")) }));
  const { json } = await agent.call("append_slide", { ops: [heading, points] });
  const [title, body, ...others] = collectNodeInfos(snapshot().slides[2]!);
  expect([title, body, others]).toMatchObject([{ text: "Summary" }, { fontSizePt: 28 }, []]);
  expect(json.notices).toHaveLength(2);

  const card = (text: string, x: number, looks: object) => ({
    op: "addElement",
    kind: "rect",
    offset: { x, y: 200, cx: 340, cy: 260 },
    paragraphs: [
      { runs: [{ text, fontSize: 16, bold: true }] },
      { runs: [{ text: "What comes of it, in so many words", fontSize: 13 }] },
    ],
    ...looks,
  });
  const label = { ...card("Now", 540, {}), offset: { x: 540, y: 360, cx: 140, cy: 90 } };
  const ops = [heading, card("Plan", 60, {}), card("Build", 440, { fill: "#FFEECC" }), label];
  await agent.call("append_slide", { ops });
  const [, plan, build, onCard] = collectNodeInfos(snapshot().slides[3]!);
  expect(onCard).not.toHaveProperty("fill");
  expect(build).toMatchObject({ fill: "#FFEECC", fontSizePt: expect.toSatisfy((size) => size >= 18) });
  expect(plan).toMatchObject({ fill: expect.stringMatching(/^#[D-F]/), fontSizePt: build!.fontSizePt });
});

test("a new page's body text goes where the template has its placeholder, not where another page has a text box", async () => {
  const page = [
    shapeXml({ id: 2, placeholder: 'type="title"', text: "Steps" }),
    shapeXml({ id: 3, box: px(300, 250, 900, 120), text: "Only the words of a step" }),
  ];
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [cover, page].map((shapes) => ({ shapes })) }));
  const setText = (el: string, text: string) => ({ op: "setText", target: { el }, paragraphs: [{ runs: [{ text }] }] });
  await agent.call("append_slide", { ops: [setText("@title", "Summary"), setText("@body", "Costs fell")] });
  expect(collectNodeInfos(snapshot().slides[2]!)).toMatchObject([
    { text: "Summary", x: 88 },
    { text: "Costs fell", x: 88, fontSizePt: 28 },
  ]);
});

test("without a text placeholder, a new page's body text fills the room between the title and the deck's buttons", async () => {
  const page = (text: string) => [
    titled(text),
    shapeXml({ id: 3, box: px(20, 200, 760, 120), paragraphs: run(`Beside a picture: ${text}`, 'sz="1400">') }),
    shapeXml({ id: 4, box: px(600, 650, 60, 60), properties: solidFillXml("00AA00") }),
  ];
  const slides = ["One", "Two", "Three", "Four"].map((text) => ({ shapes: page(text) }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const setText = (el: string, text: string) => ({ op: "setText", target: { el }, paragraphs: [{ runs: [{ text }] }] });
  await agent.call("append_slide", { ops: [setText("@title", "Summary"), setText("@body", "Costs fell")] });
  const [title, button, text, ...others] = collectNodeInfos(snapshot().slides[4]!);
  expect([title, button, text, others]).toMatchObject([{ y: 40 }, { y: 650 }, { text: "Costs fell" }, []]);
  expect(text!.w).toBeGreaterThan(1000);
  expect(text!.h).toBeGreaterThan(350);
  expect(text!.y + text!.h).toBeLessThanOrEqual(650);
  expect(text!.fontSizePt).toBeGreaterThan(14);
  const table = { slideIndex: 4, headers: ["Step", "Due"], rows: [["Plan", "March"]] };
  expect((await agent.call("add_table_to_slide", table)).json.layoutAudit).toContain("no new layout issues");
});

test("on portrait pages without placeholders, a new page's title looks like the titles in the deck's text boxes", async () => {
  const page = (text: string) => ({
    shapes: [
      shapeXml({ id: 2, box: px(100, 40, 500, 60), paragraphs: run(text, 'b="1" sz="2000">') }),
      shapeXml({ id: 3, box: px(40, 200, 640, 400), paragraphs: run("Costs fell", 'sz="1400">').repeat(3) }),
    ],
  });
  const size = { cx: 720 * 9525, cy: 1080 * 9525 };
  const { agent, snapshot } = await agentOn(buildDeck({ size, slides: ["Cover", "Sales", "Costs"].map(page) }));
  const text = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Summary" }] }] };
  await agent.call("append_slide", { ops: [text] });
  const [before, added] = snapshot()
    .slides.slice(2)
    .map((slide) => collectNodeInfos(slide)[0]!);
  expect(added).toMatchObject({ ...before, id: added!.id, text: "Summary" });
});

test("a new page's body text doesn't take over the outlined box of another page's diagram", async () => {
  const frame = '<a:ln w="28575"><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln>';
  const box = shapeXml({ id: 3, box: px(60, 250, 1100, 200), text: "Front line", properties: `<a:noFill/>${frame}` });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [[titled("Levels"), box].join("")] }));
  const setText = (el: string, text: string) => ({ op: "setText", target: { el }, paragraphs: [{ runs: [{ text }] }] });
  await agent.call("append_slide", { ops: [setText("@title", "Summary"), setText("@body", "Costs fell")] });
  const [title, body, ...others] = snapshot().slides[1]!.nodes;
  expect([title?.box.y, others]).toEqual([40, []]);
  expect(body && "stroke" in body && body.stroke).toBeFalsy();
});

/** A page without placeholders. Background, bar, number, cards and their content are all shapes. */
function drawnPage(pageNumber: number): string {
  const typed = (id: number, [x, y, w, h]: readonly number[], text: string, looks: string) =>
    shapeXml({ id, box: px(x ?? 0, y ?? 0, w ?? 0, h ?? 0), paragraphs: run(text, looks) });
  const painted = (id: number, [x, y, w, h]: readonly number[], color: string) =>
    shapeXml({ id, box: px(x ?? 0, y ?? 0, w ?? 0, h ?? 0), properties: solidFillXml(color) });
  const white = solidFillXml("FFFFFF");
  const cards = [0, 1].map(
    (at) =>
      painted(10 + at, [64 + at * 500, 200, 400, 300], "1D3A5F") +
      typed(20 + at, [84 + at * 500, 220, 360, 60], `Fact ${at} of ${"I".repeat(pageNumber)}`, `sz="1600">${white}`) +
      shapeXml({
        id: 30 + at,
        box: px(84 + at * 500, 300, 360, 120),
        paragraphs: run(`${pageNumber * 17}%`, `sz="6000">${white}`) + run("of all", `sz="1200">${white}`),
      }),
  );
  const remark = typed(41, [64, 540, 900, 40], `Remark ${"I".repeat(pageNumber)}`, `sz="1400">${white}`);
  return [
    painted(2, [0, 0, 1280, 720], "0B2545"),
    painted(3, [0, 0, 24, 720], "B23A48"),
    typed(4, [64, 40, 1100, 64], `Facts ${"I".repeat(pageNumber)}`, `b="1" sz="2800">${solidFillXml("F4D35E")}`),
    typed(5, [1180, 670, 60, 30], String(pageNumber), `sz="1000">${white}`),
    ...cards,
    groupXml([remark], { id: 40, box: px(64, 540, 900, 40) }),
  ].join("");
}

test.each([1, 2, 4])(
  "a new page in a deck of %i pages without placeholders gets their background, bar, title and next number",
  async (count) => {
    const slides = Array.from({ length: count }, (_, at) => drawnPage(at + 1));
    const { agent, snapshot } = await agentOn(buildDeck({ slides }));
    const setText = (el: string, ...lines: string[]) => ({
      op: "setText",
      target: { el },
      paragraphs: lines.map((text) => ({ runs: [{ text }] })),
    });
    const ops = [setText("@title", "Summary"), setText("@body", "Costs fell", "Sales rose")];
    const { json } = await agent.call("append_slide", { ops });
    expect(json.layoutAudit).toContain("Passed");
    expect(collectNodeInfos(snapshot().slides[count]!)).toMatchObject([
      { fill: "#0B2545", w: 1280 },
      { fill: "#B23A48", w: 24 },
      { text: "Summary", textColor: "#F4D35E", fontSizePt: 28, x: 64 },
      { text: String(count + 1), y: 670 },
      { text: "Costs fell\nSales rose", textColor: "#FFFFFF", x: 64 },
    ]);
  },
);

test.each([
  ["the template's height, though the only page has a taller one", [130], 70],
  ["the height that most pages have, though the last has another", [300, 300, 130], 300],
])("a new page's title has %s", async (_, heights, expected) => {
  const title = (h: number) =>
    shapeXml({ id: 2, placeholder: 'type="title"', box: px(60, 40, 1100, h), text: "Sales" });
  const slides = heights.map((h) => ({ shapes: [title(h)] }));
  const { agent, snapshot } = await agentOn(buildDeck({ layouts: [{ shapes: [title(70)] }], slides }));
  const words = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Summary" }] }] };
  await agent.call("append_slide", { ops: [words] });
  expect(snapshot().slides.at(-1)!.nodes.at(-1)!.box).toMatchObject({ y: 40, h: expected });
});

test("a new chart goes where the deck's pages have their text, also when their layout has it elsewhere", async () => {
  const at = (id: number, placeholder: string, y: number, h: number, text?: string) =>
    shapeXml({ id, placeholder, box: px(60, y, 1100, h), ...(text && { text }) });
  const layouts = [{ shapes: [at(2, 'type="title"', 110, 160), at(3, 'idx="1"', 420, 220)] }];
  const page = at(2, 'type="title"', 30, 100, "Sales") + at(3, 'idx="1"', 160, 440, "Sales rose in all regions");
  const { agent, snapshot } = await agentOn(buildDeck({ layouts, slides: [page, page] }));
  const title = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "By region" }] }] };
  const { slideIndex } = (await agent.call("append_slide", { ops: [title] })).json;
  const series = [{ name: "Sales", values: [3, 5] }];
  await agent.call("add_chart_to_slide", { slideIndex, chartKind: "bar", categories: ["East", "West"], series });
  const { y, h } = snapshot().slides[slideIndex]!.nodes.at(-1)!.box;
  expect(y).toBeLessThan(210);
  expect(h).toBeGreaterThan(380);
});

test("a row of rounded cards keeps the position that was sent, but gets the square corners of the deck's cards", async () => {
  const own = [60, 460].map((x, at) =>
    shapeXml({ id: 20 + at, box: px(x, 400, 380, 200), properties: solidFillXml("EEEEEE") }),
  );
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [{ shapes: [titled("Plans"), ...own] }] }));
  const card = (text: string, x: number) => ({
    op: "addElement",
    kind: "roundRect",
    offset: { x, y: 200, cx: 340, cy: 400 },
    paragraphs: [text, "Goes on and on for a while"].map((line) => ({ runs: [{ text: line }] })),
  });
  const title = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Steps" }] }] };
  const { json } = await agent.call("append_slide", { ops: [title, card("A", 80), card("B", 460), card("C", 840)] });
  expect(json.records).toHaveLength(4);
  const cards = snapshot().slides[1]!.nodes.slice(-3);
  expect(cards.map(({ box }) => [box.y, box.h])).toEqual(Array(3).fill([200, 400]));
  expect(cards.map((node) => ("cornerRadiusPx" in node ? node.cornerRadiusPx : 0))).toEqual([0, 0, 0]);
});

test("a bar that an agent draws on each page isn't copied as well, and white text on a gradient stays white", async () => {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [""] }));
  const bar = { op: "addElement", kind: "rect", fill: "#1F6FEB", offset: { x: 60, y: 50, cx: 8, cy: 80 } };
  const words = (text: string, y: number, fontSize: number, color: string) => ({
    ...textBox("", y),
    paragraphs: [{ runs: [{ text, fontSize, color }] }],
  });
  const ground = { op: "setBackground", kind: "gradient", from: "#14284B", to: "#1B4A9C" };
  const cover = [ground, words("Review", 300, 60, "#FFFFFF")].map((op) => ({ ...op, target: { slide: 0 } }));
  await agent.call("apply_ops", { ops: cover });
  const page = (title: string) => [
    bar,
    words(title, 50, 36, "#14284B"),
    words("It grew in all regions", 300, 24, "#222222"),
  ];
  for (const title of ["Sales", "Costs", "Plans"]) await agent.call("append_slide", { ops: page(title) });
  const infos = snapshot().slides.map((slide) => collectNodeInfos(slide));
  expect(infos[0]).toMatchObject([{ text: "Review", textColor: "#FFFFFF" }]);
  for (const page of infos.slice(1)) {
    const bars = page.filter(({ fill }) => fill === "#1F6FEB");
    expect(bars).toMatchObject([{ x: 60, y: 50, w: 8, h: 80 }]);
  }
});

test("a new page's list is numbered only if it was sent numbered, also after a page with a numbered list", async () => {
  const counted = '<a:p><a:pPr marL="342900" indent="-342900"><a:buAutoNum type="arabicPeriod"/></a:pPr>';
  const steps = body.replaceAll("<a:p>", counted);
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [body, steps].map((text) => ({ shapes: [titled("Steps"), text] })) }),
  );
  const marksOf = async (...lines: string[]) => {
    const paragraphs = lines.map((text) => ({ runs: [{ text }] }));
    const { json } = await agent.call("append_slide", {
      ops: [heading, { op: "setText", target: { el: "@body" }, paragraphs }],
    });
    const text = snapshot().slides[json.slideIndex]!.nodes.find(
      (node) => "placeholder" in node && node.placeholder === "body",
    );
    const runs = text && "text" in text ? (text.text?.lines ?? []).flatMap((line) => line.runs) : [];
    return runs.filter(({ isBullet }) => isBullet).map((run) => run.text);
  };
  expect(await marksOf("Costs fell", "Sales rose")).toEqual([]);
  expect(await marksOf("1. Plan", "2. Build")).toEqual(["1.", "2."]);
});

test("a table and a chart in append_slide look like those of add_table_to_slide and add_chart_to_slide on a dark deck", async () => {
  const look = `sz="2000">${solidFillXml("FFFFFF")}<a:latin typeface="Georgia"/>`;
  const words = shapeXml({
    id: 3,
    placeholder: 'idx="1"',
    box: px(60, 160, 1100, 440),
    paragraphs: run("Sales rose in all regions", look),
  });
  const background = `<p:bg><p:bgPr>${solidFillXml("0D1526")}<a:effectLst/></p:bgPr></p:bg>`;
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [{ background, shapes: [titled("Sales"), words] }] }));
  const rows = [
    ["Team", "Cost"],
    ["Sales", "$14M"],
  ];
  const offset = { x: 60, y: 160, cx: 800, cy: 300 };
  const cells = rows.map((row) => row.map((text) => [{ runs: [{ text, color: "#222222" }] }]));
  const card = { op: "addElement", kind: "rect", offset, paragraphs: [{ runs: [{ text: "Plan" }] }] };
  const chart = {
    op: "addChart",
    kind: "bar",
    categories: ["A", "B"],
    series: [{ name: "S", values: [1, 2] }],
    offset,
  };
  const append = (op: object) => agent.call("append_slide", { ops: [heading, op] });
  await append({ op: "addTable", rows: 2, cols: 2, cells, offset });
  await append(card);
  await append(chart);
  await agent.call("append_slide", { ops: [heading] });
  await agent.call("add_table_to_slide", { slideIndex: 4, headers: rows[0], rows: rows.slice(1) });
  const { categories, series } = chart;
  await agent.call("append_slide", { ops: [heading] });
  await agent.call("add_chart_to_slide", { slideIndex: 5, chartKind: "bar", categories, series });
  const paper = { op: "addElement", kind: "rect", fill: "#FFFFFF", offset };
  await agent.call("append_slide", { ops: [heading, paper, { ...chart, textColor: "#F0F0F0" }] });
  const [drawn, onCard, charted, added, addedChart, chartOnPaper] = snapshot()
    .slides.slice(1)
    .map(({ nodes }) => nodes.at(-1)!);
  const looksOf = (node: typeof drawn) =>
    node?.type === "table"
      ? node.cells.map(({ fill, text }) => [
          fill,
          text?.lines[0]?.runs[0]?.color,
          text?.lines[0]?.runs[0]?.srcFontFamily,
        ])
      : [];
  expect(looksOf(drawn)).toEqual(looksOf(added));
  expect(looksOf(drawn)[2]).toEqual([expect.objectContaining({ color: "#0D1526" }), "#FFFFFF", "Georgia"]);
  expect(onCard).toMatchObject({ text: { lines: [{ runs: [{ srcFontFamily: "Georgia" }] }] } });
  expect(JSON.stringify(charted)).toContain("Georgia");
  const inkOf = (node: typeof drawn) =>
    node?.type === "chart" ? [...new Set(node.labels.map(({ color }) => color))] : undefined;
  const marksOf = (node: typeof drawn) => (node?.type === "chart" ? node.bars.map(({ color }) => color) : undefined);
  expect([inkOf(charted), marksOf(charted)]).toEqual([["#FFFFFF"], marksOf(addedChart)]);
  expect(inkOf(chartOnPaper)).toEqual([expect.stringMatching(/^#[0-3]/)]);
});

test.each([
  ["", (number: number) => String(number)],
  [" with their total in smaller type", (number: number, total: number) => `${number} / ${total}`],
  [" behind other words", (number: number) => `Q3·${number}`],
])("typed page numbers%s are counted anew when pages are added, moved and deleted", async (_, shown) => {
  const [words = "", total] = shown(0, 4).split("0");
  const small = total ? `<a:r><a:rPr sz="700"/><a:t>${total}</a:t></a:r>` : "";
  const numbered = (number: number) =>
    drawnPage(number).replace(`<a:t>${number}</a:t></a:r>`, `<a:t>${words}${number}</a:t></a:r>${small}`);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [1, 2, 3, 4].map(numbered) }));
  const numbers = () =>
    snapshot().slides.map((slide) => collectNodeInfos(slide).find(({ x, y }) => x === 1180 && y === 670)?.text);
  const slideIds = () => snapshot().slideIds;
  const ops = [{ op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Sum" }] }] }];
  const counted = (count: number) => Array.from({ length: count }, (_, at) => shown(at + 1, count));
  for (const count of [5, 6]) {
    await agent.call("compose_slide", { insertAfterSlideId: "s_2", ops });
    expect(numbers()).toEqual(counted(count));
  }
  await agent.call("duplicate_slide", { sourceSlideId: "s_1" });
  expect(numbers()).toEqual(counted(7));
  await agent.call("move_slide", { slideId: "s_4", toPage: 1 });
  expect(numbers()).toEqual(counted(7));
  await agent.call("delete_slide", { slideId: slideIds()[2] });
  expect(numbers()).toEqual(counted(6));
  await agent.callAtRevision("undo");
  expect(numbers()).toEqual(counted(7));
});

test("a new page's text looks like the deck's body text, with its typed bullets, and not like the translated title", async () => {
  const drawn = (number: number) =>
    [
      shapeXml({ id: 2, box: px(100, 40, 900, 60), paragraphs: run(`Part ${"I".repeat(number)}`, 'b="1" sz="2800">') }),
      shapeXml({ id: 3, box: px(100, 100, 900, 30), paragraphs: run(`Teil ${"I".repeat(number)}`, 'sz="1000">') }),
      shapeXml({
        id: 4,
        box: px(100, 180, 1000, 300),
        paragraphs: ["▪ Plan", "▪ Build"]
          .map((text) => run(`${text} ${"I".repeat(number)}`, `sz="1800">${solidFillXml("555555")}`))
          .join(""),
      }),
    ].join("");
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [1, 2, 3].map(drawn) }));
  const paragraphs = ["Costs", "Sales"].map((text) => ({ runs: [{ text }] }));
  const ops = ["@title", "@body"].map((el) => ({ op: "setText", target: { el }, paragraphs }));
  await agent.call("append_slide", { ops });
  const body = collectNodeInfos(snapshot().slides[3]!).at(-1)!;
  expect(body).toMatchObject({ x: 100, y: 180, textColor: "#555555", text: "Costs\nSales" });
  const node = snapshot().slides[3]!.nodes.at(-1)!;
  const runs = "text" in node ? (node.text?.lines.flatMap((line) => line.runs) ?? []) : [];
  expect(runs.find(({ isBullet }) => isBullet)?.text).toBe("▪");
});

test("a page at the end gets the next section's number, one further up that of its section, and both the shared label", async () => {
  const badged = (number: string) => [
    shapeXml({ id: 6, box: px(60, 20, 60, 50), text: number, properties: solidFillXml("884422") }),
    shapeXml({ id: 7, box: px(900, 20, 200, 40), text: "Confidential" }),
    shapeXml({ id: 2, placeholder: 'type="title"', box: px(140, 40, 700, 70), text: `Part ${number}` }),
  ];
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [{ shapes: cover }, ...["01", "02", "03"].map((at) => ({ shapes: badged(at) }))] }),
  );
  const title = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Sum" }] }] };
  await agent.call("append_slide", { ops: [title] });
  await agent.call("compose_slide", { insertAfterSlideId: "s_2", ops: [title] });
  const textsOf = (index: number) => collectNodeInfos(snapshot().slides[index]!).map(({ text }) => text);
  expect([textsOf(5), textsOf(2)]).toEqual([
    ["04", "Confidential", "Sum"],
    ["01", "Confidential", "Sum"],
  ]);
});

test("page numbers beside the titles are counted anew when a page is added between them", async () => {
  const numbered = (number: number) => [
    shapeXml({ id: 6, box: px(60, 40, 60, 60), text: `${number}`, properties: solidFillXml("884422") }),
    shapeXml({ id: 2, placeholder: 'type="title"', box: px(140, 40, 700, 70), text: `Part ${"I".repeat(number)}` }),
  ];
  const slides = [{ shapes: cover }, ...[1, 2, 3, 4, 5].map((at) => ({ shapes: numbered(at) }))];
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  await agent.call("compose_slide", { insertAfterSlideId: "s_3", ops: [named("@title", "Between")] });
  const numbers = snapshot()
    .slides.slice(1)
    .map((slide) => collectNodeInfos(slide)[0]?.text);
  expect(numbers).toEqual(["1", "2", "3", "4", "5", "6"]);
});

test.each([
  ["at the page's edge", 36],
  ["further down", 110],
])("a new page's title looks like titles %s that are grouped with a number, and has the next one", async (_, y) => {
  const drawn = (number: number) => {
    const badge = shapeXml({ id: 5, box: px(50, y, 60, 60), text: `0${number}`, properties: solidFillXml("0B5FA5") });
    const words = run(`Part ${"I".repeat(number)}`, `b="1" sz="2600">${solidFillXml("0B5FA5")}`);
    return [
      groupXml([badge, shapeXml({ id: 6, box: px(130, y + 4, 800, 52), paragraphs: words })], {
        id: 4,
        box: px(50, y, 880, 60),
      }),
      shapeXml({ id: 7, box: px(96, 190, 1080, 250), paragraphs: run(`Point ${"I".repeat(number)}`, 'sz="2000">') }),
    ].join("");
  };
  const opening = shapeXml({ id: 2, box: px(100, 200, 900, 100), text: "Cover" });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [opening, ...[1, 2, 3].map(drawn)] }));
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell")] });
  await agent.call("compose_slide", { insertAfterSlideId: "s_2", ops: [named("@title", "Between")] });
  expect(collectNodeInfos(snapshot().slides[5]!)).toMatchObject([
    { text: "04" },
    { text: "Summary", fontSizePt: 26, textColor: "#0B5FA5", x: 130 },
    { text: "Costs fell", fontSizePt: 20, y: 190 },
  ]);
  expect(collectNodeInfos(snapshot().slides[2]!)).toMatchObject([{ text: "01" }, { text: "Between", x: 130 }]);
});

test("a new page gets the coloured column that the deck's titles stand in, and has its text and cards beside it", async () => {
  const drawn = (text: string) => [
    shapeXml({ id: 5, box: px(0, 0, 320, 720), properties: solidFillXml("1B4332") }),
    shapeXml({ id: 6, box: px(32, 80, 260, 280), paragraphs: run(text, `b="1" sz="2600">${solidFillXml("FFFFFF")}`) }),
    shapeXml({ id: 7, box: px(373, 80, 850, 530), paragraphs: run(`All of ${text}`, 'sz="2000">') }),
  ];
  const slides = ["Cover", "Guests", "Rooms", "Plans"].map((text) => ({ shapes: drawn(text) }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const card = (x: number) => ({ ...textBox("Breakfast", 200), kind: "rect", offset: { x, y: 200, cx: 560, cy: 300 } });
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell")] });
  await agent.call("append_slide", { ops: [named("@title", "Steps"), card(60), card(660)] });
  const [text, cards] = snapshot()
    .slides.slice(4)
    .map((slide) => collectNodeInfos(slide));
  expect(text).toMatchObject([{ w: 320 }, { text: "Summary", fontSizePt: 26 }, { text: "Costs fell", x: 373, y: 80 }]);
  const [column, title, ...drawnOn] = cards!;
  expect([column, title]).toMatchObject([{ w: 320 }, { text: "Steps", x: 32 }]);
  expect(drawnOn.map(({ x, w }) => x > 340 && x + w < 1260)).toEqual([true, true]);
});

const opening = (number: string, text: string) => [
  shapeXml({ id: 5, box: px(0, 250, 1280, 200), properties: solidFillXml("C00000") }),
  shapeXml({ id: 6, box: px(100, 270, 200, 160), paragraphs: run(number, 'sz="6000">') }),
  shapeXml({ id: 7, box: px(320, 270, 860, 160), paragraphs: run(text, 'sz="3400">') }),
];
const onePage = (region: string) => [
  shapeXml({ id: 2, box: px(60, 40, 1100, 60), paragraphs: run("Sales", 'sz="2600">') }),
  shapeXml({ id: 3, box: px(60, 160, 1100, 440), paragraphs: run(`Sales rose in the ${region}`, 'sz="2000">') }),
];

test.each([
  ["第三部分 明年计划", ["一", "二"], ["三", "明年计划"]],
  ["三、明年计划", ["一", "二"], ["三", "明年计划"]],
  ["Part 3: Outlook", ["01", "02"], ["03", "Outlook"]],
  ["Chapter III", ["Section I", "Section II"], ["Section III", "Chapter III"]],
  ["Part 3", ["Part One", "Part Two"], ["Part Three", "Part 3"]],
  ["3 new products", ["01", "02"], ["3 new products"]],
  ["Part 3: Outlook", [], ["Part 3: Outlook"]],
])("a page with only the title %s, after chapters numbered %j, has the texts %j", async (text, numbers, expected) => {
  const cover = shapeXml({ id: 2, box: px(100, 280, 1000, 120), paragraphs: run("Year", 'sz="4400">') });
  const date = shapeXml({ id: 3, box: px(100, 420, 1000, 40), text: "In May" });
  const chapters = numbers.flatMap((number) => [opening(number, "Review"), onePage(number)]);
  const slides = [[cover, date], onePage("east"), ...chapters].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const { json } = await agent.call("append_slide", { ops: [named("@title", text)] });
  const infos = collectNodeInfos(snapshot().slides[json.slideIndex]!);
  expect(infos.map((info) => info.text).filter(Boolean)).toEqual(expected);
  const isHeadline = infos.some(({ y }) => y > 200);
  expect(isHeadline).toBe(!text.startsWith("3 "));
});

test("a new chapter's page isn't modelled on a diagram with numbered parts", async () => {
  const part = (number: number, x: number) =>
    shapeXml({ id: 4 + number, box: px(x, 60 + 200 * number, 60, 40), text: `${number}.` });
  const hub = shapeXml({ id: 2, box: px(400, 280, 400, 120), paragraphs: run("Parents", 'sz="3200">') });
  const slides = [[hub], onePage("east"), [hub, part(1, 200), part(2, 900)]].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const { json } = await agent.call("append_slide", { ops: [named("@title", "Part 3: Outlook")] });
  expect(collectNodeInfos(snapshot().slides[json.slideIndex]!).map(({ text }) => text)).toEqual(["Part 3: Outlook"]);
});

test("a new chapter's page is modelled on the cover, also when that has its title at the top", async () => {
  const [title, subtitle] = ["title", "subTitle"].map((type, at) =>
    shapeXml({ id: 2 + at, placeholder: `type="${type}"`, box: px(100, 20 + 60 * at, 1000, 50), text: `Year ${at}` }),
  );
  const ground = shapeXml({ id: 4, box: px(0, 300, 1280, 420), properties: solidFillXml("204060") });
  const slides = [[title!, subtitle!, ground], onePage("east"), onePage("west")].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const { json } = await agent.call("append_slide", { ops: [named("@title", "Part 3: Outlook")] });
  const infos = collectNodeInfos(snapshot().slides[json.slideIndex]!);
  expect(infos.map(({ text, fill }) => text || fill)).toEqual(["Part 3: Outlook", "#204060"]);
});

test("a timeline's labels stay above and below its line, and its dots and the numbers on cards get a visible fill", async () => {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [1, 2, 3].map(drawnPage) }));
  const drawn = (kind: string, [x, y, cx, cy]: number[], text?: string) => ({
    op: "addElement",
    kind,
    offset: { x, y, cx, cy },
    ...(text && { paragraphs: [{ runs: [{ text }] }] }),
  });
  const dates = [200, 500, 800].flatMap((x) => [
    drawn("ellipse", [x + 90, 350, 20, 20]),
    drawn("textbox", [x, 280, 200, 50], `Date ${x}`),
    drawn("textbox", [x, 390, 200, 50], `Step ${x}`),
  ]);
  const cards = [200, 600].flatMap((x) => [
    drawn("rect", [x, 250, 300, 260]),
    drawn("ellipse", [x + 120, 270, 60, 60], "1"),
    drawn("textbox", [x + 20, 360, 260, 100], "A card with some words on it"),
  ]);
  const timeline = await agent.call("append_slide", { ops: [drawn("line", [150, 360, 900, 0]), ...dates] });
  const row = await agent.call("append_slide", { ops: cards });
  const [onLine, onCards] = [timeline, row].map(({ json }) => collectNodeInfos(snapshot().slides[json.slideIndex]!));
  const steps = onLine!.filter(({ text }) => text.startsWith("Step"));
  expect(steps.map(({ y, h }) => y >= 370 && y + h <= 470)).toEqual([true, true, true]);
  const points = onLine!.filter(({ w, h }) => w === 20 && h === 20);
  const numbers = onCards!.filter(({ text }) => text === "1");
  expect(new Set([...points, ...numbers].map(({ fill }) => fill)).size).toBe(1);
  expect(numbers).toMatchObject([1, 2].map(() => ({ fill: expect.any(String), align: "center" })));
});

test.each([
  ["the same symbol", ["❖", "❖", "❖"], ["❖", "❖", "❖", "❖"]],
  ["the next number in its section", ["1.1", "1.2", "2.1"], ["1.1", "1.2", "1.3", "2.1"]],
  ["the next number, with the later pages counted on", ["1.1", "1.2", "1.3"], ["1.1", "1.2", "1.3", "1.4"]],
])("a new page gets what stands before each of the deck's titles: %s", async (_, marks, expected) => {
  const shapes = (mark: string, at: number) => [
    shapeXml({ id: 5, box: px(60, 90, 60, 50), text: mark, properties: solidFillXml("884422") }),
    shapeXml({ id: 6, box: px(140, 90, 900, 50), paragraphs: run(`Part ${"I".repeat(at + 1)}`, 'b="1" sz="2600">') }),
  ];
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: marks.map((mark, at) => ({ shapes: shapes(mark, at) })) }),
  );
  await agent.call("compose_slide", { insertAfterSlideId: "s_2", ops: [named("@title", "Sum")] });
  const shown = snapshot().slides.map((slide) => collectNodeInfos(slide).find(({ x }) => x === 60)?.text);
  expect(shown).toEqual(expected);
});

test("a new page's text looks like the text beside the deck's pictures, and takes the room of the picture too", async () => {
  const shapes = (number: number) => [
    shapeXml({ id: 2, box: px(100, 40, 900, 60), paragraphs: run(`Trip ${"I".repeat(number)}`, 'b="1" sz="2800">') }),
    shapeXml({
      id: 3,
      box: px(80, 180, 560, 400),
      paragraphs: run(`★ Day ${"I".repeat(number)}`, 'sz="2000">').repeat(2),
    }),
    pictureXml("rId2", { id: 4, box: px(760, 180, 350 + 30 * number, 400) }),
  ];
  const slides = [1, 2, 3].map((at) => ({ shapes: shapes(at), rels: image }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides, parts: withImage }));
  await agent.call("append_slide", { ops: [named("@title", "Sum"), named("@body", "Costs fell")] });
  const body = collectNodeInfos(snapshot().slides[3]!).find(({ text }) => text === "Costs fell");
  expect(body).toMatchObject({ x: 80, y: 180, w: 1120, fontSizePt: 20 });
});

test.each([
  ["the colours of its entry", false],
  ["a bar behind its entry", true],
])("a new page's menu highlights its chapter by %s, and the answer says if that is a guess", async (_, hasBars) => {
  const chapters = ["Market", "Staff", "Plans"];
  const item = (name: string, at: number, isCurrent: boolean) => {
    const ink = solidFillXml(isCurrent || hasBars ? "FFFFFF" : "888888");
    const box = px(0, 160 + 60 * at, 120, 50);
    const properties = hasBars ? "<a:noFill/>" : solidFillXml(isCurrent ? "0B5FA5" : "EEEEEE");
    const bar = shapeXml({ id: 40, box: px(0, 165 + 60 * at, 130, 40), properties: solidFillXml("0B5FA5") });
    const text = shapeXml({ id: 30 + at, box, properties, paragraphs: run(name, `sz="1200">${ink}`) });
    return isCurrent && hasBars ? [bar, text] : [text];
  };
  const drawn = (chapter: number) => [
    ...chapters.flatMap((name, at) => item(name, at, at === chapter)),
    shapeXml({ id: 6, box: px(160, 40, 900, 60), paragraphs: run(`On ${chapters[chapter]}`, 'sz="2600">') }),
  ];
  const opening = shapeXml({ id: 2, box: px(100, 200, 900, 100), text: "Cover" });
  const slides = [{ shapes: [opening] }, ...[0, 0, 1].map((chapter) => ({ shapes: drawn(chapter) }))];
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const setOff = async (insertAfterSlideId: string, title: string) => {
    const { json } = await agent.call("compose_slide", { insertAfterSlideId, ops: [named("@title", title)] });
    const infos = collectNodeInfos(snapshot().slides[json.slideIndex]!);
    const ground = infos.findIndex(({ fill }) => fill === "#0B5FA5");
    const current = infos.flatMap(({ y, textColor, text }, at) =>
      at >= ground && Math.abs(y - infos[ground]!.y) <= 5 && textColor === "#FFFFFF" && text ? text : [],
    );
    return [...current, json.notices?.length ?? 0];
  };
  expect(await setOff("s_4", "Costs")).toEqual(["Staff", 1]);
  expect(await setOff("s_4", "Plans for May")).toEqual(["Plans", 0]);
  expect(await setOff("s_2", "Prices")).toEqual(["Market", 0]);
});

test("a new page gets the tag of its section, and one that is moved into another section keeps its tag", async () => {
  const drawn = (section: string, fill: string, hasPoints: boolean, at: number) => [
    shapeXml({ id: 2, box: px(60, 60, 1100, 60), paragraphs: run(`Page ${"I".repeat(at + 1)}`, 'sz="2600">') }),
    shapeXml({
      id: 5,
      box: px(1040, 16, 180, 26),
      properties: solidFillXml(fill),
      paragraphs: run(section, 'sz="1000">'),
    }),
    ...(hasPoints
      ? [shapeXml({ id: 3, box: px(60, 160, 1100, 300), paragraphs: run(`Fact ${at}`, 'sz="2000">') })]
      : []),
  ];
  const [costs, risks] = [
    ["COSTS", "0B5FA5"],
    ["RISKS", "C55A11"],
  ] as const;
  const pages = [
    drawn(...costs, true, 0),
    drawn(...costs, true, 1),
    drawn(...risks, false, 2),
    drawn(...risks, false, 3),
  ];
  const opening = shapeXml({ id: 2, box: px(100, 200, 900, 100), text: "Cover" });
  const slides = [opening, ...pages].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const tagOn = (slideIndex: number) =>
    collectNodeInfos(snapshot().slides[slideIndex]!).flatMap(({ y, text, fill }) =>
      y === 16 ? `${text} ${fill}` : [],
    );
  const ops = [named("@title", "Summary"), named("@body", "Costs fell")];
  const tags: unknown[] = [];
  for (const insertAfterSlideId of ["s_1", "s_3", "s_4"]) {
    const { json } = await agent.call("compose_slide", { insertAfterSlideId, ops });
    tags.push([...tagOn(json.slideIndex), json.notices?.length ?? 0]);
  }
  expect(tags).toEqual([
    ["COSTS #0B5FA5", 0],
    ["COSTS #0B5FA5", 1],
    ["RISKS #C55A11", 0],
  ]);
  const moved = await agent.call("move_slide", { slideId: "s_5", toPage: 3 });
  expect([tagOn(2), moved.json.notices]).toEqual([["RISKS #C55A11"], [expect.stringContaining("COSTS")]]);
});

test("a new page doesn't get the column headings of the deck's reports, but a copy with clearText keeps them", async () => {
  const column = (id: number, x: number, title: string, text: string) => [
    shapeXml({ id, box: px(x, 150, 540, 36), paragraphs: run(title, 'b="1" sz="1600">') }),
    shapeXml({ id: id + 1, box: px(x, 190, 540, 400), paragraphs: run(text, 'sz="1600">') }),
  ];
  const report = (name: string) => [
    shapeXml({ id: 2, box: px(70, 50, 1140, 60), paragraphs: run(name, 'b="1" sz="2800">') }),
    ...column(3, 70, "What we know", `Sales of ${name} rose`),
    shapeXml({ id: 5, box: px(639, 150, 2, 440), properties: solidFillXml("DDDDDD") }),
    ...column(6, 670, "What follows", `${name} gets more staff`),
  ];
  const slides = ["Cover", "Retail", "Export", "Online"].map((name) => ({ shapes: report(name) }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const textsOf = (index: number) => collectNodeInfos(snapshot().slides[index]!).map(({ text }) => text);
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell")] });
  expect(textsOf(4)).toEqual(["Summary", "Costs fell"]);
  await agent.call("duplicate_slide", { sourceSlideId: "s_2", clearText: true });
  expect(textsOf(2)).toEqual(["", "What we know", "", "", "What follows", ""]);
});

test("a new page's body text ends above the bar that all pages have at their foot", async () => {
  const poster = (text: string) => [
    shapeXml({ id: 2, box: px(140, 260, 1000, 200), paragraphs: run(text, 'b="1" sz="4000">') }),
    shapeXml({ id: 3, box: px(0, 580, 1280, 140), properties: solidFillXml("FFD60A") }),
  ];
  const slides = ["Stay", "Learn", "Share", "Thanks"].map((text) => ({ shapes: poster(text) }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell", "Sales rose")] });
  const text = collectNodeInfos(snapshot().slides[4]!).find((info) => info.text.startsWith("Costs"))!;
  expect(text.y + text.h).toBeLessThanOrEqual(580);
});

test("a new page's text stands on the white panel that the deck's texts have", async () => {
  const points = (text: string) =>
    shapeXml({
      id: 3,
      box: px(60, 160, 1100, 440),
      paragraphs: run(text, `sz="2000">${solidFillXml("262626")}`),
      properties: solidFillXml("FFFFFF"),
    });
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: ["Plan", "Sales"].map((text) => ({ shapes: [titled(text), points(`${text} grew`)] })) }),
  );
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell")] });
  const [, text] = collectNodeInfos(snapshot().slides[2]!);
  expect(text).toMatchObject({ text: "Costs fell", fill: "#FFFFFF", textColor: "#262626", fontSizePt: 20, h: 440 });
});

test("text boxes are moved below the line under the title, and get colours that can be read on their background", async () => {
  const background = `<p:bg><p:bgPr>${solidFillXml("0D1526")}<a:effectLst/></p:bgPr></p:bg>`;
  const rule = shapeXml({ id: 9, box: px(60, 140, 1160, 2), properties: solidFillXml("3D7BFF") });
  const words = shapeXml({
    id: 3,
    placeholder: 'idx="1"',
    box: px(60, 160, 1100, 440),
    paragraphs: run("Sales rose in all regions", `sz="2000">${solidFillXml("FFFFFF")}`),
  });
  const { agent, snapshot } = await agentOn(
    buildDeck({ layouts: [{ shapes: rule }], slides: [{ background, shapes: [titled("Sales"), words] }] }),
  );
  const drawn = (text: string, x: number, looks: object, color?: string) => ({
    op: "addElement",
    kind: "textbox",
    offset: { x, y: 125, cx: 340, cy: 200 },
    paragraphs: [{ runs: [{ text, ...(color && { color }) }] }],
    ...looks,
  });
  const ops = [
    { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Plans" }] }] },
    drawn("Open", 60, {}),
    drawn("Grey", 440, {}, "#222222"),
    drawn("Light", 820, { kind: "rect", fill: "#FFFFFF" }),
  ];
  const { json } = await agent.call("append_slide", { ops });
  expect(json.layoutAudit).toContain("Passed");
  const infos = collectNodeInfos(snapshot().slides[1]!).slice(-3);
  expect(infos.map(({ textColor }) => textColor)).toEqual(["#FFFFFF", "#FFFFFF", "#000000"]);
  expect(infos.every(({ y }) => y >= 142)).toBe(true);
});

const named = (el: string, ...lines: string[]) => ({
  op: "setText",
  target: { el },
  paragraphs: lines.map((text) => ({ runs: [{ text }] })),
});

test("large figures in a row of cards share one font size, at which each fits on a line with its unit", async () => {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales")] }));
  const figures = ["¥12,860 万元", "3,460 万", "1,280 万人次", "98%"];
  const cards = figures.map((text, at) => ({
    op: "addElement",
    kind: "rect",
    offset: { x: 60 + 293 * at, y: 200, cx: 275, cy: 220 },
    paragraphs: [{ runs: [{ text, fontSize: 44, bold: true }] }, { runs: [{ text: "比去年多", fontSize: 20 }] }],
  }));
  await agent.call("append_slide", { ops: [named("@title", "Figures"), ...cards] });
  const lines = snapshot()
    .slides[1]!.nodes.slice(-cards.length)
    .map((node) => ("text" in node ? (node.text?.lines ?? []) : []));
  expect(lines.map(([line]) => line?.runs.map(({ text }) => text).join(""))).toEqual(figures);
  const sizes = lines.flatMap((own) => own.map(({ runs }) => Math.round(runs[0]?.fontSizePx ?? 0)));
  const [figurePx = 0] = sizes;
  expect(figurePx).toBeGreaterThan(30);
  expect(figurePx).toBeLessThan(44);
  expect(sizes).toEqual(figures.flatMap(() => [figurePx, 20]));
});

test("a new page's text fills the template's text area, also when no other page uses all of it", async () => {
  const place = (id: number, type: string, y: number, h: number, text = "") =>
    shapeXml({ id, placeholder: type, box: px(60, y, 1100, h), text });
  const subtitle = 'type="body" idx="13"';
  const layouts = [
    { shapes: [place(2, 'type="title"', 40, 70), place(3, subtitle, 110, 40)] },
    { shapes: [place(2, 'type="title"', 40, 70), place(3, subtitle, 110, 40), place(4, 'idx="1"', 200, 420)] },
  ];
  const narrow = shapeXml({ id: 4, placeholder: 'idx="1"', box: px(60, 200, 400, 420), text: "Speed" });
  const chart = shapeXml({ id: 5, box: px(500, 200, 660, 420), properties: solidFillXml("DDEEFF") });
  const page = [place(2, 'type="title"', 40, 70, "Costs"), place(3, subtitle, 110, 40, "By region"), narrow, chart];
  const bare = [place(2, 'type="title"', 40, 70, "Costs"), place(3, subtitle, 110, 40, "By region")];
  for (const slides of [[{ shapes: page, layout: 1 }], [{ shapes: bare, layout: 0 }]]) {
    const { agent, snapshot } = await agentOn(buildDeck({ layouts, slides }));
    await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Fast", "Cheap")] });
    expect(collectNodeInfos(snapshot().slides[1]!).filter(({ locked }) => !locked)).toMatchObject([
      { text: "Summary", y: 40 },
      { text: "Fast\nCheap", x: 60, y: 200, w: 1100, h: 420 },
    ]);
  }
});

test.each([
  ["no bullets where the deck's texts have none", "", [false, false]],
  ["bullets where the deck's texts do", '<a:buChar char="•"/>', [true, true]],
])("the lines of a new page without a text placeholder have %s", async (_, bullet, bullets) => {
  const point = (text: string) => `<a:p><a:pPr>${bullet}</a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
  const words = shapeXml({ id: 3, box: px(60, 200, 300, 300), paragraphs: point("They fell") + point("And rose") });
  const photo = shapeXml({ id: 4, box: px(500, 200, 660, 420), properties: solidFillXml("DDEEFF") });
  const page = { shapes: [titled("Costs"), words, photo] };
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [page, page, page] }));
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Fast", "Cheap")] });
  const node = snapshot().slides[3]!.nodes.at(-1)!;
  const lines = "text" in node ? (node.text?.lines ?? []) : [];
  expect(lines.map(({ runs }) => runs.some(({ isBullet }) => isBullet === true))).toEqual(bullets);
});

test("in a deck of text boxes, a new list has the colour of texts below headings and the size of longer texts", async () => {
  const blue = solidFillXml("0393E4");
  const title = shapeXml({ id: 2, box: px(60, 40, 1100, 70), paragraphs: run("Where we stand", `sz="3400">${blue}`) });
  const cards = [0, 1, 2, 3].map((at) =>
    shapeXml({
      id: 3 + at,
      box: px(60 + 290 * at, 200, 250, 200),
      paragraphs:
        run("Service", `sz="1600" b="1">${blue}`) + run("Answers in a day", `sz="1000">${solidFillXml("333333")}`),
    }),
  );
  const prose = shapeXml({
    id: 3,
    box: px(500, 200, 600, 200),
    paragraphs: run("The lighting pays for itself in two years. ".repeat(3), `sz="2000">${solidFillXml("333333")}`),
  });
  const shapes = [[title], [title, ...cards], [title, ...cards], [title, prose], [title]];
  const { agent, snapshot } = await agentOn(buildDeck({ slides: shapes.map((each) => ({ shapes: each })) }));
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Fast", "Cheap")] });
  const { id, textColor, fontSizePt } = collectNodeInfos(snapshot().slides[5]!).at(-1)!;
  const lines = layoutOf(nodeIndex(snapshot().slides[5]!).get(id))!.lines;
  const bullets = lines.map(({ runs }) => runs.find(({ isBullet }) => isBullet)?.text);
  expect({ textColor, fontSizePt, bullets }).toEqual({ textColor: "#333333", fontSizePt: 20, bullets: ["•", "•"] });
});

test.each([
  ["bullets", '<a:buChar char="✓"/>', ["✓", "✓"]],
  ["numbers", '<a:buAutoNum type="arabicPeriod"/>', ["1.", "2."]],
])(
  "a list on a page without a text placeholder has the %s and the spacing of those in the deck's text boxes",
  async (_, mark, marks) => {
    const looks = `<a:pPr marL="360000" indent="-360000"><a:spcAft><a:spcPts val="1200"/></a:spcAft>${mark}</a:pPr>`;
    const point = `<a:p>${looks}${run("Old point", 'sz="1800">').slice(5)}`;
    const list = shapeXml({ id: 3, box: px(60, 160, 1100, 440), paragraphs: point.repeat(3) });
    const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("First") + list, titled("Second") + list] }));
    await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Fast", "Cheap")] });
    const lines = layoutOf(snapshot().slides[2]!.nodes.at(-1))!.lines;
    expect(lines.map(({ runs }) => runs.find(({ isBullet }) => isBullet)?.text)).toEqual(marks);
    expect(lines[1]!.top - lines[0]!.top).toBeGreaterThan(lines[0]!.height + 10);
  },
);

test("a new page's list after a page of questions and answers is formatted like the answers", async () => {
  const question = run("Who pays?", `sz="1800" b="1">${solidFillXml("C0392B")}`);
  const answer = run("The department that has asked for it", `sz="1600">${solidFillXml("333333")}`);
  const words = shapeXml({ id: 3, box: px(60, 200, 1100, 400), paragraphs: (question + answer).repeat(3) });
  const title = shapeXml({ id: 2, box: px(60, 40, 800, 70), paragraphs: run("Questions", 'sz="2800" b="1">') });
  const page = { shapes: [title, words] };
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [page, page] }));
  await agent.call("append_slide", { ops: [named("@title", "Mentors"), named("@body", "One for each", "On Fridays")] });
  const [, ...lines] = snapshot().slides[2]!.nodes.flatMap((node) => layoutOf(node)?.lines ?? []);
  const letters = lines.map(({ runs }) => runs.find(({ isBullet }) => !isBullet)!);
  const look = { bold: false, color: "#333333", fontSizePx: letters[0]!.fontSizePx };
  expect(letters).toMatchObject([look, look]);
});

test("a new page's text keeps a margin also below a title that is as wide as the page", async () => {
  const wide = shapeXml({ id: 2, box: px(0, 40, 1280, 80), paragraphs: run("Sales", 'sz="3600">') });
  const words = shapeXml({ id: 3, box: px(300, 300, 200, 60), text: "They fell" });
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [[wide], [wide, words]].map((shapes) => ({ shapes })) }),
  );
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Fast", "Cheap")] });
  const { x, w } = collectNodeInfos(snapshot().slides[2]!).at(-1)!;
  expect([x > 40, x + w < 1240]).toEqual([true, true]);
});

test("Markdown in the texts of a new page becomes bold type and lists with levels", async () => {
  const { agent, texts } = await agentOn(DECK);
  const card = { ...textBox("", 500), kind: "rect", paragraphs: named("", "**Plan**", "- One\n- Two").paragraphs };
  const points = named("@body", "- **Costs** fell", "  - In May", "- Sales rose");
  await agent.call("append_slide", { ops: [named("@title", "**Summary**"), points, card] });
  expect(texts(3)).toEqual(["Summary", "Costs| fell", "In May", "Sales rose", "2", "Plan", "One", "Two"]);
});

test("the audit of a new page reports tiny text at the page's edge", async () => {
  const { agent } = await agentOn(DECK);
  const paragraphs = [{ runs: [{ text: "Words at the edge", fontSize: 8 }] }];
  const tiny = { ...textBox("", 300), offset: { x: -6, y: 300, cx: 300, cy: 40 }, paragraphs };
  const beside = { ...textBox("Beside", 300), offset: { x: 700, y: 300, cx: 300, cy: 40 } };
  const { json } = await agent.call("append_slide", { ops: [named("@title", "Summary"), tiny, beside] });
  expect(json.layoutAudit).toMatch(/Page edge: e_\d+"Words at the edge"/);
});

test("the audit accepts a new page's title where the deck has its titles, also past the page's edge", async () => {
  const atEdge = (text: string) =>
    shapeXml({ id: 2, placeholder: 'type="title"', box: px(4, -17, 900, 90), paragraphs: run(text, 'sz="2800">') });
  const { agent } = await agentOn(
    buildDeck({ slides: ["Plan", "Sales"].map((text) => ({ shapes: [atEdge(text), body] })) }),
  );
  const ops = [named("@title", "Summary"), named("@body", "Costs fell")];
  const { json } = await agent.call("append_slide", { ops });
  expect(json.layoutAudit).toContain("✅ Passed");
});

const image = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
const withImage = { "ppt/media/image1.png": TINY_PNG };

test("a new page takes its layout from a page with room for text when the page before is filled by a picture", async () => {
  const places = [titled("Title"), body];
  const drawing = pictureXml("rId2", { id: 9, box: px(200, 60, 900, 560) });
  const { agent, snapshot } = await agentOn(
    buildDeck({
      layouts: [{ shapes: [drawing, ...places], rels: image }, { shapes: places }],
      slides: [
        { shapes: [shapeXml({ id: 2, box: px(20, 640, 300, 60), text: "Look at this" })], layout: 0 },
        { shapes: [titled("First"), body, footer], layout: 1 },
      ],
      parts: withImage,
    }),
  );
  const [first] = (await agent.call("ping")).meta.slideIds ?? snapshot().slideIds;
  const ops = [named("@title", "Summary"), named("@body", "Costs fell")];
  const { json } = await agent.call("compose_slide", { insertAfterSlideId: first, ops });
  const slide = snapshot().slides[json.slideIndex]!;
  expect(slide.nodes.some(({ decoration, type }) => decoration && type === "picture")).toBe(false);
  expect(collectNodeInfos(slide)).toMatchObject([{ text: "Summary", y: 40 }, { text: "Costs fell", y: 160 }, {}]);
});

test("a new page with one text takes a layout without the panel for a second text", async () => {
  const panel = shapeXml({ id: 9, box: px(880, 160, 320, 440), properties: solidFillXml("F1F4F8") });
  const narrow = body.replace(/cx="\d+"/, 'cx="7620000"');
  const aside = shapeXml({ id: 5, placeholder: 'type="body" idx="13"', box: px(900, 180, 280, 400), text: "So what?" });
  const { agent, snapshot } = await agentOn(
    buildDeck({
      layouts: [{ shapes: [panel, titled("Title"), narrow, aside] }, { shapes: [titled("Title"), body] }],
      slides: [
        { shapes: [titled("First"), body], layout: 1 },
        { shapes: [titled("Second"), narrow, aside], layout: 0 },
        { shapes: [titled("Third"), narrow, aside], layout: 0 },
      ],
    }),
  );
  await agent.call("append_slide", { ops: [named("@title", "Summary"), named("@body", "Costs fell")] });
  expect(collectNodeInfos(snapshot().slides[3]!)).toMatchObject([{ text: "Summary" }, { text: "Costs fell", w: 1100 }]);
});

test("a new page's text goes above its chart where the template's picture leaves no room side by side", async () => {
  const drawing = pictureXml("rId2", { id: 9, box: px(740, 0, 540, 720) });
  const title = (text: string) => shapeXml({ id: 2, box: px(60, 40, 640, 70), paragraphs: run(text, 'sz="2800">') });
  const { agent, snapshot } = await agentOn(
    buildDeck({
      layouts: [{ shapes: drawing, rels: image }],
      slides: ["Cover", "First", "Second"].map((text) => ({ shapes: title(text), layout: 0 })),
      parts: withImage,
    }),
  );
  const series = [{ name: "Sales", values: [3, 4] }];
  const chart = { op: "addChart", kind: "bar", categories: ["May", "June"], series };
  const offset = { x: 640, y: 160, cx: 560, cy: 440 };
  await agent.call("append_slide", {
    ops: [named("@title", "Summary"), named("@body", "Costs fell", "Sales rose"), { ...chart, offset }],
  });
  const infos = collectNodeInfos(snapshot().slides[3]!);
  const [text, plot] = [
    infos.find((info) => info.text.includes("Costs"))!,
    infos.find(({ type }) => type === "chart")!,
  ];
  expect(plot.x + plot.w).toBeLessThan(740);
  expect(text.y + text.h).toBeLessThanOrEqual(plot.y);
});

test.each([
  ["where the deck's section header layout has it", 1, [300, 300, 40]],
  ["where all titles are in a deck that uses no such layout", 0, [40, 40, 40]],
])("the title of a new chapter is %s", async (_, layout, places) => {
  const large = shapeXml({ id: 2, placeholder: 'type="title"', box: px(60, 300, 1100, 120), text: "Title" });
  const { agent, snapshot } = await agentOn(
    buildDeck({
      layouts: [{ shapes: [titled("Title"), body] }, { name: "Section Header", shapes: large }],
      slides: [{ shapes: [titled("Part 1")], layout }, titled("First") + body, titled("Second") + body],
    }),
  );
  for (const title of ["Part 2: The plan", "第二部分 计划", "Partners"])
    await agent.call("append_slide", { ops: [named("@title", title)] });
  const titles = snapshot()
    .slides.slice(3)
    .map((slide) => collectNodeInfos(slide)[0]?.y);
  expect(titles).toEqual(places);
});

test.each([
  ["thanks alone", "谢谢观看", undefined, ["#0B2545", "谢谢观看 at 230"]],
  ["thanks and a contact", "Thank you", "Min Wang", ["#0B2545", "Thank you at 230", "Min Wang at 340"]],
  ["a title that thanks nobody", "Outlook", undefined, ["Outlook at 40"]],
])("a page at the end looks like the cover if it closes the deck: %s", async (_, title, text, shown) => {
  const opening = [
    shapeXml({ id: 2, box: px(0, 0, 1280, 720), properties: solidFillXml("0B2545") }),
    shapeXml({ id: 3, box: px(90, 230, 1000, 90), paragraphs: run("Third quarter", 'sz="4400">') }),
    shapeXml({ id: 4, box: px(90, 340, 900, 50), paragraphs: run("Finance", 'sz="2000">') }),
    shapeXml({ id: 5, box: px(90, 570, 500, 40), paragraphs: run("October", 'sz="1400">') }),
  ];
  const pages = [opening, [titled("First"), body], [titled("Second"), body]];
  const { agent, snapshot } = await agentOn(buildDeck({ slides: pages.map((shapes) => ({ shapes })) }));
  const ops = [named("@title", title), ...(text ? [named("@body", text)] : [])];
  await agent.call("append_slide", { ops });
  expect(collectNodeInfos(snapshot().slides[3]!).map((info) => info.fill ?? `${info.text} at ${info.y}`)).toEqual(
    shown,
  );
});

test("lists in new text boxes have the bullets and the paragraph spacing of the deck's lists", async () => {
  const looks =
    '<a:pPr marL="360000" indent="-360000"><a:spcAft><a:spcPts val="1200"/></a:spcAft><a:buClr><a:srgbClr val="C00000"/></a:buClr><a:buChar char="◆"/></a:pPr>';
  const point = `<a:p>${looks}${run("Old point", 'sz="1800">').slice(5)}`;
  const list = shapeXml({ id: 3, placeholder: 'idx="1"', box: px(60, 160, 1100, 440), paragraphs: point.repeat(3) });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("First") + list] }));
  const paragraphs = ["Forms", "Binders"].map((text) => ({ runs: [{ text, fontSize: 24 }], bullet: "char" }));
  const columns = [60, 660].map((x) => ({ ...textBox("", 200), paragraphs, offset: { x, y: 200, cx: 500, cy: 300 } }));
  await agent.call("append_slide", { ops: [named("@title", "Then and now"), ...columns] });
  const lines = snapshot().slides[1]!.nodes.flatMap((node) => ("text" in node && node.text?.lines) || []);
  const isLike = ({ text, isBullet, color }: (typeof lines)[0]["runs"][0]) => isBullet && text + color === "◆#C00000";
  const [upper, lower] = lines.filter(({ runs }) => runs.some(isLike));
  expect(lower!.top - upper!.top).toBeGreaterThan(upper!.height + 10);
});

test("second-level points have the size and colour of the deck's, also when the page before has none", async () => {
  const point = (level: number, char: string, size: number, color: string) => {
    const look = `<a:pPr lvl="${level}" marL="${228600 * (level + 1)}" indent="-228600"><a:buChar char="${char}"/></a:pPr>`;
    return `<a:p>${look}${run("Old point", `sz="${size}">${solidFillXml(color)}`).slice(5)}`;
  };
  const main = point(0, "•", 1800, "222222").repeat(3);
  const pages = [main + point(1, "–", 1400, "666666"), main].map((paragraphs) => [
    titled("Old"),
    shapeXml({ id: 3, placeholder: 'idx="1"', box: px(60, 160, 1100, 440), paragraphs }),
  ]);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: pages.map((shapes) => ({ shapes })) }));
  const paragraphs = [{ runs: [{ text: "Costs" }] }, { runs: [{ text: "Rent" }], level: 1 }];
  await agent.call("append_slide", {
    ops: [named("@title", "New"), { op: "setText", target: { el: "@body" }, paragraphs }],
  });
  const lines = snapshot().slides[2]!.nodes.flatMap((node) => layoutOf(node)?.lines ?? []);
  const looks = lines.slice(1).map(({ runs: [mark, word] }) => [mark!.text, word!.color, Math.round(word!.fontSizePx)]);
  expect(looks).toEqual([
    ["•", "#222222", 24],
    ["–", "#666666", 19],
  ]);
});

test("text on a new mid-blue card is white", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const card = { ...textBox("Speed", 300), kind: "roundRect", fill: "#4F81BD" };
  await agent.call("append_slide", { ops: [named("@title", "Aims"), card] });
  const colors = collectNodeInfos(snapshot().slides[3]!).map(({ text, textColor }) => [text, textColor]);
  expect(colors).toContainEqual(["Speed", "#FFFFFF"]);
});

test("a large arrow without text gets a visible fill, and so does a card that lies partly on a side column", async () => {
  const column = shapeXml({ id: 9, box: px(0, 0, 200, 720), properties: solidFillXml("00695C") });
  const pages = [1, 2, 3].map(() => column + titled("Aims") + body);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: pages }));
  const drawn = (kind: string, [x, y, cx, cy]: number[], text?: string) => ({
    op: "addElement",
    target: { slide: 1 },
    kind,
    offset: { x, y, cx, cy },
    ...(text && { paragraphs: [{ runs: [{ text }] }] }),
  });
  await agent.call("apply_ops", { ops: [drawn("rightArrow", [400, 400, 301, 200])] });
  await agent.call("apply_ops", { ops: [drawn("roundRect", [40, 400, 302, 200], "Start with one group")] });
  const fills = collectNodeInfos(snapshot().slides[1]!).flatMap(({ w, fill }) =>
    w === 301 || w === 302 ? [fill] : [],
  );
  expect(fills).toEqual([expect.stringMatching(/^#/), expect.stringMatching(/^#/)]);
});

test("Arabic text on a new page is right-aligned, also in a left-to-right deck", async () => {
  const { agent } = await agentOn(DECK);
  const ops = [
    { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "الخلاصة" }] }] },
    { op: "setText", target: { el: "@body" }, paragraphs: [{ runs: [{ text: "العمل يسير وفق الخطة" }] }] },
  ];
  const { slideIndex } = (await agent.call("append_slide", { ops })).json;
  const { elements } = (await agent.call("read_slide", { slideIndex, detail: "state" })).json;
  expect(elements[1].paragraphs).toMatchObject([{ rtl: true, align: "right" }]);
});

test("a new list gets its bullets from the sample text of the master where nothing else defines them", async () => {
  const place = (type: string, id: number, y: number, h: number, paragraphs: string) =>
    shapeXml({ id, placeholder: type, box: px(60, y, 1100, h), paragraphs });
  const empty = '<a:p><a:pPr indent="0"><a:buNone/></a:pPr><a:endParaRPr sz="2400"/></a:p>';
  const sample = `<a:p><a:pPr marL="432000" indent="-324000"><a:buChar char="●"/></a:pPr>${run("Outline", 'sz="2400">').slice(5)}`;
  const blank = [place('type="title"', 2, 40, 70, empty), place("", 3, 160, 440, empty)];
  const { agent, snapshot } = await agentOn(
    buildDeck({
      masters: [{ shapes: place('type="body"', 3, 160, 440, sample), textStyles: "<p:txStyles/>" }],
      layouts: [{ shapes: blank }],
      slides: [{ shapes: blank }],
    }),
  );
  const paragraphs = ["Costs fell", "Sales rose"].map((text) => ({ runs: [{ text }] }));
  await agent.call("append_slide", {
    ops: [
      { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Summary" }] }] },
      { op: "setText", target: { el: "@body" }, paragraphs },
    ],
  });
  const lines = snapshot().slides[1]!.nodes.flatMap((node) => ("text" in node && node.text?.lines) || []);
  expect(lines.map(({ runs }) => runs.some(({ isBullet }) => isBullet))).toEqual([false, true, true]);
});

test.each([
  ["a chart", [{ op: "addChart", kind: "bar", categories: ["A", "B"], series: [{ name: "Sales", values: [1, 2] }] }]],
  ["cards", [{ op: "addElement", kind: "rect", paragraphs: [{ runs: [{ text: "Sales" }] }] }]],
])("a line of text below %s stays there as a caption, and doesn't become body text", async (_, drawn) => {
  const { agent, snapshot } = await agentOn(DECK);
  const title = { op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text: "Year" }] }] };
  const above = drawn.map((op) => ({ ...op, offset: { x: 80, y: 160, cx: 600, cy: 300 } }));
  const caption = { ...textBox("All shops that were open for the whole year", 470) };
  await agent.call("append_slide", { ops: [title, ...above, caption] });
  const slide = snapshot().slides[3]!;
  const texts = collectNodeInfos(slide).filter(({ text }) => text.startsWith("All shops"));
  expect(texts).toMatchObject([{ x: 80, y: 470 }]);
  expect(slide.nodes.map((node) => "placeholder" in node && node.placeholder)).not.toContain("body");
});

test.each([
  ["if the template has a text placeholder", (text: string) => shapeXml({ id: 2, placeholder: 'type="title"', text })],
  ["if the template has none below the deck's titles", titled],
])("a new page's text looks like that in the deck's text boxes, %s", async (_, heading) => {
  const page = (text: string) => [
    heading(text),
    shapeXml({
      id: 3,
      box: px(60, 160, 1100, 440),
      paragraphs: run(
        `${text} rose in all regions this year, and even more in the south`,
        `sz="1800">${solidFillXml("335577")}`,
      ),
    }),
  ];
  const slides = [cover, page("Sales"), page("Costs")].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const points = { op: "setText", target: { el: "@body" }, paragraphs: [{ runs: [{ text: "Plans\n\tMarch" }] }] };
  await agent.call("append_slide", { ops: [named("@title", "Next"), points] });
  const layouts = snapshot().slides[3]!.nodes.map(layoutOf);
  const [first, second] = layouts.at(-1)!.lines.map(({ runs }) => runs.findLast(({ isBullet }) => !isBullet)!);
  expect(first).toMatchObject({ color: "#335577", fontSizePx: expect.closeTo(24, 0) });
  expect(second!.fontSizePx).toBeLessThanOrEqual(first!.fontSizePx);
});

test("a new page's title has the font of the deck's titles, also when these are text boxes", async () => {
  const page = (text: string) => [
    shapeXml({
      id: 2,
      box: px(88, 40, 1100, 70),
      paragraphs: run(text, 'b="1" sz="2800"><a:latin typeface="Georgia"/>'),
    }),
    shapeXml({ id: 3, box: px(88, 200, 500, 300), text: "Sales rose in all regions this year" }),
  ];
  const slides = [cover, page("Sales"), page("Costs"), page("Staff")].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  await agent.call("append_slide", { ops: [named("@title", "Next"), named("@body", "Plans", "March")] });
  const title = layoutOf(snapshot().slides[4]!.nodes[0]);
  expect(title?.lines[0]?.runs[0]).toMatchObject({ text: "Next", srcFontFamily: "Georgia" });
});

test("a new page's long title gets a higher frame and wraps, instead of shrinking to one tiny line", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const words = "Customers who take part in a training during their first month stay with us twice as long";
  await agent.call("append_slide", { ops: [named("@title", words), named("@body", "Trainings begin in March")] });
  const [title, text] = collectNodeInfos(snapshot().slides[3]!);
  expect(title!.fontSizePt! * (title!.fontScale ?? 1)).toBeGreaterThan(24);
  expect(title!.y + title!.h).toBeLessThanOrEqual(text!.y);
});

test("a new page doesn't copy a counter such as M4 from the page before", async () => {
  const page = (text: string, at: number) => [
    titled(text),
    shapeXml({ id: 6, box: px(1160, 20, 100, 30), text: `M${at + 3}` }),
    shapeXml({ id: 7, box: px(60, 20, 300, 20), text: "Programme 2026" }),
  ];
  const slides = [cover, ...["Plan", "Build", "Test", "Sell"].map(page)].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  await agent.call("compose_slide", { insertAfterSlideId: "s_3", ops: [named("@title", "Next")] });
  const texts = collectNodeInfos(snapshot().slides[3]!).map(({ text }) => text);
  expect(texts.toSorted()).toEqual(["Next", "Programme 2026"]);
});

test("a new page's long title shrinks where the deck's titles have one line right above the text", async () => {
  const heading = shapeXml({ id: 2, box: px(60, 40, 500, 50), paragraphs: run("Costs", 'sz="2800">') });
  const text = shapeXml({ id: 3, box: px(60, 100, 1100, 440), paragraphs: run("A point of the list", 'sz="1800">') });
  const slides = ["", [heading, text], [heading, text]].map((shapes) => ({ shapes }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  const paragraphs = [{ runs: [{ text: "Costs rose in all regions this year" }] }];
  await agent.call("append_slide", { ops: [{ op: "setText", target: { el: "@title" }, paragraphs }] });
  const [title] = collectNodeInfos(snapshot().slides[3]!);
  expect(title!.text).toBe(paragraphs[0]!.runs[0]!.text);
  expect(title!.fontSizePt! * (title!.fontScale ?? 1)).toBeLessThan(27);
});
