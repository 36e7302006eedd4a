import { expect, test } from "vitest";
import { colorDistance, contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { auditSlideLayout, houseStyle, styleOnCard } from "../../analysis/index.ts";
import { pageOf, pagesOf, panel, picture, text } from "../../analysis/testing/pages.ts";
import type { RenderSlide } from "../../render/index.ts";
import { shapeXml, solidFillXml } from "../../testing/index.ts";
import { buildChartBlockOps, buildTableBlockOps, resolveBlockRegion } from "../index.ts";
import { applied, boxOf, SIZE } from "../testing/applied.ts";
import { CHART_ROOM, captionOf, chartMarkColors, easyTableShares } from "./data-blocks.ts";

const HALF = { x: 0, y: 0, w: 0.5, h: 0.5 };
const STYLE = { accent: "#C2410C", palette: ["#F3F4F6", "#C2410C", "#2563EB"], card: { fill: "#F3F4F6" } };
const CHART = { chartKind: "pie", categories: ["a", "b"], series: [{ name: "S", values: [1, 2] }] } as const;
const inPx = ({ x, y, w, h }: typeof HALF) => [x * 1280, y * 720, w * 1280, h * 720].map(Math.round);

test("a new chart gets a card, the page's vivid colours, and its caption in the same place as a table's", async () => {
  expect(chartMarkColors(STYLE, 3)).toEqual(["#C2410C", "#2563EB", expect.stringMatching(/^#[D-E]/)]);
  const dark = { accent: "#3A4E9A", palette: ["#00E5A8"], background: "#0A1128" };
  expect([1, 2].map((count) => chartMarkColors(dark, count)[0])).toEqual(["#00E5A8", "#3A4E9A"]);
  const light = { accent: "#F4A259", palette: ["#4C956C"], background: "#FFFBEF" };
  expect(chartMarkColors(light, 1)).toEqual(["#F4A259"]);
  const house = { ...houseStyle([await pageOf([])], 0), ...STYLE };
  const ops = [
    ...buildChartBlockOps(SIZE, 0, HALF, { ...CHART, caption: "Share" }, house),
    ...buildTableBlockOps(SIZE, 0, HALF, { headers: ["A", "B"], rows: [["1", "2"]], caption: "Share" }, house),
  ];
  const { slides, infos } = await applied([[]], ops);
  const [card, caption, chart, otherCaption, table] = infos[0]!;
  expect([boxOf(card!), boxOf(caption!)]).toEqual([
    [0, 0, 640, 360],
    [15, 9, 609, 34],
  ]);
  expect(caption!.fontSizePt).toBeGreaterThan(house.detail.fontSize);
  expect(caption!.fontSizePt).toBeLessThan(house.bodyPt);
  expect([boxOf(otherCaption!), [table!.x, table!.y]]).toEqual([boxOf(caption!), [chart!.x, chart!.y]]);
  expect(slides[0]!.nodes[2]).toMatchObject({ wedges: [{ color: "#C2410C" }, { color: "#2563EB" }] });
});

test.each([
  ["one dark blue", "#12355B", []],
  ["a dark blue and an orange", "#12355B", ["#E07A1F"]],
  ["one dark red", "#7A1F3D", []],
])("eight slices can be told apart in a deck with %s", (_, accent, palette) => {
  const marks = chartMarkColors({ accent, palette, background: "#FFFFFF" }, 8);
  const distances = marks.flatMap((one, at) => marks.slice(at + 1).map((other) => colorDistance(one, other)));
  expect(marks).toHaveLength(8);
  expect(Math.min(...distances)).toBeGreaterThan(45);
});

test.each(["#8D99AE", "#FF6600"])("two lines in shades of %s stand out from the gridlines", (accent) => {
  const colors = chartMarkColors({ accent, background: "#FFFFFF" }, 2, "line");
  expect(Math.min(...colors.map((color) => contrastRatio(color, 1)))).toBeGreaterThan(2);
});

test("a new chart on a picture gets a card, unless the deck's other charts have none", async () => {
  const page = [picture(2, [0, 0, 1280, 720]), text(3, [60, 40, 900, 60], "Sales", { px: 40 })];
  const offset = { x: 635000, y: 1905000, cx: 6350000, cy: 3810000 };
  const target = { slide: 0 };
  const chart = {
    op: "addChart",
    target,
    kind: "bar",
    categories: ["a"],
    series: [{ name: "S", values: [1] }],
    offset,
  };
  const { slides } = await applied([page, page], [chart]);
  const cardAmong = (deck: readonly RenderSlide[]) => styleOnCard(houseStyle(deck, deck.length - 1)).card;
  expect(cardAmong(slides.slice(1))).toBeDefined();
  expect(cardAmong(slides)).toBeUndefined();
});

test("a new pie has the theme's accent colours, and not the colour of titles", async () => {
  const colors = new Map(
    Object.entries({ tx2: "#0B3C5D", accent1: "#1D70A8", accent2: "#F2A541", accent3: "#3A9E8F", accent4: "#D1495B" }),
  );
  const page = [text(2, [60, 40, 900, 60], "Sales", { color: "0B3C5D" }), panel(3, [0, 0, 1280, 20], "1D70A8")];
  const pie = { ...CHART, categories: ["a", "b", "c"], series: [{ name: "S", values: [3, 2, 1] }] };
  const op = buildChartBlockOps(SIZE, 0, HALF, pie, houseStyle(await pagesOf(page), 0, { colors })).at(-1)!;
  expect(op.pointColors).toEqual([["#1D70A8", "#F2A541", "#D1495B"]]);
});

test("a new chart has the main colour of the deck or of its other charts, and not that of emphasised words", async () => {
  const stressed = text(3, [60, 200, 900, 200], "Late in three regions, and on time in all of the others", {
    color: "333333",
  }).replace(
    "</a:p>",
    `<a:r><a:rPr sz="1500">${solidFillXml("D81E06")}</a:rPr><a:t>by 12 days or more</a:t></a:r></a:p>`,
  );
  const page = [panel(2, [0, 0, 1280, 90], "0B7A4B"), stressed];
  const colorsOn = (slides: RenderSlide[]) =>
    buildChartBlockOps(SIZE, 0, HALF, { ...CHART, chartKind: "bar" }, houseStyle(slides, 0)).at(-1)!.seriesColors;
  expect(colorsOn(await pagesOf(page, page))).toEqual(["#0B7A4B"]);
  const drawn = { ...buildChartBlockOps(SIZE, 1, HALF, CHART, houseStyle([await pageOf([])], 0)).at(-1)! };
  const other = { ...drawn, kind: "bar", pointColors: undefined, seriesColors: ["#6B2FA0"] };
  expect(colorsOn((await applied([page, []], [other])).slides)).toEqual(["#6B2FA0"]);
  const navy = { ...other, seriesColors: ["#1D3557"] };
  expect(colorsOn((await applied([page, []], [navy])).slides)).toEqual(["#1D3557"]);
  const series = ["Free", "Paid"].map((name) => ({ name, values: [1, 2] }));
  const lines = { ...other, kind: "line", series, seriesColors: ["#FF420E", "#2E8B57"] };
  expect(colorsOn((await applied([page, []], [lines])).slides)).toEqual(["#2E8B57"]);
  const further = { ...other, kind: "line", series, seriesColors: ["#8A5A00", "#FF420E"], target: { slide: 2 } };
  expect(colorsOn((await applied([page, [], []], [lines, further])).slides)).toEqual(["#FF420E"]);
});

test.each([
  ["line", [12, 12, 10], false],
  ["line", [4, 5, 3], true],
  ["bar", [12, 12, 10], true],
])("a new %s chart whose second series is %j has data labels: %s", async (chartKind, values, dataLabels) => {
  const series = [
    { name: "Hours", values: [19, 14, 9] },
    { name: "Target", values },
  ];
  const chart = { chartKind, categories: ["Jan", "Feb", "Mar"], series };
  const house = houseStyle([await pageOf([])], 0);
  expect(buildChartBlockOps(SIZE, 0, HALF, chart, house).at(-1)).toMatchObject({ dataLabels });
});

test.each([
  ["two series of three-digit values in half a page get data labels and wider bars", 0.45, 4, [120, 118], [true, 60]],
  ["two series whose data labels fit get the usual bars", 0.9, 4, [120, 118], [true, undefined]],
  ["three series of five-digit values get gridlines instead", 0.9, 6, [12680, 13940, 15120], [false, undefined]],
  ["a single series of five-digit values gets data labels", 0.9, 6, [12680], [true, undefined]],
])("%s", async (_, w, months, values, [dataLabels, gapWidthPct]) => {
  const categories = Array.from({ length: months }, (_month, at) => `M${at}`);
  const series = values.map((value) => ({ name: `${value}`, values: categories.map((_month, at) => value + at) }));
  const chart = { chartKind: "bar", categories, series };
  const region = { x: 0.05, y: 0.2, w, h: 0.6 };
  const ops = buildChartBlockOps(SIZE, 0, region, chart, houseStyle([await pageOf([])], 0));
  expect(ops.at(-1)).toMatchObject({ dataLabels, ...(!dataLabels && { gridlines: true }) });
  expect(ops.at(-1)!.gapWidthPct).toBe(gapWidthPct);
  const { slides } = await applied([[]], ops);
  expect(auditSlideLayout(slides[0]!)).toEqual([]);
});

test("a new table has the deck's font size and colours, right-aligned numbers, and no broken words", async () => {
  const pages = [
    [
      text(2, [60, 60, 900, 200], "Running text on a dark page goes on for some words more", {
        px: 32,
        color: "FFFFFF",
      }),
    ],
  ];
  const slide = { ...(await pageOf(pages[0]!)), background: { kind: "solid", color: "#102A43" } } as const;
  const theme = new Map([["accent1", "#F59E0B"]]);
  const table = {
    headers: ["Region", "Revenue"],
    rows: [
      ["North", "1,204 €"],
      ["South and the islands", "6.1 M€"],
    ],
  };
  const region = { x: 0.5, y: 0.5, w: 0.25, h: 0.45 };
  const { slides } = await applied(
    [[]],
    buildTableBlockOps(SIZE, 0, region, table, houseStyle([slide], 0, { colors: theme })),
  );
  const node = slides[0]!.nodes[0]!;
  if (node.type !== "table") throw new Error("no table");
  const look = (row: number, col: number) => {
    const cell = node.cells.find((each) => each.row === row && each.col === col)!;
    const line = cell.text!.lines[0]!;
    return [cell.fill, line.align, line.runs[0]!.color, Math.round(line.runs[0]!.fontSizePx * 0.75)];
  };
  expect(look(0, 1)).toEqual([{ kind: "solid", color: "#F59E0B" }, "right", "#000000", 13]);
  expect(look(2, 0)).toEqual([{ kind: "solid", color: "#102A43" }, "left", "#FFFFFF", 13]);
  expect(node.cells[1]!.text!.lines).toHaveLength(1);
  expect(node.box.h).toBeLessThan(0.45 * 720);
  expect(houseStyle([...slides, await pageOf([])], 1).table).toMatchObject({
    header: { fill: "#F59E0B" },
    fontSize: 13,
  });
});

test("a small table has the size of body text if there is room, and otherwise a smaller one", async () => {
  const table = {
    headers: ["Task", "Due"],
    rows: [
      ["Plan the move", "Oct 31"],
      ["Hire", "Nov 15"],
    ],
  };
  const heights = async (region: typeof HALF) => {
    const ops = buildTableBlockOps(SIZE, 0, region, table, houseStyle([await pageOf([])], 0, { textPt: 20 }));
    const [node] = (await applied([[]], ops)).slides[0]!.nodes;
    const cells = node?.type === "table" ? node.cells : [];
    return cells.map(({ text }) => Math.round((text?.lines[0]?.runs[0]?.fontSizePx ?? 0) * 0.75));
  };
  expect(new Set(await heights({ x: 0.1, y: 0.2, w: 0.8, h: 0.7 }))).toEqual(new Set([20]));
  expect(new Set(await heights({ x: 0.1, y: 0.2, w: 0.8, h: 0.18 }))).toEqual(new Set([15]));
});

test.each([
  ["running text", 14, 12, 14],
  ["running text, where the deck has no tables", 14, undefined, 14],
  ["the deck's own tables, and a little more, where running text is much larger", 28, 12, 16],
])("a small table alone on its page has the font size of %s", async (_, textPt, own, expected) => {
  const plain = houseStyle([await pageOf([])], 0, { textPt });
  const house = { ...plain, table: { ...plain.table, ...(own && { fontSize: own }) } };
  const table = { headers: ["Task", "Due"], rows: [["Plan the move", "Oct 31"]] };
  const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, { x: 0.1, y: 0.2, w: 0.8, h: 0.7 }, table, house));
  expect(houseStyle(slides, 0).table.fontSize).toBe(expected);
});

test("a column with long texts is widened to one line each, instead of a smaller font for the table", async () => {
  const rows = Array.from({ length: 9 }, () => [
    "Measure 1: train the handlers in the use of the new forms",
    "Operations",
    "3 May",
    "£ 1200",
    "done",
  ]);
  const table = { headers: ["Measure", "Who", "Until", "Cost", "State"], rows };
  const region = { x: 0.1, y: 0.25, w: 0.8, h: 0.5 };
  const ops = buildTableBlockOps(SIZE, 0, region, table, houseStyle([await pageOf([])], 0));
  const [node] = (await applied([[]], ops)).slides[0]!.nodes;
  const lines = (node?.type === "table" ? node.cells : []).flatMap(({ text }) => text?.lines ?? []);
  expect(lines).toHaveLength(50);
  expect(Math.min(...lines.flatMap(({ runs }) => runs.map(({ fontSizePx }) => fontSizePx * 0.75)))).toBeGreaterThan(12);
});

test("a new table has the row height and the centred values of the deck's own table", async () => {
  const table = {
    headers: ["Task", "Owner"],
    rows: [
      ["Plan", "Ida"],
      ["Hire", "Ben"],
    ],
  };
  const drawn = buildTableBlockOps(SIZE, 0, HALF, table, houseStyle([await pageOf([])], 0))[0]!;
  const rows = drawn.cells as Record<string, unknown>[][][];
  const cells = rows.map((row) =>
    row.map((cell, col) => cell.map((one) => (col > 0 ? { ...one, align: "center" } : one))),
  );
  const [own] = (await applied([[]], [{ ...drawn, cells, rowHeights: [700000, 700000, 700000] }])).slides;
  const house = houseStyle([own!, await pageOf([])], 1);
  const { tallest } = easyTableShares(SIZE, table, house);
  const region = { x: 0.1, y: 0.2, w: 0.8, h: tallest };
  const [node] = (await applied([[]], buildTableBlockOps(SIZE, 0, region, table, house))).slides[0]!.nodes;
  if (node?.type !== "table") throw new Error("no table");
  expect((node.gridY.at(-1)! / 3) * EMU_PER_PX).toBeCloseTo(700000, -5);
  expect(node.cells.map(({ text }) => text?.lines[0]?.align ?? "left")).toEqual(
    [0, 1, 2].flatMap(() => ["left", "center"]),
  );
});

test("text after a column of right-aligned numbers is indented, and a dash in place of a number doesn't matter", async () => {
  const table = {
    headers: ["Name", "Count", "Use", "Sum"],
    rows: [
      ["A", "2", "Opening", "4"],
      ["B", "3", "—", "—"],
    ],
  };
  const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, HALF, table, houseStyle([await pageOf([])], 0)));
  const [node] = slides[0]!.nodes;
  const cells = node?.type === "table" ? node.cells : [];
  expect(cells.slice(8).map(({ text }) => text?.lines[0]?.align ?? "left")).toEqual(["left", "right", "left", "right"]);
  const [count, use] = cells.slice(5).map(({ text }) => text!.lines[0]!.marLPx ?? 0);
  expect([count, use! > 10]).toEqual([0, true]);
});

test("a table in Arabic has its first column at the right", async () => {
  const table = { headers: ["البند", "التكلفة"], rows: [["أنابيب", "120"]] };
  const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, HALF, table, houseStyle([await pageOf([])], 0)));
  const [node] = slides[0]!.nodes;
  const cells = node?.type === "table" ? node.cells : [];
  expect(cells[0]!.x).toBeGreaterThan(cells[1]!.x);
  expect(cells.map(({ text }) => text?.lines[0]?.align)).toEqual(["right", "right", "right", "right"]);
});

test("Chinese months such as 7月 are left-aligned like names, and not right-aligned like numbers", async () => {
  const rows = [7, 8, 9].map((month) => [`${month}月`, `${month * 12}`, `${month + 1} 月`]);
  const table = { headers: ["月份", "订单", "交付"], rows };
  const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, HALF, table, houseStyle([await pageOf([])], 0)));
  const [node] = slides[0]!.nodes;
  const cells = node?.type === "table" ? node.cells : [];
  expect(cells.slice(3, 6).map(({ text }) => text?.lines[0]?.align ?? "left")).toEqual(["left", "right", "left"]);
});

test("without a template, a new element is placed below the title", async () => {
  const page = await pageOf([text(2, [80, 40, 200, 60], "Title", { px: 40 })]);
  expect(resolveBlockRegion(page, 0, {}).region.y * 720).toBeGreaterThanOrEqual(100);
});

test("a new element takes the place of an empty placeholder, or the room beside a text that is narrowed", async () => {
  const footerBand = { layout: [panel(20, [0, 660, 1280, 60], "102A43"), picture(21, [1100, 20, 120, 60])] };
  const vacant = shapeXml({
    id: 3,
    placeholder: 'type="body" idx="1"',
    box: [762000, 1428750, 10668000, 4286250],
    paragraphs: "<a:p/>",
  });
  const filled = text(3, [80, 150, 1120, 450], "Short\npoints");
  const title = text(2, [80, 40, 900, 60], "Title", { px: 40 });
  const template = { x: 0.0625, y: 0.2, w: 0.875, h: 0.65 };

  const onVacant = resolveBlockRegion(await pageOf([title, vacant], footerBand), 0, {}, { template });
  expect(inPx(onVacant.region)).toEqual([80, 147, 1120, 453]);
  expect(onVacant.commands).toMatchObject([{ op: "deleteElement", target: { el: "e_3" } }]);

  const besideText = resolveBlockRegion(await pageOf([title, filled], footerBand), 0, {}, { template });
  expect(besideText.region.x * 1280).toBeGreaterThan(150);
  const { infos } = await applied([[title, filled]], besideText.commands);
  expect(infos[0]![1]!.x + infos[0]![1]!.w).toBeLessThanOrEqual(besideText.region.x * 1280);
});

test("labels above a new element are made lower by the same amount, and keep their width", async () => {
  const words = ["June", "Main campaign", "Enrolment and renewals in both schools"];
  const labels = words.map((label, at) => text(3 + at, [80 + 380 * at, 150, 340, 400], label));
  const page = await pageOf([text(2, [80, 40, 900, 60], "Title", { px: 40 }), ...labels]);
  const { region, commands, trimmed } = resolveBlockRegion(page, 0, {}, { least: { w: 0.7, h: 0.35 } });
  const infos = (await applied([[text(2, [80, 40, 900, 60], "Title", { px: 40 }), ...labels]], commands)).infos[0]!;
  const sizes = infos.slice(1).map(({ w, h }) => [w, h]);
  expect(trimmed).toEqual(["e_3", "e_4", "e_5"]);
  expect(new Set(sizes.map(String)).size).toBe(1);
  expect(sizes[0]![0]).toBe(340);
  expect(150 + sizes[0]![1]!).toBeLessThan(720 * region.y);
});

test.each([
  [
    "filled with a colour",
    { fill: "#17365D", text: "#FFFFFF", isBold: true },
    { fill: "#4F81BD", text: "#FFFFFF", isBold: true },
  ],
  [
    "pale, with bold names",
    { fill: "#EEF3FF", text: "#111111", isBold: true },
    { fill: "#FFFFFF", text: "#17365D", isBold: true },
  ],
])("a new table looks like the deck's own, whose header is %s", async (_, header, names) => {
  const body = { fill: "#FFFFFF", text: "#222222", isBold: false };
  const look = { header, names, body, lines: { color: "#CCCCCC", mode: "horizontal" }, fontSize: 14 } as const;
  const house = { ...houseStyle([await pageOf([])], 0), table: look, bodyPt: 14 };
  const table = {
    headers: ["Step", "Owner"],
    rows: [
      ["Plan", "Ana"],
      ["Build", "Tom"],
      ["Test", "Eva"],
    ],
  };
  const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, HALF, table, house));
  expect(houseStyle(slides, 0).table).toMatchObject(look);
});

test("a row of totals is formatted as in the deck's own tables", async () => {
  const total = { fill: "#F0E0C0", text: "#402010", isBold: true };
  const plain = houseStyle([await pageOf([])], 0);
  const house = { ...plain, table: { ...plain.table, total } };
  const rowsTo = (last: string) => [
    ["East", "320"],
    ["West", "280"],
    [last, "600"],
  ];
  const totalOf = async (last: string) => {
    const table = { headers: ["Area", "Sales"], rows: rowsTo(last) };
    const { slides } = await applied([[]], buildTableBlockOps(SIZE, 0, HALF, table, house));
    return houseStyle(slides, 0).table.total;
  };
  expect([await totalOf("Total"), await totalOf("North")]).toEqual([total, undefined]);
});

test("a chart is placed beside a text if it would be too low below it, and a requested region is cleared of text", async () => {
  const points = "The year's targets are met as planned and agreed\nRisks are known, and each of them has an owner";
  const shapes = [text(2, [80, 40, 900, 60], "Title", { px: 40 }), text(3, [80, 180, 1120, 460], points, { px: 40 })];
  const page = await pageOf(shapes);
  const template = { x: 0.0625, y: 0.25, w: 0.875, h: 0.64 };
  const { region, commands } = resolveBlockRegion(page, 0, {}, { template, least: CHART_ROOM });
  expect(region.h).toBeGreaterThan(0.6);
  const [, body] = (await applied([shapes], commands)).infos[0]!;
  expect(body!.x + body!.w).toBeLessThan(1280 * region.x);
  expect(body!.h).toBe(460);

  const below = { x: 0.1, y: 0.6, w: 0.8, h: 0.3 };
  expect(resolveBlockRegion(page, 0, { region: below }).trimmed).toEqual(["e_3"]);
  expect(resolveBlockRegion(page, 0, { region: { ...below, y: 0.3 } }).trimmed).toEqual([]);
});

test("a chart is placed to the left of right-aligned text", async () => {
  const points = text(3, [80, 180, 1120, 460], "The year's targets are met as planned\nRisks are known", { px: 40 });
  const shapes = [
    text(2, [80, 40, 900, 60], "Title", { px: 40 }),
    points.replaceAll("<a:p>", '<a:p><a:pPr algn="r"/>'),
  ];
  const template = { x: 0.0625, y: 0.25, w: 0.875, h: 0.64 };
  const { region, commands } = resolveBlockRegion(await pageOf(shapes), 0, {}, { template, least: CHART_ROOM });
  expect(region.h).toBeGreaterThan(0.6);
  const [, body] = (await applied([shapes], commands)).infos[0]!;
  expect(body!.x).toBeGreaterThan(1280 * (region.x + region.w));
  expect(body!.x + body!.w).toBeCloseTo(1200, 0);
});

test.each([
  ["pie", [60, 40], undefined],
  ["pie", [60, 50], "Sales"],
  ["bar", [60, 40], "Sales"],
])("the caption of a %s chart with the single series %j is %s", (chartKind, values, caption) => {
  expect(captionOf({ chartKind, categories: ["a", "b"], series: [{ name: "Sales", values }] })).toBe(caption);
});

test("a chart is placed in a narrow but high column beside a panel", async () => {
  const page = await pageOf([text(2, [80, 40, 900, 60], "Title", { px: 40 }), panel(3, [77, 140, 690, 520])]);
  const { region } = resolveBlockRegion(page, 0, {}, { least: CHART_ROOM });
  expect(region.x).toBeGreaterThan(0.6);
  expect(region.h).toBeGreaterThan(0.6);
});

test("a panel with a few lines of text is made smaller to make room for a chart", async () => {
  const title = text(2, [80, 40, 900, 60], "Title", { px: 40 });
  const shapes = [title, text(3, [70, 145, 1145, 490], "Two systems\nOne team", { fill: "FFFFFF" })];
  const page = await pageOf(shapes);
  const half = { x: 0.5, y: 0.25, w: 0.4, h: 0.5 };
  for (const request of [{}, { region: half }]) {
    const { region, commands, trimmed } = resolveBlockRegion(page, 0, request, { least: CHART_ROOM });
    expect(trimmed).toEqual(["e_3"]);
    const [, left] = (await applied([shapes], commands)).infos[0]!;
    expect(left!.x + left!.w <= 1280 * region.x || left!.y + left!.h <= 720 * region.y).toBe(true);
  }
});

test("a table or chart can replace an element, and regions that can't be used are refused", async () => {
  const page = await pageOf([text(2, [0, 0, 640, 720], " Old words ")], { layout: [panel(20, [0, 0, 10, 10])] });
  const { replaced, region } = resolveBlockRegion(page, 0, { replaceElementId: "e_2" });
  expect([replaced, inPx(region)]).toEqual([{ id: "e_2", text: "Old words" }, [0, 0, 640, 720]]);
  expect(() => resolveBlockRegion(page, 0, { region: { x: 0.5, y: 0, w: 0.5002, h: 1 } })).toThrow("inside the page");
  expect(() => resolveBlockRegion(page, 0, { replaceElementId: page.nodes[0]!.sourceId })).toThrow("is locked");
  const full = await pageOf([panel(2, [0, 0, 1280, 300]), panel(3, [0, 300, 1280, 280])]);
  expect(() => resolveBlockRegion(full, 0, {})).toThrow(/largest empty area is 88%x\d%, below the 25%x14%/);
  const besides = await pageOf([panel(2, [0, 0, 600, 720])]);
  expect(() => resolveBlockRegion(besides, 0, {}, { least: { w: 0.5, h: 0.3 } })).toThrow("below the 50%x30%");
});

test("in a deck with large text, a chart's caption matches the chart's own text, and short table cells don't wrap", async () => {
  const plain = houseStyle([await pageOf([])], 0);
  const house = { ...plain, bodyPt: 32, detail: { ...plain.detail, fontSize: 32 } };
  const region = { x: 0.3, y: 0.25, w: 0.65, h: 0.65 };
  const chart = { ...CHART, chartKind: "bar", caption: "Participants by year" };
  const rows = [
    ["Prepare", "Anna Berg", "31 May"],
    ["Act", "All units", "1 September"],
  ];
  const { infos, slides } = await applied(
    [[]],
    [
      ...buildChartBlockOps(SIZE, 0, region, chart, house),
      ...buildTableBlockOps(SIZE, 0, { ...region, w: 0.45 }, { headers: ["Step", "Owner", "Due"], rows }, house),
    ],
  );
  const axisPt = Number(buildChartBlockOps(SIZE, 0, region, chart, house).at(-1)!.fontSize);
  expect(infos[0]![0]!.fontSizePt).toBeGreaterThan(axisPt);
  expect(infos[0]![0]!.fontSizePt).toBeLessThanOrEqual(1.25 * axisPt);
  const table = slides[0]!.nodes.find((node) => node.type === "table");
  const lines = table?.type === "table" ? table.cells.flatMap((cell) => cell.text?.lines.length ?? []) : [];
  expect(lines).toEqual(Array(9).fill(1));
});

test("a low table takes the full width above a decoration, and a chart the full height beside it", async () => {
  const page = await pageOf([], { layout: [panel(5, [900, 480, 300, 200], "3366CC")] });
  const widthFor = (need: object) => resolveBlockRegion(page, 0, {}, { least: { w: 0.3, h: 0.2, ...need } }).region.w;
  expect(widthFor({ tallest: 0.25 })).toBeGreaterThan(0.8);
  expect(widthFor({})).toBeLessThan(0.7);
});
