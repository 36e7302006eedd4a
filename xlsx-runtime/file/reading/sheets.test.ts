import { expect, it } from "vitest";
import { parseArea } from "../../../shared/workbook/index.ts";
import { mainXml, onlyTable, type SmallSheet, smallWorkbook } from "../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../index.ts";

const open = (sheet: SmallSheet) => openWorkbookBytes(smallWorkbook([sheet]), "book.xlsx");
const extension = (content: string) => `<extLst><ext>${content}</ext></extLst>`;

async function rulesOf(rule: string, extended = "") {
  const after = `<conditionalFormatting sqref="B2:C9">${rule}</conditionalFormatting>${extended}`;
  return (await open({ after })).readRange({ sheetId: "sheet-1", range: parseArea("C3")! }).conditionalRules;
}

it.each([
  ['type="aboveAverage"', "greaterThan"],
  ['type="aboveAverage" aboveAverage="0" equalAverage="1"', "lessThanOrEqual"],
  ['type="timePeriod" timePeriod="lastWeek"', "lastWeek"],
  ['type="cellIs" operator="between"', "between"],
])("tells what the rule %s compares", async (attributes, operator) => {
  expect(await rulesOf(`<cfRule ${attributes}/>`)).toMatchObject([{ operator }]);
});

it("counts the rows and columns of empty merged cells and links", async () => {
  const after = `<mergeCells><mergeCell ref="F2:XFD2"/></mergeCells>
    <hyperlinks><hyperlink ref="B8:B9" location="Sheet1!A1"/></hyperlinks>`;
  const { file } = await open({ rows: '<row r="1"><c r="A1"><v>1</v></c></row>', after });
  expect(file.sheets[0]).toMatchObject({ rowCount: 8, columnCount: 6 });
});

it("reads times that were written with 15 digits exactly, and doesn't change other numbers", async () => {
  const written = ["0.802083333333333", "46000.3541666667", "0.1", "12.345678901234567", "0.123456789012345", "-7.25"];
  const rows = `<row r="1">${written.map((number) => `<c><v>${number}</v></c>`).join("")}</row>`;
  const { cells } = await (await open({ rows })).readRange({ sheetId: "sheet-1", range: parseArea("A1:F1")! });
  const times = [19.25 / 24, 46000 + 8.5 / 24];
  expect(cells.map(({ value }) => value)).toEqual([...times, ...written.slice(2).map(Number)]);
});

it("combines a data bar with its extended form", async () => {
  const bar = `<cfRule type="dataBar"><dataBar><cfvo type="min"/><cfvo type="num" val="9"/><color rgb="FF112233"/></dataBar>${extension("<id>{1}</id>")}</cfRule>`;
  const twin = `<conditionalFormattings><conditionalFormatting><cfRule type="dataBar" id="{1}"><dataBar gradient="0">
    <cfvo type="autoMin"/><cfvo type="num"><f>9</f></cfvo><negativeFillColor rgb="FF445566"/>
    </dataBar></cfRule><sqref>B2:C9</sqref></conditionalFormatting></conditionalFormattings>`;
  expect(await rulesOf(bar, extension(twin))).toMatchObject([
    {
      cfvos: [{ kind: "autoMin" }, { kind: "num", value: "9" }],
      colors: ["#112233"],
      negativeColor: "#445566",
      gradient: false,
    },
  ]);
});

it("reads notes and sparklines", async () => {
  const content = mainXml(
    "comments",
    `<authors><author>Ann</author><author>Bo</author></authors>
    <commentList><comment ref="C2" authorId="1"><text><r><t>a</t></r><r><t>b</t></r></text></comment></commentList>`,
  );
  const after = extension(`<sparklineGroups><sparklineGroup type="stacked"><colorSeries rgb="FF112233"/><sparklines>
    <sparkline><f>Sheet1!A2:C2</f><sqref>D2</sqref></sparkline></sparklines></sparklineGroup></sparklineGroups>`);
  const { file } = await open({ after, parts: [{ kind: "comments", path: "xl/comments1.xml", content }] });
  expect(file.sheets[0]).toMatchObject({
    comments: [{ row: 1, column: 2, author: "Bo", text: "ab" }],
    sparklines: [{ type: "stacked", color: "#112233", cells: [{ cell: "D2", sourceRef: "Sheet1!A2:C2" }] }],
  });
});

it("reads a pivot table, whose rows leave out the members that the row before has too", async () => {
  const [path, cachePath] = ["xl/pivotTables/pivotTable1.xml", "xl/pivotCache/cache1.xml"];
  const cache = mainXml(
    "pivotCacheDefinition",
    `<cacheSource><worksheetSource sheet="Data" ref="A1:C9"/></cacheSource><cacheFields>
    <cacheField name="Kind"><sharedItems><s v="a"/><n v="2"/><m/></sharedItems></cacheField></cacheFields>`,
  );
  const content = mainXml(
    "pivotTableDefinition",
    `<location ref="A3:C7" firstDataRow="1" firstDataCol="2"/><rowFields><field x="0"/><field x="1"/></rowFields>
    <rowItems><i><x v="1"/><x/></i><i r="1"><x v="2"/></i><i t="default"><x v="1"/></i><i t="grand"><x/></i></rowItems>
    <dataFields><dataField name="Rank" fld="2" showDataAs="index"/></dataFields>`,
  );
  const parts = [{ kind: "pivotCacheDefinition", path: cachePath, content: cache }];
  const book = await open({ parts: [{ kind: "pivotTable", path, content, parts }] });
  expect(book.file.sheets[0]).toMatchObject({ pivotRanges: [parseArea("A3:C7")], pivotTables: [{ path, cachePath }] });
  expect(book.readPivotDefinition({ path, cachePath })).toMatchObject({
    sourceSheet: "Data",
    fields: [{ name: "Kind", sharedItems: ["a", 2, null] }],
    rowLines: [
      { t: "data", members: [1, 0] },
      { t: "data", members: [1, 2] },
      { t: "default", members: [1, null], depth: 1 },
      { t: "grand", members: [null, null], depth: 0 },
    ],
    dataFields: [{ field: 2, subtotal: "sum" }],
    unsupported: ["values shown as index"],
  });
});

it("a total that only names a column refers to its own table", async () => {
  const table = onlyTable("Sales", "A1:A4", ["Net '1"], { attributes: 'totalsRowCount="1"' });
  const total = "<f>SUBTOTAL(109,[Net ''1])*[1]Rates!A1+SUM(Other[Net ''1])</f>";
  const { readRange } = await open({ rows: `<row r="4"><c r="A4">${total}</c><c r="C4">${total}</c></row>`, ...table });
  const { cells } = readRange({ sheetId: "sheet-1", range: parseArea("A4:C4")! });
  expect(cells.map(({ formula }) => formula)).toEqual([
    "=SUBTOTAL(109,Sales[Net ''1])*[1]Rates!A1+SUM(Other[Net ''1])",
    "=SUBTOTAL(109,[Net ''1])*[1]Rates!A1+SUM(Other[Net ''1])",
  ]);
});
