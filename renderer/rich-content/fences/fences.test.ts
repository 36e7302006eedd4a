import { expect, test } from "vitest";
import { parseChartOptionData, readChartOption } from "./chart-option.ts";
import { diagramFrameSize, svgFrameSize } from "./svg-frame.ts";

test("an object literal is read as data", () => {
  const literal = String.raw`{ 名称: 'it\'s (a) "b"\v\u4e2d\n', // why
    "url": "https://a.cn", data: [1e3, -2.5, null, true,], }`;
  expect(JSON.parse(parseChartOptionData(literal))).toEqual({
    名称: 'it\'s (a) "b"v中\n',
    url: "https://a.cn",
    data: [1000, -2.5, null, true],
  });
});

test.each(["{a: () => 1}", "{a: f(1)}", "{a: `x`}", "{a: window}", "{a: 'open}", "{a: '\\u12'}", "[1]"])(
  "%s isn't read as chart options",
  (text) => {
    expect(readChartOption(text)).toBeUndefined();
  },
);

test.each([
  ["two named series", {}, true],
  ["a legend that the option rules out", { legend: { show: false } }, false],
  ["a single series", { series: [{ name: "实际" }] }, false],
])("%s: a legend shows", (_, more, isShown) => {
  const option = readChartOption(JSON.stringify({ series: [{ name: "预算" }, { name: "实际" }], ...more }));
  const { legend } = option ?? {};
  expect(legend !== undefined && !JSON.stringify(legend).includes("false")).toBe(isShown);
});

test("HTML and links in chart options are removed", () => {
  const tooltip = { renderMode: "html", formatter: "{b}<br/><img onerror=x>" };
  const hostile = {
    title: { link: "javascript:x" },
    toolbox: {},
    baseOption: { tooltip: [tooltip] },
    series: [{ tooltip }],
  };
  const option = JSON.stringify(readChartOption(JSON.stringify(hostile)));
  expect(option).not.toMatch(/javascript|toolbox|"html"|<br/);
  expect(option.match(/richText/g)).toHaveLength(3);
});

test.each([
  [{ viewBox: "0 0 100 50" }, [320, 160]],
  [{ viewBox: "-5,-5,800,400", width: "10" }, [720, 360]],
  [{ width: "400px", height: "100" }, [400, 100]],
  [{ width: "100%", height: "100" }, [640, 360]],
])("an SVG with %j is shown at %j", (attributes, [width, height]) => {
  const getAttribute = (name: string) => new Map(Object.entries(attributes)).get(name) ?? null;
  expect(svgFrameSize({ getAttribute })).toEqual({ width, height });
});

test("a diagram keeps its width", () => {
  expect(diagramFrameSize("<svg viewBox='-8 -8 800 450'>")).toEqual({ width: 800, height: 450 });
});
