import { describe, expect, test } from "vitest";
import { MAX_COLUMNS, parseCsv, sniffCsvDelimiter } from "../../grid/parse-csv.ts";
import { cellOfField } from "./import-csv.ts";

describe("rows", () => {
  test.each<[string, string, string[][]]>([
    [
      "a break within quotes is one line feed",
      'a,"x\r\ny"\r\nb,c',
      [
        ["a", "x\ny"],
        ["b", "c"],
      ],
    ],
    [
      "doubled quotes, and text after the closing one",
      '"say ""hi""",5" pipe,"ab"cd',
      [['say "hi"', '5" pipe', "abcd"]],
    ],
    ["empty rows stay within and go at the end", "a\n\nb\n\n,\n", [["a"], [""], ["b"]]],
    ["tabs, with commas in quotes only", '"1,5"\t"2,5"\tx\n', [["1,5", "2,5", "x"]]],
    ["the delimiter that the file declares", "sep=;\r\n1,5;2\r\n", [["1,5", "2"]]],
    [
      "a lone carriage return ends a row",
      "a,b\rc,d",
      [
        ["a", "b"],
        ["c", "d"],
      ],
    ],
  ])("%s", (_, text, rows) => {
    expect(parseCsv(text)).toEqual(rows);
  });

  test("the delimiter is the most frequent candidate outside quotes, or the first one of several", () => {
    expect(sniffCsvDelimiter("a;b;c,d")).toBe(";");
    expect(sniffCsvDelimiter("a;b,c")).toBe(",");
    expect(sniffCsvDelimiter("alone")).toBe(",");
  });

  test("a row with too many columns is refused", () => {
    expect(() => parseCsv(",".repeat(MAX_COLUMNS))).toThrow("CSV import rejected: too many columns (cap 16384)");
  });
});

test.each([
  ["12.5", 12.5, undefined],
  ["￥1,234.50", 1234.5, "¥#,##0.00"],
  ["2024/3/15", 45366, "yyyy/m/d"],
  ["007", "007", undefined],
  ["3-4", "3-4", undefined],
  ["6222021234567890123", "6222021234567890123", undefined],
  ["=1+1", "=1+1", undefined],
])("the field %s becomes %s", (text, v, pattern) => {
  expect(cellOfField(text, false)).toMatchObject({ v, ...(pattern && { s: { n: { pattern } } }) });
});
