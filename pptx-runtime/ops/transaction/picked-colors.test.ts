import { expect, test } from "vitest";
import { shapeXml, solidFillXml, tableXml } from "../../testing/index.ts";
import { applyOps } from "../testing/apply-ops.ts";

const BLUE = solidFillXml("5B9BD5");
const SHAPES = [
  shapeXml({ id: 2, properties: BLUE, text: "Sales" }),
  tableXml([["a", "b"]], { id: 3 }),
  shapeXml({ id: 4, properties: BLUE, text: "Untouched" }),
];
const accent = (slot: string, modifiers = "") =>
  modifiers ? `<a:schemeClr val="${slot}">${modifiers}</a:schemeClr>` : `<a:schemeClr val="${slot}"/>`;

test("a colour that is picked from the theme is stored as a reference to the theme", async () => {
  const on = (el: string) => ({ target: { slide: 0, el }, themed: true });
  const { reopened, result } = await applyOps(
    { slides: [{ shapes: SHAPES }] },
    { op: "setFill", ...on("e_2"), fill: "#ED7D31" },
    { op: "setFont", ...on("e_2"), font: { color: "#B4C7E7" } },
    { op: "setFont", ...on("e_3"), font: { color: "#123456" } },
    { op: "setStroke", ...on("e_2"), stroke: { color: "#70AD47", widthEmu: 12700 } },
    { op: "setFont", ...on("e_2"), font: { bold: true } },
    {
      op: "addChart",
      target: { slide: 0 },
      themed: true,
      kind: "bar",
      categories: ["Q1"],
      series: ["a", "b"].map((name) => ({ name, values: [1] })),
      offset: { x: 0, y: 0, cx: 900000, cy: 900000 },
    },
  );
  expect(result).toHaveLength(6);
  const slide = reopened.archive.readText("ppt/slides/slide1.xml") ?? "";
  expect(slide).toContain(`<a:solidFill>${accent("accent2")}</a:solidFill><a:ln`);
  expect(slide).toContain(accent("accent1", '<a:lumMod val="40000"/><a:lumOff val="60000"/>'));
  expect(slide).toContain(accent("accent6"));
  expect(slide).toContain('srgbClr val="123456"');
  expect(slide).toContain(BLUE);
  const chart = reopened.archive.readText("ppt/charts/chart1.xml") ?? "";
  expect(chart).toContain(accent("accent2"));
});

test("the tints of a new table's style are stored as references to the theme", async () => {
  const style = {
    header: { fill: "#4472C4", text: "#FFFFFF" },
    body: { fill: "#E9EBF5", text: "#000000" },
    band: "#CFD5EA",
  };
  const offset = { x: 0, y: 0, cx: 900000, cy: 900000 };
  const table = { op: "addTable", target: { slide: 0 }, rows: 3, cols: 1, style, offset, themed: true };
  const { reopened } = await applyOps({}, table);
  const styles = reopened.archive.readText("ppt/tableStyles.xml") ?? "";
  expect(styles).toContain(accent("accent1", '<a:tint val="20000"/>'));
  expect(styles).toContain(accent("accent1", '<a:tint val="40000"/>'));
});
