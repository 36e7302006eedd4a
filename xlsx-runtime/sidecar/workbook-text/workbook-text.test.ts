import { utils, write } from "@e965/xlsx";
import { expect, test } from "vitest";
import { ANCHOR } from "../../testing/full-workbook.ts";
import { editOf, savedAndReopened } from "../../testing/saves.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../testing/small-workbook.ts";
import { remarksOn } from "./remarks.ts";
import { workbookText } from "./workbook-text.ts";

function book(bookType: "xlsx" | "xls"): Uint8Array {
  const cell = (v: number, z?: string) => ({ t: "n" as const, v, ...(z && { z }) });
  const sales = utils.aoa_to_sheet([["日期", "收入", "占比"], [], ["合计", 0.1 + 0.2]]);
  Object.assign(sales, { A2: cell(46_200.5, "yyyy-mm-dd"), B2: cell(12_345.678, "#,##0.00"), C2: cell(0.256, "0.0%") });
  const workbook = utils.book_new();
  utils.book_append_sheet(workbook, sales, "三季度 销售");
  utils.book_append_sheet(workbook, utils.aoa_to_sheet([[null, "第一行\n第二行"], [], [true]]), "备注");
  return write(workbook, { type: "buffer", bookType });
}

test.each(["xlsx", "xls"] as const)(
  "the text of an .%s file lists its sheets, and then the cells as they are displayed",
  async (type) => {
    expect(await workbookText(book(type), `a.${type}`)).toBe(
      [
        "2 sheets:\n- 三季度 销售: A1:C3\n- 备注: A1:B3",
        "# 三季度 销售\nrow | A | B | C\n1 | 日期 | 收入 | 占比\n2 | 2026-06-27 | 12,345.68 | 25.6%\n3 | 合计 | 0.3",
        "# 备注\nrow | A | B\n1 |  | 第一行 ↵ 第二行\n3 | TRUE",
      ].join("\n\n"),
    );
  },
);

const formula = (address: string, text: string, value = "") => `<c r="${address}"><f>${text}</f><v>${value}</v></c>`;

test("formulas that were written without their results are calculated", async () => {
  const rows = `<row r="1"><c r="A1"><v>3000</v></c>${formula("B1", "Sums!A1/2")}${formula("C1", 'IF(A1>5,"","x")')}</row>`;
  const sums = `<row r="1">${formula("A1", "SUM(Data!A1:A9)+1000")}${formula("B1", "1/0")}${formula("C1", 'LET(x,"A1",INDIRECT(x))')}</row>`;
  const bytes = smallWorkbook([
    { name: "Data", rows },
    { name: "Sums", rows: sums },
  ]);
  const text = await workbookText(bytes, "a.xlsx");
  expect(text).toContain("1 | 3000 | 2000\n");
  expect(text).toContain('1 | 4000 | #DIV/0! | =LET(x,"A1",INDIRECT(x))');
});

test.each([
  ['SUM(INDIRECT("一月!B1:B3"))', "60"],
  ["SUM(OFFSET(一月!B1,1,0,2))", "50"],
  ["SUM(一月!B1:OFFSET(一月!B1,1,0))", "30"],
  ['OFFSET(INDIRECT("一月!B1"),INDIRECT("一月!B4")-1,0)', "20"],
  ['SUM(INDIRECT("金额"))', "60"],
  ["SUM(最近)", "50"],
  ['IFERROR(INDIRECT("二月!B1"),"无")', "无"],
])("cells to which a formula refers indirectly are calculated first: %s", async (text, result) => {
  const line = (row: number) =>
    `<row r="${row}"><c r="A${row}"><v>${row}</v></c>${formula(`B${row}`, `A${row}*10`)}</row>`;
  const sheets = [
    { name: "汇总", rows: `<row r="1">${formula("A1", text.replaceAll('"', "&quot;"))}</row>` },
    { name: "一月", rows: `${[1, 2, 3].map(line).join("")}<row r="4">${formula("B4", "B1/5")}</row>` },
  ];
  const names = [
    ["金额", "一月!$B$1:$B$3"],
    ["最近", "OFFSET(一月!$B$1,1,0,2,1)"],
  ];
  const after = `<definedNames>${names.map(([name, cells]) => `<definedName name="${name}">${cells}</definedName>`).join("")}</definedNames>`;
  expect(await workbookText(smallWorkbook(sheets, { after }), "a.xlsx")).toContain(`1 | ${result}\n\n# 一月`);
});

test.each([
  ["6222021304012345678", 0, "6.22202130401235E+18 (digits after the 15th are lost)"],
  ["3.2050419880307E+17", 1, "320504198803070000 (digits after the 15th are lost)"],
  ["6225880137312345", 0, "6225880137312345"],
  ["6.02E+23", 0, "6.02E+23"],
  ["123456789012345", 0, "123456789012345"],
])(
  "the number %s in the format %i is read with its digits, and a warning if some are lost",
  async (value, format, told) => {
    const rows = `<row r="1"><c r="A1" s="${format}"><v>${value}</v></c>${formula("B1", "A1")}</row>`;
    const styles = mainXml("styleSheet", '<cellXfs><xf numFmtId="0"/><xf numFmtId="1"/></cellXfs>');
    const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
    expect(await workbookText(smallWorkbook([{ rows }], { parts }), "a.xlsx")).toContain(`1 | ${told} | `);
  },
);

test("struck-out prices and superscripts are distinguished from the digits beside them", async () => {
  const run = (text: string, look = "") => `<r><rPr>${look}</rPr><t>${text}</t></r>`;
  const price = run("99", "<strike/>") + run("000", "<b/><strike/>") + run("88000");
  const rows = `<row r="1"><c r="A1" t="inlineStr"><is>${price}</is></c>
    <c r="B1" t="inlineStr"><is>${run("10")}${run("6", '<vertAlign val="superscript"/>')}</is></c><c r="C1" s="1"><v>3500</v></c></row>`;
  const styles = mainXml(
    "styleSheet",
    '<fonts><font/><font><strike/></font></fonts><cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs>',
  );
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  expect(await workbookText(smallWorkbook([{ rows }], { parts }), "a.xlsx")).toContain(
    "1 | ~~99000~~88000 | 10⁶ | ~~3500~~",
  );
});

test("letters in symbol fonts are read as the ticks that they show", async () => {
  const rich = `<r><rPr><rFont val="Wingdings"/></rPr><t>þ</t></r><r><t>同意</t></r>`;
  const rows = `<row r="1"><c r="A1" s="1" t="inlineStr"><is><t>P</t></is></c><c r="B1" s="1"><f>"O"</f></c>
    <c r="C1" t="inlineStr"><is>${rich}</is></c><c r="D1" t="inlineStr"><is><t>P</t></is></c></row>`;
  const styles = mainXml(
    "styleSheet",
    `<fonts><font/><font><name val="Wingdings 2"/></font></fonts><cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs>`,
  );
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  expect(await workbookText(smallWorkbook([{ rows }], { parts }), "a.xlsx")).toContain("1 | ✓ | ✗ | ☑同意 | P");
});

test("formulas that depend on the date are calculated for today, and others have their saved results", async () => {
  const savedOn = 46_000;
  const rows = [
    `<row r="1">${formula("A1", "TODAY()", `${savedOn}`)}${formula("B1", "今日-A1", "9")}</row>`,
    `<row r="2">${formula("A2", "A1-TODAY()+7", "3")}${formula("B2", "SUM(C2:C3)", "55")}</row>`,
    `<row r="3">${formula("A3", "OFFSET(A1,0,0)", `${savedOn}`)}${formula("B3", "LET(x,1,OFFSET(A2,-x,0))", `${savedOn}`)}</row>`,
  ];
  const after =
    '<definedNames><definedName name="今日">TODAY()+5</definedName></definedNames><calcPr calcId="191029"/>';
  const text = await workbookText(smallWorkbook([{ rows: rows.join("") }], { after }), "a.xlsx");
  const today = Math.round(
    Date.UTC(new Date().getFullYear(), new Date().getMonth(), new Date().getDate()) / 86_400_000,
  );
  expect(text).toContain(
    `1 | ${today + 25_569} | 5\n2 | 7 | 55\n3 | ${today + 25_569} | ${savedOn} (as of the last save)`,
  );
  expect(text).toMatch(/TODAY\(\) and NOW\(\) are those of \d{4}-\d\d-\d\d/);
});

test("subtotals that are calculated again exclude filtered rows, and those hidden by hand if they should", async () => {
  const line = (row: number, attributes = "") =>
    `<row r="${row}" ${attributes}><c r="A${row}"><v>${row}</v></c>${formula(`B${row}`, `A${row}+TODAY()*0`, "0")}</row>`;
  const rows = [
    `<row r="1">${formula("A1", "SUBTOTAL(9,B3:B7)", "0")}${formula("B1", "SUBTOTAL(109,B3:B7)", "0")}</row>`,
    '<row r="2"><c r="A2" t="str"><v>额</v></c></row>',
    ...[line(3), line(4, 'hidden="1"'), line(5), line(6), line(7, 'hidden="1"')],
  ];
  const after =
    '<autoFilter ref="A2:A5"><filterColumn colId="0"><filters><filter val="3"/></filters></filterColumn></autoFilter>';
  const bytes = smallWorkbook([{ rows: rows.join(""), after }], { after: '<calcPr calcId="191029"/>' });
  expect(await workbookText(bytes, "a.xlsx")).toContain("1 | 21 | 14\n");
});

test("hidden rows and columns, merged cells, tables, filters and comments are reported at their places", async () => {
  const row = (number: number, cells: readonly (string | number)[], attributes = "") =>
    `<row r="${number}" ${attributes}>${cells.map((cell, at) => `<c r="${"ABC"[at]}${number}" t="str"><v>${cell}</v></c>`).join("")}</row>`;
  const table = onlyTable("客户", "A1:B2", ["名称", "账号"]);
  const comments = mainXml(
    "comments",
    '<authors><author>王伟</author></authors><commentList><comment ref="B1" authorId="0"><text><t>王伟:\n保密</t></text></comment></commentList>',
  );
  const filter =
    '<autoFilter ref="A2:B5"><filterColumn colId="0"><filters><filter val="华东"/></filters></filterColumn></autoFilter>';
  const bytes = smallWorkbook([
    {
      name: "客户",
      before: '<cols><col min="2" max="2" width="9" hidden="1"/></cols>',
      rows: row(1, ["名称", "账号"]) + row(2, ["甲", "6222"], 'hidden="1"'),
      ...table,
      parts: [...table.parts, { kind: "comments", path: "xl/comments1.xml", content: comments }],
    },
    {
      name: "底稿",
      state: "hidden",
      rows: row(1, ["销售"]) + row(2, ["地区", "额"]) + row(3, ["华东", 5]) + row(4, ["华南", 6], 'hidden="1"'),
      after: `${filter}<mergeCells><mergeCell ref="A1:B1"/></mergeCells>`,
    },
  ]);
  expect(await workbookText(bytes, "a.xlsx")).toBe(
    [
      "2 sheets:\n- 客户: A1:B2\n- 底稿 (hidden): A1:B4",
      "# 客户\n(table 客户: A1:B2)\nrow | A | B (hidden)\n1 | 名称 | 账号\n[Comment at B1 by 王伟: 保密]\n2 (hidden) | 甲 | 6222",
      "# 底稿 (hidden)\n(filter: A2:B5; column A is 华东)\nrow | A | B\n1 | 销售 (merged A1:B1)\n2 | 地区 | 额\n3 | 华东 | 5\n4 (filtered out) | 华南 | 6",
    ].join("\n\n"),
  );
});

test("the list of sheets in a long text has the position of each sheet", async () => {
  const rows = Array.from({ length: 3000 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`);
  const text = await workbookText(
    smallWorkbook([
      { name: "长", rows: rows.join("") },
      { name: "短", rows: rows[0] ?? "" },
    ]),
    "a.xlsx",
  );
  const [, place] = /- 短: A1, from character (\d+)/.exec(text) ?? [];
  expect(text.slice(Number(place))).toBe("# 短\nrow | A\n1 | 0");
});

test("embedded documents and pivot tables without cells are reported at their places", async () => {
  const object = (program: string, more = "") => `<oleObject progId="${program}" shapeId="1025">${more}</oleObject>`;
  const place = "<objectPr><anchor><from><x:col>1</x:col><x:row>2</x:row></from></anchor></objectPr>";
  const choice = `<mc:AlternateContent><mc:Choice>${object("Word.Document.12", place)}</mc:Choice></mc:AlternateContent>`;
  const pivot = (ref: string) => ({
    kind: "pivotTable",
    path: `xl/pivotTables/${ref.slice(0, 2)}.xml`,
    content: mainXml("pivotTableDefinition", `<location ref="${ref}"/>`),
  });
  const rows = '<row r="1"><c r="A1"><v>7</v></c></row>';
  const bytes = smallWorkbook([
    { name: "附件", rows, after: `<oleObjects>${object("Package")}${choice}</oleObjects>` },
    { name: "透视", parts: [pivot("A3:D9")] },
    { name: "汇总", rows, parts: [pivot("A1:B2")] },
  ]);
  const text = await workbookText(bytes, "a.xlsx");
  expect(text).toContain("- 透视: a pivot table\n- 汇总: A1");
  expect(text).toContain(
    "1 | 7\n[Embedded object: Package]\n[Embedded object at B3: Word.Document.12]\n\n# 透视\n[Pivot table at A3:D9: ",
  );
  expect(text).toMatch(/# 汇总\nrow \| A\n1 \| 7$/);
});

test("a chart is described by its title, axes and source cells", async () => {
  const series = [{ name: "Net", values: [10, 20], valuesRef: "Sheet1!$B$1:$B$2", categories: [] }];
  const axisTitles = { category: "City", value: "Million €" };
  const { file } = await savedAndReopened(smallWorkbook([{}]), {
    edits: [editOf("B1", 10), editOf("B2", 20)],
    visualAdditions: [
      { sheetId: "sheet-1", anchor: ANCHOR, chart: { chartType: "column", title: "Sales", series, axisTitles } },
    ],
  });
  const [sheet] = file.sheets;
  expect(sheet && remarksOn(file, sheet).map(({ text }) => text)).toEqual([
    "[Chart at B13:G21: Sales (barChart); axes: City, Million €; Net from Sheet1!B1:B2]",
  ]);
});
