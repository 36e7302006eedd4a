import { describe, expect, it } from "vitest";
import {
  elementDurableId,
  elementSpid,
  ensureCreationId,
  groupChildDurableIds,
  type SlideElement,
  tableRowGridCols,
} from "./index.ts";

const GUID = "0A1B2C3D-0000-4000-8000-000000000000";
const stamped = (id: number, guid: string) => `<p:cNvPr id="${id}"><a16:creationId id="${guid}"/></p:cNvPr>`;

function element(originalXml: string, nvId?: string): SlideElement {
  const transform = { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false };
  return { id: "x", type: "shape", anchor: { spIndex: 0, originalXml, range: [0, 0] }, transform, nvId };
}

describe("durable ids", () => {
  it.each([
    [stamped(2, `{${GUID}}`), "e_0a1b2c3d", 2],
    [stamped(2, GUID), "e_0a1b2c3d", 2],
    [`<p:cNvPr name=' id="9"' id="12"/>${stamped(13, GUID)}`, "e_12", 12],
    ['<p:cNvPr id="x1"/>', null, null],
    ["<p:sp/>", null, null],
    ["", null, null],
  ])("of %s", (xml, durableId, spid) => {
    expect([elementDurableId(element(xml)), elementSpid(element(xml))]).toEqual([durableId, spid]);
  });

  it("of a group's children come from the group's XML", () => {
    const group = element(`<p:cNvPr id="1"/><p:cNvPr id="3"/>${stamped(33, GUID)}`);
    const ids = ["3", "33", "4"].map((nvId) => groupChildDurableIds(group)(element("", nvId)));
    expect(ids).toEqual(["e_3", "e_0a1b2c3d", "e_4"]);
  });

  it("no longer depend on the shape id after they were stored", () => {
    const shape = element('<p:cNvPr id="12"/>');
    ensureCreationId(shape);
    expect(elementDurableId(shape)).toMatch(/^e_[0-9a-f]{8}$/);
    expect(elementDurableId(element(shape.anchor.originalXml.replace('"12"', '"5"')))).toBe(elementDurableId(shape));
  });
});

it("finds the grid columns of a row with and without its covered cells", () => {
  expect(tableRowGridCols([{ gridSpan: 2 }, { merged: true }, {}])).toEqual([0, 1, 2]);
  expect(tableRowGridCols([{ gridSpan: 2 }, {}])).toEqual([0, 2]);
  expect(tableRowGridCols([{ gridSpan: 3 }, { merged: true }])).toEqual([0, 3]);
});
