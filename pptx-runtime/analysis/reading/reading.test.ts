import { expect, test } from "vitest";
import { solidFillXml, tableXml } from "../../testing/index.ts";
import {
  collectNodeInfos,
  directionNote,
  editable,
  formatNativeDeckOutline,
  formatSlideDump,
  type OutlineSlide,
  stateFontsToPx,
  stateGeometryToPx,
} from "../index.ts";
import { group, pageOf, panel, picture, text } from "../testing/pages.ts";

const EXAMPLE = [
  text(2, [64.4, 40.2, 1151.6, 80], "Quarterly results", { px: 40, color: "1f2937" }),
  group(
    7,
    [64, 160, 560, 400],
    panel(8, [64, 160, 560, 400], "F3F4F6", { stroke: "D1D5DB" }),
    text(
      9,
      [88, 184, 512, 120],
      [
        ["Revenue up 12%", { px: 24, color: "111827" }],
        ["Costs flat", { px: 18, color: "374151" }],
      ],
    ),
  ),
  picture(12, [680, 160, 536, 400]).replace("<a:xfrm>", '<a:xfrm rot="156000">'),
];

test("formatSlideDump lists each element with its position, size, colours and text", async () => {
  expect(formatSlideDump(await pageOf(EXAMPLE))).toBe(`Canvas 1280×720px
e_2 | text | pos(64,40) size 1152×80 font 40px | text#1F2937
Quarterly results
---
e_7 | group | pos(64,160) size 560×400 | (no text)
---
e_8 | shape | in group e_7 (directly editable) | pos(64,160) size 560×400 | fill#F3F4F6 stroke#D1D5DB | (no text)
---
e_9 | text | in group e_7 (directly editable) | pos(88,184) size 512×120 font 24px, 18px | text#111827
Revenue up 12%
Costs flat
---
e_12 | picture | pos(680,160) size 536×400 rotation 3° | (no text)
(picture colors not available)`);
  expect(formatSlideDump(await pageOf([]))).toBe("Canvas 1280×720px\n(no elements on this page)");
});

test("a page's dump tells how letters look now, in tables and shrunk texts as well", async () => {
  const shrunk = text(2, [0, 0, 600, 80], "Plan", { px: 40 }).replace(
    /<a:bodyPr([^>]*)\/>/,
    '<a:bodyPr$1><a:normAutofit fontScale="50000"/></a:bodyPr>',
  );
  const cells = tableXml(
    [
      ["Region", "Sales"],
      ["East", "7"],
    ],
    { id: 3 },
  )
    .replaceAll(/<a:rPr[^>]*\/>/g, '<a:rPr sz="1200"/>')
    .replace('<a:rPr sz="1200"/>', '<a:rPr sz="1500" b="1"/>');
  const title = text(4, [0, 300, 600, 80], "").replace("<p:nvPr/>", '<p:nvPr><p:ph type="title"/></p:nvPr>');
  const dump = formatSlideDump(await pageOf([shrunk, cells, title]));
  expect(dump).toContain("font 20px (set to 40px, shrunk to fit)");
  expect(dump).toMatch(/^e_3 \| table \| .* font 20px, 16px \| text#000000 \| first row text#000000 bold$/m);
  expect(dump).toContain("e_4 | text | title placeholder |");
});

test("a page's dump tells which words of a table have a colour of their own", async () => {
  const colors = { Done: "059669", Late: "DC2626", "1": "DC2626", Sum: "1D4ED8", "12": "1D4ED8", All: "1D4ED8" };
  const rows = [
    ["Task", "Hours", "State"],
    ["Roof", "7", "Done"],
    ["Door", "5", "Late"],
    ["Wall", "4", "Done"],
    ["Sum", "12", "All"],
  ];
  const table = Object.entries(colors).reduce(
    (xml, [word, color]) =>
      xml.replaceAll(new RegExp(`<a:rPr[^>]*/>(?=<a:t>${word}</a:t>)`, "g"), `<a:rPr>${solidFillXml(color)}</a:rPr>`),
    tableXml(rows, { id: 3 }),
  );
  const dump = formatSlideDump(await pageOf([table]));
  expect(dump).toContain('col 2: "Done" text#059669, "Late" text#DC2626, "All" text#1D4ED8\n');
  expect(dump).not.toMatch(/col [01]:/);
});

test("directionNote says that an Arabic deck is read from the right, and nothing of a mostly English one", async () => {
  const arabic = await pageOf([
    text(2, [0, 0, 600, 40], "العمل يسير وفق الخطة"),
    text(3, [0, 90, 600, 40], "KPI 2024"),
  ]);
  const page = await pageOf(EXAMPLE);
  expect([[arabic], [arabic, page], []].map(directionNote)).toEqual([
    expect.stringContaining("from the right"),
    undefined,
    undefined,
  ]);
});

test("collectNodeInfos joins wrapped lines, and gives a table's text row by row", async () => {
  const page = await pageOf([
    text(2, [0, 0, 90, 300], "one two three four\nfive"),
    tableXml(
      [
        ["a", "b"],
        ["c", "d"],
      ],
      { id: 3 },
    ),
  ]);
  expect(collectNodeInfos(page).map((info) => info.text)).toEqual(["one two three four\nfive", "a\tb\nc\td"]);
});

test("collectNodeInfos gives right-to-left text in reading order, also across wrapped lines", async () => {
  const words = "תוכנית העבודה לשנת 2026 עם Acme Cloud, ועוד מילים רבות";
  const [info] = collectNodeInfos(await pageOf([text(2, [100, 100, 220, 300], words, { px: 20 })]));
  expect(info?.text).toBe(words);
});

test("collectNodeInfos keeps the column of a cell after a merged one", async () => {
  const merged = tableXml([["a", "", "c"]], { id: 2 })
    .replace("<a:tc>", '<a:tc gridSpan="2">')
    .replace(/(<a:tc gridSpan.*?<\/a:tc>)<a:tc>/s, '$1<a:tc hMerge="1">');
  const [table] = collectNodeInfos(await pageOf([merged]));
  expect(table?.text).toBe("a\t\tc");
});

test("a SmartArt diagram can be edited as a whole, but its shapes can't", async () => {
  const box = [10, 10, 200, 100] as const;
  const grouped = await pageOf([group(2, box, text(3, box, "Step"))]);
  const page = { ...grouped, nodes: grouped.nodes.map((node) => ({ ...node, diagram: true })) };
  expect(collectNodeInfos(page).map(editable)).toEqual([true, false]);
  expect(formatSlideDump(page)).toContain("e_3 | text | part of a SmartArt diagram (read-only)");
});

test("the children of nested groups and of the layout's groups can't be edited", async () => {
  const box = [10, 10, 200, 100] as const;
  const page = await pageOf([group(2, box, group(3, box, panel(4, box)))], {
    layout: [group(20, box, text(21, box, "Logo"))],
  });
  expect(
    collectNodeInfos(page)
      .filter(editable)
      .map(({ id }) => id),
  ).toEqual(["e_2", "e_3"]);
  expect(formatSlideDump(page)).toContain("e_21 | text | layout decoration (read-only) |");
  expect(formatSlideDump(page)).toContain("e_4 | shape | nested in a sub-group (read-only;");
});

test("formatNativeDeckOutline lists a deck by page or by element, and cuts its text at maxChars", async () => {
  const slides = [await pageOf([]), await pageOf(EXAMPLE)];
  const deck = { revision: 12, sizeEmu: { cx: 12192000 }, slides, slideIds: ["s_1", "s_2"] };
  expect(
    formatNativeDeckOutline(deck, { detail: "compact", slides: [1, 5, 1] })
      .split("\n")
      .slice(0, -1),
  ).toEqual([
    "canvas 1280×720px",
    "revision 12 · 2 slides",
    "— P2 (index 1) | slideId s_2 | 5 elements | bg #FFFFFF | fills #F3F4F6 | txc #1F2937,#111827 | fonts 40,24px —",
    '  text "Quarterly results / Revenue up 12% Costs flat"',
    "— requested P6 (index 5) is unavailable; valid P1-P2 (internal indexes 0-1) —",
  ]);
  const groupedText =
    '\n  e_9 | text | box 88,184,512,120 | fit none | 24px | txc #111827 | group e_7 | "Revenue up 12% Costs flat"\n';
  expect(formatNativeDeckOutline(deck)).toContain(groupedText);
  const ofModel: OutlineSlide = { elements: [{ id: "e_7", type: "group", box: { x: 0, y: 0, cx: 0, cy: 0 } }] };
  expect(formatNativeDeckOutline({ ...deck, outlineSlides: [{ elements: [] }, ofModel] })).toContain(groupedText);

  const outline: OutlineSlide = {
    background: { type: "gradient", stops: 3 },
    elements: [
      {
        id: "sp_6",
        type: "shape",
        box: { x: 6477000, y: 1524000, cx: 5105400, cy: 3810000 },
        stroke: { fill: { type: "solid", color: "#D1D5DB" }, width: 12700 },
        text: {
          autofit: "shrink",
          fontScale: 0.9,
          paragraphs: [{ runs: [{ text: "Hi", fontSize: 30, color: "#1F2937" }] }],
        },
      },
    ],
  };
  expect(formatNativeDeckOutline({ ...deck, outlineSlides: [outline] })).toContain(
    'bg grad(3) —\n  sp_6 | shape | box 680,160,536,400 | fit shrink@90% | 40px | stroke #D1D5DB/1.3 | txc #1F2937 | "Hi"\n',
  );
  const cut = formatNativeDeckOutline(deck, { maxChars: 200 });
  expect(cut.length).toBeLessThanOrEqual(200);
  expect(cut).toMatch(/\S\n… outline truncated.*for more\.$/);
});

test("stateGeometryToPx and stateFontsToPx turn lengths and font sizes into pixels, and keep all else", () => {
  const state = [
    {
      transform: { offset: { x: 609600 }, rot: 5400000 },
      stroke: { width: 12700 },
      colWidths: [95250],
      runs: [{ fontSize: 30 }],
      none: null,
    },
  ];
  expect(stateGeometryToPx(stateFontsToPx(state, 9525), 9525)).toEqual([
    {
      transform: { offset: { x: 64 }, rot: 5400000 },
      stroke: { width: 1.3 },
      colWidths: [10],
      runs: [{ fontSize: 40 }],
      none: null,
    },
  ]);
});
