import { expect, test } from "vitest";
import { collectNodeInfos, layoutOf } from "../../analysis/index.ts";
import { buildDeck, groupXml, pictureXml, shapeXml, solidFillXml, TINY_PNG, tableXml } from "../../testing/index.ts";
import { px } from "../testing/decks.ts";
import { agentOn } from "../testing/test-server.ts";

const TINY = Buffer.from(TINY_PNG).toString("base64");
const run = (text: string, looks: string) => `<a:p><a:r><a:rPr ${looks}</a:rPr><a:t>${text}</a:t></a:r></a:p>`;
const words = (text: string, color: string, sz = 2000) => run(text, `sz="${sz}">${solidFillXml(color)}`);
const painted = (id: number, box: ReturnType<typeof px>, color: string) =>
  shapeXml({ id, box, properties: solidFillXml(color) });
const titled = (text: string, color = "1F3A5F") =>
  shapeXml({ id: 2, placeholder: 'type="title"', box: px(220, 40, 1000, 70), paragraphs: words(text, color, 2800) });
const body = shapeXml({
  id: 3,
  placeholder: 'idx="1"',
  box: px(220, 150, 1000, 500),
  paragraphs: words("Sales rose in all regions, and costs fell", "222222"),
});
const places = [titled("Title"), shapeXml({ id: 3, placeholder: 'idx="1"', box: px(220, 150, 1000, 500) })];
const bar = painted(9, px(0, 0, 180, 720), "204080");
const DECK = buildDeck({ layouts: [{ shapes: [bar, ...places] }], slides: [titled("Sales") + body] });

const title = (text: string) => ({ op: "setText", target: { el: "@title" }, paragraphs: [{ runs: [{ text }] }] });

interface Row {
  readonly x?: number;
  readonly w: number;
  readonly gap?: number;
  readonly h?: number;
}

/** A row of three cards, each with a heading and a sentence. */
function cards({ x = 40, w, gap = 20, h = 340 }: Row): object[] {
  return ["Plan", "Build", "Sell"].map((text, at) => ({
    op: "addElement",
    kind: "rect",
    offset: { x: x + at * (w + gap), y: 180, cx: w, cy: h },
    paragraphs: [{ runs: [{ text, bold: true }] }, { runs: [{ text: "What comes of it, in so many words" }] }],
  }));
}

const boxes = (slide: Parameters<typeof collectNodeInfos>[0], pattern: RegExp) =>
  collectNodeInfos(slide)
    .filter(({ text, locked }) => !locked && pattern.test(text))
    .map(({ x, w }) => [Math.round(x), Math.round(x + w)]);

test("a dot and a label that are added to a timeline get the colour and font size of those beside them", async () => {
  const date = (at: number) => [
    painted(10 + at, px(240 + 200 * at, 300, 20, 20), "E07A1F"),
    shapeXml({ id: 20 + at, box: px(200 + 200 * at, 240, 100, 40), paragraphs: words(`May ${at}`, "E07A1F", 1400) }),
  ];
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [[titled("Plan"), ...[0, 1, 2].flatMap(date)].join("")] }),
  );
  const add = (kind: string, offset: object, text?: string) => ({
    op: "addElement",
    target: { slide: "s_1" },
    kind,
    offset,
    ...(text && { paragraphs: [{ runs: [{ text }] }] }),
  });
  const ops = [
    add("ellipse", { x: 840, y: 300, cx: 20, cy: 20 }),
    add("textbox", { x: 800, y: 240, cx: 110, cy: 40 }, "June"),
  ];
  await agent.call("apply_ops", { ops });
  const [point, label] = collectNodeInfos(snapshot().slides[0]!).slice(-2);
  expect([point, label]).toMatchObject([{ fill: "#E07A1F" }, { textColor: "#E07A1F", fontSizePt: 14 }]);
});

test.each([
  ["without text alignment", {}],
  ["with a text alignment", { bodyPr: { anchor: "ctr" } }],
])("a card added %s formats each of its lines like the same line on the cards beside it", async (_, frame) => {
  const line = (text: string, looks: string, format = "") =>
    `<a:p><a:pPr algn="ctr">${format}</a:pPr><a:r><a:rPr ${looks}<a:latin typeface="Georgia"/></a:rPr><a:t>${text}</a:t></a:r></a:p>`;
  const figure = (id: number, x: number) =>
    shapeXml({
      id,
      box: px(x, 200, 200, 200),
      properties: `${solidFillXml("F3F6FA")}<a:ln w="19050">${solidFillXml("1F3A5F")}</a:ln>`,
      bodyPr: '<a:bodyPr anchor="ctr" lIns="180000"/>',
      paragraphs: [
        line("Sales", `sz="1400">${solidFillXml("777777")}`),
        line("4.8 m", `sz="2600" b="1">${solidFillXml("1F3A5F")}`, '<a:spcBef><a:spcPts val="600"/></a:spcBef>'),
        line("12 more", `sz="1400">${solidFillXml("2E7D32")}`, '<a:lnSpc><a:spcPct val="150000"/></a:lnSpc>'),
      ].join(""),
    });
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [titled("Year") + figure(10, 240) + figure(11, 460)] }),
  );
  const paragraphs = ["Costs", "2.9 m", "3 less"].map((text) => ({ runs: [{ text }] }));
  const offset = { x: 680, y: 200, cx: 200, cy: 200 };
  const target = { slide: "s_1" };
  const card = { op: "addElement", target, kind: "rect", offset, fill: "#f3f6fa", paragraphs, ...frame };
  await agent.call("apply_ops", { ops: [card] });
  const [beside, added] = snapshot()
    .slides[0]!.nodes.slice(-2)
    .map((node) => {
      const { lines, anchor, insets } = layoutOf(node)!;
      const looks = lines.map(({ top, height, align, runs: [letter] }) => {
        const { color, bold, fontSizePx, srcFontFamily: font } = letter!;
        const size = Math.round(fontSizePx);
        return { top: Math.round(top), height: Math.round(height), align, color, bold, size, font };
      });
      return { looks, anchor, left: Math.round(insets.l), stroke: "stroke" in node && node.stroke };
    });
  expect(added).toEqual(beside);
});

test("cards that are added in separate calls have the deck's font size and begin their text at the same height", async () => {
  const text = shapeXml({
    id: 3,
    box: px(220, 150, 1000, 500),
    paragraphs: words("Sales rose everywhere", "222222", 2800),
  });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + text, titled("Steps")] }));
  for (const [at, heading] of ["Plan", "Build", "Sell"].entries()) {
    const paragraphs = [heading, "What comes of it"].map((line) => ({ runs: [{ text: line }] }));
    const offset = { x: 220 + 340 * at, y: 200, cx: 320, cy: 300 };
    await agent.call("apply_ops", {
      ops: [{ op: "addElement", target: { slide: 1 }, kind: "roundRect", offset, paragraphs }],
    });
  }
  const cards = snapshot()
    .slides[1]!.nodes.slice(-3)
    .map((node) => layoutOf(node)!);
  const [first] = cards.map(({ insets, lines }) => [Math.round(insets.t), lines[0]!.runs[0]!.fontSizePx]);
  const usual = 24;
  expect(first![1]).toBeGreaterThan(usual);
  expect(cards.map(({ insets, lines }) => [Math.round(insets.t), lines[0]!.runs[0]!.fontSizePx])).toEqual([
    first,
    first,
    first,
  ]);
});

test.each([
  ["the rounded cards nearby", ["square", "square", "round"]],
  ["the deck's rounded cards, though those nearby are square", ["round", "square"]],
] as const)("new rounded cards have the corners of %s, and headings centred like their text", async (_, rows) => {
  const row = (shape: string, text: string) =>
    [220, 560, 900].map((x, at) =>
      shapeXml({
        id: 10 + at,
        box: px(x, 180, 320, 160),
        preset: shape,
        properties: solidFillXml("E8EEF5"),
        paragraphs: words(text, "222222").replace("<a:p>", '<a:p><a:pPr algn="ctr"/>'),
      }),
    );
  const pages = {
    square: [titled("Sales"), ...row("rect", "Sales rose in all regions")].join(""),
    round: [titled("Costs"), ...row("roundRect", "Costs fell in all regions")].join(""),
  };
  const { agent, snapshot } = await agentOn(buildDeck({ slides: rows.map((name) => pages[name]) }));
  const rounded = cards({ x: 220, w: 320 }).map((op) => ({ ...op, kind: "roundRect" }));
  await agent.call("append_slide", { ops: [title("Steps"), ...rounded] });
  const { slides } = snapshot();
  const [beside, added] = [slides[rows.indexOf("round")]!, slides.at(-1)!].map(({ nodes }) => nodes.at(-1)!);
  const cornerOf = (node: typeof beside) => node && "cornerRadiusPx" in node && node.cornerRadiusPx;
  expect(cornerOf(added)).toBeCloseTo(Number(cornerOf(beside)), 0);
  expect(new Set(layoutOf(added!)!.lines.map(({ align }) => align))).toEqual(new Set(["center"]));
});

test("a card's heading has the font size of the other cards' headings also when it is longer than the card's text", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const texts = [
    ["Plan", "What comes of it"],
    ["Find tutors for first-year students", "By June"],
    ["Sell", "In all regions"],
  ];
  const row = texts.map((lines, at) => ({
    op: "addElement",
    kind: "rect",
    offset: { x: 220 + 340 * at, y: 180, cx: 320, cy: 300 },
    paragraphs: lines.map((text) => ({ runs: [{ text }] })),
  }));
  await agent.call("append_slide", { ops: [title("Steps"), ...row] });
  const looks = snapshot()
    .slides.at(-1)!
    .nodes.slice(-3)
    .map((node) => layoutOf(node)!.lines.flatMap(({ runs: [letter] }) => letter ?? []))
    .map((letters) => [letters[0], letters.at(-1)].map((letter) => [letter?.fontSizePx, letter?.bold]));
  expect(looks).toEqual([looks[0], looks[0], looks[0]]);
  expect(looks[0]![0]).not.toEqual(looks[0]![1]);
});

test("a list on a new card is left-aligned, also where the text on the deck's cards is centred", async () => {
  const card = (id: number, x: number) =>
    shapeXml({
      id,
      box: px(x, 180, 480, 160),
      properties: solidFillXml("E8EEF5"),
      paragraphs: words("Sales rose in all regions", "222222").replace("<a:p>", '<a:p><a:pPr algn="ctr"/>'),
    });
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [[titled("Sales"), card(10, 220), card(11, 740)].join("")] }),
  );
  const points = ["Costs", "• Rent fell by a tenth", "• Wages rose"].map((text) => ({ runs: [{ text }] }));
  const [first, second] = cards({ x: 220, w: 480 }).map((op) => ({ ...op, paragraphs: points }));
  await agent.call("append_slide", { ops: [title("Steps"), first, second] });
  const { lines } = layoutOf(snapshot().slides[1]!.nodes.at(-1)!)!;
  expect(lines.map(({ align = "left" }) => align)).toEqual(["left", "left", "left"]);
});

test("an icon that is grouped with a card stays round when an agent makes the group narrower", async () => {
  const members = [painted(11, px(200, 200, 400, 300), "E8EEF5"), painted(12, px(360, 220, 80, 80), "E07A1F")];
  const card = groupXml(members, { id: 10, box: px(200, 200, 400, 300) });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + card] }));
  const group = collectNodeInfos(snapshot().slides[0]!).find(({ type }) => type === "group")!;
  const box = { x: 100, y: 200, cx: 240, cy: 300 };
  await agent.call("apply_ops", { ops: [{ op: "setTransform", target: { slide: "s_1", el: group.id }, box }] });
  const [, ground, icon] = collectNodeInfos(snapshot().slides[0]!).slice(-3);
  const near = (px: number) => expect.closeTo(px, 0);
  expect(ground).toMatchObject({ x: near(100), w: near(240), h: near(300) });
  expect(icon).toMatchObject({ x: near(180), y: near(220), w: near(80), h: near(80) });
});

test("the number and the texts on a card keep their distance from its edges when an agent makes the card narrower", async () => {
  const words = (id: number, box: ReturnType<typeof px>) => shapeXml({ id, box, text: "Costs" });
  const members = [
    painted(11, px(200, 200, 400, 300), "E8EEF5"),
    painted(12, px(224, 220, 52, 52), "E07A1F"),
    words(13, px(288, 226, 288, 40)),
    words(14, px(224, 300, 352, 180)),
  ];
  const card = groupXml(members, { id: 10, box: px(200, 200, 400, 300) });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + card] }));
  const group = collectNodeInfos(snapshot().slides[0]!).find(({ type }) => type === "group")!;
  const box = { x: 100, y: 200, cx: 280, cy: 300 };
  await agent.call("apply_ops", { ops: [{ op: "setTransform", target: { slide: "s_1", el: group.id }, box }] });
  const [number, heading, text] = collectNodeInfos(snapshot().slides[0]!).slice(-3);
  expect([number!.x, text!.x].map(Math.round)).toEqual([124, 124]);
  expect(heading!.x).toBeGreaterThan(number!.x + number!.w);
  for (const { x, w } of [heading!, text!]) expect(x + w).toBeLessThan(380);
});

test("an added arrow gets the point and the shadow of the arrow beside it, and an added bar its neighbour's corners", async () => {
  const shadow = `<a:effectLst><a:outerShdw blurRad="76200" dist="38100" dir="5400000"><a:srgbClr val="336699"/></a:outerShdw></a:effectLst>`;
  const shape = (preset: string, adj: number, box: ReturnType<typeof px>, effects = "") =>
    shapeXml({ box, preset, text: "Plan", properties: solidFillXml("204080") + effects }).replace(
      "<a:avLst/>",
      `<a:avLst><a:gd name="adj" fmla="val ${adj}"/></a:avLst>`,
    );
  const drawn = [
    shape("chevron", 20000, px(220, 200, 240, 90), shadow),
    shape("roundRect", 40000, px(220, 400, 500, 50)),
  ];
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + drawn.join("")] }));
  const add = (kind: string, offset: object) => ({
    op: "addElement",
    target: { slide: "s_1" },
    kind,
    offset,
    paragraphs: [{ runs: [{ text: "Sell" }] }],
  });
  const ops = [
    add("chevron", { x: 480, y: 200, cx: 240, cy: 90 }),
    add("roundRect", { x: 740, y: 400, cx: 300, cy: 50 }),
  ];
  await agent.call("apply_ops", { ops });
  const added = snapshot().slides[0]!.nodes.slice(-2);
  const cast = { color: "#336699", blurPx: 8, distPx: 4, dirDeg: 90 };
  expect(added).toMatchObject([{ adjust: { adj: 20000 }, shadow: cast }, { adjust: { adj: 40000 } }]);
  expect(added[1]).not.toHaveProperty("shadow");
});

test("a band drawn across the template's side bar is cut to end beside the bar, and the answer says so", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const offset = { x: 60, y: 600, cx: 1100, cy: 80 };
  const paragraphs = [{ runs: [{ text: "All in all, a good year" }] }];
  const band = { op: "addElement", target: { slide: "s_1" }, kind: "rect", offset, paragraphs };
  const { json } = await agent.call("apply_ops", { ops: [band] });
  const [[left, right] = []] = boxes(snapshot().slides[0]!, /good year/);
  expect(left).toBeGreaterThan(180);
  expect(right).toBe(1160);
  expect(json.notices).toEqual([expect.stringContaining("ops[0] lay partly on the bar")]);
});

test.each([
  ["cards", undefined],
  ["cards with a number in a circle on their edge", { y: 164, w: 32, sz: 1600, color: "FFFFFF", fill: "2E5FAC" }],
  ["cards with a price below their heading", { y: 250, w: 320, sz: 2600, color: "B8860B", fill: "" }],
])("texts on new cards are formatted like those on the deck's %s", async (_, figure) => {
  const centred = (text: string, color: string, sz: number, bold = 0) =>
    run(text, `sz="${sz}" b="${bold}">${solidFillXml(color)}`).replace("<a:p>", '<a:p><a:pPr algn="ctr"/>');
  const own = [220, 560, 900].flatMap((x, at) => [
    painted(10 + at, px(x, 180, 320, 300), "EEF2F7"),
    shapeXml({ id: 20 + at, box: px(x, 200, 320, 50), paragraphs: centred("Retail", "2E5FAC", 2400, 1) }),
    shapeXml({
      id: 30 + at,
      box: px(x, 310, 320, 160),
      paragraphs: centred("Sales rose in all regions", "595959", 2000),
    }),
    figure
      ? shapeXml({
          id: 40 + at,
          box: px(x + 160 - figure.w / 2, figure.y, figure.w, 40),
          ...(figure.fill && { preset: "ellipse", properties: solidFillXml(figure.fill) }),
          paragraphs: centred(`${at + 1}`, figure.color, figure.sz, 1),
        })
      : "",
  ]);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [[titled("Sales"), ...own].join("")] }));
  await agent.call("append_slide", { ops: [title("Steps"), ...cards({ x: 220, w: 320, h: 300 })] });
  const texts = snapshot()
    .slides[1]!.nodes.slice(-3)
    .map((node) => layoutOf(node)!);
  expect(texts.every(({ insets }) => insets.t > 0)).toBe(true);
  const looks = texts.map((text) =>
    text.lines
      .filter(({ paraStart }) => paraStart)
      .map(({ align, runs: [first] }) => [align, Math.round(first!.fontSizePx), first!.color, first!.bold]),
  );
  const like = [
    ["center", 32, "#2E5FAC", true],
    ["center", 27, "#595959", false],
  ];
  expect(looks).toEqual([like, like, like]);
});

test("a new card of any size gets the heading strip, the bullets and the font sizes of the deck's cards", async () => {
  const bullet = '<a:pPr marL="228600" indent="-228600"><a:buFont typeface="Arial"/><a:buChar char="•"/></a:pPr>';
  const own = [220, 560, 900].flatMap((x, at) => [
    painted(10 + at, px(x, 180, 320, 300), "EEF2F7"),
    shapeXml({
      id: 20 + at,
      box: px(x, 180, 320, 48),
      properties: solidFillXml("2E5FAC"),
      paragraphs: run("Retail", `sz="1600" b="1">${solidFillXml("FFFFFF")}`).replace(
        "<a:p>",
        '<a:p><a:pPr algn="ctr"/>',
      ),
    }),
    shapeXml({
      id: 30 + at,
      box: px(x + 10, 240, 300, 220),
      paragraphs: run("Sales rose in all regions", `sz="1200">${solidFillXml("595959")}`).replace(
        "<a:p>",
        `<a:p>${bullet}`,
      ),
    }),
  ]);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [[titled("Sales"), ...own].join("")] }));
  const [card] = cards({ x: 220, w: 420, h: 200 });
  const { json } = await agent.call("append_slide", { ops: [title("Steps"), card] });
  const [ground, strip] = collectNodeInfos(snapshot().slides[1]!).slice(-2);
  expect([ground!.fill, strip!.fill]).toEqual(["#EEF2F7", "#2E5FAC"]);
  expect(strip).toMatchObject({ x: ground!.x, y: ground!.y, w: ground!.w, h: 48 });
  const looks = snapshot()
    .slides[1]!.nodes.slice(-2)
    .map((node) => layoutOf(node)!.lines[0]!)
    .map(({ align = "left", runs }) => [align, runs[0]!.isBullet ?? false, Math.round(runs.at(-1)!.fontSizePx)]);
  expect(looks).toEqual([
    ["left", true, 16],
    ["center", false, 21],
  ]);
  // The density is only checked on new pages.
  expect(json).not.toHaveProperty("layoutDensity");
  const added = await agent.call("apply_ops", { ops: [{ ...card, target: { slide: "s_1" } }] });
  expect(added.json).not.toHaveProperty("layoutDensity");
});

test.each([
  ["inside the boxes", false],
  ["in text boxes above them", true],
])(
  "an added column of heading box and text box looks like the columns beside it, whose texts are %s",
  async (_, isOnTop) => {
    const box = (id: number, [x, y, w, h]: readonly [number, number, number, number], fill: string, text: string) => {
      const frame = { properties: solidFillXml(fill), bodyPr: '<a:bodyPr anchor="t" lIns="95250" tIns="95250"/>' };
      return isOnTop
        ? painted(id, px(x, y, w, h), fill) +
            shapeXml({
              id: id + 50,
              box: px(x + 10, y, w - 20, h),
              bodyPr: '<a:bodyPr anchor="t" lIns="0" tIns="95250"/>',
              paragraphs: text,
            })
        : shapeXml({ id, box: px(x, y, w, h), ...frame, paragraphs: text });
    };
    const point = words("Sales rose in all regions", "595959", 1200).replace(
      "<a:p>",
      '<a:p><a:pPr marL="228600" indent="-228600"><a:buChar char="•"/></a:pPr>',
    );
    const heading = run("Retail", `sz="1600" b="1">${solidFillXml("FFFFFF")}`);
    const columns = [220, 560].flatMap((x, at) => [
      box(10 + at, [x, 180, 320, 48], "2E5FAC", heading),
      box(20 + at, [x, 228, 320, 300], "EEF2F7", point.repeat(3)),
    ]);
    const { agent, snapshot } = await agentOn(buildDeck({ slides: [[titled("Sales"), ...columns].join("")] }));
    const add = (y: number, cy: number, fill: string, ...texts: string[]) => ({
      ...{ op: "addElement", target: { slide: "s_1" }, kind: "rect", fill, offset: { x: 900, y, cx: 320, cy } },
      paragraphs: texts.map((text) => ({ runs: [{ text }] })),
    });
    const before = snapshot().slides[0]!.nodes.length;
    await agent.call("apply_ops", {
      ops: [add(180, 48, "#2E5FAC", "Online"), add(228, 300, "#EEF2F7", "Two new shops", "One closed")],
    });
    const { nodes } = snapshot().slides[0]!;
    const looks = nodes.slice(before).flatMap((node) => {
      const { lines = [], insets } = layoutOf(node) ?? {};
      const [word] = lines[0]?.runs.slice(-1) ?? [];
      const isPoint = lines.map(({ runs }) => runs[0]!.isBullet ?? false);
      return word
        ? [[node.box.x + Math.round(insets!.l), isPoint, word.bold, word.color, Math.round(word.fontSizePx)]]
        : [];
    });
    expect(looks).toEqual([
      [910, [false], true, "#FFFFFF", 21],
      [910, [true, true], false, "#595959", 16],
    ]);
  },
);

test("an added quotation has its author right-aligned, like the quotations beside it", async () => {
  const author = words("Ana, Leeds", "E07A1F", 1400).replace("<a:p>", '<a:p><a:pPr algn="r"/>');
  const quotations = [220, 480].map((x, at) => {
    const paragraphs = words("We would do it again", "222222", 1600) + author;
    return shapeXml({ id: 10 + at, box: px(x, 200, 240, 240), properties: solidFillXml("FFF4E6"), paragraphs });
  });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [[titled("Voices"), ...quotations].join("")] }));
  const paragraphs = ["It paid for itself", "Tom, Derby"].map((text) => ({ runs: [{ text }] }));
  const offset = { x: 740, y: 200, cx: 240, cy: 240 };
  await agent.call("apply_ops", {
    ops: [{ op: "addElement", target: { slide: "s_1" }, kind: "rect", offset, paragraphs }],
  });
  const { lines } = layoutOf(snapshot().slides[0]!.nodes.at(-1))!;
  expect(lines.map(({ align = "left" }) => align)).toEqual(["left", "right"]);
});

test("a heading and a sentence added to a column get the colours of its headings and its sentences", async () => {
  const value = (at: number) => [
    shapeXml({ id: 10 + at, box: px(240, 160 + 110 * at, 600, 40), paragraphs: words("Kind", "E07A1F", 1500) }),
    shapeXml({ id: 20 + at, box: px(240, 200 + 110 * at, 600, 40), paragraphs: words("To all", "555555", 1200) }),
  ];
  const slide = [titled("Values"), ...[0, 1, 2].flatMap(value)].join("");
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [slide] }));
  const add = (text: string, y: number, fontSize: number) => ({
    op: "addElement",
    target: { slide: "s_1" },
    kind: "textbox",
    offset: { x: 240, y, cx: 600, cy: 40 },
    paragraphs: [{ lineHeight: 110, runs: [{ text, fontSize }] }],
  });
  await agent.call("apply_ops", { ops: [add("Brave", 490, 20), add("Say it", 530, 16)] });
  const added = collectNodeInfos(snapshot().slides[0]!).slice(-2);
  expect(added.map(({ textColor }) => textColor)).toEqual(["#E07A1F", "#555555"]);
});

test("a row of cards that is wider than the page is fitted into the page's content area", async () => {
  const row = { x: 60, w: 560, gap: 60 };
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales").replace(/x="\d+"/, 'x="381000"')] }));
  await agent.call("append_slide", { ops: [title("Steps"), ...cards(row)] });
  const [first, , last] = boxes(snapshot().slides[1]!, /What comes/);
  expect(first![0]).toBeLessThan(100);
  expect(last![1]).toBeGreaterThan(1180);
  expect(last![1]).toBeLessThan(1280);
});

test.each([
  ["with a fill", { fill: "#EAF1FB" }],
  ["without a fill", {}],
])("panels sent %s are visible, and keep their position and the text boxes inside them", async (_, looks) => {
  const { agent, snapshot } = await agentOn(DECK);
  const panels = [240, 580, 920].flatMap((x) => [
    { op: "addElement", kind: "rect", ...looks, offset: { x, y: 170, cx: 300, cy: 460 } },
    ...[
      ["Plan", 190, 40],
      ["A sentence of some length", 240, 370],
    ].map(([text, y, cy]) => ({
      op: "addElement",
      kind: "textbox",
      offset: { x: x + 16, y, cx: 268, cy },
      paragraphs: [{ runs: [{ text }] }],
    })),
  ]);
  const { json } = await agent.call("append_slide", { ops: [title("Steps"), ...panels] });
  expect(json.layoutAudit).toContain("Passed");
  const [panel, heading, text] = collectNodeInfos(snapshot().slides[1]!).slice(-9);
  expect(panel!.fill).toMatch(/^#[EF]/);
  expect(panel).toMatchObject({ x: 240, y: 170, w: 300, h: 460 });
  expect(heading!.y - panel!.y).toBe(20);
  expect(text!.y + text!.h).toBeLessThan(panel!.y + panel!.h);
});

const CHART = {
  op: "addChart",
  kind: "bar",
  categories: ["East", "West"],
  series: [{ name: "Sales", values: [3, 5] }],
  offset: { x: 60, y: 160, cx: 600, cy: 400 },
};

test.each([
  ["cards", cards({ w: 380 })],
  ["a chart", [CHART]],
])("adding %s gives the same result on a new page, on an existing one and in place of its points", async (_, ops) => {
  const { agent, snapshot } = await agentOn(DECK);
  const onPage = (slide: string) => ops.map((op) => ({ ...op, target: { slide } }));
  await agent.call("append_slide", { ops: [title("Steps"), ...ops] });
  const { slideId } = (await agent.call("append_slide", { ops: [title("Steps")] })).json;
  expect((await agent.call("apply_ops", { ops: onPage(slideId) })).json.records).toHaveLength(ops.length);
  const points = { op: "deleteElement", target: { slide: "s_1", el: "e_3" } };
  await agent.call("apply_ops", { ops: [points, ...onPage("s_1")] });
  const [replaced, whole, later] = snapshot().slides.map(({ nodes }) =>
    nodes
      .filter((node) => !node.decoration && !("placeholder" in node && node.placeholder))
      .map(({ id: _id, sourceId: _source, durableId: _durable, durableAliases: _aliases, ...looks }) => looks),
  );
  expect(whole).toHaveLength(ops.length);
  expect(whole!.every(({ box }) => box.x >= 180)).toBe(true);
  expect([later, replaced]).toEqual([whole, whole]);
});

test.each([
  ["filled", '<a:solidFill><a:schemeClr val="bg2"/></a:solidFill>'],
  ["outlined", '<a:noFill/><a:ln w="19050"><a:solidFill><a:schemeClr val="accent2"/></a:solidFill></a:ln>'],
])("new cards look like the deck's own %s cards, also after a change of theme", async (_, properties) => {
  const own = [60, 460, 860].map((x, at) =>
    shapeXml({ id: 5 + at, box: px(x, 180, 380, 300), properties, paragraphs: words("What comes of it", "222222") }),
  );
  const { agent, snapshot } = await agentOn(
    buildDeck({ slides: [[titled("Sales"), ...own]].map((shapes) => ({ shapes })) }),
  );
  const rounded = cards({ w: 380 }).map((op) => ({ ...op, kind: "roundRect" }));
  await agent.call("append_slide", { ops: [title("Steps"), ...rounded] });
  const looks = () =>
    snapshot().slides.map(({ nodes }) =>
      nodes.slice(-3).map((node) => node.type === "shape" && [node.fill, node.stroke, node.cornerRadiusPx ?? 0]),
    );
  const [before, added] = looks();
  expect(added).toEqual(before);
  await agent.call("apply_semantic_theme", { preset: "technology-blue" });
  const [restyled, after] = looks();
  expect(restyled).not.toEqual(before);
  expect(after).toEqual(restyled);
});

test("a picture is fitted into its box undistorted, a cropped one fills it, and a caption follows its picture", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const photo = Buffer.from(TINY_PNG);
  photo.writeUInt32BE(1200, 16);
  photo.writeUInt32BE(800, 20);
  const source = `data:image/png;base64,${photo.toString("base64")}`;
  const { assetId } = (await agent.call("register_asset", { kind: "image", source })).json;
  const picture = { op: "addPicture", assetId, offset: { x: 300, y: 200, cx: 600, cy: 300 } };
  const cropped = { ...picture, srcRect: { l: 0, t: 0.125, r: 0, b: 0.125 } };
  const caption = { op: "addElement", kind: "textbox", offset: { x: 300, y: 510, cx: 600, cy: 20 } };
  const named = { ...caption, paragraphs: [{ runs: [{ text: "The garden in June" }] }] };
  await agent.call("append_slide", { ops: [title("Garden"), picture, named] });
  const below = collectNodeInfos(snapshot().slides[1]!).find(({ text }) => text === "The garden in June")!;
  expect([below.x, below.x + below.w, below.h > 30, below.fontSizePt]).toEqual([375, 900, true, 20]);
  await agent.call("delete_slide", { slideId: snapshot().slideIds[1] });
  const { json } = await agent.call("append_slide", { ops: [title("Garden"), picture, cropped] });
  const onFirst = [picture, cropped].map((op) => ({ ...op, target: { slide: 0 } }));
  const edited = (await agent.call("apply_ops", { ops: onFirst })).json;
  for (const { nodes } of snapshot().slides)
    expect(nodes.slice(-2).map(({ box }) => box)).toMatchObject([
      { x: 375, y: 200, w: 450, h: 300 },
      { x: 300, y: 200, w: 600, h: 300 },
    ]);
  const inserted = { slideIndex: 0, url: source, offset: picture.offset };
  expect((await agent.call("insert_web_image", inserted)).json.notice).toContain("proportions");
  const last = () => snapshot().slides[0]!.nodes.at(-1)!;
  expect(last().box).toMatchObject({ x: 375, y: 200, w: 450, h: 300 });
  await agent.call("replace_image", { slideIndex: 0, el: last().durableId, url: `data:image/png;base64,${TINY}` });
  expect(last()).toMatchObject({
    box: { w: 450, h: 300 },
    srcRect: { t: expect.closeTo(1 / 6), b: expect.closeTo(1 / 6) },
  });
  const told = (notices: string[]) => notices.filter((notice) => notice.includes("proportions"));
  expect([told(json.notices), told(edited.notices)]).toEqual([
    [expect.stringMatching(/^ops\[1\].*"t":0.125/)],
    [expect.stringMatching(/^ops\[0\]/)],
  ]);
});

test.each([
  ["right of it", { x: 760, y: 200, cx: 460, cy: 400 }, { x: 220, y: 150, right: 760, bottom: 650 }],
  ["left of it", { x: 230, y: 200, cx: 460, cy: 400 }, { x: 690, y: 150, right: 1220, bottom: 650 }],
  ["below", { x: 230, y: 420, cx: 980, cy: 220 }, { x: 220, y: 150, right: 1220, bottom: 420 }],
])("body text shares the content area with a chart %s", async (_, offset, room) => {
  const { agent, snapshot } = await agentOn(DECK);
  const points = ["Sales rose in all regions", "Costs fell"].map((text) => ({ runs: [{ text }] }));
  const text = { op: "setText", target: { el: "@body" }, paragraphs: points };
  const { json } = await agent.call("append_slide", { ops: [title("Sales"), text, { ...CHART, offset }] });
  expect(json.layoutAudit).toContain("Passed");
  const place = collectNodeInfos(snapshot().slides[1]!).find((info) => info.text.includes("Costs fell"))!;
  expect(place.x).toBeGreaterThanOrEqual(room.x);
  expect(place.y).toBeCloseTo(room.y);
  expect(place.x + place.w).toBeLessThanOrEqual(room.right);
  expect(place.y + place.h).toBeLessThanOrEqual(room.bottom + 0.01);
  expect(place.w * place.h).toBeGreaterThan(0.8 * (room.right - room.x) * (room.bottom - room.y));
});

test.each([
  ["centred like that of the deck's tables", "ctr", "ccc"],
  ["left-aligned, and indented after a column of right-aligned numbers", "l", "lr "],
])("the text in a new table's cells is %s", async (_, algn, expected) => {
  const own = tableXml(
    [
      ["Site", "Rooms"],
      ["East", "12"],
    ],
    { id: 5, box: px(220, 200, 900, 160) },
  )
    .replace("<a:tcPr/>", `<a:tcPr>${solidFillXml("204080")}</a:tcPr>`)
    .replaceAll("<a:p>", `<a:p><a:pPr algn="${algn}"/>`);
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + own] }));
  const rows = [
    ["Site", "Rooms", "Opened"],
    ["West", "40", "in May"],
  ];
  const cells = rows.map((row) => row.map((text) => [{ runs: [{ text }] }]));
  const table = { op: "addTable", rows: 2, cols: 3, offset: { x: 220, y: 200, cx: 900, cy: 200 }, cells };
  await agent.call("append_slide", { ops: [title("Sites"), table] });
  const drawn = snapshot().slides[1]!.nodes.find((node) => node.type === "table");
  const lines = drawn?.type === "table" ? drawn.cells.slice(3).flatMap(({ text }) => text?.lines ?? []) : [];
  const places = lines.map(({ align = "left", marLPx = 0 }) => (marLPx > 10 ? " " : align[0]));
  expect(places.join("")).toBe(expected);
});

test("apply_ops reports only the ops that the agent sent, by their index, and none that it added itself", async () => {
  const { agent } = await agentOn(DECK);
  const layoutPath = "ppt/slideLayouts/slideLayout1.xml";
  await agent.call("apply_ops", { ops: [{ op: "addSlideWithLayout", target: { slide: 0 }, layoutPath }] });
  const drawn = cards({ x: 240, w: 300 }).map((op) => ({ ...op, kind: "roundRect" }));
  const ops = [...drawn, { op: "setFill", fill: "red" }].map((op) => ({ ...op, target: { slide: 1 } }));
  const planned = (await agent.call("apply_ops", { ops, dry_run: true })).json;
  expect(planned.plan).toEqual([0, 1, 2].map((at) => expect.stringMatching(`^\\[${at}\\] addElement`)));
  const { records, failures } = (await agent.call("apply_ops", { ops, isolation: "per_op" })).json;
  expect([records, failures]).toMatchObject([Array(3).fill({ op: "addElement" }), [{ index: 3 }]]);
});

test("text boxes that are added to a page with content keep the position and the colour that were sent", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const label = (text: string, color?: string) => ({
    op: "addElement",
    target: { slide: 0 },
    kind: "textbox",
    offset: { x: 20, y: 400, cx: 140, cy: 60 },
    paragraphs: [{ runs: [{ text, ...(color && { color }) }] }],
  });
  await agent.call("apply_ops", { ops: [label("Sent", "#3060A0"), label("Open")] });
  const [sent, open] = collectNodeInfos(snapshot().slides[0]!).slice(-2);
  expect([sent, open]).toMatchObject([
    { x: 20, y: 400, textColor: "#3060A0" },
    { x: 20, y: 400, textColor: "#FFFFFF" },
  ]);
});

test("white text stays white when the same call sets a dark background", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const paragraphs = [{ runs: [{ text: "Thanks", color: "#FFFFFF" }] }];
  const thanks = { op: "addElement", kind: "textbox", offset: { x: 300, y: 300, cx: 400, cy: 60 }, paragraphs };
  const ground = { op: "setBackground", kind: "solid", color: "#102030" };
  await agent.call("append_slide", { ops: [ground, title("End"), thanks] });
  expect(collectNodeInfos(snapshot().slides[1]!).at(-1)).toMatchObject({ text: "Thanks", textColor: "#FFFFFF" });
});

test("the answer to addBlankSlide says what the other pages have that the blank one lacks, and how to add it", async () => {
  const { agent } = await agentOn(DECK);
  const { json } = await agent.call("apply_ops", { ops: [{ op: "addBlankSlide", target: { slide: 0 } }] });
  expect(json.notices).toContainEqual(expect.stringMatching(/^Page 2 lacks .*: title\. append_slide/));
});

const summary = [
  title("Summary"),
  {
    op: "setText",
    target: { el: "@body" },
    paragraphs: ["Costs fell", "Sales rose"].map((text) => ({ runs: [{ text }] })),
  },
];

test("a new page gets the typed page number, the background and the whole chapter menu of the other pages", async () => {
  const chapters = ["Why", "How", "Results"];
  const background = `<p:bg><p:bgPr><a:blipFill><a:blip r:embed="rId2"/></a:blipFill></p:bgPr></p:bg>`;
  const page = (at: number) => [
    titled("Sales"),
    shapeXml({ id: 3, box: px(220, 150, 900, 300), paragraphs: words("Sales rose in all regions", "222222") }),
    shapeXml({ id: 4, box: px(560, 680, 160, 30), paragraphs: words(`Page ${at + 1}`, "777777", 1000) }),
    ...chapters.map((text, chapter) =>
      shapeXml({
        id: 10 + chapter,
        box: px(0, 200 + 60 * chapter, 160, 50),
        paragraphs: words(text, at === chapter ? "FFFFFF" : "204080", 1200),
        properties: at === chapter ? solidFillXml("204080") : "<a:noFill/>",
      }),
    ),
  ];
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const slides = chapters.map((_, at) => ({ shapes: page(at), background, rels }));
  const parts = { "ppt/media/image1.png": TINY_PNG };
  const { agent, snapshot } = await agentOn(buildDeck({ layouts: [{ shapes: places }], slides, parts }));
  await agent.call("append_slide", { ops: summary });
  const slide = snapshot().slides[3]!;
  expect(slide.background.kind).toBe("image");
  const texts = collectNodeInfos(slide).map(({ text }) => text);
  expect(texts).toEqual(expect.arrayContaining(["Page 4", ...chapters, "Costs fell\nSales rose"]));
});

test("a page that is added at the end gets the home button of the other pages, but not their next-page arrow", async () => {
  const way = (id: number, x: number, rel: string) =>
    shapeXml({ id, box: px(x, 650, 60, 40), properties: solidFillXml("204080") }).replace(
      /(<p:cNvPr [^>]*?)\/>/,
      `$1><a:hlinkClick r:id="${rel}" action="ppaction://hlinksldjump"/></p:cNvPr>`,
    );
  const to = (id: string, page: number) => ({ id, type: "slide", target: `slide${page}.xml` });
  const slides = [1, 2, 3, 4].map((page) => ({
    shapes: [titled("Sales"), body, way(8, 600, "rId8"), way(9, 700, "rId9")],
    rels: [to("rId8", 1), to("rId9", page === 4 ? 2 : page + 1)],
  }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides }));
  await agent.call("append_slide", { ops: summary });
  const xs = collectNodeInfos(snapshot().slides[4]!).map(({ x }) => x);
  expect([xs.includes(600), xs.includes(700)]).toEqual([true, false]);
});

test("a new page's body text begins below the title, also when the page before has its text below a picture", async () => {
  const picture = pictureXml("rId2", { id: 5, box: px(220, 140, 900, 320) });
  const caption = shapeXml({
    id: 3,
    box: px(220, 480, 900, 140),
    paragraphs: words("As in the years before", "222222"),
  });
  const heading = shapeXml({ id: 2, box: px(220, 40, 1000, 70), paragraphs: words("Sales", "1F3A5F", 2800) });
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const slides = [0, 1].map(() => ({ shapes: [heading, picture, caption], rels }));
  const { agent, snapshot } = await agentOn(buildDeck({ slides, parts: { "ppt/media/image1.png": TINY_PNG } }));
  await agent.call("append_slide", { ops: summary });
  expect(collectNodeInfos(snapshot().slides[2]!).find(({ text }) => text.startsWith("Costs"))?.y).toBeLessThan(200);
});

test("a new page after a dark one has text that can be read on its own light background", async () => {
  const dark = `<p:bg><p:bgPr>${solidFillXml("102030")}</p:bgPr></p:bg>`;
  const closing = shapeXml({
    id: 2,
    box: px(220, 300, 800, 100),
    paragraphs: words("One team, one plan, and a year to go", "FFFFFF"),
  });
  const layouts = [{ shapes: places }, {}];
  const { agent, snapshot } = await agentOn(
    buildDeck({
      layouts,
      slides: [{ shapes: [titled("Sales"), body] }, { shapes: closing, layout: 1, background: dark }],
    }),
  );
  const { json } = await agent.call("append_slide", { ops: summary });
  expect(json.layoutAudit).toContain("Passed");
  expect(collectNodeInfos(snapshot().slides[2]!).find(({ text }) => text.startsWith("Costs"))?.textColor).not.toBe(
    "#FFFFFF",
  );
});

test("a placeholder with nothing but an endParaRPr is empty, and a new chart takes its place", async () => {
  const ended = '<a:p><a:endParaRPr lang="zh-CN"/></a:p>';
  const vacant = shapeXml({ id: 3, placeholder: 'idx="1"', box: px(220, 150, 1000, 500), paragraphs: ended });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("Sales") + vacant] }));
  const series = [{ name: "Sales", values: [3, 5] }];
  await agent.call("add_chart_to_slide", { slideIndex: 0, chartKind: "bar", categories: ["East", "West"], series });
  expect(snapshot().slides[0]!.nodes.map(({ type }) => type)).toEqual(["shape", "chart"]);
});

test.each([
  ["placeholders", titled],
  ["text boxes", (text: string) => titled(text).replace(/<p:ph[^>]*>/, "")],
])("append_slide points out the subtitles below the other pages' titles, which are %s", async (_, heading) => {
  const line = (text: string) =>
    shapeXml({ id: 5, box: px(220, 112, 1000, 30), paragraphs: words(text, "777777", 1100) });
  const places = { layouts: [{ shapes: [titled("Title"), body] }] };
  const pages = ["Sales", "Costs", "Staff"].map((name) => heading(name) + line(`${name} in all regions`) + body);
  const { agent, snapshot } = await agentOn(buildDeck({ ...places, slides: pages }));
  const text = { op: "setText", target: { el: "@body" }, paragraphs: [{ runs: [{ text: "Open in May" }] }] };
  const { json } = await agent.call("append_slide", { ops: [title("Plan"), text] });
  expect(json.notices.join()).toContain("line below their title");
  const own = { op: "addElement", kind: "textbox", offset: { x: 222, y: 110, cx: 600, cy: 36 } };
  const said = { ...own, paragraphs: [{ runs: [{ text: "Until the spring", fontSize: 24 }] }] };
  await agent.call("apply_ops", { ops: [{ ...said, target: { slide: json.slideId } }] });
  const next = await agent.call("append_slide", { ops: [title("Next"), said, ...cards({ x: 240, w: 300 })] });
  expect(next.json.notices?.join() ?? "").not.toContain("line below their title");
  const lines = snapshot().slides.flatMap((slide) =>
    collectNodeInfos(slide).filter((info) => info.text === "Until the spring"),
  );
  const usual = { x: 220, y: 112, w: 1000, h: 30, fontSizePt: 11, textColor: "#777777" };
  expect(lines).toMatchObject([usual, usual]);
});

test.each([
  ["gets a caption with its unit", {}, ["Sales (€ m)"]],
  ["gets no caption when its legend shows the unit", { legendPos: "b" }, []],
])("a new chart %s", async (_, looks, expected) => {
  const { agent, snapshot } = await agentOn(DECK);
  const chart = { ...CHART, series: [{ name: "Sales (€ m)", values: [3, 5] }], ...looks };
  await agent.call("append_slide", { ops: [title("Sales rise"), chart] });
  const note = { op: "addElement", kind: "textbox", offset: { x: 240, y: 600, cx: 300, cy: 40 } };
  const noted = { ...note, paragraphs: [{ runs: [{ text: "Without the shops" }] }] };
  const offset = { x: 240, y: 400, cx: 600, cy: 200 };
  await agent.call("apply_ops", { ops: [noted, { ...chart, offset }].map((op) => ({ ...op, target: { slide: 0 } })) });
  for (const slide of snapshot().slides) {
    const infos = collectNodeInfos(slide);
    const captions = infos.filter(({ text, type }) => type !== "chart" && text.includes("€ m"));
    const plot = infos.find(({ type }) => type === "chart")!;
    expect(captions.map(({ text }) => text)).toEqual(expected);
    expect(captions.every(({ y, h }) => Math.abs(y + h - plot.y) <= 1)).toBe(true);
  }
});

const cardXml = (id: number, x: number, w: number, mark: string, fill = "F3F5F8") =>
  [
    painted(id, px(x, 180, w, 300), fill),
    shapeXml({ id: id + 1, box: px(x + 20, 200, 60, 60), paragraphs: words(mark, "E2725B", 2800) }),
    shapeXml({ id: id + 2, box: px(x + 20, 280, w - 40, 50), paragraphs: words("Trial day", "1F3A5F") }),
    shapeXml({ id: id + 3, box: px(x + 20, 340, w - 40, 60), paragraphs: words("With the team", "222222", 1400) }),
  ].join("");
const oneMore = (x: number, w: number) => ({
  op: "addElement",
  target: { slide: "s_1" },
  kind: "rect",
  offset: { x, y: 180, cx: w, cy: 300 },
  paragraphs: [{ runs: [{ text: "Contract" }] }, { runs: [{ text: "Within a week" }] }],
});

test("a card that is added to a row of numbered cards gets the next number, and one in a row with icons gets an icon", async () => {
  const row = (marks: string[]) =>
    titled("How we hire") + marks.map((mark, at) => cardXml(10 + 10 * at, 40 + 300 * at, 280, mark)).join("");
  const icon = (at: number) => pictureXml("rId2", { id: 50 + at, box: px(60 + 300 * at, 200, 60, 60) });
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const icons = { shapes: row(["", "", ""]) + [0, 1, 2].map(icon).join(""), rels };
  const parts = { "ppt/media/image1.png": TINY_PNG };
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [row(["01", "02", "03"]), icons], parts }));
  const ops = ["s_1", "s_2"].map((slide) => ({ ...oneMore(940, 280), target: { slide } }));
  const { notices } = (await agent.call("apply_ops", { ops })).json;
  const [numbered, pictured] = snapshot().slides.map((slide) => collectNodeInfos(slide).filter(({ x }) => x >= 940));
  expect(numbered?.find(({ text }) => text === "04")).toMatchObject({ x: 960, y: 200, textColor: "#E2725B" });
  expect(pictured?.find(({ type }) => type === "picture")).toMatchObject({ x: 960, y: 200, w: 60 });
  expect(notices).toEqual([0, 1].map((at) => expect.stringContaining(`ops[${at}] joined a row`)));
  // The words stand below the mark, as on the other cards.
  const tops = snapshot().slides.map(({ nodes }) =>
    nodes.flatMap((node) => {
      const words = layoutOf(node);
      const [line] = words?.lines ?? [];
      return line?.runs[0]?.text === "Contract" ? node.box.y + (words?.insets.t ?? 0) + line.top : [];
    }),
  );
  expect(tops.flat().every((top) => top > 270)).toBe(true);
});

test("an added card looks like the others in its row also when these are made narrower in the same call", async () => {
  const row = [0, 1, 2].map((at) =>
    shapeXml({
      id: 10 + at,
      box: px(40 + 400 * at, 180, 380, 300),
      paragraphs: words("Trial day with the team", "FFFFFF"),
      properties: solidFillXml("1F3A5F"),
    }),
  );
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [titled("How we hire") + row.join("")] }));
  const narrower = [0, 1, 2].map((at) => ({
    op: "setTransform",
    target: { slide: "s_1", el: `e_${10 + at}` },
    box: { x: 40 + 300 * at, y: 180, cx: 280, cy: 300 },
  }));
  await agent.call("apply_ops", { ops: [...narrower, oneMore(940, 280)] });
  expect(collectNodeInfos(snapshot().slides[0]!).at(-1)).toMatchObject({ fill: "#1F3A5F", textColor: "#FFFFFF" });
});
