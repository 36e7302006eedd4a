import { BooleanNumber, CellValueType } from "@univerjs/core";
import { expect, test } from "vitest";
import { PLAIN_STYLE, parseArea, type WorkbookCellRecord } from "../../../../shared/workbook/index.ts";
import { toGridStyle } from "../../journal/cells/grid-style.ts";
import { gridCell } from "./cell-matrix.ts";
import { buildRichCell } from "./rich-cell.ts";
import { rowsToAutoFit } from "./wrapping.ts";

const area = (address: string) => parseArea(address)!;

test("a format replaces the one below it, except for borders that it doesn't have", () => {
  expect(toGridStyle({ ...PLAIN_STYLE, italic: true, textRotation: 120, indent: 2 })).toEqual({
    bl: BooleanNumber.FALSE,
    it: BooleanNumber.TRUE,
    locked: BooleanNumber.TRUE,
    hidden: BooleanNumber.FALSE,
    tb: 1,
    bg: { rgb: "" },
    pd: { l: 18 },
    tr: { a: 30 },
  });
});

test.each<[WorkbookCellRecord["value"], object]>([
  [true, { v: 1, t: CellValueType.BOOLEAN }],
  [12.5, { v: 12.5, t: CellValueType.NUMBER }],
  ["0012", { v: "0012", t: CellValueType.FORCE_STRING }],
  ["十二", { v: "十二", t: CellValueType.STRING }],
  [null, {}],
])("the value %j", (value, expected) => {
  const cell = { row: 0, column: 0, value, formula: "=A2" };
  expect(gridCell(cell, [PLAIN_STYLE], false)).toEqual(expected);
  expect(gridCell(cell, [PLAIN_STYLE], true)).toEqual({ ...expected, f: "=A2" });
});

test("all kinds of line breaks start a paragraph, and text runs have the right positions", () => {
  const run = { text: "a\r\n", bold: true, italic: false, underline: false, strikethrough: false };
  const { body } = buildRichCell("a\r\nb", [run], { fs: 9 });
  expect(body?.dataStream).toBe("a\rb\r\n");
  expect(body?.paragraphs?.map(({ startIndex }) => startIndex)).toEqual([1, 3]);
  expect(body?.sectionBreaks).toEqual([{ startIndex: 4 }]);
  expect(body?.textRuns).toMatchObject([
    { st: 0, ed: 2, ts: { bl: 1, fs: 9 } },
    { st: 2, ed: 3, ts: { fs: 9 } },
  ]);
});

test("rows are as high as their wrapped, rotated or large text, unless they have a height of their own", () => {
  const wrapping = { ...PLAIN_STYLE, wrapText: true };
  const letters = { bold: false, italic: false, underline: false, strikethrough: false };
  const cells = [
    { row: 0, column: 0, value: "long", styleIndex: 1 },
    { row: 1, column: 0, value: "long", styleIndex: 1 },
    { row: 2, column: 3, value: "long" },
    { row: 3, column: 3, value: "long" },
    { row: 4, column: 0, value: 7, styleIndex: 1 },
    { row: 5, column: 0, value: 7, styleIndex: 3 },
    { row: 6, column: 0, value: 7, styleIndex: 4 },
    {
      row: 7,
      column: 0,
      value: "ab",
      rich: [
        { ...letters, text: "a" },
        { ...letters, text: "b", size: 16 },
      ],
    },
  ];
  const rows = [
    { row: 1, height: 30, hidden: false },
    // The row's format comes before the column's.
    { row: 3, styleIndex: 2, hidden: false },
  ];
  const columns = [{ startColumn: 3, endColumn: 3, hidden: false, styleIndex: 1 }];
  const styles = [
    PLAIN_STYLE,
    wrapping,
    PLAIN_STYLE,
    { ...PLAIN_STYLE, fontSize: 20 },
    { ...PLAIN_STYLE, textRotation: 90 },
  ];
  const fitted = (isFixed: boolean) => rowsToAutoFit(cells, styles, rows, columns, isFixed, area("A1:D9"));
  expect(fitted(false)).toEqual([0, 2, 5, 6, 7]);
  expect(fitted(true)).toEqual([]);
});
