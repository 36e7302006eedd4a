import { describe, expect, it } from "vitest";
import { nearestKey, normalizeOpColors } from "../index.ts";
import { EL, on, openSampleDeck, refusalOf } from "../testing/sample-deck.ts";

const opened = await openSampleDeck();
const offset = { x: 0, y: 0, cx: 1, cy: 1 };
const withRun = (run: object) => ({ paragraphs: [{ runs: [{ text: "", ...run }] }] });

describe("the shape of an op", () => {
  it("is rejected with the path, the nearest key and an example", () => {
    expect(refusalOf(opened, on(EL.shape, "setFill", { fil: "#FF0000", zzz: 1 }))).toBe(
      JSON.stringify({
        path: "ops[0].fil",
        expected: "one of op, target, unit, slideIndex, clientRef, fill, group",
        received: 'unknown key "fil"',
        example: { op: "setFill", target: { slide: 0, el: "<elementId>" }, fill: "#D33941" },
        unknownKeys: ["fil", "zzz"],
        didYouMean: { fil: "fill" },
      }),
    );
  });

  it.each([
    ["setText", withRun({ fontSize: "9" }), "paragraphs[0].runs[0].fontSize", 'string: "9"'],
    ["setText", withRun({ eaFont: "Arial" }), "paragraphs[0].runs[0].eaFont", 'string: "Arial"'],
    ["setText", { paragraphs: [{ runs: [], lineHeight: 1 }] }, "paragraphs[0].lineHeight", 'unknown key "lineHeight"'],
    ["setFont", { font: "x".repeat(200) }, "font", `string: "${"x".repeat(99)}`],
    ["setFill", { fill: { stops: [{ pos: 0 }] } }, "fill.stops[0]", 'object: {"pos":0}'],
    ["setStroke", {}, "stroke", "undefined"],
    ["setTransform", { absBox: offset }, "box", "undefined"],
    ["setTransform", { group: "g", absBox: { ...offset, cy: null } }, "absBox.cy", "null: null"],
    ["setTextBodyProps", { props: { insets: { l: true } } }, "props.insets.l", "boolean: true"],
    ["setParagraphFormat", { format: {} }, "format", "object: {}"],
    ["addTable", { offset, rows: 1, cols: 3, cells: [[[], []]] }, "cells[0]", "array: [[],[]]"],
    ["addTable", { offset, rows: 1, cols: 1, rowHeights: [0] }, "rowHeights[0]", "number: 0"],
    ["addChart", { offset, series: [7] }, "series[0].values", "number: 7"],
    ["setChart", { patch: { legendPos: "top" } }, "patch.legendPos", 'string: "top"'],
    ["setChart", { patch: { title: "T", grouping: "stacked" } }, "patch.grouping", 'unknown key "grouping"'],
    [
      "setChart",
      { patch: { series: [{ values: [], color: "#C00000" }] } },
      "patch.series[0].color",
      'unknown key "color"',
    ],
    ["deleteSlide", { target: { page: 0 } }, "target.page", 'unknown key "page"'],
  ])("%s %j", (op, fields, path, received) => {
    expect(JSON.parse(refusalOf(opened, on(EL.text, op, fields)) ?? "")).toMatchObject({
      path: `ops[0].${path}`,
      received,
    });
  });

  it.each([
    ["fontSizePx", "fontSize"],
    ["fontSizePtx", "fontSizePt"],
    ["itlaic", "italic"],
    ["colr", undefined],
    ["fontsiZE", undefined],
    ["x", undefined],
    ["pp", "op"],
  ])("takes %s for %s", (key, nearest) => {
    expect(nearestKey(key, ["op", "fontSize", "fontSizePt", "color", "bold", "italic"])).toBe(nearest);
  });
});

describe("colours", () => {
  it.each([
    ["setText", withRun({ color: "abcdef" }), withRun({ color: "#ABCDEF" }), []],
    ["setFill", { fill: "ff000080" }, { fill: "#FF000080" }, []],
    ["setFill", { fill: "NoFill" }, { fill: "none" }, ["ops[2].fill 已归一为无填充。"]],
    ["addElement", { fillColor: "ff0000", stroke: "00ff00" }, { fill: "#FF0000", stroke: "#00FF00" }, []],
    [
      "addElement",
      { fill: null, stroke: "none" },
      {},
      ["ops[2].stroke 已归一为无填充。", "ops[2].fill 已归一为无填充。"],
    ],
    [
      "addChart",
      { pointColors: [["aabbcc", "none"]] },
      { pointColors: [["#AABBCC", null]] },
      ["ops[2].pointColors[0][1] 已恢复为默认颜色。"],
    ],
    [
      "setChart",
      { patch: { textColor: "none" } },
      { patch: { textColor: null } },
      ["ops[2].patch.textColor 已恢复为默认颜色。"],
    ],
    ["setTableStyle", { style: { header: { fill: "abc" } } }, { style: { header: { fill: "abc" } } }, []],
    ["moveSlide", { to: 1 }, { to: 1 }, []],
  ])("%s %j", (op, sent, fields, notices) => {
    expect(normalizeOpColors({ op, ...sent }, 2)).toStrictEqual({ op: { op, ...fields }, notices });
  });

  it.each([
    [
      "setFont",
      { font: { color: "#FF000080" } },
      /^ops\[0\]\.font\.color: expected "#RRGGBB" .* received "#FF000080"\.$/,
    ],
    ["addChart", { textColor: null }, /received null\. Use null only where clearing fill is supported\.$/],
    ["applyTheme", { colors: { dk1: "#fff" } }, /^ops\[0\]\.colors\.dk1: /],
    ["addElement", { fill: "none", fillColor: "none" }, /ambiguous with ops\[0\]\.fill; provide one color$/],
  ])("%s refuses %j", (op, fields, message) => {
    expect(() => normalizeOpColors({ op, ...fields }, 0)).toThrow(message);
  });
});
