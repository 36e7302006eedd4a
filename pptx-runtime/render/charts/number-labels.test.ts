import { expect, it } from "vitest";
import { draw, drawXml, labelOf, texts } from "./testing/draw-chart.ts";

it.each([
  ["bar", "", "33.3%"],
  ["pie", "", "33.3%"],
  ["scatter", "", "33.3%"],
  ["bar", '<c:numFmt formatCode="0.00" sourceLinked="0"/>', "0.33"],
  ["bar", '<c:numFmt formatCode="0.00" sourceLinked="1"/>', "33.3%"],
])("the labels of a %s chart with the format '%s' follow their cells unless told otherwise", (kind, numFmt, label) => {
  const cache = '<c:numLit><c:formatCode>0.0%</c:formatCode><c:pt idx="0"><c:v>0.333333</c:v></c:pt></c:numLit>';
  const series = `<c:ser><c:dLbls>${numFmt}<c:showVal val="1"/></c:dLbls><c:val>${cache}</c:val><c:yVal>${cache}</c:yVal></c:ser>`;
  const plotArea = `<c:plotArea><c:${kind}Chart>${series}</c:${kind}Chart></c:plotArea>`;
  expect(texts(drawXml(`<c:chartSpace><c:chart>${plotArea}</c:chart></c:chartSpace>`))).toContain(label);
});

it("a number format colours the numbers of labels and axes, but not texts that replace them", () => {
  const fmt = "0;[Red]-0;[Color10]0";
  const labelLook = { pct: false, ser: false, cat: false, val: true, fmt, color: "#123456" };
  const dataLabelPoints = [{ idx: 0, on: true, ...labelLook, text: ["down"] }];
  const valAxis = { numFmt: fmt, min: -10, max: 10, labelColor: "#654321" };
  const node = draw([{ values: [-3, -4, 7], dataLabels: true, labelLook }], { valAxis, dataLabelPoints });
  expect(["down", "-4", "7", "-10", "0", "10"].map((text) => labelOf(node, text).color)).toEqual([
    "#123456",
    "#FF0000",
    "#123456",
    "#FF0000",
    "#008000",
    "#654321",
  ]);
});

it.each(["scatter", "radar"])("the ticks of a %s chart have the format of their axis", (kind) => {
  const points = [0.2, 0.5, 0.9].map((value, at) => `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>`).join("");
  const cache = `<c:numLit><c:ptCount val="3"/>${points}</c:numLit>`;
  const plot = `<c:${kind}Chart><c:ser><c:val>${cache}</c:val><c:yVal>${cache}</c:yVal></c:ser></c:${kind}Chart>`;
  const axis = '<c:valAx><c:axPos val="l"/><c:numFmt formatCode="0%" sourceLinked="0"/></c:valAx>';
  const chart = `<c:chartSpace><c:chart><c:plotArea>${plot}${axis}</c:plotArea></c:chart></c:chartSpace>`;
  expect(texts(drawXml(chart))).toContain("100%");
});
