import { BooleanNumber } from "@univerjs/core";
import { expect, test } from "vitest";
import { PLAIN_STYLE, parseArea } from "../../../../shared/workbook/index.ts";
import { toGridStyle } from "../../journal/index.ts";
import { pivotLook, withTableLook } from "./looks.ts";

test("a pivot table's header and total are bands, and stripes begin with its first row of data", () => {
  const range = parseArea("B2:C8")!;
  const pivot = { range, headerRowCount: 2, hasGrandTotal: true, headerFill: "#111111", stripeFill: "#222222" };
  const fills = [1, 2, 3, 4, 5, 6, 7].map((row) => {
    const { bg, bl } = pivotLook(pivot, row);
    return bg && [bg.rgb, bl];
  });
  const [band, stripe] = [
    ["#111111", BooleanNumber.TRUE],
    ["#222222", undefined],
  ];
  expect(fills).toEqual([band, band, stripe, undefined, stripe, undefined, band]);
});

test("a table's look stays behind what a cell sets itself", () => {
  const look = { bg: { rgb: "#4472C4" }, cl: { rgb: "#FFFFFF" }, bl: BooleanNumber.TRUE };
  const plain = { ...PLAIN_STYLE, fontColor: "#333333" };
  const shown = (style: object) => withTableLook(look, toGridStyle({ ...plain, ...style }), "#333333");
  expect(shown({})).toMatchObject(look);
  expect(shown({ fillColor: "#FF0000" })).toMatchObject({ ...look, bg: { rgb: "#FF0000" } });
  expect(shown({ fontColor: "#000000" })).toMatchObject({ ...look, cl: { rgb: "#000000" } });
});
