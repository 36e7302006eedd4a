import { expect, test } from "vitest";
import { chromaOf, contrastRatio, hslOf, luminance } from "../../../ooxml/drawing/portable.ts";
import { isRecord } from "../../../shared/index.ts";
import { auditSlideLayout } from "../../analysis/index.ts";
import { group, pageOf, pagesOf, panel, picture, text } from "../../analysis/testing/pages.ts";
import type { ChartRenderNode, RenderSlide } from "../../render/index.ts";
import { type Box, solidFillXml, tableXml } from "../../testing/index.ts";
import {
  buildBatchLabelOps,
  buildExecutiveStyleOps,
  buildLightCleanupOps,
  buildReadableOps,
  buildTitleNormalizationOps,
  clashingPages,
  outgrowsFrames,
  pagesWithLostPictures,
  pagesWithPatches,
  SEMANTIC_THEME_NAMES,
  sectionsFromPageRanges,
  semanticTheme,
} from "../index.ts";
import { applied } from "../testing/applied.ts";

const placeholder = (type: string, xml: string) => xml.replace("<p:nvPr/>", `<p:nvPr><p:ph type="${type}"/></p:nvPr>`);

const cardText = (at: number, height: number, look = {}) =>
  text(2 + at, [100 + 400 * at, 200, 300, height], "Words", look);

test.each([
  ["columns of running text", [cardText(0, 200), cardText(1, 160)]],
  ["cards of which one lies below the other", [panel(2, [100, 200, 300, 100]), panel(3, [140, 250, 300, 100])]],
  [
    "steps with an arrow between them",
    [...[0, 1].map((at) => cardText(at, 200 - 40 * at, { fill: "E5E7EB" })), panel(9, [420, 280, 60, 20])],
  ],
  ["unlike cards", [panel(2, [100, 200, 300, 300]), panel(3, [500, 260, 300, 100])]],
  [
    "cards that would grow onto a text",
    [panel(2, [100, 200, 300, 200]), panel(3, [500, 200, 300, 160]), text(4, [500, 370, 300, 60], "Note")],
  ],
  ["cards that are even", [panel(2, [100, 200, 300, 200]), panel(3, [420, 200, 300, 200])]],
  ["even cards far apart", [0, 1, 2].map((at) => panel(2 + at, [80 + 410 * at, 200, 300, 200]))],
  [
    "cards that hang on their headings",
    [0, 1].flatMap((at) => [
      panel(2 + at, [100 + 400 * at, 200, 300 + 20 * at, 200]),
      panel(4 + at, [100 + 400 * at, 150, 300 + 20 * at, 50]),
    ]),
  ],
])("%s aren't evened out unasked", async (_, shapes) => {
  const slides = await pagesOf([text(20, [60, 30, 900, 60], "Results", { px: 32 }), ...shapes]);
  const ops = buildExecutiveStyleOps(slides, [0], "#0F3C78");
  expect(ops.map(({ op }) => op)).toEqual(["setFont", "setParagraphFormat"]);
});

test("labels take the corner that is free on every page", async () => {
  const pages = [[picture(2, [0, 0, 1280, 720]), panel(3, [0, 0, 200, 80])], [panel(2, [1100, 0, 180, 80])]];
  const { infos } = await applied(
    pages,
    buildBatchLabelOps(await pagesOf(...pages), [0, 1], "Draft", { accent: "#C2410C" }),
  );
  expect(infos.map((page) => page.at(-1))).toMatchObject(
    Array(2).fill({ x: 24, y: 664, w: 138, text: "Draft", textColor: "#C2410C" }),
  );
});

test("a label keeps clear of a rule, a logo and a number in the corners, and is a shade of the accent that can be read", async () => {
  const corners = [panel(3, [0, 690, 1280, 2]), panel(4, [0, 0, 1280, 90]), panel(5, [1200, 640, 60, 40])];
  const shapes = [...corners, text(6, [200, 300, 600, 90], "Pale accent", { px: 40, color: "FFD966" })];
  const { infos } = await applied([shapes], buildBatchLabelOps(await pagesOf(shapes), [0], "Draft"));
  const label = infos[0]!.at(-1)!;
  expect([label.y + label.h <= 690, label.y >= 90, label.x + label.w <= 1200]).toEqual([true, true, true]);
  expect(contrastRatio(label.textColor ?? "", 1)).toBeGreaterThan(4.5);
});

test("titles follow the reference, also inside a group", async () => {
  const box = [40, 40, 400, 60] as const;
  const pages = [
    [text(2, [240, 40, 800, 60], "One", { px: 32, color: "102A43" })],
    [
      group(2, box, text(3, box, "Two").replace("<a:p>", '<a:p><a:pPr algn="r"/>')),
      panel(13, [100, 200, 300, 200]),
      panel(14, [500, 220, 300, 180]),
    ],
    [],
  ];
  const slides = await pagesOf(...pages);
  const titleAfter = async (ops: Parameters<typeof applied>[1]) => (await applied(pages, ops)).infos[1]![1];
  expect(await titleAfter(buildTitleNormalizationOps(slides, 0, [1]))).toMatchObject({
    fontSizePt: 24,
    textColor: "#102A43",
  });
  expect(await titleAfter(buildExecutiveStyleOps(slides, [0, 1, 2], "#0F3C78"))).toMatchObject({
    fontSizePt: 15,
    textColor: "#0F3C78",
  });
  expect(buildLightCleanupOps(slides, [0, 1, 2]).map(({ format }) => format)).toEqual([
    { spaceAfterPt: 10 },
    { align: "right", spaceAfterPt: 10 },
  ]);
  expect(() => buildTitleNormalizationOps(slides, 0, [2])).toThrow("no editable title was detected on target page P3.");
  expect(() => buildLightCleanupOps(slides, [3])).toThrow("target slideIndex 3 is outside the deck.");
});

test("a title keeps its colour where the reference's would be lost", async () => {
  const pages = [
    [panel(2, [0, 0, 1280, 720], "102A43"), text(3, [40, 40, 800, 60], "Dark", { px: 40, color: "FFFFFF" })],
    [text(3, [40, 40, 800, 60], "Light", { px: 32, color: "C00000" })],
  ];
  const { infos } = await applied(pages, buildTitleNormalizationOps(await pagesOf(...pages), 0, [1]));
  expect(infos[1]![0]).toMatchObject({ fontSizePt: 30, textColor: "#C00000" });
});

const runsOf = (slide: RenderSlide, at: number) => {
  const node = slide.nodes[at];
  return node && "text" in node ? (node.text?.lines ?? []).flatMap(({ runs }) => runs) : [];
};

test("evened titles look like their example, and stressed words in them stay so", async () => {
  const stressed = text(3, [40, 40, 900, 60], "Results of ", { px: 32 }).replace(
    "</a:p>",
    `<a:r><a:rPr lang="en" b="1">${solidFillXml("C00000")}</a:rPr><a:t>2026</a:t></a:r></a:p>`,
  );
  const pages = [
    [text(2, [40, 40, 900, 60], "One", { px: 40, color: "102A43" })],
    [stressed.replaceAll('sz="2400"', 'sz="2400" b="1"')],
  ];
  const { slides } = await applied(pages, buildTitleNormalizationOps(await pagesOf(...pages), 0, [1]));
  const looks = runsOf(slides[1]!, 0).map(({ bold, color }) => `${bold} ${color}`);
  expect([...new Set(looks)]).toEqual(["false #102A43", "false #C00000"]);
});

test.each([
  ["a line", panel(9, [40, 100, 1200, 0])],
  ["a text", text(9, [40, 100, 1200, 60], "Below")],
  ["the edge of its bar", panel(1, [0, 30, 1280, 70])],
])("a title grows no further than to %s", async (_, neighbour) => {
  const words = "A title that takes two lines when it is set as large as the example";
  const pages = [
    [text(2, [40, 40, 1200, 58], "Example", { px: 48 })],
    [neighbour, text(3, [40, 40, 1200, 58], words, { px: 24 })].sort(),
  ];
  const { infos } = await applied(pages, buildTitleNormalizationOps(await pagesOf(...pages), 0, [1]));
  const { fontSizePt } = infos[1]!.find(({ text }) => text === words)!;
  expect(fontSizePt).toBeGreaterThan(20);
  expect(fontSizePt).toBeLessThan(34);
});

test("covers and captions keep their size, and call-outs aren't titles", async () => {
  const title = (box: Box, px: number) => placeholder("title", text(2, box, "Title", { px }));
  const usual = title([60, 30, 1160, 60], 32);
  const slides = await pagesOf(
    [title([60, 30, 1160, 90], 60)],
    [title([60, 250, 1160, 120], 60)],
    [usual],
    [usual],
    [title([60, 30, 400, 60], 20)],
    [text(3, [900, 200, 200, 60], "Why?", { px: 60 }), text(4, [20, 280, 140, 40], "Local conditions", { px: 24 })],
  );
  const sizes = buildExecutiveStyleOps(slides, [0, 1, 2, 3, 4, 5], "#0F3C78").flatMap(({ font }) =>
    isRecord(font) ? font.fontSizePt : [],
  );
  expect(sizes).toEqual([45, 45, 24, 24, 15]);
});

const TITLE_BOX = [60, 30, 900, 60] as const;
const FIGURES = ["1.28亿", "126%", "3,450"].map((figure, at) =>
  text(10 + at, [100 + 360 * at, 200, 300, 80], figure, { px: 44 }),
);
const LABELS = ["签约额", "完成率", "新增线索"].map((label, at) =>
  text(20 + at, [100 + 360 * at, 280, 300, 40], label),
);

test.each([
  [
    "a placeholder below larger words",
    [
      text(2, [60, 20, 600, 60], "Our year", { px: 44 }),
      placeholder("title", text(3, [60, 90, 900, 50], "Results", { px: 28 })),
    ],
    "e_3",
  ],
  [
    "a text box above figures",
    [...FIGURES, ...LABELS, text(3, [60, 30, 900, 60], "年度目标完成情况", { px: 32 })],
    "e_3",
  ],
  [
    "a numbered heading above cards",
    [text(3, [60, 30, 900, 60], "01 背景", { px: 32 }), text(4, [60, 200, 900, 60], "市场变化", { px: 30 })],
    "e_3",
  ],
  [
    "the larger of two lines, below a small one",
    [text(2, [60, 0, 400, 30], "Part one", { px: 32 }), text(3, [60, 60, 900, 60], "Results", { px: 53 })],
    "e_3",
  ],
  [
    "grouped with its number, and not the translation below it",
    [
      group(
        5,
        TITLE_BOX,
        text(6, [60, 30, 60, 60], "01", { px: 32 }),
        text(7, [140, 30, 820, 60], "市场分析", { px: 32 }),
      ),
      text(8, [140, 96, 820, 30], "MARKET ANALYSIS", { px: 14 }),
    ],
    "e_7",
  ],
  [
    "beside its translation",
    [text(3, [60, 30, 300, 60], "市场分析", { px: 32 }), text(4, [380, 30, 500, 60], "Market analysis", { px: 32 })],
    "e_3",
  ],
  [
    "none where it can't be reached, and not the line below it",
    [
      group(5, TITLE_BOX, group(6, TITLE_BOX, text(7, TITLE_BOX, "Market", { px: 32 }))),
      text(8, [60, 96, 900, 30], "In three regions", { px: 20 }),
    ],
    undefined,
  ],
  [
    "as the others' are, if it begins with a figure",
    [text(3, TITLE_BOX, "5G应用", { px: 32 }), text(4, [60, 96, 900, 30], "Networks")],
    "e_3",
  ],
  ["none where only figures are large", [...FIGURES, ...LABELS], undefined],
  [
    "none above a text that is larger",
    [text(3, [60, 10, 400, 20], "Our school"), text(2, [60, 40, 1100, 600], "One\nTwo\nThree\nFour\nFive", { px: 40 })],
    undefined,
  ],
])("a page's title is %s", async (_, shapes, title) => {
  const usual = [text(2, TITLE_BOX, "Reference", { px: 32 })];
  const slides = await pagesOf(usual, usual, shapes);
  const [, ...targets] = buildExecutiveStyleOps(slides, [0, 2], "#0F3C78").filter(({ op }) => op === "setFont");
  expect(targets.map(({ target }) => target)).toEqual(title ? [{ slide: 2, el: title }] : []);
});

test("headings over a picture stay as light or dark as they are", async () => {
  const page = await pageOf([text(2, [240, 40, 800, 60], "One", { px: 32, color: "FFFFFF" })], {
    layout: [picture(5, [0, 0, 1280, 720])],
  });
  const colorOf = (accent: string) =>
    buildExecutiveStyleOps([page], [0], accent).flatMap(({ font }) => (isRecord(font) ? [font.color] : []));
  expect([colorOf("#0F3C78"), colorOf("#F4F6FA")]).toEqual([[undefined], ["#F4F6FA"]]);
});

test.each([
  ["the deck's own colour", ["7030A0", "7030A0", "333333"], "#7030A0"],
  ["a colour of their own where the deck has none", ["333333", "333333", "333333"], "#0F3C78"],
])("titles that nobody names a colour for take %s", async (_, colors, expected) => {
  const pages = await pagesOf(...colors.map((color) => [text(2, [60, 40, 900, 60], "One", { px: 32, color })]));
  const [op] = buildExecutiveStyleOps(pages, [2], undefined);
  expect(op).toMatchObject({ op: "setFont", font: { color: expected } });
});

test("a table's header can still be read when its ground has changed with the theme", async () => {
  const tableOn = (color: string) =>
    tableXml([["Year"]]).replace("<a:tcPr/>", `<a:tcPr>${solidFillXml(color)}</a:tcPr>`);
  const [before, after] = await pagesOf([tableOn("99DDCC")], [tableOn("1046C8")]);
  expect(buildReadableOps([before!], [after!], semanticTheme("technology-blue"))).toMatchObject([
    { op: "setTableStyle", edit: { textColor: "#F8FAFC", cells: [{ row: 0, col: 0 }] } },
  ]);
});

test("a slice's label can still be read when the slice has become pale", async () => {
  const page = await pageOf([]);
  const pie = (...fills: string[]): RenderSlide => {
    const arc = { cx: 200, cy: 200, outerR: 100, innerR: 50, sweepDeg: 180 };
    const label = { text: "50%", x: 190, fontSizePx: 12, color: "#FFFFFF" };
    const chart: ChartRenderNode = {
      type: "chart",
      id: "e_9",
      sourceId: "e_9",
      box: { x: 100, y: 100, w: 400, h: 400, centerX: 300, centerY: 300, rotationDeg: 0, flipH: false, flipV: false },
      ...{ gridLines: [], axisLines: [], bars: [], polylines: [], markers: [], swatches: [] },
      wedges: fills.map((color, at) => ({ ...arc, startDeg: 180 * at, color })),
      labels: [269, 119].map((y) => ({ ...label, y })),
      styleInfo: { kind: "doughnut", legendPos: "none", dataLabels: true, gridlines: false },
    };
    return { ...page, nodes: [chart] };
  };
  const ops = buildReadableOps(
    [pie("#C0392B", "#C0392B")],
    [pie("#1D4ED8", "#D6E6FF")],
    semanticTheme("executive-blue"),
  );
  expect(ops).toMatchObject([{ op: "setChart", patch: { labelColors: [null, "#102A43"] } }]);
});

test("cells without a ground are judged by what lies behind their table", async () => {
  const onPanel = (color: string) => [
    panel(2, [0, 0, 1280, 720], "0F3C78"),
    panel(3, [40, 40, 1200, 640], "FFFFFF"),
    tableXml([["Year"]], { id: 4 }).replace('lang="en-US"/>', `lang="en-US">${solidFillXml(color)}</a:rPr>`),
  ];
  const [before, dark, light] = await pagesOf(onPanel("102A43"), onPanel("0F172A"), onPanel("F8FAFC"));
  expect(buildReadableOps([before!], [dark!], semanticTheme("executive-blue"))).toEqual([]);
  expect(buildReadableOps([before!], [light!], semanticTheme("executive-blue"))).toMatchObject([
    { op: "setTableStyle", edit: { textColor: "#102A43" } },
  ]);
  expect(auditSlideLayout(light!)).toEqual([expect.stringContaining("Low contrast: e_4")]);
});

test.each([
  ["a ground of another colour", "0F3C78", [0]],
  ["one of the same", "0B7A4B", []],
])("a logo with its ground's colour around it on %s", async (_, ground, patched) => {
  const onBar = (color: string) => [panel(2, [0, 0, 200, 720], color), picture(3, [20, 20, 160, 60])];
  const [before, after] = await pagesOf(onBar("0B7A4B"), onBar(ground));
  const green = ["#0B7A4B", "#FFFFFF", "#0C7A4A"];
  expect(pagesWithPatches([before!], [after!], () => [green, green])).toEqual(patched);
});

test("a white logo that can't be seen on a white page is found, but none that is still visible or covered", async () => {
  const logo = picture(3, [1000, 20, 160, 60]);
  const on = (color: string, ...above: string[]) => [panel(2, [0, 0, 1280, 720], color), logo, ...above];
  const cover = panel(4, [0, 0, 1280, 720], "0F3C78");
  const before = await pagesOf(on("0E1A33"), on("0E1A33"), on("0E1A33", cover));
  const after = await pagesOf(on("FFFFFF"), on("1F2937"), on("FFFFFF", cover));
  expect(pagesWithLostPictures(before, after, () => [["", "#FFFFFF", ""]])).toEqual([0]);
});

test("words on a page that states no background fade like any others", async () => {
  const [before, after] = await pagesOf(
    ...["7030A0", "93C5FD"].map((color) => [text(4, [40, 40, 900, 80], "Amet", { color })]),
  );
  const bare = { ...before!, background: { kind: "none" } } as const;
  expect(buildReadableOps([bare], [after!], semanticTheme("technology-blue"))).toMatchObject([{ op: "setFont" }]);
});

test("words can still be read on a shape of any outline", async () => {
  const outline =
    '<a:custGeom><a:pathLst><a:path w="9" h="9"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:cubicBezTo><a:pt x="9" y="0"/><a:pt x="9" y="9"/><a:pt x="0" y="9"/></a:cubicBezTo><a:close/></a:path></a:pathLst></a:custGeom>';
  const drop = (color: string) =>
    text(3, [100, 100, 300, 90], "4", { fill: "61B3FF", color, px: 32 }).replace(
      /<a:prstGeom.*?<\/a:prstGeom>/,
      outline,
    );
  const [before, after] = await pagesOf([drop("101010")], [drop("8FA5C6")]);
  expect(buildReadableOps([before!], [after!], semanticTheme("executive-blue"))).toMatchObject([
    { op: "setFont", font: { color: "#102A43" } },
  ]);
});

test("words that drown in a new theme can be read again, and the others keep their colour", async () => {
  const page = (stress: string, number: string, ground: string) => [
    panel(2, [0, 0, 1280, 720], ground),
    text(3, [40, 40, 900, 80], "Results are out on", { color: "000000" }).replace(
      "</a:p>",
      `<a:r><a:rPr lang="en">${solidFillXml(stress)}</a:rPr><a:t>15 August</a:t></a:r></a:p>`,
    ),
    text(4, [40, 640, 60, 40], "12", { color: number }),
  ];
  const [before, sunk] = [page("FF0000", "3A7FBF", "61B3FF"), page("0EA5E9", "8FA5C6", "94A9C8")];
  const ops = buildReadableOps(await pagesOf(before), await pagesOf(sunk), semanticTheme("technology-blue"));
  const { slides } = await applied([sunk], ops);
  const colors = slides[0]!.nodes.flatMap((node) =>
    "text" in node ? (node.text?.lines ?? []).flatMap(({ runs }) => runs.map(({ color }) => color)) : [],
  );
  expect([...new Set(colors)]).toEqual(["#000000", "#06425D"]);
  expect(buildReadableOps(await pagesOf(sunk), await pagesOf(sunk), semanticTheme("technology-blue"))).toEqual([]);
});

test("a coloured name on a card stays legible in a colour of the new theme", async () => {
  const card = (name: string, ground: string) => [
    panel(2, [0, 0, 1280, 720], ground),
    text(3, [40, 40, 900, 80], "Elena Fuertes", { color: name }),
  ];
  const [before, after] = await pagesOf(card("B4460F", "FFF4E6"), card("6FC8F2", "E0F7FF"));
  const [op] = buildReadableOps([before!], [after!], semanticTheme("technology-blue"));
  const color = isRecord(op?.font) ? String(op.font.color) : "";
  const hue = 360 * hslOf(color)[0];
  expect([hue > 180 && hue < 240, contrastRatio(color, luminance("E0F7FF")!) >= 4.5]).toEqual([true, true]);
});

test("a red number in a table stays red where it is hard to read on a new background", async () => {
  const table = (fill: string) => ({
    op: "addTable",
    target: { slide: 0 },
    rows: 1,
    cols: 1,
    cells: [[[{ runs: [{ text: "205", color: "#C62828" }] }]]],
    style: { header: { fill, text: "#C62828" } },
    offset: { x: 0, y: 0, cx: 6_000_000, cy: 2_000_000 },
  });
  const [before, after] = await Promise.all(["#FFFFFF", "#0F172A"].map((fill) => applied([[]], [table(fill)])));
  const [op] = buildReadableOps(before!.slides, after!.slides, semanticTheme("executive-blue"));
  const color = isRecord(op?.edit) ? String(op.edit.textColor) : "";
  expect([chromaOf(color) > 60, hslOf(color)[0] < 0.05 || hslOf(color)[0] > 0.95]).toEqual([true, true]);
});

test("sections may leave pages out, but not share one", () => {
  const ranges = (fromPage: number, toPage: number) => [
    { name: "A", fromPage: 1, toPage: 3 },
    { name: "B", fromPage, toPage },
  ];
  expect(sectionsFromPageRanges(6, ranges(5, 6)).map(({ slideIndices }) => slideIndices)).toEqual([
    [0, 1, 2],
    [4, 5],
  ]);
  expect(() => sectionsFromPageRanges(6, ranges(3, 5))).toThrow("must not overlap");
  expect(() => sectionsFromPageRanges(6, ranges(5, 7))).toThrow('section "B" must use pages within P1–P6.');
});

test.each([
  ["dark words on another ground", "#102A43", ["#F59E0B", "#1D4ED8"], ["#FFFFFF", "#1D4ED8"]],
  ["white words on a ground that turns bright", "#FFFFFF", ["#00799A", "#0EA5E9"], ["#102A43", "#0EA5E9"]],
  ["white words on a colour that is strong enough for them", "#FFFFFF", ["#2E86C1", "#3B82F6"], ["#FFFFFF", "#3B82F6"]],
])("a table's header can be read under a new theme: %s", async (_, color, fills, expected) => {
  const table = (fill: string) => ({
    op: "addTable",
    target: { slide: 0 },
    rows: 2,
    cols: 1,
    cells: [color, "#102A43"].map((ink) => [[{ runs: [{ text: "Word", color: ink }] }]]),
    style: { header: { fill, text: color }, body: { fill: "#FFFFFF", text: "#102A43" } },
    offset: { x: 0, y: 0, cx: 6_000_000, cy: 2_000_000 },
  });
  const [before, after] = await Promise.all(fills.map((fill) => applied([[]], [table(fill)])));
  const ops = buildReadableOps(before!.slides, after!.slides, semanticTheme("executive-blue"));
  const { slides } = await applied([[]], [table(fills[1]!), ...ops]);
  const [node] = slides[0]!.nodes;
  const cells = node?.type === "table" ? node.cells : [];
  const looks = cells.map(({ text, fill }) => [text?.lines[0]?.runs[0]?.color, fill.kind === "solid" && fill.color]);
  expect(looks).toEqual([expected, ["#102A43", "#FFFFFF"]]);
});

test("every named theme applies", async () => {
  await applied(
    [[]],
    SEMANTIC_THEME_NAMES.map((name) => ({ op: "applyTheme", ...semanticTheme(name) })),
  );
});

test.each([
  ["orange", [230, 120, 20], [0, 1]],
  ["blue, like the theme", [20, 70, 220], []],
  ["grey", [120, 120, 120], []],
])("a template's pictures in %s tell whether a blue theme would look worse", async (_, color, expected) => {
  const ground = [picture(2, [0, 0, 1280, 720]), text(3, [60, 40, 600, 60], "Sales")];
  const paint = () => ({ width: 1, height: 1, rgba: Uint8ClampedArray.from([...color, 255]) });
  expect(clashingPages(await pagesOf(ground, ground), semanticTheme("executive-blue"), paint)).toEqual(expected);
});

test("texts that outgrow their frames in the fonts of a theme are found", async () => {
  const inFont = (px: number) => text(2, [60, 40, 420, 30], "Sales in all our regions", { px });
  const [before, after, alike] = await pagesOf([inFont(20)], [inFont(40)], [inFont(20)]);
  expect([after, alike].map((page) => outgrowsFrames([before!], [page!]))).toEqual([true, false]);
});
