import { describe, expect, it, test } from "vitest";
import { writeZipSync } from "../../../../ooxml/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import type { PreviewRow, PreviewSheet } from "../protocol.ts";
import { budgetWorkbook, rowXml } from "../testing/budget.ts";
import { previewedGrid } from "../testing/previewed.ts";
import { problemOf } from "./preview.ts";

const rowsOf = ({ blocks }: PreviewSheet): PreviewRow[] => blocks.flatMap((block) => JSON.parse(block));
const textsOf = (sheet: PreviewSheet) => rowsOf(sheet).map((row) => row.map(({ t }) => t ?? ""));

async function firstSheet(bytes: Uint8Array): Promise<PreviewSheet> {
  const [sheet] = (await previewedGrid(bytes)).sheets;
  if (!sheet) throw new Error("There is no sheet");
  return sheet;
}

describe("a workbook that no spreadsheet program has saved yet", async () => {
  const { sheets, looks } = await previewedGrid(budgetWorkbook());
  const [budget, details, spare] = sheets;

  it("shows its formulas' results in their formats, with the colours of its cells", () => {
    const [title, draft, header, marketing, research] = rowsOf(budget!);
    expect(textsOf(budget!)[3]).toEqual([
      "市场部",
      "320.00",
      "345.60",
      "25.60",
      "108.00%",
      expect.stringMatching(/^线下/),
    ]);
    expect(textsOf(budget!)[8]).toEqual(["合计", "1,930.00", "1,903.70", "-26.30", "98.64%"]);
    expect(looks[header![0]!.s!]).toMatchObject({ backgroundColor: "#1F4E79", color: "#FFFFFF", textAlign: "center" });
    expect(looks[research![3]!.s!]?.color).toBe("#800000");
    expect(looks[marketing![3]!.s!]?.color).toBeUndefined();
    expect([title![0]!.t, draft![0]!.t]).toEqual(["2026 年第三季度部门预算执行情况", "草稿"]);
  });

  it("has the file's row heights and column widths, or else those that its texts need", () => {
    const { rowHeights, columnWidths, merges, frozenRows, frozenColumns } = budget!;
    expect(rowHeights[1]).toBe(0);
    expect(rowHeights[3]).toBeGreaterThan(rowHeights[5]!);
    expect(columnWidths[5]).toBe(196);
    expect(merges).toEqual([{ startRow: 0, startColumn: 0, endRow: 0, endColumn: 5 }]);
    expect({ frozenRows, frozenColumns }).toEqual({ frozenRows: 3, frozenColumns: 1 });
    expect([details!.rowCount, spare!.rowCount]).toEqual([2000, 0]);
  });

  it("has its chart drawn from the cells", () => {
    expect(budget).toMatchObject({ renderMode: "dashboard", charts: [{ name: "预算与实际", width: 567 }] });
    expect(budget!.charts[0]!.model).toMatchObject({
      categories: ["市场部", "研发部", "销售部", "人力资源部", "行政部"],
      series: [
        { name: "预算（万元）", values: [320, 860, 540, 120, 90] },
        { name: "实际（万元）", values: [345.6, 812.4, 561, 96.5, 88.2] },
      ],
    });
  });
});

test.each<[formula: string, shown: string]>([
  ["=A2", ""],
  ["='S'!$A$2", ""],
  ["=C1*2", "=C1*2"],
  ["=D1+1", "=D1+1"],
  ["=NoSuchName*2", "=NoSuchName*2"],
  ["=Missing!A1", "=Missing!A1"],
  ["=NOSUCH(1)", "=NOSUCH(1)"],
  ['=REPT("x",99999999)', "#VALUE!"],
  ["=A1/0", "#DIV/0!"],
  ["=IFERROR(A1/0,7)", "7"],
  ["=E1+A1", "#DIV/0!"],
  ["=A1", "5"],
])("the formula %s is shown as %s", async (formula, shown) => {
  const sheet = await firstSheet(
    smallWorkbook([{ name: "S", rows: rowXml(1, [5, formula, "=D1", "=C1", "=1/0"]) + rowXml(2, [null]) }]),
  );
  expect(textsOf(sheet)[0]?.[1]).toBe(shown);
});

it("computes a chain of formulas of any length, from both ends", async () => {
  const chain = Array.from({ length: 1000 }, (_, at) => rowXml(at + 1, [`=A${at + 2}+1`, at === 0 ? 1 : `=B${at}+1`]));
  const sheet = await firstSheet(smallWorkbook([{ rows: [...chain, rowXml(1001, [0])].join("") }]));
  expect(textsOf(sheet)[0]).toEqual(["1000", "1"]);
  expect(textsOf(sheet)[999]).toEqual(["1", "1000"]);
});

const utf16 = (text: string) => Buffer.from(`\ufeff${text}`, "utf16le");

test.each<[what: string, bytes: Uint8Array, rows: string[][]]>([
  [
    "UTF-8 with a mark",
    Buffer.from("\ufeff区域,金额\n华东,4820\n"),
    [
      ["区域", "金额"],
      ["华东", "4820"],
    ],
  ],
  ["GBK", Buffer.from([0xc7, 0xf8, 0xd3, 0xf2, 0x2c, 0x31]), [["区域", "1"]]],
  ["UTF-16 with tabs", utf16("区域\t0012"), [["区域", "0012"]]],
  ["quoted fields", Buffer.from('a;"b;""c""\nd"\r\n'), [["a", 'b;"c"\nd']]],
])("delimited text in %s is divided into its fields", async (_, bytes, rows) => {
  expect(textsOf(await firstSheet(bytes))).toEqual(rows);
});

describe("a file that can't be shown gives the reason", () => {
  const cut = budgetWorkbook().subarray(0, -40);
  const compound = Buffer.concat([Buffer.from("d0cf11e0a1b11ae1", "hex"), Buffer.alloc(600)]);
  const locked = Buffer.concat([compound, Buffer.from("EncryptedPackage", "utf16le")]);
  const entities = smallWorkbook([{}], {
    parts: [{ kind: "sharedStrings", path: "xl/sharedStrings.xml", content: '<!DOCTYPE x [<!ENTITY a "b">]><sst/>' }],
  });
  /** The archive declares a smaller size than the decompressed data has. */
  const bomb = Buffer.from(writeZipSync([{ path: "xl/workbook.xml", bytes: Buffer.alloc(4_000_000, "x") }]));
  bomb.writeUInt32LE(100, bomb.indexOf("PK\x01\x02") + 24);

  test.each([
    ["a cut file", cut, "notAWorkbook"],
    ["another package", writeZipSync([{ path: "word/document.xml", bytes: Buffer.from("<w/>") }]), "notAWorkbook"],
    ["the old format", compound, "notAWorkbook"],
    ["a password", locked, "encrypted"],
    ["entities", entities, "refused"],
    ["an entry that outgrows its size", bomb, "refused"],
  ])("%s", async (_, bytes, problem) => {
    const error = await previewedGrid(bytes).catch((cause) => cause);
    expect(problemOf(error, bytes)).toBe(problem);
  });
});
