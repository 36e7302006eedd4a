import { expect, test } from "vitest";
import { solidFillXml, tableXml } from "../../testing/index.ts";
import { houseStyle, pagesWithPictureBackground, styleOnCard, templateArea } from "../index.ts";
import { inEmu, pageOf, pagesOf, panel, picture, text } from "../testing/pages.ts";

const FULL = [0, 0, 1280, 720] as const;
const WORDS = "Words on the page that go on for long enough to be its running text";
/** A gradient over the whole page. */
const gradient = (...[from, to]: [string, string]) =>
  panel(5, FULL, from).replace(
    solidFillXml(from),
    `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="${from}"/></a:gs><a:gs pos="100000"><a:srgbClr val="${to}"/></a:gs></a:gsLst><a:lin ang="5400000"/></a:gradFill>`,
  );
const styleOn = async (layout: readonly string[], color: string) =>
  houseStyle([await pageOf([text(2, [64, 200, 1100, 300], WORDS, { px: 24, color })], { layout })], 0);

test("new content is styled for the template's panel that it stands on, and not for the background behind that", async () => {
  const onPanel = await styleOn([panel(5, FULL, "333333"), panel(6, [40, 40, 1200, 600], "FFFFFF")], "222222");
  expect(onPanel).toMatchObject({ background: "#FFFFFF", paper: "#FFFFFF", detail: { color: "#222222" } });
  expect(styleOnCard(onPanel)).toBe(onPanel);
});

test.each([
  ["a dark picture", picture(5, FULL), "FFFFFF", { fill: "#1F2A44", text: "#FFFFFF" }, "#1F2A44"],
  ["a light picture", picture(5, FULL), "222222", { fill: "#FFFFFF", text: "#222222" }, "#FFFFFF"],
  ["an even dark gradient", gradient("0B1B3A", "13315C"), "FFFFFF", { fill: "#13315C", text: "#FFFFFF" }, undefined],
  ["a dark gradient", gradient("000000", "13315C"), "FFFFFF", { fill: "#13315C", text: "#FFFFFF" }, "#13315C"],
  ["a light gradient", gradient("FFFFFF", "BFD0E8"), "222222", { fill: "#FFFFFF", text: "#222222" }, "#FFFFFF"],
])("on %s, new charts and tables get a similarly dark or light background", async (_, ground, color, body, card) => {
  const page = await pageOf([text(2, [64, 200, 1100, 300], WORDS, { px: 24, color })], { layout: [ground] });
  const colors = new Map([
    ["bg1", "#FFFFFF"],
    ["tx2", "#1F2A44"],
  ]);
  const style = houseStyle([page], 0, { colors });
  expect([style.table.body, styleOnCard(style).card?.fill]).toEqual([body, card]);
  expect(styleOnCard(style).detail.color).toBe(`#${color}`);
});

test.each(["FFFFFF", "CCCCCC"])(
  "new text on a mid-blue background is white, though black has more contrast, where the page's text is %s",
  async (color) => {
    const { detail, table } = await styleOn([panel(5, FULL, "1F84C0")], color);
    expect([detail.color, table.body.text]).toEqual(["#FFFFFF", "#FFFFFF"]);
  },
);

test("new text on a page that has only emphasised text gets the deck's usual text colour", async () => {
  const words = "What becomes of the old telephones in your drawer?";
  const pages = ["222222", "222222", "C2410C"].map((color) => [text(2, [60, 60, 900, 200], words, { color })]);
  const { detail, table } = houseStyle(await pagesOf(...pages), 2);
  expect([detail.color, table.body.text]).toEqual(["#222222", "#222222"]);
  const { detail: ofOrangeDeck } = houseStyle(await pagesOf(pages[2]!, pages[2]!), 1);
  expect(ofOrangeDeck.color).toBe("#C2410C");
});

test("new text on a page of coloured headings gets the colour of the small texts below them", async () => {
  const title = text(2, [60, 40, 1100, 60], "Four steps", { px: 48, color: "0393E4" });
  const steps = [0, 1, 2].flatMap((at) => [
    text(3 + at, [60 + 300 * at, 200, 250, 30], "January", { px: 24, color: "0393E4" }),
    text(6 + at, [60 + 300 * at, 240, 250, 60], "New contract for power", { px: 16 }),
  ]);
  const prose = text(3, [60, 200, 600, 200], WORDS, { px: 28 });
  const pages = await pagesOf([title, ...steps], [title, ...steps], [title, ...steps], [title, prose]);
  expect(houseStyle(pages, 0).detail.color).toBe("#222222");
});

test("a deck's accent is a colour that recurs on its pages, such as a red line's, and not that of one page's cards", async () => {
  const title = [panel(2, [60, 40, 80, 5], "9C2F2F"), text(3, [60, 60, 900, 60], "Sales", { px: 40 })];
  const label = text(4, [60, 10, 900, 20], "Trends", { color: "9C2F2F" });
  const cards = [5, 6, 7, 8].map((id) => panel(id, [300 * (id - 5), 200, 280, 300], "1E88E5"));
  const slides = await pagesOf(
    [...title, label],
    [...title, ...cards],
    [text(3, [60, 60, 900, 60], "Costs", { px: 40 })],
  );
  expect([0, 2].map((at) => houseStyle(slides, at).accent)).toEqual(["#9C2F2F", "#9C2F2F"]);
});

test("on an evenly coloured picture, new charts get no background, and new tables one in the picture's colours", async () => {
  const page = await pageOf([picture(5, FULL), text(2, [64, 200, 1100, 300], WORDS, { px: 24 })]);
  const parchment = Array.from({ length: 18 }, (_, row) =>
    Array.from({ length: 32 }, () => (row ? "#E0C090" : "#B03030")),
  );
  const colors = new Map([["accent1", "#4F81BD"]]);
  const style = houseStyle([page], 0, { colors, pictureColors: () => parchment });
  expect(styleOnCard(style).card).toBeUndefined();
  expect(style).toMatchObject({ background: "#E0C090", accent: "#B03030", table: { body: { fill: "#F1E3CD" } } });
});

test("the colour of new text isn't taken from a title in a text box or from a footnote", async () => {
  const title = text(2, [60, 40, 1100, 60], "Sales by region", { px: 40, color: "0393E4" });
  const note = text(3, [60, 600, 1100, 30], `Source: ${WORDS}`, { px: 12, color: "7F7F7F" });
  const pages = await pagesOf([title, note], [title, text(3, [60, 160, 1100, 400], WORDS, { px: 24 })]);
  expect(houseStyle(pages, 0).detail.color).toBe("#222222");
});

test("the size of new body text isn't taken from a page that has only a title", async () => {
  const title = text(2, [60, 40, 1100, 60], WORDS, { px: 52 }).replace(
    "<p:nvPr/>",
    '<p:nvPr><p:ph type="title"/></p:nvPr>',
  );
  expect(houseStyle([await pageOf([title])], 0).bodyPt).toBeLessThan(20);
});

test("an address at the foot of each page isn't running text, however long it is", async () => {
  const foot = text(3, [60, 660, 1100, 26], WORDS, { px: 12 });
  const pages = await pagesOf([text(2, [60, 40, 1100, 60], "Sales", { px: 40 }), foot], [foot]);
  expect(houseStyle(pages, 0).bodyPt).toBe(18);
});

test("new body text is smaller than the title placeholder above it", async () => {
  const title = text(2, [60, 40, 600, 60], "Sales", { px: 36 }).replace(
    "<p:nvPr/>",
    '<p:nvPr><p:ph type="title"/></p:nvPr>',
  );
  expect(houseStyle([await pageOf([title])], 0, { textPt: 28 }).bodyPt).toBe(19);
});

test.each([
  ["with its font size, but without the bold of its numbers", 3, { fontSize: 18 }],
  ["but without the font size of a crowded one", 14, { fontSize: undefined }],
])("a new table looks like the deck's own, %s", async (_, rows, expected) => {
  const cells = [["Step", "Time"], ...Array.from({ length: rows }, (_, at) => [`Part ${at}`, `${at}.5 months`])];
  const bold = (words: string) => new RegExp(`<a:rPr([^>]*)/>(?=<a:t>${words})`, "g");
  const table = tableXml(cells, { id: 3, box: inEmu([60, 100, 1000, 500]) })
    .replaceAll("<a:r><a:t>", "<a:r><a:rPr/><a:t>")
    .replace(bold("(?:Step|Time|\\d)"), '<a:rPr$1 b="1"/>');
  const { table: look } = houseStyle([await pageOf([table])], 0);
  expect({ header: look.header.isBold, body: look.body.isBold, fontSize: look.fontSize }).toEqual({
    header: true,
    body: false,
    ...expected,
  });
});

test("a new table is a plain grid like the deck's own, without the fill of a highlighted row", async () => {
  const cells = ["Step", "Plan", "Build", "Sell", "Repair"].map((name, at) => [name, `${at} months`]);
  const sides = ["L", "R", "T", "B"].map((side) => `<a:ln${side} w="12700">${solidFillXml("000000")}</a:ln${side}>`);
  const lined = tableXml(cells, { id: 3, box: inEmu([60, 100, 1000, 500]) }).replace(
    /<a:tcPr\/>/g,
    `<a:tcPr>${sides.join("")}</a:tcPr>`,
  );
  const rows = lined.split("<a:tr ");
  const table = rows
    .with(3, (rows[3] ?? "").replaceAll("</a:tcPr>", `${solidFillXml("FF0000")}</a:tcPr>`))
    .join("<a:tr ");
  const { table: look } = houseStyle([await pageOf([table])], 0);
  const plain = { fill: "#FFFFFF", text: "#000000", isBold: false };
  expect(look).toMatchObject({ header: plain, body: plain, lines: { color: "#000000", mode: "all" } });
  expect(look.band).toBeUndefined();
});

test("a new table's text can be read on white and on a dark picture, though that of the deck's own table is white", async () => {
  const cells = [
    ["Step", "Time"],
    ["Plan", "4 months"],
  ];
  const white = (xml: string, words: string) =>
    xml.replace(`<a:r><a:t>${words}`, `<a:r><a:rPr>${solidFillXml("FFFFFF")}</a:rPr><a:t>${words}`);
  const table = ["Plan", "4 months"].reduce(white, tableXml(cells, { id: 3, box: inEmu([60, 100, 1000, 500]) }));
  const bold = table
    .replace("<a:r><a:t>Step", '<a:r><a:rPr b="1"/><a:t>Step')
    .replace("<a:r><a:t>Time", '<a:r><a:rPr b="1"/><a:t>Time');
  const { table: look } = houseStyle([await pageOf([bold])], 0);
  expect(look).toMatchObject({ header: { isBold: true }, body: { fill: "#FFFFFF", text: "#000000" } });
  const onPicture = await pageOf([picture(5, FULL), bold]);
  const { table: dark } = houseStyle([onPicture], 0, { pictureColors: () => [["#1B4A5C"]] });
  expect(dark.body).toMatchObject({ fill: "#1B4A5C", text: "#FFFFFF" });
});

test("new content on a page-sized panel is styled for the panel's colour, and keeps the deck's margins on it", async () => {
  const frame = [panel(2, FULL, "F7B801"), panel(3, [40, 40, 1200, 640], "FFFFFF")];
  const title = text(4, [60, 60, 1160, 60], "Title", { px: 36 });
  const body = text(5, [100, 160, 1080, 480], WORDS, { px: 24 });
  const slides = await pagesOf([...frame, title, body], [...frame, title]);
  expect(houseStyle(slides, 1)).toMatchObject({ background: "#FFFFFF", table: { body: { fill: "#FFFFFF" } } });
  const area = templateArea([], undefined, { cx: 1280, cy: 720 }, slides[1], slides);
  expect(area).toEqual({ x: 100 / 1280, y: 160 / 720, w: 1080 / 1280, h: 480 / 720 });
});

test("pagesWithPictureBackground lists pages with a picture across their full width, but not with a smaller photo", async () => {
  const bar = picture(2, [0, 0, 1280, 90]);
  expect(pagesWithPictureBackground(await pagesOf([bar], [picture(2, [700, 100, 500, 500])], [bar]))).toEqual([0, 2]);
});
