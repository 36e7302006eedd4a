import { describe, expect, test } from "vitest";
import { MAX_COLUMNS, parseCsv, sniffCsvDelimiter } from "../../grid/parse-csv.ts";
import { decodeCsvBytes } from "./decode.ts";
import { cellOfField } from "./import-csv.ts";

const utf8 = (text: string) => new TextEncoder().encode(text);
const utf16 = (text: string, bigEndian = false) =>
  Uint8Array.from(
    [...text].flatMap((one) => {
      const code = one.charCodeAt(0);
      return bigEndian ? [code >> 8, code & 0xff] : [code & 0xff, code >> 8];
    }),
  );

describe("the text of a file's bytes", () => {
  test.each<[string, Uint8Array, string]>([
    ["UTF-8 with its mark", Uint8Array.from([0xef, 0xbb, 0xbf, ...utf8("a,é")]), "a,é"],
    ["UTF-16 with its mark", Uint8Array.from([0xff, 0xfe, ...utf16("名,1")]), "名,1"],
    ["UTF-16 the other way round", Uint8Array.from([0xfe, 0xff, ...utf16("名,1", true)]), "名,1"],
    ["UTF-16 without a mark", utf16("name,amount\n"), "name,amount\n"],
    ["UTF-8 of rare characters", utf8("ǅ;\u0301"), "ǅ;\u0301"],
    // "姓名,城市" and "张三,北京" as Chinese programs have long written them.
    [
      "GB 18030",
      Uint8Array.from([
        0xd0, 0xd5, 0xc3, 0xfb, 0x2c, 0xb3, 0xc7, 0xca, 0xd0, 0x0a, 0xd5, 0xc5, 0xc8, 0xfd, 0x2c, 0xb1, 0xb1, 0xbe,
        0xa9,
      ]),
      "姓名,城市\n张三,北京",
    ],
  ])("%s", (_, bytes, text) => {
    expect(decodeCsvBytes(bytes, "gb18030")).toBe(text);
  });
});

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

  test("the most frequent candidate outside quotes wins, and the first of equals", () => {
    expect(sniffCsvDelimiter("a;b;c,d")).toBe(";");
    expect(sniffCsvDelimiter("a;b,c")).toBe(",");
    expect(sniffCsvDelimiter("alone")).toBe(",");
  });

  test("a row that is too wide is refused", () => {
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
