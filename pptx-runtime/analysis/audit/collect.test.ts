import { expect, test } from "vitest";
import { openPptx } from "../../file/index.ts";
import { applyOps } from "../../ops/testing/apply-ops.ts";
import type { RenderSlide } from "../../render/index.ts";
import { corpusDecks, tableXml } from "../../testing/index.ts";
import {
  auditSlideLayout,
  diffAuditIssues,
  formatLayoutDensity,
  formatSlideDump,
  renderPageMarkdown,
} from "../index.ts";
import { deckOf, group, InkedMetrics, inEmu, pageOf, panel, picture, rendered, text } from "../testing/pages.ts";

const WORDS = "Revenue grew in every region";
const line = (id: number, x: number, y: number, look = {}) => text(id, [x, y, 400, 60], WORDS, look);
const highlighted = (shape: string, color: string) =>
  shape.replaceAll("</a:rPr>", `<a:highlight><a:srgbClr val="${color}"/></a:highlight></a:rPr>`);
const onItsSide = (shape: string) => shape.replace("<a:xfrm>", '<a:xfrm rot="5400000">');
const styledTable = (styleId: string) =>
  tableXml([["a"]], { id: 2 }).replace("<a:tblPr/>", `<a:tblPr><a:tableStyleId>${styleId}</a:tableStyleId></a:tblPr>`);

const FREEFORM = panel(2, [0, 0, 600, 300], "202020").replace(
  /<a:prstGeom.*<\/a:prstGeom>/,
  '<a:custGeom><a:pathLst><a:path w="9" h="9"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="9" y="9"/></a:lnTo><a:lnTo><a:pt x="0" y="9"/></a:lnTo><a:close/></a:path></a:pathLst></a:custGeom>',
);

const CARD = text(2, [100, 100, 300, 200], "Revenue", { fill: "DDEEFF" });

const PLANTED: [string, string[], ...RegExp[]][] = [
  ["a tidy page", [line(2, 64, 40), panel(3, [64, 160, 500, 300]), line(4, 88, 184), picture(5, [680, 160, 536, 400])]],
  ["8 px past the page's edge", [panel(2, [-8, 100, 100, 50])]],
  [
    "9 px past the page's edge",
    [panel(2, [-9, 100, 100, 50])],
    /^\[minor] Out of bounds: e_2\(shape\) 9px past the left edge$/,
  ],
  [
    "a shape past two edges of the page",
    [panel(2, [1210, 720, 100, 50])],
    /^Out of bounds: e_2\(shape\) 30px past the right edge, 50px past the bottom edge$/,
  ],
  [
    "a grouped shape past the page's edge",
    [group(2, [1300, 0, 90, 90], panel(3, [1300, 0, 50, 50]))],
    /e_2\(group\) 110px/,
    /e_3\(shape\) \[in group e_2] 70px/,
  ],
  [
    "text in a frame without height",
    [text(2, [10, 10, 300, 0.4], "Hi")],
    /^Collapsed: e_2"Hi" carries text in a 300×0px box/,
    /^Text overflow/,
  ],
  [
    "more text than its frame holds",
    [text(2, [10, 10, 300, 30], "a\nb\nc")],
    /^Text overflow: e_2"a b c" laid-out text runs \d+px past the bottom edge of its content box$/,
  ],
  [
    "a Chinese title whose frame is as high as its type",
    [text(2, [10, 10, 600, 46], "程序员经常重构吗？", { px: 43 })],
  ],
  [
    "a frame narrower than a word",
    [
      text(2, [10, 10, 120, 200], "Our Arbeitsbedingungen"),
      text(3, [200, 10, 120, 200], "Our working-conditions 工作条件"),
    ],
    /^Broken word: e_2".*" is too narrow for "Arbeitsbedingungen"/,
  ],
  [
    "frames narrower than a figure",
    [
      text(2, [10, 10, 120, 200], "$18.4M", { px: 50 }),
      text(3, [200, 10, 120, 200], "同比12,450万", { px: 50 }),
      text(4, [400, 10, 120, 200], "营收增长了12%，达到5亿", { px: 30 }),
      text(5, [600, 10, 120, 200], "12.84 亿元", { px: 30 }),
    ],
    /^Broken word: e_2".*" is too narrow for "\$18\.4M"/,
    /^Broken word: e_3".*" is too narrow for "12,450"/,
    /^Broken word: e_5".*" is too narrow for "12\.84 亿元"/,
  ],
  [
    "a table column narrower than its word",
    [tableXml([["Growth", "b"]], { id: 2, box: inEmu([10, 10, 80, 60]) })],
    /^Broken word: e_2\(table\) is too narrow/,
  ],
  [
    "an unwrapped line longer than its frame",
    [text(2, [10, 10, 100, 40], WORDS, { body: 'wrap="none"' })],
    /e_2"Revenue grew in ev…" laid-out text runs \d+px past the right edge/,
  ],
  [
    "a long title in a turned frame that stood out of the page all along",
    [
      text(2, [0, 10, 1280, 50], `${WORDS} ${WORDS} ${WORDS}`, { px: 32 }).replace(
        "<a:xfrm>",
        '<a:xfrm rot="-600000">',
      ),
    ],
    /^Words off the page: e_2.* past the top edge and is cut off there; shorten/,
  ],
  [
    "turned text that runs out of its frame",
    [
      text(2, [10, 660, 300, 20], "a\nb\nc\nd").replace("<a:xfrm>", '<a:xfrm rot="60000">'),
      picture(3, [10, 685, 300, 30]),
    ],
    /^Words off the page: e_2"a b c d" text runs 30px past the bottom edge and is cut off there; shorten/,
    /runs \d+px past its box and collides with e_3\(picture\)$/,
    /past its box and \d+px past the bottom edge of the slide$/,
  ],
  [
    "more columns of vertical text than a frame holds",
    [text(2, [10, 10, 60, 100], "市场与竞争分析".repeat(4), { body: 'vert="eaVert"' })],
    /^Text overflow: e_2".*" columns run \d+px past the sides of its box$/,
  ],
  [
    "a turned number in a frame that is narrower than its insets",
    [
      text(2, [300, 300, 10, 60], "1")
        .replace("<a:xfrm>", '<a:xfrm rot="2700000">')
        .replace('lIns="0"', 'lIns="182880"'),
    ],
  ],
  ["text on text", [line(2, 100, 100), line(3, 150, 110)], /^Overlap: e_2".*" and e_3".*" intersect by 350×50px$/],
  [
    "a card in the empty part of a text's frame",
    [text(2, [100, 100, 600, 400], WORDS), text(3, [350, 300, 300, 100], "Decision\n15 May", { fill: "DDEEFF" })],
    /^\[minor] Overlap: .* box edges overlap by 300×100px/,
  ],
  [
    "a card on a text's words",
    [text(2, [100, 100, 600, 400], WORDS), text(3, [150, 105, 300, 100], "Decision\n15 May", { fill: "DDEEFF" })],
    /^Overlap: .* intersect by 300×100px$/,
  ],
  ["two pictures", [picture(2, [0, 0, 300, 300]), picture(3, [50, 50, 300, 300])]],
  ["text on a picture", [picture(2, [0, 0, 600, 300]), line(3, 50, 50)]],
  [
    "a picture on text",
    [line(2, 50, 50), picture(3, [0, 0, 600, 300])],
    /^Overlap: .* and e_3\(picture\) intersect by 400×60px$/,
  ],
  ["text beside a picture on its side", [line(2, 0, 300), onItsSide(picture(3, [200, 280, 600, 100]))]],
  [
    "text under a picture on its side",
    [line(2, 300, 500), onItsSide(picture(3, [200, 250, 600, 200]))],
    /^Overlap: .* and e_3\(picture\) intersect by 200×60px$/,
    /text runs across e_3/,
  ],
  ["labels whose words stay apart", [text(2, [0, 0, 200, 28], "Q1"), text(3, [120, 0, 200, 28], "Q2")]],
  [
    "labels whose words meet",
    [text(2, [0, 0, 300, 28], WORDS), text(3, [200, 0, 300, 28], "Q2")],
    /positioned text bounds intersect by/,
  ],
  ["two crossing panels", [panel(2, [0, 0, 200, 100]), panel(3, [190, 50, 200, 100])], /panels intersect by 10×50px$/],
  ["a strip on a card's upper edge", [panel(2, [0, 100, 400, 300]), panel(3, [-4, 60, 300, 80])]],
  ["a badge on a card's corner", [CARD, text(3, [380, 80, 44, 44], "New", { fill: "C00000" })]],
  [
    "a text and an icon on a card with a heading",
    [CARD, text(3, [120, 200, 260, 60], WORDS), picture(4, [330, 265, 32, 32])],
  ],
  [
    "arrows that interlock",
    [
      panel(2, [0, 0, 300, 100], "E5E7EB", { preset: "chevron" }),
      panel(3, [260, 0, 300, 100], "CCCCCC", { preset: "chevron" }),
    ],
  ],
  [
    "a badge on a card's words",
    [CARD, text(3, [130, 95, 44, 44], "New", { fill: "C00000" })],
    /^Overlap: e_2"Revenue" and e_3"New" intersect by 44×39px$/,
  ],
  [
    "cards that collide",
    [CARD, text(3, [350, 100, 300, 200], "\nCosts", { fill: "DDEEFF" })],
    /^Overlap: .* intersect by 50×200px$/,
  ],
  ["a panel inside another", [panel(2, [0, 0, 600, 400]), panel(3, [50, 50, 200, 100])]],
  [
    "text under a panel",
    [line(2, 100, 100), panel(3, [90, 90, 500, 200])],
    /^Covered: .* under filled e_3\(shape\) \(100% of its glyph samples\)$/,
  ],
  ["text under a half-transparent panel", [line(2, 100, 100), panel(3, [90, 90, 500, 200], "E5E7EB80")]],
  [
    "text across an outline",
    [panel(2, [0, 0, 230, 300]), line(3, 100, 100)],
    /^\[minor] Outline crossing: .* \(\d\d% of its glyph samples inside\)$/,
  ],
  [
    "a title that runs onto the line below it",
    [line(2, 100, 100), panel(3, [100, 112, 900, 1])],
    /^Overlap: e_2".*" text is crossed by the line e_3\(shape\)$/,
  ],
  [
    "a title whose second line is below its line",
    [text(2, [100, 100, 200, 60], WORDS), panel(3, [100, 123, 900, 1])],
    /^Overlap: e_2".*" text is crossed by the line e_3\(shape\)$/,
  ],
  ["a line between heading and text", [text(2, [100, 100, 400, 60], "Heading\nText"), panel(3, [100, 123, 900, 1])]],
  [
    "words that run across a picture",
    [picture(2, [200, 90, 300, 100]), line(3, 100, 100)],
    /^Overlap: e_3".*" text runs across e_2\(picture\)$/,
  ],
  ["a title right above its line", [line(2, 100, 100), panel(3, [100, 126, 900, 1])]],
  ["a line under a label with a ground", [panel(2, [0, 112, 900, 1]), line(3, 100, 100, { fill: "FFFFFF" })]],
  [
    "words that hang out of their card, onto others",
    [panel(2, [0, 0, 300, 100]), text(3, [10, 60, 280, 30], "a\nb\nc"), text(4, [0, 100, 300, 30], "Next")],
    /^Text overflow: e_3"a b c" laid-out text runs/,
    /^Text overflow: e_3"a b c" text runs \d+px past the bottom of e_2\(shape\)$/,
    /^Overlap: e_3"a b c" text lies on that of e_4"Next"$/,
    /Outline crossing/,
  ],
  [
    "text beside an ellipse, in its box",
    [panel(2, [0, 0, 600, 600], "222222", { preset: "ellipse" }), text(3, [2, 2, 60, 30], "Note")],
  ],
  ["a panel that sticks out 10 px from the panel below it", [panel(2, [0, 0, 400, 300]), panel(3, [310, 20, 100, 50])]],
  [
    "a panel that sticks out 11 px from the panel below it",
    [panel(2, [0, 0, 400, 300]), panel(3, [311, 20, 100, 50])],
    /^\[minor] Shape escape: e_3\(shape\) extends 11px past the right edge of its container e_2/,
  ],
  [
    "white text on white",
    [line(2, 0, 0, { color: "FFFFFF" })],
    /^Low contrast: .*" text is drawn #FFFFFF on #FFFFFF beneath it, contrast 1\.0:1$/,
  ],
  ["white text on its own dark fill", [line(2, 0, 0, { color: "FFFFFF", fill: "102030" })]],
  ["white text on a dark highlight", [highlighted(line(2, 0, 0, { color: "FFFFFF" }), "0D84A1")]],
  ["dark text on a dark highlight", [highlighted(line(2, 0, 0), "202020")], /#222222 on #202020 beneath it/],
  [
    "white text on a dark panel that is turned on its side",
    [onItsSide(panel(2, [200, 300, 400, 100], "202020")), text(3, [355, 160, 90, 30], "Hi", { color: "FFFFFF" })],
  ],
  ["dark text beside a dark freeform, within its bounding box", [FREEFORM, text(3, [300, 10, 200, 30], "Note")]],
  ["white text on a picture", [picture(2, [0, 0, 600, 300]), line(3, 50, 50, { color: "FFFFFF" })]],
  [
    "grey text on a half-transparent black panel",
    [panel(2, [0, 0, 600, 300], "00000080"), line(3, 50, 50, { color: "808080" })],
    /#808080 on #7F7F7F/,
  ],
  [
    "dark text partly on a dark panel",
    [panel(2, [0, 0, 200, 300], "202020"), line(3, 100, 100)],
    /^Low contrast: .* text \(x 1\d\d–\d+\) is drawn/,
    /Outline crossing/,
  ],
  [
    "a line at the top of a tall card",
    [panel(2, [0, 0, 400, 300]), text(3, [10, 10, 380, 280], "Hi")],
    /^Top-anchored text: .* leaving 26\dpx empty/,
  ],
  [
    "a line below its card's heading",
    [panel(2, [0, 0, 400, 300]), text(3, [10, 10, 380, 40], "Plan"), text(4, [10, 60, 380, 230], "Hi")],
  ],
  ["a themed table", [styledTable("{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}")], /^\[warning] Table e_2 uses/],
  ["an unstyled table", [styledTable("{2d5abb26-0587-4c30-8999-92f81fd0307c}")]],
];

test.each(PLANTED)("layout audit: %s", async (_, shapes, ...findings) => {
  const found = auditSlideLayout(await pageOf(shapes));
  expect(found).toEqual(findings.map((finding) => expect.stringMatching(finding)));
  // If there were issues that can't be compared, the result would be inconclusive after each later edit of the page.
  expect(diffAuditIssues(found, found).uncompared).toEqual([]);
});

test.each<(typeof PLANTED)[number]>([
  [
    "only the texts' frames overlap",
    [line(2, 100, 100), line(3, 100, 140)],
    /^\[minor] Overlap: .* box edges overlap by 400×20px but the certified/,
  ],
  ["the glyphs of two texts overlap", [line(2, 100, 100), line(3, 100, 105)], /^Overlap: .* intersect by 400×55px$/],
  [
    "the glyphs of two texts overlap outside their frames",
    [text(2, [0, 0, 300, 30], "aaa\nbbb\nccc"), line(3, 0, 48)],
    /text ink runs \d+px past the bottom/,
    /text ink intersect outside their frames$/,
  ],
  [
    "the glyphs of a text reach a picture",
    [text(2, [0, 0, 300, 30], "aaa\nbbb\nccc"), picture(3, [0, 40, 99, 99])],
    /text ink runs/,
    /"aaa bbb ccc"'s out-of-frame text ink intersects e_3/,
  ],
])("layout audit with exact glyph bounds: %s", async (_, shapes, ...findings) => {
  const page = await pageOf(shapes, { metrics: new InkedMetrics() });
  expect(auditSlideLayout(page)).toEqual(findings.map((finding) => expect.stringMatching(finding)));
});

test("the layout audit reports no shape of the layout itself, but measures a text's contrast to it", async () => {
  const layout = [panel(20, [-200, 0, 900, 200], "102030")];
  expect(auditSlideLayout(await pageOf([line(2, 50, 50, { color: "FFFFFF" })], { layout }))).toEqual([]);
  expect(auditSlideLayout(await pageOf([line(2, 50, 50)], { layout }))).toEqual([
    expect.stringContaining("#222222 on #102030"),
  ]);
});

const BARS = [
  panel(20, [0, 0, 1280, 720], "F8F8F8"),
  panel(21, [0, 660, 1280, 60], "102030"),
  panel(22, [64, 100, 300, 2], "102030"),
  panel(23, [1150, 20, 90, 50], "C00000"),
];
test.each<[string, string, ...RegExp[]]>([
  ["a card clear of them", panel(2, [64, 160, 500, 490])],
  [
    "a card down to the footer's bar",
    panel(2, [64, 160, 500, 530]),
    /^Covered: e_2\(shape\) hides 500×30px of the template's own shape at x 0–1280, y 660–720$/,
  ],
  ["a card over a rule", panel(2, [64, 80, 500, 300]), /^Covered: e_2\(shape\) hides 300×2px/],
  ["a table over the logo", tableXml([["a"]], { id: 2, box: inEmu([900, 30, 300, 200]) }), /e_2.* hides 50×40px/],
  ["a tag over the logo, at the page's edge", panel(2, [1100, 10, 180, 60]), /e_2.* hides 90×50px/],
  ["a badge on a rule", panel(2, [100, 90, 20, 20])],
  ["a tag on a bar", panel(2, [100, 670, 200, 40])],
  ["a picture to the page's edges", picture(2, [640, 0, 640, 720])],
  ["a frame without a ground", line(2, 64, 640)],
])("layout audit beside the template's bars, rule and logo: %s", async (_, shape, ...findings) => {
  const page = await pageOf([shape], { layout: BARS });
  expect(auditSlideLayout(page)).toEqual(findings.map((finding) => expect.stringMatching(finding)));
});

test.each<[string, string, ...RegExp[]]>([
  ["words above it", text(2, [64, 640, 300, 24], "Learn")],
  ["words on it", text(2, [64, 680, 300, 24], "Learn"), /^Covered: e_2"Learn" lies on .* "Star Schools" at y 6\d\d/],
  [
    "a circle on its end",
    panel(2, [140, 660, 50, 50], "0F766E", { preset: "ellipse" }),
    /^Covered: e_2\(shape\) lies on/,
  ],
  ["a band that hides it", panel(2, [0, 600, 1280, 120])],
])("layout audit beside the template's words at the foot of the page: %s", async (_, shape, ...findings) => {
  const page = await pageOf([shape], { layout: [text(20, [64, 680, 500, 24], "Star Schools")] });
  expect(auditSlideLayout(page)).toEqual(findings.map((finding) => expect.stringMatching(finding)));
});

test("the layout audit reports a card that covers half of the template's side bar", async () => {
  const page = await pageOf([panel(2, [100, 200, 500, 300])], { layout: [panel(24, [0, 0, 170, 720], "102030")] });
  expect(auditSlideLayout(page)).toEqual([expect.stringMatching(/^Covered: e_2\(shape\) hides 70×300px/)]);
});

test("the layout audit reports overlapping chart labels in a small frame, and none in a large one", async () => {
  const categories = Array.from({ length: 9 }, (_, index) => `C${index}`);
  const findingsAt = async (width: number) => {
    const [x, y, cx, cy] = inEmu([0, 0, width, 500]);
    const series = [{ name: "S", values: categories.map(() => 1234567) }];
    const op = {
      op: "addChart",
      target: { slide: 0 },
      kind: "bar",
      categories,
      series,
      dataLabels: true,
      offset: { x, y, cx, cy },
    };
    return auditSlideLayout(rendered((await applyOps(deckOf([[]]), op)).opened)[0]!);
  };
  expect(await findingsAt(1200)).toEqual([]);
  expect(await findingsAt(300)).toEqual([
    expect.stringMatching(/^\[minor] Chart crowding: .* at 300×500px: .* overlap ~\d+px; \+\d+ more$/),
  ]);
});

test("the layout audit reports chart text with too little contrast to the page", async () => {
  const [x, y, cx, cy] = inEmu([100, 100, 800, 500]);
  const findingsIn = async (textColor: string) => {
    const series = [{ name: "S", values: [3, 5] }];
    const chart = {
      op: "addChart",
      target: { slide: 0 },
      kind: "bar",
      categories: ["East", "West"],
      series,
      textColor,
    };
    const deck = deckOf([[panel(2, [0, 0, 1280, 720], "101820")]]);
    return auditSlideLayout(rendered((await applyOps(deck, { ...chart, offset: { x, y, cx, cy } })).opened)[0]!);
  };
  expect(await findingsIn("#FFFFFF")).toEqual([]);
  expect(await findingsIn("#181818")).toEqual([
    expect.stringMatching(/^Low contrast: e_\d+\(chart\) text is drawn #181818/),
  ]);
});

test("the contrast of a line chart's text is measured to what is behind the chart, and not to its lines", async () => {
  const [x, y, cx, cy] = inEmu([100, 100, 800, 500]);
  const series = [{ name: "S", values: [3, 5, 4] }];
  const look = { textColor: "#FFFFFF", seriesColors: ["#FFFFFF"], dataLabels: true, offset: { x, y, cx, cy } };
  const chart = { op: "addChart", target: { slide: 0 }, kind: "line", categories: ["a", "b", "c"], series, ...look };
  const { opened } = await applyOps(deckOf([[picture(2, [0, 0, 1280, 720])]]), chart);
  const paint = ({ nodes }: RenderSlide, width: number) => {
    const drawn = nodes.some((node) => node.type === "chart" && node.labels.length + node.polylines.length > 0);
    const height = Math.round((width * 9) / 16);
    const rgba = new Uint8ClampedArray(4 * width * height).map((_, at) => (at % 4 === 3 || drawn ? 255 : 45));
    return { width, height, rgba };
  };
  expect(auditSlideLayout(rendered(opened)[0]!, { paint }).filter((issue) => issue.includes("contrast"))).toEqual([]);
});

test.each([
  ["stacked bars", "barStacked"],
  ["an area chart", "area"],
])("the contrast of data labels on %s is measured to the colour that is painted there", async (_, kind) => {
  const [x, y, cx, cy] = inEmu([100, 100, 800, 500]);
  const series = [{ name: "S", values: [3, 5, 4] }];
  const look = { seriesColors: ["#14213D"], dataLabels: true, offset: { x, y, cx, cy } };
  const chart = { op: "addChart", target: { slide: 0 }, kind, categories: ["a", "b", "c"], series, ...look };
  const { opened } = await applyOps(deckOf([[]]), chart);
  const findingsOn = (level: number) => {
    const rgba = new Uint8ClampedArray(4 * 480 * 270).map((_, at) => (at % 4 === 3 ? 255 : level));
    return auditSlideLayout(rendered(opened)[0]!, { paint: () => ({ width: 480, height: 270, rgba }) });
  };
  expect(findingsOn(45)).toEqual([]);
  expect(findingsOn(240)).toEqual([expect.stringMatching(/^Low contrast: e_\d+\(chart\) text/)]);
});

test("the layout audit reports data labels of neighbouring bars that overlap by half a line's height", async () => {
  const [x, y, cx, cy] = inEmu([0, 0, 500, 400]);
  const values = [12680, 13240, 13800];
  const series = values.map((value) => ({ name: `${value}`, values: [value, value, value] }));
  const op = { op: "addChart", target: { slide: 0 }, kind: "bar", categories: ["A", "B", "C"], series };
  const { opened } = await applyOps(deckOf([[]]), { ...op, offset: { x, y, cx, cy } });
  expect(auditSlideLayout(rendered(opened)[0]!)).toEqual([
    expect.stringMatching(/Chart crowding: .*"12680"\/"13240" overlap/),
  ]);
});

test.skipIf(corpusDecks().length === 0)(
  "reports on real decks have no NaN or undefined, and an audit compared with itself shows no change",
  { timeout: 120_000 },
  async () => {
    for (const { name, bytes } of corpusDecks()) {
      const opened = await openPptx(bytes).catch(() => undefined);
      const slides = opened ? rendered(opened).slice(0, 3) : [];
      for (const [index, slide] of slides.entries()) {
        const findings = auditSlideLayout(slide, { complete: true });
        const texts = [
          ...findings,
          formatSlideDump(slide),
          renderPageMarkdown(slide, 1),
          formatLayoutDensity({ slides }, [index]),
        ];
        expect(texts.join("\n"), name).not.toMatch(/(NaN|Infinity|undefined)(px|%)/);
        expect(diffAuditIssues(findings, findings), name).toMatchObject({ introduced: [], worsened: [], improved: [] });
      }
    }
  },
);

test.each<[string, string, ...RegExp[]]>([
  [
    "text across the outline of the template's freeform",
    text(3, [350, 200, 500, 60], WORDS),
    /^Covered: e_3".*" lies with \d\d% of it on/,
  ],
  ["text beside the template's freeform, within its bounding box", text(3, [420, 20, 170, 30], "Note")],
  [
    "a table across the template's picture",
    tableXml([["a"]], { id: 3, box: inEmu([600, 300, 500, 300]) }),
    /^Covered: e_3/,
  ],
])("layout audit beside the template's drawings: %s", async (_, shape, ...findings) => {
  const layout = [FREEFORM.replace("202020", "C0A060"), picture(21, [800, 200, 450, 450])];
  const issues = auditSlideLayout(await pageOf([shape], { layout })).filter((issue) => issue.includes("drawing"));
  expect(issues).toEqual(findings.map((finding) => expect.stringMatching(finding)));
});

test("the layout audit finds dark text on a dark photograph when it can paint the page", async () => {
  const page = await pageOf([picture(2, [0, 0, 1280, 720]), line(3, 64, 40), line(4, 64, 400, { color: "FFFFFF" })]);
  const paint = (_: unknown, width: number) => {
    const height = Math.round((width * 9) / 16);
    return { width, height, rgba: new Uint8ClampedArray(4 * width * height).map((_, at) => (at % 4 === 3 ? 255 : 45)) };
  };
  expect(auditSlideLayout(page)).toEqual([]);
  expect(auditSlideLayout(page, { paint })).toEqual([
    expect.stringMatching(/^Low contrast: e_3".*" text is drawn #222222 on #2D2D2D beneath it/),
  ]);
});
