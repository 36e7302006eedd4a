import { BooleanNumber } from "@univerjs/core";
import { expect, test } from "vitest";
import { PLAIN_STYLE, parseArea } from "../../../../shared/workbook/index.ts";
import { builtInLook, withOuterColumns } from "../../../../xlsx-runtime/file/portable.ts";
import { toGridStyle } from "../../journal/index.ts";
import { pivotLook, tableLook, withTableLook } from "./looks.ts";

test("a pivot table's header and total are coloured, and alternating colours begin with its first data row", () => {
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

test("headings and emphasized columns are bold, and white where the style fills them", () => {
  const theme = ["#FFFFFF", "#000000", "#EEECE1", "#1F497D", "#4F81BD"];
  const [bold, white] = [{ bl: BooleanNumber.TRUE }, { bl: BooleanNumber.TRUE, cl: { rgb: "#FFFFFF" } }];
  /** Returns the text's format in a heading, the first, a middle and the last column. */
  const textsOf = (style: string, ...shown: boolean[]) => {
    const look = withOuterColumns(builtInLook(`TableStyle${style}`, theme), ...shown);
    const table = { range: parseArea("A1:C3")!, headerRowCount: 1, showRowStripes: true, showColumnStripes: false };
    return [[0, 1] as const, [1, 0] as const, [1, 1] as const, [1, 2] as const].map(([row, column]) => {
      const { bl, cl } = tableLook({ ...table, ...look }, row, column);
      return { ...(bl && { bl }), ...(cl && { cl }) };
    });
  };
  expect(textsOf("Medium9", true, true)).toEqual([white, white, {}, white]);
  expect(textsOf("Medium16", false, true)).toEqual([white, {}, {}, white]);
  expect(textsOf("Medium2", true, false)).toEqual([white, bold, {}, {}]);
  expect(textsOf("Medium23", true, true)).toEqual([bold, bold, {}, bold]);
  expect(textsOf("Light1")[0]).toMatchObject(bold);
  expect(textsOf("None", true, true)).toEqual([{}, {}, {}, {}]);
});

test("a cell's own colours take precedence over its table's style", () => {
  const look = { bg: { rgb: "#4472C4" }, cl: { rgb: "#FFFFFF" }, bl: BooleanNumber.TRUE };
  const plain = { ...PLAIN_STYLE, fontColor: "#333333" };
  const shown = (style: object) => withTableLook(look, toGridStyle({ ...plain, ...style }), "#333333");
  expect(shown({})).toMatchObject(look);
  expect(shown({ fillColor: "#FF0000" })).toMatchObject({ ...look, bg: { rgb: "#FF0000" } });
  expect(shown({ fontColor: "#000000" })).toMatchObject({ ...look, cl: { rgb: "#000000" } });
});
