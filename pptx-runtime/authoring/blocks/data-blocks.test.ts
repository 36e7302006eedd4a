import { expect, test } from "vitest";
import { pageOf, panel, text } from "../../analysis/testing/pages.ts";
import { buildChartBlockOps, buildTableBlockOps, chartMarkColors, resolveBlockRegion } from "../index.ts";
import { applied, boxOf, SIZE } from "../testing/applied.ts";

const SHAPES = [text(2, [0, 0, 640, 720], " Old words ")];
const page = await pageOf(SHAPES, { layout: [panel(20, [0, 0, 10, 10])] });
const STYLE = { accent: "#c2410c", palette: ["#F3F4F6", "#C2410C", "#2563EB"], card: { fill: "#F3F4F6" } };

test("a chart goes into the free half, on a card, in the page's vivid colours", async () => {
  const { region } = resolveBlockRegion(page, {});
  const colors = chartMarkColors(STYLE, 3);
  expect(colors).toEqual(["#C2410C", "#2563EB", "#CF6B41"]);
  const chart = {
    chartKind: "pie",
    categories: ["a", "b", "c"],
    series: [{ name: "S", values: [1, 2, 3] }],
    caption: "Share",
  } as const;
  const { slides, infos } = await applied([SHAPES], buildChartBlockOps(SIZE, 0, region, chart, STYLE, colors));
  expect(infos[0]!.slice(1).map(boxOf)).toEqual([
    [640, 0, 640, 720],
    [655, 9, 609, 36],
    [655, 45, 609, 667],
  ]);
  expect(slides[0]!.nodes.at(-1)).toMatchObject({ wedges: colors.map((color) => ({ color })) });
});

test("without a card too, the caption stands above the chart", async () => {
  const chart = { chartKind: "bar", categories: ["a"], series: [{ name: "S", values: [1] }], caption: "Sums" } as const;
  const half = { x: 0, y: 0, w: 0.5, h: 0.5 };
  const { infos } = await applied([[]], buildChartBlockOps(SIZE, 0, half, chart, { accent: "#C2410C" }));
  expect(infos[0]!.map(boxOf)).toEqual([
    [15, 9, 609, 36],
    [15, 45, 609, 307],
  ]);
});

test("a table takes the place of an element", async () => {
  const { region, replaced } = resolveBlockRegion(page, { replaceElementId: "e_2" });
  expect(replaced).toEqual({ id: "e_2", text: "Old words" });
  const { infos } = await applied(
    [[]],
    buildTableBlockOps(SIZE, 0, region, { headers: ["A", "B"], rows: [["1", "2"]], caption: "Sums" }, STYLE),
  );
  expect(infos[0]!.map((info) => [info.text, ...boxOf(info)])).toEqual([
    ["Sums", 0, 0, 640, 36],
    ["A\tB\n1\t2", 0, 36, 640, 684],
  ]);
});

test("places that can't be used are refused", async () => {
  expect(() => resolveBlockRegion(page, { region: { x: 0.5, y: 0, w: 0.5002, h: 1 } })).toThrow("inside the page");
  expect(() => resolveBlockRegion(page, { replaceElementId: page.nodes[0]!.sourceId })).toThrow("is locked");
  const full = await pageOf([panel(2, [0, 0, 1280, 640])]);
  expect(() => resolveBlockRegion(full, {})).toThrow("largest empty area is 100%x11%, below the 25%x14%");
});
