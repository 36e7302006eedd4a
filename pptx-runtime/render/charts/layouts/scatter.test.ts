import { expect, it } from "vitest";
import { solidFillXml } from "../../../testing/index.ts";
import { draw, drawXml, labelOf, plotLayout } from "../testing/draw-chart.ts";

it.each([
  ["lineMarker", 1, 2],
  ["marker", 0, 2],
  ["smooth", 1, 0],
])("the style %s has %i lines and %i markers", (scatterStyle, lines, markers) => {
  const node = draw([[1, undefined, 3]], { kind: "scatter", scatterStyle });
  expect([node.polylines.length, node.markers.length]).toEqual([lines, markers]);
});

it.each([
  [{}, 0.5],
  [{ bubbleSizeIsWidth: true }, 0.25],
] as const)("sizes bubbles with %o", (chart, ratio) => {
  const { markers, polylines } = draw([{ values: [1, 2, 3], bubbleSizes: [4, 1, 0] }], { kind: "scatter", ...chart });
  expect(markers.map(({ r }) => r / markers[0]!.r)).toEqual([1, ratio]);
  expect(polylines).toEqual([]);
});

it("gives each bubble its own colour, and the border of its series", () => {
  const points = (name: string) => {
    const values = [1, 2, 3].map((value, at) => `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>`).join("");
    return `<c:${name}><c:numLit>${values}</c:numLit></c:${name}>`;
  };
  const series = `<c:spPr><a:ln w="12700">${solidFillXml("112233")}</a:ln></c:spPr>`;
  const second = `<c:dPt><c:idx val="1"/><c:spPr>${solidFillXml("FF0000")}</c:spPr></c:dPt>`;
  const plot = `<c:varyColors val="0"/><c:ser>${series}${second}${["xVal", "yVal", "bubbleSize"].map(points).join("")}</c:ser>`;
  const { markers } = drawXml(
    `<c:chartSpace><c:chart><c:plotArea><c:bubbleChart>${plot}</c:bubbleChart></c:plotArea></c:chart></c:chartSpace>`,
  );
  const outline = { color: "#112233", widthPx: 1 };
  expect(markers).toMatchObject([{ outline }, { color: "#FF0000", outline }, { outline }]);
  expect(markers[0]!.color).toBe(markers[2]!.color);
});

it.each([
  [{}, 200],
  [{ tickLblLow: true }, 360],
] as const)("labels an x axis that crosses the plot, with %o, below %i", (catAxis, y) => {
  const valAxis = { min: -2, max: 2 };
  const node = draw([[-2, 1, 2]], { kind: "scatter", catAxis: { ...catAxis, min: 0, max: 3 }, valAxis, plotLayout });
  expect(labelOf(node, "3").y).toBeCloseTo(y + 3.5);
});
