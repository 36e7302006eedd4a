import { expect, test } from "vitest";
import { EMU_PER_PX, sumOf } from "../../../../shared/index.ts";
import { depthFirst, solidHex6 } from "../../../analysis/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import {
  type Box,
  buildDeck,
  groupXml,
  pictureXml,
  shapeXml,
  solidFillXml,
  TINY_PNG,
  tableXml,
} from "../../../testing/index.ts";
import { agent, FIT_WIDTH, move, retype } from "../../testing/edits.ts";
import { editing } from "../../testing/test-workspace.ts";

const HEIGHT = 400000;
const LONG = "Words that go on until they have taken up all of the lines for which this title has the room";
const TALL_TEXT = "one\ntwo\nthree\nfour";

function frame(id: number, text = "one", attributes = ""): string {
  return shapeXml({
    id,
    box: [0, 0, 3000000, HEIGHT],
    text,
    bodyPr: `<a:bodyPr ${attributes}><a:spAutoFit/></a:bodyPr>`,
  });
}

async function withSlide(...shapes: string[]) {
  const session = await editing({ deck: buildDeck({ slides: [{ shapes }] }) });
  const height = (id: string, slide = 0) =>
    session.workspace.querySlideState(session.token, slide).elements.find(({ aliases }) => aliases.includes(id))!
      .transform.offset.cy;
  return { ...session, height };
}

test("a frame grows with its text in the same undo step, and never shrinks", async () => {
  const { edit, undo, height } = await withSlide(frame(2));
  const { transaction, revisionAfter } = await edit(retype(0, TALL_TEXT));
  expect([revisionAfter, transaction.records?.map(({ op }) => op.op)]).toEqual([1, ["setText", "setTransform"]]);
  const grown = height("e_2");
  expect(grown).toBeGreaterThan(2 * HEIGHT);
  await edit(retype(0, "one"));
  expect(height("e_2")).toBe(grown);
  await undo();
  await undo();
  expect(height("e_2")).toBe(HEIGHT);
});

test("an ellipse grows to its final height at once, though its text area depends on its size", async () => {
  const ellipse = frame(2).replace('prst="rect"', 'prst="ellipse"');
  const { edit, height } = await withSlide(ellipse);
  await edit(retype(0, TALL_TEXT));
  const grown = height("e_2");
  await edit(retype(0, TALL_TEXT.replace("four", "five")));
  expect(height("e_2") / grown).toBeCloseTo(1, 3);
});

test("a frame that overflowed before an edit only grows if its own text layout changes, or on a new slide", async () => {
  const { edit, height } = await withSlide(frame(2, TALL_TEXT), frame(3));
  const setFont = (font: object) => ({ op: "setFont", target: { slide: 0, el: "e_2" }, font });
  await edit(setFont({ color: "#FF0000" }), retype(0, "other", "e_3"));
  await edit({ op: "addElement", target: { slide: 0 }, kind: "rect", offset: { x: 0, y: 0, cx: 9, cy: 9 } });
  await edit({ op: "duplicateSlide", target: { slide: 0 } });
  expect(height("e_2")).toBe(HEIGHT);
  expect(height("e_2", 1)).toBeGreaterThan(HEIGHT);
  await edit(setFont({ fontSizePt: 20 }));
  expect(height("e_2")).toBeGreaterThan(HEIGHT);
});

test("resizing a group grows the frames of its direct children only, and an undo restores them", async () => {
  const nested = groupXml([frame(5, TALL_TEXT)], { id: 4 });
  const { edit, undo, height } = await withSlide(groupXml([frame(3, TALL_TEXT), nested], { id: 2 }));
  await edit({ op: "setTransform", target: { slide: 0, el: "e_2" }, box: { x: 5, y: 5, cx: 3657600, cy: 914400 } });
  expect(height("e_3")).toBeGreaterThan(HEIGHT);
  expect(height("e_5")).toBe(HEIGHT);
  await undo();
  expect(height("e_3")).toBe(HEIGHT);
});

test("the font scale of a text that shrinks is updated after each change of the text or the frame's size", async () => {
  const bodyPr = "<a:bodyPr><a:normAutofit/></a:bodyPr>";
  const title = shapeXml({ id: 2, box: [0, 0, 3000000, 1000000], text: "one", bodyPr });
  const { edit, undo, workspace, token } = await withSlide(title);
  const noted = () => workspace.querySnapshot(token).outlineSlides[0]?.elements[0]?.text?.fontScale;
  const place = (x: number, cy: number) =>
    edit({ op: "setTransform", target: { slide: 0, el: "e_2" }, box: { x, y: 0, cx: 3000000, cy } });
  await edit(retype(0, TALL_TEXT));
  const shrunk = noted();
  expect(shrunk).toBeLessThan(1);
  await place(99, 1000000);
  expect(noted()).toBe(shrunk);
  await place(99, 5000000);
  expect(noted()).toBe(1);
  await undo();
  expect(noted()).toBe(shrunk);
  await edit(retype(0, "one"));
  expect(noted()).toBe(1);
});

test("numbers keep their size when an agent moves them to each other's places and counts them anew", async () => {
  const side = 533400;
  const circle = (id: number) =>
    shapeXml({
      ...{ id, box: [0, id * 1e6, side, side], preset: "ellipse", text: `${id}` },
      properties: solidFillXml("EA580C"),
    });
  const { workspace, token } = await withSlide(circle(2), circle(3), circle(4));
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const moved = [3, 4].flatMap((id) => [
    { op: "setTransform", target: { slide: 0, el: `e_${id}` }, box: { x: 0, y: (id - 1) * 1e6, cx: side, cy: side } },
    retype(0, `${id - 1}`, `e_${id}`),
  ]);
  const commands = [{ op: "deleteElement", target: { slide: 0, el: "e_2" } }, ...moved];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: 0 });
  const fits = workspace.querySnapshot(token).outlineSlides[0]?.elements.map(({ text }) => text?.autofit);
  expect(fits).not.toContain("shrink");
});

test("a title shrinks when it is edited if its layout says so, but not when its slide is duplicated", async () => {
  const placeholder = 'type="title"';
  const bodyPr = "<a:bodyPr><a:normAutofit/></a:bodyPr>";
  const layout = { shapes: shapeXml({ id: 2, placeholder, box: [0, 0, 3000000, 1000000], text: "Title", bodyPr }) };
  const deck = buildDeck({ layouts: [layout], slides: [shapeXml({ id: 2, placeholder, text: TALL_TEXT })] });
  const { edit, workspace, token } = await editing({ deck });
  const noted = () => workspace.querySnapshot(token).outlineSlides.map(({ elements }) => elements[0]?.text?.fontScale);
  await edit({ op: "duplicateSlide", target: { slide: 0 } });
  expect(noted()).toEqual([1, 1]);
  await edit(retype(1, `${TALL_TEXT}\nfive`));
  expect(noted()).toEqual([1, expect.toSatisfy((scale) => scale < 1)]);
});

test.each([
  ["eaVert", "left"],
  ["vert270", "right"],
])("a frame of %s text grows to the %s for more columns", async (vert, side) => {
  const { edit, workspace, token, height } = await withSlide(frame(2, "one", `vert="${vert}"`));
  const place = () => workspace.querySlideState(token, 0).elements[0]!.transform.offset;
  const before = place();
  await edit(retype(0, Array.from(TALL_TEXT.repeat(6)).join("")));
  const after = place();
  expect(after.cx).toBeGreaterThan(before.cx);
  expect(side === "left" ? after.x + after.cx - before.cx : after.x).toBe(before.x);
  expect(height("e_2")).toBe(HEIGHT);
});

test.each([
  move(0, 11),
  { op: "duplicateSlide", target: { slide: 0 } },
  { op: "ungroupElement", target: { slide: 0, el: "e_3" } },
  { op: "setSlideSize", cx: 9144000, cy: 5143500 },
  { op: "applyTheme", name: "Serif", colors: {}, minorFont: "Georgia" },
])("frames that can't grow don't prevent $op", async (op) => {
  const nested = groupXml([frame(4, "one", 'vert="eaVert"'), groupXml([frame(6)], { id: 5 })], { id: 3 });
  const { edit } = await withSlide(frame(2, "one", 'vert="eaVert"'), nested);
  expect(await edit(op)).toMatchObject({ kind: "committed" });
});

test.each([
  ["grows to the right", 100, "l", "Twice as long", { left: 100, wrap: false }],
  ["stays in the middle of the page", 540, "l", "Twice as long", { middle: 640, wrap: false }],
  ["wraps where the page is full", 700, "ctr", "Words that no page can hold. ".repeat(5), { middle: 640, wrap: true }],
])("a line that an agent makes longer %s", async (_, x, algn, words, expected) => {
  const paragraphs = `<a:p><a:pPr algn="${algn}"/><a:r><a:rPr sz="4800"/><a:t>One</a:t></a:r></a:p>`;
  const bodyPr = '<a:bodyPr wrap="none"><a:spAutoFit/></a:bodyPr>';
  const box: Box = [x * EMU_PER_PX, 0, 200 * EMU_PER_PX, HEIGHT];
  const { edit, workspace, token, revision } = await withSlide(shapeXml({ id: 2, box, paragraphs, bodyPr }));
  const frame = () => {
    const { nodes } = workspace.querySnapshot(token).slides[0]!;
    const [node] = nodes;
    if (node?.type !== "text" && node?.type !== "shape") throw new Error("There is no text");
    return { ...node.box, wrap: node.text?.wrap, lines: node.text?.lines ?? [] };
  };
  await edit(retype(0, words));
  expect(frame()).toMatchObject({ x, w: 200, wrap: false });
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, `${words}!`)], expectedRevision: revision() });

  const { x: left, w, h, wrap, lines } = frame();
  expect({ left: Math.round(left), middle: Math.round(left + w / 2), wrap }).toMatchObject(expected);
  expect(left + w).toBeLessThan(FIT_WIDTH);
  expect(h).toBeGreaterThan(lines.length * 40);
});

test("a frame without a size gets one when its text is edited", async () => {
  const title = shapeXml({ id: 2, box: [100, 100, 0, 0], text: "One", bodyPr: '<a:bodyPr wrap="none"/>' });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, "Two words")], expectedRevision: revision() });
  const { x, cx } = workspace.querySlideState(token, 0).elements[0]!.transform.offset;
  expect([x, cx > 500000]).toEqual([100, true]);
});

test("an agent's text that is too long for the page shrinks instead of wrapping over the element below", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="2800"/><a:t>One</a:t></a:r></a:p>';
  const bodyPr = '<a:bodyPr wrap="none"><a:spAutoFit/></a:bodyPr>';
  const title = shapeXml({ id: 2, box: [0, 0, 3000000, 520000], paragraphs, bodyPr });
  const table = shapeXml({ id: 3, box: [0, 500000, 9000000, 3000000], text: "Below" });
  const { workspace, token, revision, height } = await withSlide(title, table);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const words = "Words that would go on a little further than this page is wide, were it not for their size";
  await workspace.mutateBatch(accessToken, { commands: [retype(0, words)], expectedRevision: revision() });
  expect(height("e_2")).toBe(520000);
  const [element] = workspace.querySnapshot(token).outlineSlides[0]!.elements;
  expect(element?.text?.fontScale).toBeLessThan(1);
});

test("a heading that an agent makes longer doesn't overlap the text below it", async () => {
  const heading = shapeXml({ id: 2, box: [0, 0, 1500000, 400000], text: "One" });
  const { workspace, token, revision } = await withSlide(
    heading,
    shapeXml({ id: 3, box: [0, 570000, 1500000, 900000], text: "Below" }),
    pictureXml("img", { box: [1500000, 0, 1500000, 1500000] }),
  );
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, {
    commands: [retype(0, "Loyalty programme")],
    expectedRevision: revision(),
  });
  expect(workspace.querySnapshot(token).outlineSlides[0]!.elements[0]?.text?.fontScale).toBeLessThan(1);
});

test("a bullet that an agent types in a list with bullets is removed", async () => {
  const bullet = '<a:pPr marL="342900" indent="-342900"><a:buChar char="•"/></a:pPr>';
  const paragraphs = ["Income", "- as it was"].map((text) => `<a:p>${bullet}<a:r><a:t>${text}</a:t></a:r></a:p>`);
  const list = shapeXml({ id: 2, box: [0, 0, 3000000, 3000000], paragraphs: paragraphs.join("") });
  const { edit, workspace, token, revision } = await withSlide(list);
  const lines = () =>
    workspace
      .querySlideState(token, 0)
      .elements[0]?.paragraphs?.map(({ runs }) => runs.map(({ text }) => text).join(""));
  await edit(retype(0, "- by hand\n- as it was"));
  expect(lines()).toEqual(["- by hand", "- as it was"]);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "• Sales\n- as it was\n-5 % costs")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  expect(lines()).toEqual(["Sales", "- as it was", "-5 % costs"]);
});

test("the indents before bullets that an agent types become list levels", async () => {
  const line = (text: string, level: number) =>
    `<a:p><a:pPr lvl="${level}" marL="${342900 * (level + 1)}" indent="-342900"><a:buChar char="•"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
  const paragraphs = line("Speed", 0) + line("Nine days", 1) + line("Six days", 1);
  const list = shapeXml({ id: 2, box: [0, 0, 3000000, 3000000], paragraphs });
  const { workspace, token, revision } = await withSlide(list);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "- Price\n  - Two euros\n- Place")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const lines = workspace.querySlideState(token, 0).elements[0]?.paragraphs ?? [];
  expect(lines.map(({ level = 0, runs }) => [level, runs.map(({ text }) => text).join("")])).toEqual([
    [0, "Price"],
    [1, "Two euros"],
    [0, "Place"],
  ]);
});

test.each([
  ["counts", "1. Sales\n2. Costs", ["number Sales", "number Costs"]],
  ["doesn't count", "2. Sales\n2. Costs", ["char 2. Sales", "char 2. Costs"]],
])("a list with bullets in which an agent's typed numbers %s", async (_, words, expected) => {
  const point =
    '<a:p><a:pPr marL="342900" indent="-342900"><a:buChar char="•"/></a:pPr><a:r><a:t>Income</a:t></a:r></a:p>';
  const list = shapeXml({ id: 2, box: [0, 0, 3000000, 3000000], paragraphs: point.repeat(2) });
  const { workspace, token, revision } = await withSlide(list);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, words)], expectedRevision: revision() });
  const lines = workspace.querySlideState(token, 0).elements[0]?.paragraphs ?? [];
  expect(lines.map(({ bullet, runs }) => `${bullet?.type} ${runs.map(({ text }) => text).join("")}`)).toEqual(expected);
});

test("a title that an agent writes on a duplicated slide shrinks to fit its placeholder", async () => {
  const placeholder = 'type="title"';
  const title = shapeXml({ id: 2, placeholder, box: [0, 0, 3000000, 800000], text: "one" });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [{ op: "duplicateSlide", target: { slide: 0 } }, retype(1, TALL_TEXT)];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const scales = workspace.querySnapshot(token).outlineSlides.map(({ elements }) => elements[0]?.text?.fontScale ?? 1);
  expect(scales).toEqual([1, expect.toSatisfy((scale) => scale < 1)]);
});

test.each([
  ["misses its line by a word is set smaller", "one", "Summary: two decisions left to take", [0.8, 0.99]],
  ["fills two lines keeps its size", "one", "Summary: shorter waits, steady teams and two decisions left", [1, 1]],
  [
    "was on two lines before keeps its size",
    "Summary: nine decisions left to take",
    "Summary: two decisions left to take",
    [1, 1],
  ],
])("a title that %s", async (_, text, words, [least, most]) => {
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 2000000], text });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, words)], expectedRevision: revision() });
  const scale = workspace.querySnapshot(token).outlineSlides[0]!.elements[0]!.text?.fontScale ?? 1;
  expect(scale).toBeGreaterThanOrEqual(least!);
  expect(scale).toBeLessThanOrEqual(most!);
});

test("a title that is too long for its placeholder even at the usual minimum size becomes still smaller", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="4000"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 4500000, 750000], paragraphs });
  const { workspace, token, revision, height } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "What matters most here, and what it means for the coming year")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [words] = drawnTexts(workspace.querySnapshot(token).slides[0]!);
  expect(words!.scale).toBeLessThan(0.7);
  expect(words!.end * EMU_PER_PX).toBeLessThan(800000);
  expect(height("e_2")).toBe(750000);
});

test("a title without room for a second line shrinks instead of wrapping its last word", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="4000"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 6500000, 750000], paragraphs });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Decisions we ask for and their costs")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [node] = workspace.querySnapshot(token).slides[0]!.nodes;
  expect(node).toMatchObject({ text: { lines: [expect.anything()] } });
});

test("an empty line at the end of a title doesn't make it shrink", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="4000"/><a:t>One</a:t></a:r></a:p><a:p><a:endParaRPr sz="4000"/></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 750000], paragraphs });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [{ ...retype(0, ""), paragraphs: ["What comes next", ""].map((text) => ({ runs: [{ text }] })) }];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  expect(drawnTexts(workspace.querySnapshot(token).slides[0]!)[0]!.scale).toBe(1);
});

test.each<[string, Box, number]>([
  ["takes a second line", [0, 0, 7000000, 2000000], 48],
  ["doesn't get smaller where its frame was full", [0, 0, 4000000, 910000], 40],
])("a title to which an agent gives a larger font size %s", async (_, box, size) => {
  const paragraphs = '<a:p><a:r><a:rPr sz="3000"/><a:t>Summary: two decisions left to take</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box, paragraphs });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const font = { op: "setFont", target: { slide: 0, el: "e_2" }, font: { fontSizePt: 36 } };
  await workspace.mutateBatch(accessToken, { commands: [font], expectedRevision: revision() });
  const [node] = workspace.querySnapshot(token).slides[0]!.nodes as ShapeRenderNode[];
  expect(node!.text!.lines[0]!.runs[0]!.fontSizePx).toBeCloseTo(size, 0);
});

test("the panel behind one paragraph keeps its margins when an agent shortens that paragraph", async () => {
  const paragraphs = [LONG, "And more"].map((text) => `<a:p><a:r><a:rPr sz="2000"/><a:t>${text}</a:t></a:r></a:p>`);
  const box: Box = [0, 0, 3000000, 5000000];
  const panel = shapeXml({ id: 3, box: [0, 0, 3000000, 1200000], properties: solidFillXml("DDEEFF") });
  const { workspace, token, revision, height } = await withSlide(
    panel,
    shapeXml({ id: 2, placeholder: 'idx="1"', box, paragraphs: paragraphs.join("") }),
  );
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const rewrite = (...words: string[]) =>
    workspace.mutateBatch(accessToken, {
      commands: [{ ...retype(0, ""), paragraphs: words.map((text) => ({ runs: [{ text }] })) }],
      expectedRevision: revision(),
    });
  await rewrite(LONG, "And less");
  expect(height("e_3")).toBe(1200000);
  await rewrite("Words that go on", "And less");
  expect(height("e_3")).toBeLessThan(600000);
});

test("a long text between close neighbours doesn't wrap after every word", async () => {
  const paragraphs = '<a:p><a:pPr algn="ctr"/><a:r><a:rPr sz="4000"/><a:t>Yes</a:t></a:r></a:p>';
  const answer = shapeXml({ id: 2, box: [5000000, 0, 1200000, 700000], paragraphs, bodyPr: '<a:bodyPr wrap="none"/>' });
  const { workspace, token, revision } = await withSlide(
    answer,
    card(3, [3000000, 0, 1900000, 700000]),
    card(4, [6300000, 0, 1900000, 700000]),
  );
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "What matters most here, and what it means for the coming year")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  expect(drawnTexts(workspace.querySnapshot(token).slides[0]!)[0]!.lines).toBeLessThan(6);
});

const rule = shapeXml({ id: 3, box: [0, 520000, 9000000, 0], properties: `<a:ln>${solidFillXml("1F4E79")}</a:ln>` });
const card = (id: number, box: Box) => shapeXml({ id, box, properties: solidFillXml("F2F7F4") });
const lower = frame(3).replace('y="0"', 'y="520000"');
const beside = card(4, [3100000, 0, 2000000, 900000]);

test.each([
  ["shrink in a title's place", 'type="title"', "", [], "shrunk"],
  ["widen a frame above other words", undefined, "<a:spAutoFit/>", [lower], "wider"],
  ["widen a frame above a line", undefined, "", [rule], "wider"],
  ["shrink where both sides are taken", undefined, "<a:spAutoFit/>", [lower, beside], "shrunk"],
  ["shrink above a line with something beside them", undefined, "<a:normAutofit/>", [rule, beside], "shrunk"],
  ["make a frame higher where there is room below", undefined, "<a:spAutoFit/>", [], "higher"],
])("longer text of an agent: %s", async (_, placeholder, fit, others, outcome) => {
  const paragraphs = '<a:p><a:r><a:rPr sz="2400"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({
    id: 2,
    ...(placeholder && { placeholder }),
    box: [0, 0, 3000000, 500000],
    paragraphs,
    bodyPr: `<a:bodyPr wrap="square">${fit}</a:bodyPr>`,
  });
  const { workspace, token, revision } = await withSlide(title, ...others);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Sales rose in all regions")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const { cx, cy } = workspace.querySlideState(token, 0).elements[0]!.transform.offset;
  const scale = workspace.querySnapshot(token).outlineSlides[0]?.elements[0]?.text?.fontScale ?? 1;
  const outcomes = { shrunk: scale < 1, wider: cx > 3000000, higher: cy > 510000 };
  expect(Object.entries(outcomes).flatMap(([name, is]) => (is ? name : []))).toEqual([outcome]);
});

function drawnTexts({ nodes }: RenderSlide) {
  return depthFirst(nodes).flatMap((node) => {
    if (!("text" in node) || !node.text || node.text.lines.length === 0) return [];
    const { box, text } = node;
    const end = box.y + text.insets.t + text.contentHeight;
    return [{ x: box.x, right: box.x + box.w, y: box.y, end, lines: text.lines.length, scale: text.fontScale }];
  });
}

test("a longer title doesn't cross the line below it, even if its placeholder extends further down", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="2400"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 6000000, 2000000], paragraphs });
  const { workspace, token, revision } = await withSlide(title, rule.replace('y="520000"', 'y="442000"'));
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Sales rose in all regions, though in two of them costs did as well")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  expect(drawnTexts(workspace.querySnapshot(token).slides[0]!)[0]!.lines).toBe(1);
});

test("a longer title stays left-aligned with its subtitle, even if its frame is centred on the page", async () => {
  const px = (...box: Box) => box.map((each) => each * EMU_PER_PX) as unknown as Box;
  const title = shapeXml({
    id: 2,
    box: px(106, 200, 1068, 60),
    paragraphs: '<a:p><a:r><a:rPr sz="3600"/><a:t>One</a:t></a:r></a:p>',
    bodyPr: '<a:bodyPr wrap="square"/>',
  });
  const subtitle = shapeXml({ id: 3, box: px(106, 262, 1068, 40), text: "Below" });
  const { workspace, token, revision } = await withSlide(title, subtitle);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Sales in all regions rose further than anybody had expected")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [words, below] = drawnTexts(workspace.querySnapshot(token).slides[0]!);
  expect(words!.x).toBeCloseTo(below!.x);
  expect(words!.lines).toBe(1);
});

test("vertical text of an agent shrinks if it has too many columns for its frame, and grows again when shortened", async () => {
  const band = shapeXml({
    id: 2,
    box: [0, 0, 700000, 5000000],
    text: "年度总结",
    bodyPr: '<a:bodyPr vert="eaVert"/>',
    properties: solidFillXml("1F4E79"),
  });
  const { workspace, token, revision } = await withSlide(band);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const scales = [];
  for (const words of ["华东与华南大区贡献全年增量的七成。".repeat(3), "年度总结"]) {
    await workspace.mutateBatch(accessToken, { commands: [retype(0, words)], expectedRevision: revision() });
    const { text } = workspace.querySnapshot(token).slides[0]!.nodes[0] as ShapeRenderNode;
    expect(text!.contentWidth).toBeLessThan(700000 / EMU_PER_PX);
    scales.push(text!.fontScale);
  }
  expect(scales).toEqual([expect.toSatisfy((scale) => scale < 1), 1]);
});

test("vertical text in a frame that is far too narrow has half its font size", async () => {
  const bodyPr = '<a:bodyPr vert="eaVert"><a:normAutofit/></a:bodyPr>';
  const { edit, workspace, token } = await withSlide(
    shapeXml({ id: 2, box: [0, 0, 100000, 2000000], text: "年度总结", bodyPr }),
  );
  expect(await edit(retype(0, "年度工作总结".repeat(9)))).toMatchObject({ kind: "committed" });
  const { text } = workspace.querySnapshot(token).slides[0]!.nodes[0] as ShapeRenderNode;
  expect(text!.fontScale).toBe(0.5);
});

test("the frame of a rotated label is lengthened in the direction of its text", async () => {
  const box: Box = [1000000, 3000000, 1500000, 400000];
  const label = shapeXml({ id: 2, box, text: "Sales", bodyPr: "<a:bodyPr><a:spAutoFit/></a:bodyPr>" });
  // The label's frame, once turned, ends at 1950000.
  const panel = card(3, [2000000, 500000, 6000000, 5000000]);
  const upwards = label.replace("<a:xfrm>", '<a:xfrm rot="16200000">');
  const { workspace, token, revision } = await withSlide(upwards, panel);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Sales by region in percent")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const { offset, rot } = workspace.querySlideState(token, 0).elements[0]!.transform;
  const [x, y, cx, cy] = box;
  expect([rot, offset.cy]).toEqual([16200000, cy]);
  expect(offset.cx).toBeGreaterThan(cx);
  expect(Math.abs(offset.y + offset.cy / 2 + offset.cx / 2 - (y + cy / 2 + cx / 2))).toBeLessThan(3);
  expect(Math.abs(offset.x + offset.cx / 2 - (x + cx / 2))).toBeLessThan(3);
});

test.each([
  ["as on the page itself", 1, 0],
  ["in its group's own measure", 2, 0],
  ["in their frame where the group is turned", 1, 5400000],
])("an agent's text on a card in a group is fitted %s", async (_, unit, rot) => {
  const scaled = (...box: Box) => box.map((each) => each * unit) as unknown as Box;
  const shapes = [
    card(10, scaled(0, 0, 3000000, 2000000)),
    shapeXml({ id: 2, box: scaled(100000, 100000, 2000000, 400000), text: "One" }),
    shapeXml({ id: 3, box: scaled(100000, 500000, 2000000, 900000), text: "Below" }),
  ];
  const [, , cx, cy] = scaled(0, 0, 3000000, 2000000);
  const group = groupXml(shapes, { id: 9, box: [2000000, 1000000, 3000000, 2000000] })
    .replace(/<a:chOff.*?<a:chExt.*?>/, `<a:chOff x="0" y="0"/><a:chExt cx="${cx}" cy="${cy}"/>`)
    .replace("<a:xfrm>", `<a:xfrm rot="${rot}">`);
  const { workspace, token, revision } = await withSlide(group);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [{ ...retype(0, "Shops that opened this year"), group: "e_9" }];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [words, below] = drawnTexts(workspace.querySnapshot(token).slides[0]!);
  expect(words!.x).toBeCloseTo(100000 / EMU_PER_PX);
  expect(words!.right).toBeLessThan(3000000 / EMU_PER_PX);
  expect([words!.lines > 1, words!.end > below!.y]).toEqual([rot > 0, false]);
});

test.each([
  ["one is short", "", true, ["Shops", "Business customers", "Markets"]],
  [
    "one has room for a second line",
    "<a:normAutofit/>",
    false,
    ["Business customers", "Internationalisation", "Markets"],
  ],
])("headings of one size that an agent rewrites keep a common size where %s", async (_, fit, isFollowed, headings) => {
  const shapes = headings.flatMap((_, at) => {
    const x = at * 2000000;
    const bodyPr = `<a:bodyPr>${fit}</a:bodyPr>`;
    return [
      card(10 + at, [x, 0, 1900000, 1500000]),
      // Some programs give each frame the height of its own text.
      shapeXml({ id: 2 + at, box: [x + 50000, 50000, 1800000, 400000 - 30000 * at], text: "One", bodyPr }),
      ...(isFollowed ? [shapeXml({ id: 20 + at, box: [x + 50000, 450000, 1800000, 900000], text: "Below" })] : []),
    ];
  });
  const { workspace, token, revision } = await withSlide(...shapes);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = headings.map((words, at) => retype(0, words, `e_${2 + at}`));
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const drawn = drawnTexts(workspace.querySnapshot(token).slides[0]!).filter(({ y }) => y < 400000 / EMU_PER_PX);
  const [scale] = drawn.map((text) => text.scale);
  expect(scale).toBeLessThan(1);
  expect(drawn.map((text) => text.scale)).toEqual(headings.map(() => scale));
});

test("an agent's text fits its card without broken words, and has the same size as on the other cards", async () => {
  const texts = [0, 1, 2].map((at) => {
    const box: Box = [at * 2000000 + 100000, 600000, 1300000, 400000];
    const bodyPr = `<a:bodyPr>${at === 0 ? "" : "<a:normAutofit/>"}</a:bodyPr>`;
    return [card(10 + at, [at * 2000000, 0, 1500000, 1100000]), shapeXml({ id: 2 + at, box, text: "One", bodyPr })];
  });
  const { workspace, token, revision } = await withSlide(...texts.flat());
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [retype(0, "Shops opened this year"), retype(0, "Standardising", "e_3"), retype(0, "Two", "e_4")];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [slide] = workspace.querySnapshot(token).slides;
  const [onCard, long, short] = ["e_2", "e_3", "e_4"].map((id) => {
    const node = slide!.nodes.find(({ durableAliases }) => durableAliases?.includes(id));
    if (node?.type !== "shape" || !node.text) throw new Error("There is no text");
    const { box, text } = node;
    return { lines: text.lines.length, scale: text.fontScale, end: box.y + text.insets.t + text.contentHeight };
  });
  expect(onCard!.end).toBeLessThan(1100000 / EMU_PER_PX);
  expect(long).toMatchObject({ lines: 1, scale: expect.toSatisfy((scale) => scale < 1) });
  expect(short!.scale).toBe(long!.scale);
});

test("a row of boxes keeps one size where an agent writes a long word into one, unless the others are to stay", async () => {
  const outline = `<a:ln>${solidFillXml("1F4E79")}</a:ln>`;
  const boxes = [1900000, 1600000, 2400000].map((width, at) =>
    shapeXml({ id: 2 + at, box: [at * 2500000, 0, width, 900000], text: "Shops", properties: outline }),
  );
  // A text of the same size in another place.
  const { workspace, token, revision } = await withSlide(
    ...boxes,
    shapeXml({ id: 9, box: [0, 2000000, 9000000, 900000], text: "Below" }),
  );
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const scalesWith = async (words: string, keepsOthers = false) => {
    const commands = [retype(0, words, "e_3")];
    await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision(), keepsOthers });
    return drawnTexts(workspace.querySnapshot(token).slides[0]!).map(({ scale }) => scale);
  };
  const [scale, ...others] = await scalesWith("Apprenticeships");
  expect(scale).toBeLessThan(1);
  expect(others).toEqual([scale, scale, 1]);
  expect(await scalesWith("Markets")).toEqual([1, 1, 1, 1]);
  expect(await scalesWith("Apprenticeships", true)).toEqual([1, scale, 1, 1]);
});

test.each<[string, Box, readonly string[], [px: number, growth: number]]>([
  ["takes the room below", [0, 0, 3000000, 700000], [], [32, 1]],
  ["gets as large as fits above a line", [0, 0, 3000000, 480000], [rule], [23, 1]],
  ["that was too long already doesn't end smaller", [0, 6500000, 3000000, 100000], [], [16, 0]],
])("a text to which an agent gives a larger font size %s", async (_, box, others, expected) => {
  const paragraphs = '<a:p><a:r><a:rPr sz="1200"/><a:t>Sales rose in all regions, as costs did</a:t></a:r></a:p>';
  const properties = `<a:ln>${solidFillXml("1F4E79")}</a:ln>`;
  const bodyPr = "<a:bodyPr><a:spAutoFit/></a:bodyPr>";
  const { workspace, token, revision, height } = await withSlide(
    shapeXml({ id: 2, box, paragraphs, properties, bodyPr }),
    ...others,
  );
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const font = { op: "setFont", target: { slide: 0, el: "e_2" }, font: { fontSizePt: 24 } };
  await workspace.mutateBatch(accessToken, { commands: [font], expectedRevision: revision() });
  const [node] = workspace.querySnapshot(token).slides[0]!.nodes as ShapeRenderNode[];
  const px = Math.round(node!.text!.lines[0]!.runs[0]!.fontSizePx);
  expect([px, Math.sign(height("e_2") - box[3])]).toEqual(expected);
});

test("numbers on cards that an agent makes narrower shrink to a common size instead of wrapping", async () => {
  const figures = ["$18.4M", "71%"].map((text, at) => {
    const paragraphs = `<a:p><a:r><a:rPr sz="4000"/><a:t>${text}</a:t></a:r></a:p>`;
    return shapeXml({ id: 2 + at, box: [at * 3000000, 0, 2600000, 2000000], paragraphs });
  });
  const { workspace, token, revision } = await withSlide(...figures);
  const narrow = async (cx: number, accessToken: string) => {
    const commands = [0, 1].map((at) => ({
      op: "setTransform",
      target: { slide: 0, el: `e_${2 + at}` },
      box: { x: at * 3000000, y: 0, cx, cy: 2000000 },
    }));
    await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
    return drawnTexts(workspace.querySnapshot(token).slides[0]!).map(({ lines, scale }) => [lines, scale]);
  };
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  expect(await narrow(2500000, accessToken)).toEqual([
    [1, 1],
    [1, 1],
  ]);
  const [figure, peer] = await narrow(1500000, accessToken);
  expect(figure).toEqual([1, expect.toSatisfy((scale) => scale < 1)]);
  expect(peer).toEqual(figure);
});

test("a number isn't separated from its unit when an agent makes its group narrower, and the row has one font size", async () => {
  const groups = ["12.84 亿元", "71%"].map((text, at) => {
    const box: Box = [at * 3000000, 0, 2600000, 2000000];
    const paragraphs = `<a:p><a:r><a:rPr sz="2800"/><a:t>${text}</a:t></a:r></a:p>`;
    return groupXml([shapeXml({ id: 2 + at, box, paragraphs })], { id: 10 + at, box });
  });
  const { workspace, token, revision } = await withSlide(...groups);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = [0, 1].map((at) => ({
    op: "setTransform",
    target: { slide: 0, el: `e_${10 + at}` },
    box: { x: at * 3000000, y: 0, cx: 1500000, cy: 2000000 },
  }));
  const added = {
    op: "addElement",
    target: { slide: 0 },
    kind: "textbox",
    offset: { x: 6000000, y: 0, cx: 1450000, cy: 2000000 },
    paragraphs: [{ runs: [{ text: "9%", fontSize: 28 }] }],
  };
  await workspace.mutateBatch(accessToken, { commands: [...commands, added], expectedRevision: revision() });
  const [figure, ...peers] = drawnTexts(workspace.querySnapshot(token).slides[0]!);
  expect(figure).toMatchObject({ lines: 1, scale: expect.toSatisfy((scale) => scale < 1) });
  expect(peers.map(({ lines, scale }) => [lines, scale])).toEqual([1, 1].map((lines) => [lines, figure!.scale]));
});

test.each<[string, string, Box, Partial<Record<"x" | "cx" | "cy", number>>]>([
  ["beside it", LONG, [7000000, 0, 2000000, 1500000], { x: 0, cx: 6885700, cy: 1500000 }],
  ["below it", LONG, [1500000, 1000000, 7500000, 2000000], { x: 0, cx: 9000000, cy: 885700 }],
  ["that it doesn't reach", "Short", [7000000, 0, 2000000, 1500000], { x: 0, cx: 9000000, cy: 1500000 }],
])("an agent's title and the picture %s don't overlap", async (_, words, picture, place) => {
  const paragraphs = '<a:p><a:r><a:rPr sz="4800"/><a:t>One</a:t></a:r></a:p>';
  const bodyPr = '<a:bodyPr anchor="b"/>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 1500000], paragraphs, bodyPr });
  const deck = buildDeck({
    slides: [
      {
        shapes: [title, pictureXml("rId2", { id: 3, box: picture })],
        rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }],
      },
    ],
    parts: { "ppt/media/image1.png": TINY_PNG },
  });
  const { workspace, token, revision } = await editing({ deck });
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, words)], expectedRevision: revision() });
  const offset = workspace.querySlideState(token, 0).elements[0]?.transform.offset;
  expect(offset).toMatchObject(place);
});

test("a longer centred title doesn't overlap the layout's logo, and stays centred", async () => {
  const paragraphs = '<a:p><a:pPr algn="ctr"/><a:r><a:rPr sz="4400"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 1500000], paragraphs });
  const logo = shapeXml({ id: 3, box: [8000000, 200000, 900000, 900000], properties: solidFillXml("EF6C00") });
  const band = shapeXml({ id: 4, box: [0, 1000000, 5000000, 300000], properties: solidFillXml("DDEEFF") });
  const {
    edit: _,
    workspace,
    token,
    revision,
  } = await editing({
    deck: buildDeck({ layouts: [{ shapes: band + logo }], slides: [title] }),
  });
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, LONG)], expectedRevision: revision() });
  const { x, cx } = workspace.querySlideState(token, 0).elements[0]!.transform.offset;
  expect(x + cx).toBeLessThan(8000000);
  expect(Math.abs(x + cx / 2 - 4500000)).toBeLessThan(10000);
});

test("a longer title doesn't overlap a picture, even if the old title touched it", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="4800"/><a:t>One</a:t></a:r></a:p>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 1500000], paragraphs });
  const shapes = [title, pictureXml("rId2", { id: 3, box: [1100000, 0, 2500000, 1500000] })];
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const deck = buildDeck({ slides: [{ shapes, rels }], parts: { "ppt/media/image1.png": TINY_PNG } });
  const { workspace, token, revision } = await editing({ deck });
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, LONG)], expectedRevision: revision() });
  expect(workspace.querySlideState(token, 0).elements[0]?.transform.offset.x).toBeGreaterThan(3600000);
});

test("a new theme doesn't resize a frame whose text overflowed before", async () => {
  const { edit, height } = await withSlide(frame(2, TALL_TEXT));
  await edit({ op: "applyTheme", name: "Serif", colors: {}, minorFont: "Georgia" });
  expect(height("e_2")).toBe(HEIGHT);
});

test("a title that overflowed before shrinks if its new text would extend beyond the page", async () => {
  const paragraphs = '<a:p><a:r><a:rPr sz="3200"/><a:t>Basics of the\nMaster</a:t></a:r></a:p>';
  const bodyPr = '<a:bodyPr anchor="ctr"><a:noAutofit/></a:bodyPr>';
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [0, 0, 9000000, 700000], paragraphs, bodyPr });
  const { workspace, token, revision } = await withSlide(title);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  await workspace.mutateBatch(accessToken, { commands: [retype(0, "学制的\n基本概念")], expectedRevision: revision() });
  const [words] = drawnTexts(workspace.querySnapshot(token).slides[0]!);
  expect(words!.scale).toBeLessThan(1);
});

test.each([
  ["a note with room below it moves down for a new row", 2000000, 2900000, true],
  ["rows become lower above a note at the page's foot", 5000000, 6100000, false],
])("%s, and marks stay on their cells", async (_, height, noteTop, keepsRows) => {
  const rows = ["Site", "Leeds", "Derby", "Total"].map((name) => [name, ""]);
  // Some programs never adjust the height of the frame.
  const table = tableXml(rows, { box: [600000, 600000, 9000000, height] }).replace(`cy="${height}"`, 'cy="914400"');
  const note = shapeXml({ id: 3, text: "Without rent", box: [600000, noteTop, 9000000, 300000] });
  const markOn = (id: number, row: number) =>
    shapeXml({ id, box: [7200000, 600000 + ((row + 0.5) * height) / 4 - 100000, 200000, 200000] });
  const { workspace, token, revision } = await withSlide(table, note, markOn(4, 1), markOn(5, 3));
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const change = async (kind: string, index: number) => {
    const command = { op: "tableStructure", target: { slide: 0, el: "e_2" }, kind, index };
    await workspace.mutateBatch(accessToken, { commands: [command], expectedRevision: revision() });
    const [grid, ...others] = workspace.querySlideState(token, 0).elements;
    const rowHeights = grid?.table?.rowHeights ?? [];
    const endOf = (row: number) => 600000 + sumOf(rowHeights.slice(0, row + 1));
    const rowOf = ({ y, cy }: { y: number; cy: number }) => rowHeights.findIndex((__, row) => y + cy / 2 < endOf(row));
    const [noteNow, ...marks] = others.map(({ transform }) => transform.offset);
    return { rowHeights, end: endOf(rowHeights.length), noteNow, rows: marks.map(rowOf) };
  };
  const grown = await change("insert-row", 1);
  expect(grown.rows).toEqual([1, 4]);
  expect(grown.end).toBeLessThan(grown.noteNow?.y ?? 0);
  expect(grown.rowHeights.every((each) => Math.abs(each - height / 4) < 2)).toBe(keepsRows);
  expect((await change("delete-row", 1)).rows).toEqual([3]);
});

test.each([
  [
    "go with their rows when these are sorted",
    ["Rank", "Site", "Rent", ""],
    ["1 Derby 9 ", "2 York 7 ", "3 Leeds 5 "],
    [3, 1, 1],
  ],
  [
    "stay when cells get the texts of others",
    ["Rank", "Site", "Rent", ""],
    ["1 Leeds 9 ", "2 Derby 5 ", "3 York 7 "],
    [1, 2, 1],
  ],
])("marks on cells %s", async (_, head, sorted, expected) => {
  const body = ["1 Leeds 5 ", "2 Derby 9 ", "3 York 7 "].map((row) => row.split(" "));
  const table = tableXml([head, ...body], { box: [600000, 600000, 8000000, 2400000] });
  const markOn = (id: number, row: number, col: number) =>
    shapeXml({ id, box: [2400000 + (col - 1) * 2000000, 800000 + row * 600000, 200000, 200000] });
  const { workspace, token, revision } = await withSlide(table, markOn(3, 1, 3), markOn(4, 2, 3), markOn(5, 1, 0));
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const commands = sorted.flatMap((row, at) =>
    row.split(" ").map((text, col) => {
      const cell = { op: "setTableCell", target: { slide: 0, el: "e_2" }, row: at + 1, col };
      return { ...cell, paragraphs: [{ runs: [{ text }] }] };
    }),
  );
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const [grid, ...marks] = workspace.querySlideState(token, 0).elements;
  const heights = grid?.table?.rowHeights ?? [];
  const rowOf = (middle: number) => heights.findIndex((__, row) => middle < 600000 + sumOf(heights.slice(0, row + 1)));
  expect(marks.map(({ transform: { offset } }) => rowOf(offset.y + offset.cy / 2))).toEqual(expected);
});

test("when an agent sorts table rows, highlighted texts keep their formats, and banded rows stay in place", async () => {
  const table = tableXml(["Site Rent", "Leeds 5", "Derby 9"].map((row) => row.split(" ")));
  const { workspace, token, revision } = await withSlide(table);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const target = { slide: 0, el: "e_2" };
  const send = (commands: OpRecord[]) => workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const style = (edit: object) => ({ op: "setTableStyle", target, edit });
  const cellsIn = (row: number) => [0, 1].map((col) => ({ row, col }));
  await send([
    style({ shadingColor: "#EEEEEE", cells: cellsIn(1) }),
    style({ shadingColor: "#FFFFFF", cells: cellsIn(2) }),
    style({ textColor: "#00AA00", bold: true, cells: [{ row: 1, col: 1 }] }),
  ]);
  const texts = [
    ["Derby", "9"],
    ["Leeds", "5"],
  ];
  await send(
    texts.flatMap((row, at) =>
      row.map((text, col) => ({ op: "setTableCell", target, row: at + 1, col, paragraphs: [{ runs: [{ text }] }] })),
    ),
  );
  const [node] = workspace.querySnapshot(token).slides[0]!.nodes;
  const cells = node?.type === "table" ? node.cells.slice(2) : [];
  const runs = cells.flatMap(({ text }) => text?.lines[0]?.runs[0] ?? []);
  expect(runs.map(({ text, color, bold }) => [text, color === "#00AA00", bold])).toEqual([
    ["Derby", false, false],
    ["9", false, false],
    ["Leeds", false, false],
    ["5", true, true],
  ]);
  expect(cells.map(({ fill }) => solidHex6(fill))).toEqual(["#EEEEEE", "#EEEEEE", "#FFFFFF", "#FFFFFF"]);
});

test.each([
  ["amounts", ["2025", "150", "70"], "right", undefined],
  ["names", ["Owner", "Ada Byron", "Grace Hopper"], "left", undefined],
  ["amounts, filled later", ["2025", "150", "70"], "right", "later"],
])("a new column of %s is aligned like similar ones, and the table keeps its width", async (_, texts, align, later) => {
  const rows = [
    ["Branch", "2024", "Remarks"],
    ["North", "120", "Two new customers"],
    ["South", "60", "Moved in spring"],
  ];
  const box: Box = [600000, 600000, 9000000, 900000];
  const table = tableXml(rows, { box }).replace(
    /<a:p>(?=(?:(?!<\/a:p>).)*<a:t>(?:2024|120|60)<)/gs,
    '<a:p><a:pPr algn="r"/>',
  );
  const { workspace, token, revision } = await withSlide(table);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const send = (...commands: OpRecord[]) =>
    workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const target = { slide: 0, el: "e_2" };
  // The neighbour on the left has remarks.
  const insert = { op: "tableStructure", target, kind: "insert-col", index: 2 };
  const fill = texts.map((text, row) => ({
    op: "setTableCell",
    target,
    row,
    col: 3,
    paragraphs: [{ runs: [{ text }] }],
  }));
  if (later) await send(insert);
  await send(...(later ? [] : [insert]), ...fill);
  const edited = workspace.querySlideState(token, 0).elements[0]!;
  const aligns = edited.table?.rows.map((cells) => cells[3]?.text?.paragraphs[0]?.align ?? "left");
  expect(aligns).toEqual(texts.map(() => align));
  expect(edited.transform.offset.cx / box[2]).toBeCloseTo(1, 4);
  const [node] = workspace.querySnapshot(token).slides[0]!.nodes;
  const lines = node?.type === "table" ? node.cells.map(({ text }) => text?.lines.length) : [];
  expect(new Set(lines)).toEqual(new Set([1]));
});

test("a new column is centred if the others are, and has the width that others have in common", async () => {
  const rows = [
    ["Workstream", "Decision", "2027", "2028"],
    ["Pricing", "Approved by the board in June", "Design", "Run"],
    ["Own brands", "Waits for the new director", "Search", "Expand"],
  ];
  const table = tableXml(rows, { box: [600000, 600000, 9000000, 900000] })
    .replace(/<a:p>(?!(?:(?!<\/a:p>).)*<a:t>(?:Workstream|Pricing|Own brands)<)/gs, '<a:p><a:pPr algn="ctr"/>')
    .replace(/(<a:gridCol w=")\d+("\/?>.*?<a:gridCol w=")\d+/s, "$12000000$24000000");
  const { workspace, token, revision } = await withSlide(table);
  const { accessToken } = await workspace.attachActorToAccess(token, agent());
  const target = { slide: 0, el: "e_2" };
  const fill = ["Owner", "Okafor", "Patel"].map((text, row) => ({
    op: "setTableCell",
    target,
    row,
    col: 2,
    paragraphs: [{ runs: [{ text }] }],
  }));
  const commands = [{ op: "tableStructure", target, kind: "insert-col", index: 1 }, ...fill];
  await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
  const edited = workspace.querySlideState(token, 0).elements[0]!.table!;
  expect(edited.rows.map((cells) => cells[2]?.text?.paragraphs[0]?.align)).toEqual(["center", "center", "center"]);
  const [, decision = 0, owner = 0, year] = edited.colWidths;
  expect(owner).toBe(year);
  expect(owner).toBeLessThan(decision);
});

test.each([
  ["remarks", ["备注", "需夜间施工", "业主协调", "已到场"], ["center", "left", "left", "left"]],
  ["shares", ["占比", "91%", "97%", "104%"], ["center", "right", "right", "right"]],
])(
  "a new column of %s has its heading centred like the others, and cells that are aligned alike",
  async (_, texts, aligns) => {
    const rows = [
      ["工作内容", "完成时间", "责任人"],
      ["燃气管线迁改", "12月8日", "刘建国"],
      ["通风设备进场", "12月10日", "周敏"],
      ["雨水泵站验收", "12月26日", "—"],
    ];
    const table = tableXml(rows, { box: [600000, 600000, 9000000, 1200000] })
      .replace(/<a:p>(?=(?:(?!<\/a:p>).)*<a:t>(?:12月|—))/gs, '<a:p><a:pPr algn="r"/>')
      .replace(/<a:p>(?=(?:(?!<\/a:p>).)*<a:t>(?:工作内容|完成时间|责任人)<)/gs, '<a:p><a:pPr algn="ctr"/>');
    const { workspace, token, revision } = await withSlide(table);
    const { accessToken } = await workspace.attachActorToAccess(token, agent());
    const target = { slide: 0, el: "e_2" };
    const fill = texts.map((text, row) => ({
      op: "setTableCell",
      target,
      row,
      col: 3,
      paragraphs: [{ runs: [{ text }] }],
    }));
    const commands = [{ op: "tableStructure", target, kind: "insert-col", index: 2 }, ...fill];
    await workspace.mutateBatch(accessToken, { commands, expectedRevision: revision() });
    const edited = workspace.querySlideState(token, 0).elements[0]!;
    expect(edited.table?.rows.map((cells) => cells[3]?.text?.paragraphs[0]?.align ?? "left")).toEqual(aligns);
  },
);
