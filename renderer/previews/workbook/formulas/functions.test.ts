import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import type { PreviewRow } from "../protocol.ts";
import { buildXlsxPreview } from "../reading/preview.ts";
import { rowXml } from "../testing/budget.ts";

/** Names, amounts and regions, with a gap. */
const DATA = [
  ["甲", 30, "East"],
  ["乙", 10, "West"],
  ["丙", null, "East"],
  ["丁", 20, "Eastern"],
] as const;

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
])("%s is %s", async (formula, result) => {
  const rows = DATA.map((contents, at) => rowXml(at + 1, contents));
  const bytes = smallWorkbook([{ rows: [...rows, rowXml(5, [`=${formula}`])].join("") }]);
  const [sheet] = (await buildXlsxPreview(bytes, true)).sheets;
  const cells: PreviewRow[] = JSON.parse(sheet?.blocks[0] ?? "[]");
  expect(cells[4]?.[0]?.t).toBe(result);
});
