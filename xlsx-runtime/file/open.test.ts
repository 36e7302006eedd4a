import { describe, expect, it } from "vitest";
import { readZipSync, writeZipSync } from "../../ooxml/index.ts";
import {
  parseArea,
  workbookFileSchema,
  workbookFormulaCellsResultSchema,
  workbookRangeResultSchema,
} from "../../shared/workbook/index.ts";
import { mainXml, smallWorkbook } from "../testing/small-workbook.ts";
import { type OpenedWorkbook, openWorkbookBytes, shownText } from "./index.ts";

const open = (bytes: Uint8Array, name = "book.xlsx") => openWorkbookBytes(bytes, name);
const read = (book: OpenedWorkbook, area: string, compactSharedFormulas = false) =>
  workbookRangeResultSchema.parse(
    book.readRange({ sheetId: "sheet-1", range: parseArea(area)!, compactSharedFormulas }),
  );

function withSheet(rewrite: (xml: string) => string, rows = "<row><c><v>7</v></c></row>"): Uint8Array {
  const entries = [...readZipSync(smallWorkbook([{ rows }]))];
  return writeZipSync(
    entries.map(([path, bytes]) => ({
      path,
      bytes: path.endsWith("sheet1.xml") ? Buffer.from(rewrite(Buffer.from(bytes).toString())) : bytes,
    })),
  );
}

describe("cells", () => {
  it("reads every kind of value, whatever the dimension claims", async () => {
    const texts = mainXml(
      "sst",
      "<si><t>a&amp;b_x000D_</t></si><si><r><t>x</t></r><r><rPr><b/></rPr><t>y</t></r><rPh><t>no</t></rPh></si>",
    );
    const rows = `<row r="3"><c r="B3"><v>-1.5E3</v></c><c t="s"><v>0</v></c><c t="s"><v>1</v></c><c t='b'><v>1</v></c><c t="e"><v>#N/A</v></c></row>
      <!-- <row r="9"/> --><row><c t="inlineStr"><is><t><![CDATA[<c>]]></t></is></c><c t="d"><v>1904-01-02T12:00:00</v></c></row>`;
    const book = await open(
      smallWorkbook([{ rows, before: '<dimension ref="A1:XFD1048576"/>' }], {
        before: '<workbookPr date1904="1"/>',
        parts: [{ kind: "sharedStrings", path: "xl/texts.xml", content: texts }],
      }),
    );
    expect(book.file.sheets[0]).toMatchObject({ rowCount: 4, columnCount: 6, valueCellCount: 7, valueRowCount: 2 });
    expect(read(book, "A1:Z9").cells.map(({ value }) => value)).toEqual([
      -1500,
      "a&b\r",
      "xy",
      true,
      "#N/A",
      "<c>",
      1.5,
    ]);
    expect(read(book, "D3").cells).toMatchObject([
      { row: 2, column: 3, rich: [{ bold: false }, { text: "y", bold: true }] },
    ]);
  });

  it("reads prefixed elements", async () => {
    const book = await open(withSheet((xml) => xml.replace(/<(\/?)(?=\w)/g, "<$1x:")));
    expect(read(book, "A1").cells).toEqual([{ row: 0, column: 0, value: 7 }]);
  });

  it("returns the cells of a shared formula separately or as a group", async () => {
    const follower = '<row><c><f t="shared" si="4"/><v>2</v></c></row>';
    const book = await open(
      smallWorkbook([
        { rows: `<row><c><f t="shared" si="4" ref="A1:A3">_xlfn.CONCAT(B1,$C$1)</f></c></row>${follower}${follower}` },
      ]),
    );
    const master = { si: 4, row: 0, column: 0, formula: "=CONCAT(B1,$C$1)" };
    expect(read(book, "A3").cells[0]?.formula).toBe("=CONCAT(B3,$C$1)");
    expect(read(book, "A2", true).sharedGroups).toEqual([{ ...master, runs: [{ column: 0, startRow: 1, endRow: 1 }] }]);
    expect(
      workbookFormulaCellsResultSchema.parse(book.readFormulas({ sheetId: "sheet-1", compactSharedFormulas: true })),
    ).toMatchObject({
      cells: [{ formula: master.formula }],
      sharedGroups: [{ runs: [{ startRow: 0, endRow: 2 }] }],
    });
  });
});

it("resolves formats, tables, links and drawings", async () => {
  const styles = mainXml(
    "styleSheet",
    `<fonts><font><b val="0"/><i/><color theme="0" tint="-0.5"/></font></fonts><cellXfs><xf numFmtId="10"/></cellXfs>
    <dxfs><dxf><fill><patternFill><bgColor indexed="10"/></patternFill></fill></dxf></dxfs>`,
  );
  const table = mainXml("table", '<tableStyleInfo name="TableStyleMedium3"/>', 'ref="B2:C5" displayName="Sales"');
  const drawing = mainXml(
    "wsDr",
    `<twoCellAnchor/><oneCellAnchor><from><col>1</col><row>2</row></from><ext cx="700000" cy="200000"/>
    <pic><blipFill><blip r:embed="rId1"/></blipFill></pic></oneCellAnchor>`,
  );
  const parts = [
    { kind: "table", path: "xl/tables/table1.xml", content: table },
    {
      kind: "drawing",
      path: "xl/drawings/drawing1.xml",
      content: drawing,
      parts: [{ kind: "image", path: "xl/media/a.png", content: "png" }],
    },
  ];
  const after = '<hyperlinks><hyperlink ref="A1:XFD1048576" location="Sheet1!B2"/></hyperlinks><drawing r:id="rId2"/>';
  const book = await open(
    smallWorkbook([{ parts, after }], { parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }] }),
  );
  expect(workbookFileSchema.parse(book.file)).toMatchObject({
    styles: [{ bold: false, italic: true, fontColor: "#808080", fontColorTint: -0.5, numberFormat: "0.00%" }],
    dxfStyles: [{ fillColor: "#FF0000" }],
    sheets: [{ tables: [{ name: "Sales", headerFill: "#ED7D31" }] }],
    visuals: [{ drawingIndex: 1, anchor: { toColumn: 2, toColumnOffset: 90_400, toRow: 3, toRowOffset: 9500 } }],
  });
  expect(await book.readMedia(book.file.visuals[0]!.id)).toEqual({ mediaType: "image/png", base64: btoa("png") });
  expect(read(book, "C2").hyperlinks).toEqual([{ row: 1, column: 2, target: "#Sheet1!B2" }]);
});

it("converts separated text in GBK without losing codes or running formulas", async () => {
  const text = ',"a,""b""\nc",007,12345678901234567890\r\n-1.5,=1+1,2024/2/29,2023-02-30';
  const book = await open(Buffer.concat([Buffer.from("d6d0", "hex"), Buffer.from(text)]), "list.csv");
  expect(book.file.needsSaveAs).toBe(true);
  expect(read(book, "A1:D2").cells.map(({ value }) => value)).toEqual([
    "中",
    'a,"b"\nc',
    "007",
    "12345678901234567890",
    -1.5,
    "=1+1",
    45_351,
    "2023-02-30",
  ]);
});

it("reads times of separated text as they are written", async () => {
  const text = "09:00:05,9:30,2024-04-01 18:00:00\n24:00,1:75,12:00 3:4";
  const book = await open(Buffer.from(text), "bank.csv");
  const { cells } = read(book, "A1:C2");
  const formats = cells.map(({ styleIndex = 0 }) => book.file.styles[styleIndex]?.numberFormat ?? "General");
  expect(cells.map(({ value }, at) => [value, formats[at]])).toEqual([
    [32_405 / 86_400, "hh:mm:ss"],
    [9.5 / 24, "h:mm"],
    [45_383.75, "yyyy-mm-dd hh:mm:ss"],
    ["24:00", "General"],
    ["1:75", "General"],
    ["12:00 3:4", "General"],
  ]);
});

it("reads amounts and dates of separated text as they are written in Chinese", async () => {
  const text =
    '"1,200.50",￥88.8,2024年4月1日,12.5%\n"1,2",3月5日,1-2,"-¥1,000"\n"(10,000.13)",(88),"(¥1,200.50)",(021)';
  const book = await open(Buffer.from(text), "bank.csv");
  const { cells } = read(book, "A1:D3");
  const formats = cells.map(({ styleIndex = 0 }) => book.file.styles[styleIndex]?.numberFormat ?? "General");
  expect(cells.map(({ value }, at) => [value, formats[at]])).toEqual([
    [1200.5, "#,##0.00"],
    [88.8, "¥#,##0.00"],
    [45_383, 'yyyy"年"m"月"d"日"'],
    [0.125, "0.00%"],
    ["1,2", "General"],
    ["3月5日", "General"],
    ["1-2", "General"],
    [-1000, "¥#,##0"],
    [-10_000.13, "#,##0.00"],
    [-88, "General"],
    [-1200.5, "¥#,##0.00"],
    ["(021)", "General"],
  ]);
});

const COMPOUND = Buffer.from("d0cf11e0a1b11ae1", "hex");

it.each([
  ["no archive", Buffer.from("hello"), "XLSX_NOT_A_WORKBOOK"],
  ["a password", Buffer.concat([COMPOUND, Buffer.from("EncryptedPackage", "utf16le")]), "XLSX_ENCRYPTED"],
  ["a broken binary workbook", Buffer.concat([COMPOUND, Buffer.alloc(600, 7)]), "XLSX_DAMAGED"],
  ["cells that break off", withSheet((xml) => xml.slice(0, xml.indexOf("</c>"))), "XLSX_DAMAGED"],
  ["a row outside the grid", withSheet((xml) => xml, '<row r="1048577"/>'), "XLSX_DAMAGED"],
  [
    "entities",
    withSheet((xml) => xml.replace("<worksheet", '<!DOCTYPE a [<!ENTITY b "c">]><worksheet')),
    "XLSX_UNSAFE",
  ],
])("refuses a file with %s", async (_, bytes, code) => {
  await expect(open(bytes)).rejects.toMatchObject({ code });
});

it("keeps all digits of what a page called .xls says is text", async () => {
  const cells = [
    `<td class="a t">00012</td>`,
    `<td style='mso-number-format:"\\@"'>6222024097628451137</td>`,
    `<td style="vnd.ms-excel.numberformat:@">110101199003078515</td>`,
    "<td class=a>12</td>",
  ];
  const page = `<html><style>.a {color:red} .t {mso-number-format:"\\@";}</style><table><tr>${cells.join("")}</tr></table>`;
  const { cells: found } = read(await open(Buffer.from(page), "old.xls"), "A1:D1");
  expect(found.map(({ value }) => value)).toEqual(["00012", "6222024097628451137", "110101199003078515", 12]);
});

it("reads the cells of a page called .xls as they are written", async () => {
  const codes = ["007", "3-4", "6222021234567800001", "(021)"];
  const numbers = ["2026/2/3 14:05:06", "9:30", "12%", "1,234.50", "202601050001", "7"];
  const page = `<table><tr><td>${[...codes, ...numbers].join("</td><td>")}</td></tr></table>`;
  const book = await open(Buffer.from(page), "old.xls");
  const { cells } = read(book, "A1:J1");
  expect(cells.slice(0, 4).map(({ value }) => value)).toEqual(codes);
  expect(cells.slice(4).map((cell) => shownText(cell, book.file))).toEqual(numbers);
});

it("recognises texts and web pages that are named .xls, but no other files", async () => {
  for (const text of ["7\tb", "<table><tr><td>7</td><td>b</td></tr></table>"])
    expect(read(await open(Buffer.from(text), "old.xls"), "A1:B1").cells.map(({ value }) => value)).toEqual([7, "b"]);
  await expect(open(Buffer.from([1, 0, 65, 66]), "old.xls")).rejects.toMatchObject({ code: "XLSX_NOT_A_WORKBOOK" });
});

it("computes column widths for the numbers, dates and names of files without them", async () => {
  const fields = [
    ["2026年出库明细，由仓储系统导出，共两页"],
    ["单号", "日期", "卡号", "客户", "金额", "说明", "订单号"],
    [
      "7",
      "2026-12-31",
      "6222021234567800001",
      "北京轴承制造有限公司",
      "1,234,567.89",
      "长".repeat(99),
      "202601050001123",
    ],
  ];
  const row = (cells: readonly string[]) =>
    `<tr><td>${cells.join('</td><td style="mso-number-format:\\@">')}</td></tr>`;
  const files = {
    "a.csv": fields.map((cells) => `"${cells.join('","')}"`).join("\n"),
    "a.tsv": fields.map((cells) => cells.join("\t")).join("\n"),
    "a.xls": `<table>${fields.map(row).join("")}</table>`,
  };
  for (const [name, text] of Object.entries(files)) {
    const { columnWidths = [] } = (await open(Buffer.from(text), name)).file.sheets[0] ?? {};
    const widths = Object.fromEntries(columnWidths.map(({ startColumn, width = 0 }) => [startColumn, width]));
    // The first column has the default width, since its title can extend over the empty cells beside it.
    expect(Object.keys(widths)).toEqual(["1", "2", "3", "4", "5", "6"]);
    // The expected widths in digits. A Chinese character is as wide as two of them.
    for (const [column, least, most] of [
      [1, 10, 14],
      [2, 19, 26],
      [3, 20, 26],
      [4, 11, 18],
      [5, 40, 45],
      [6, 15, 20],
    ] as const) {
      expect(widths[column]).toBeGreaterThan(least);
      expect(widths[column]).toBeLessThan(most);
    }
  }
});

it.each([
  ["zeros of a program that names no engine", "", "0", true],
  ["none of a program that names no engine", '<calcPr calcId="0"/>', "", true],
  ["results of a program that names no engine", "", "5", undefined],
  ["zeros of a program that calculates", '<calcPr calcId="191029"/>', "0", undefined],
])("knows whether results are still to be calculated: %s", async (_, after, result, calculateOnLoad) => {
  const rows = `<row><c><f>A2</f><v>0</v></c><c><f>A3</f><v>${result}</v></c></row>`;
  expect((await open(smallWorkbook([{ rows }], { after }))).file.calculateOnLoad).toBe(calculateOnLoad);
});
