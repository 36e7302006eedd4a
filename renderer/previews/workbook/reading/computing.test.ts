import { expect, test } from "vitest";
import { escapeXmlText } from "../../../../ooxml/index.ts";
import { COMMON_RESULTS, commonFormulas, FORMULA_PLACE } from "../../../../xlsx-runtime/testing/common-formulas.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import type { PreviewRow } from "../protocol.ts";
import { rowXml } from "../testing/budget.ts";
import { previewedGrid } from "../testing/previewed.ts";

/** A list of names, amounts and regions with an empty cell. */
const DATA = [
  ["甲", 30, "East"],
  ["乙", 10, "West"],
  ["丙", null, "East"],
  ["丁", 20, "Eastern"],
] as const;

test("common formulas have the same results as in the editor", async () => {
  const [sheet] = (await previewedGrid(commonFormulas())).sheets;
  const rows: PreviewRow[] = (sheet?.blocks ?? []).flatMap((block) => JSON.parse(block));
  const found = Object.keys(COMMON_RESULTS).map((formula, at) => [formula, rows[FORMULA_PLACE.row + at]?.at(-1)?.t]);
  expect(Object.fromEntries(found)).toEqual(COMMON_RESULTS);
});

test("a formula doesn't change the cells for the next one", async () => {
  const rows = [rowXml(1, [2, 5, "=SUMPRODUCT(A1:A2,B1:B2)", "=SUM(A1:A2)"]), rowXml(2, [3, 7])];
  const [sheet] = (await previewedGrid(smallWorkbook([{ rows: rows.join("") }]))).sheets;
  const [first]: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(first?.map(({ t }) => t)).toEqual(["2", "5", "31", "5"]);
});

test("a grand total leaves out the subtotals in its range", async () => {
  const cells = [1, 2, "=SUBTOTAL(9,A1:A2)", 4, "=SUBTOTAL(9,A4:A4)", "=SUBTOTAL(9,A1:A5)", "=SUM(A1:A5)"];
  const rows = cells.map((cell, at) => rowXml(at + 1, [cell]));
  const [sheet] = (await previewedGrid(smallWorkbook([{ rows: rows.join("") }]))).sheets;
  const shown: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(shown.map(([cell]) => cell?.t)).toEqual(["1", "2", "3", "4", "4", "7", "14"]);
});

test("numbers that are displayed in the same way are equal", async () => {
  const checks = ["=A1+B1=C1", "=A1+B1-C1", "=COUNTIF(D2:D2,0.3)", "=MATCH(0.3,D2:D2,0)", "=IF(D2>C1,1,2)"];
  const rows = [rowXml(1, [0.1, 0.2, 0.3, ...checks]), rowXml(2, [1, 2, 3, "=A1+B1"])];
  const [sheet] = (await previewedGrid(smallWorkbook([{ rows: rows.join("") }]))).sheets;
  const [first]: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(first?.slice(3).map(({ t }) => t)).toEqual(["TRUE", "0", "1", "1", "2"]);
});

test("formulas are computed if the file says that its results are outdated", async () => {
  const row = '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><f>A1*2</f><v>0</v></c></row>';
  const shown = async (after: string) => {
    const [sheet] = (await previewedGrid(smallWorkbook([{ rows: row }], { after }))).sheets;
    const [first]: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
    return first?.map(({ t }) => t);
  };
  expect(await shown('<calcPr fullCalcOnLoad="1"/>')).toEqual(["7", "14"]);
  expect(await shown('<calcPr calcId="191029"/>')).toEqual(["7", "0"]);
});

test("a formula may name tables and their columns", async () => {
  const rows = [
    rowXml(1, ["单价", "数量"]),
    rowXml(2, [2, 5, "=销售[[#This Row],[单价]]*销售[[#This Row],[数量]]"]),
    rowXml(3, [3, 7, "=SUM(销售[数量])"]),
  ];
  const table = onlyTable("销售", "A1:B3", ["单价", "数量"]);
  const [sheet] = (await previewedGrid(smallWorkbook([{ rows: rows.join(""), ...table }]))).sheets;
  const cells: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(cells.slice(1).map((row) => row.at(-1)?.t)).toEqual(["10", "12"]);
});

test.each([
  ["MAX(B1:B4)-MIN(B1:B4)", "20"],
  ["MEDIAN(B1:B4)", "20"],
  ["COUNTA(B1:B4)+COUNTBLANK(B1:B4)*10", "13"],
  ["STDEV(B1:B4)", "10"],
  ["LARGE(B1:B4,2)+SMALL(B1:B4,1)", "30"],
  ["RANK(B4,B1:B4)", "2"],
  ["SUBTOTAL(9,B1:B4)", "60"],
  ['COUNTIF(C1:C4,"East*")', "3"],
  ['COUNTIFS(C1:C4,"east",B1:B4,">=10")', "1"],
  ['SUMIFS(B1:B4,C1:C4,"<>West")', "50"],
  ['SUMIF(C1:C4,"West",B1:B4)', "10"],
  ['AVERAGEIFS(B1:B4,C1:C4,"East*")', "25"],
  ['INDEX(A1:A4,MATCH("West",C1:C4,0))', "乙"],
  ["VLOOKUP(A2,A1:C4,3,FALSE)", "West"],
  ['SUBSTITUTE("a-b-c","-","+",2)&LEN(C4)', "a-b+c7"],
  ['TEXTJOIN("、",TRUE,A1:A2)', "甲、乙"],
  ['IF(AND(B1>B2,C1="East"),"是","否")', "是"],
  ["SUM(B1:B4)*10%", "6"],
  ['SUMPRODUCT((C1:C4="east")*(B1:B4>=10)*B1:B4)', "30"],
  ['SUMPRODUCT(--(LEFT(C1:C4,4)="East"),B1:B4)', "50"],
  ["SUMPRODUCT(1/COUNTIF(C1:C4,C1:C4))", "3"],
  ['SUM(IF(C1:C4="West",0,B1:B4))', "50"],
  ['IF(B3="","无","有")', "无"],
  ['XLOOKUP("丁",A1:A4,B1:B4)&XLOOKUP("戊",A1:A4,B1:B4,"无")', "20无"],
  ['SWITCH(C2,"East","东","West","西","其他")', "西"],
  ['TEXT(EDATE(DATE(2024,1,31),1),"m月d日")', "2月29日"],
  ['SEARCH("S?E","Eastern")', "3"],
  ["SUM(OFFSET(B1,1,0,3,1))", "30"],
  ['SUM(INDIRECT("B"&2&":B4"))+SUM(INDIRECT("Amounts"))', "90"],
  ["ROUND(PMT(5%/12,12,10000),2)", "-856.07"],
  ["ROUND(FV(1%,12,-100),2)+ROUND(PV(1%,12,-100),2)", "2393.76"],
  ["SUM(Amounts)*Tax", "6"],
])("%s is %s", async (formula, result) => {
  const rows = DATA.map((contents, at) => rowXml(at + 1, contents));
  const names = '<definedName name="Amounts">$B$1:$B$4</definedName><definedName name="Tax">5%*2</definedName>';
  const bytes = smallWorkbook([{ rows: [...rows, rowXml(5, [`=${formula}`])].join("") }], {
    after: `<definedNames>${names}</definedNames>`,
  });
  const [sheet] = (await previewedGrid(bytes)).sheets;
  const cells: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(cells[4]?.[0]?.t).toBe(result);
});

test.each([
  ["AND($B1>1,MOD(ROW(),2)=0)", ["", "AB", "", "AB"]],
  ["COUNTIF($A$1:$A1,$A1)>1", ["", "", "AB", ""]],
  ["A1=MAX(A$1:A$4)", ["", "", "", "AB"]],
  ["A1=Other!$A$1", ["AB", "", "A", ""]],
])("a conditional format applies where %s", async (condition, highlighted) => {
  const values = [
    [1, 1],
    [2, 2],
    [1, 3],
    [5, 4],
  ];
  const rows = values.map((row, at) => rowXml(at + 1, row)).join("");
  const rule = `<cfRule type="expression" dxfId="0" priority="1"><formula>${escapeXmlText(condition)}</formula></cfRule>`;
  const sheets = [
    { rows, after: `<conditionalFormatting sqref="A1:B4">${rule}</conditionalFormatting>` },
    { name: "Other", rows: rowXml(1, [1]) },
  ];
  const content = mainXml("styleSheet", "<cellXfs><xf/></cellXfs><dxfs><dxf><font><b/></font></dxf></dxfs>");
  const bytes = smallWorkbook(sheets, { parts: [{ kind: "styles", path: "xl/styles.xml", content }] });
  const preview = await previewedGrid(bytes);
  const shown: PreviewRow[] = JSON.parse(preview.sheets[0]?.blocks[0] ?? "[]");
  const isBold = ({ s = -1 }: PreviewRow[number]) => preview.looks[s]?.fontWeight === "bold";
  const boldIn = (row: PreviewRow) => row.flatMap((cell) => (isBold(cell) ? "AB".charAt(cell.c) : [])).join("");
  expect(shown.slice(0, 4).map(boldIn)).toEqual(highlighted);
});
