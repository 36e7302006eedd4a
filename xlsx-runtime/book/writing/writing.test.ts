import { describe, expect, it, test } from "vitest";
import type { Worksheet } from "../index.ts";
import { Workbook, writeWorkbook } from "../index.ts";

function written(fill: (sheet: Worksheet, workbook: Workbook) => unknown, sheetNames: readonly string[] = ["甲"]) {
  const workbook = new Workbook();
  for (const name of sheetNames) workbook.addSheet(name);
  fill(workbook.sheets.at(-1)!, workbook);
  const parts = new Map(writeWorkbook(workbook).map(({ path, content }) => [path, String(content)]));
  return { parts, sheet: parts.get(`xl/worksheets/sheet${sheetNames.length}.xml`) ?? "" };
}

const MARKER = { col: 1, row: 2 };
const MARKERS = { from: MARKER, to: { col: 3, row: 4, colOff: 9525 } };

describe("a sheet", () => {
  test.each<[string, (sheet: Worksheet) => unknown, string]>([
    [
      "with frozen rows",
      (sheet) => Object.assign(sheet, { freezePane: { row: 1 } }),
      '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/><selection pane="bottomLeft" activeCell="A2" sqref="A2"/>',
    ],
    [
      "with frozen columns",
      (sheet) => Object.assign(sheet, { freezePane: { col: 2 } }),
      '<pane xSplit="2" topLeftCell="C1" activePane="topRight" state="frozen"/>',
    ],
    [
      "with both",
      (sheet) => Object.assign(sheet, { freezePane: { row: 1, col: 1 } }),
      'topLeftCell="B2" activePane="bottomRight"',
    ],
    [
      "with a validation of numbers",
      (sheet) => sheet.addDataValidation("A1", { type: "whole", formula1: "1" }),
      '<dataValidation type="whole" sqref="A1" showDropDown="1" allowBlank="1"><formula1>1</formula1>',
    ],
    [
      "with a list of answers",
      (sheet) => sheet.addDataValidation("B2", { type: "list", list: ["A&B", "x"], allowBlank: false }),
      '<dataValidation type="list" sqref="B2"><formula1>"A&amp;B,x"</formula1>',
    ],
    [
      "with a filter",
      (sheet) =>
        Object.assign(sheet, {
          autoFilter: { ref: "A1:D9" },
          _filterColumns: [{ column: 3, type: "top10", top: false }],
        }),
      '<autoFilter ref="A1:D9"><filterColumn colId="2"><top10 top="0" val="10"/></filterColumn></autoFilter>',
    ],
    [
      "with a password",
      (sheet) => Object.assign(sheet, { protection: { sheet: true, password: "password", sort: true } }),
      '<sheetProtection sheet="1" password="83AF" sort="0"/>',
    ],
    [
      "with a link to a place",
      (sheet) => sheet.setCell(1, 2, { hyperlink: { target: "https://a.b/?c&d", location: "e" } }),
      '<hyperlink ref="B1" r:id="rId1" location="e"/>',
    ],
    [
      "with elements that it was only given",
      (sheet) => sheet.merge(1, 1, 2, 2).preservedXml.push('<sheetCalcPr fullCalcOnLoad="1"/>'),
      '<sheetData/><sheetCalcPr fullCalcOnLoad="1"/><mergeCells count="1"><mergeCell ref="A1:B2"/>',
    ],
    [
      "with icons of its own",
      (sheet) =>
        sheet.conditionalFormats.push({
          ref: "A1:A3",
          rules: [
            {
              type: "iconSet",
              iconSet: {
                name: "3Arrows",
                thresholds: [{ type: "percent", val: "0" }],
                customIcons: [{ iconSet: "3Flags", iconId: 2 }],
              },
            },
          ],
        }),
      '<x14:iconSet iconSet="3Arrows" custom="1"><x14:cfvo type="percent" val="0"/><x14:cfIcon iconSet="3Flags" iconId="2"/></x14:iconSet></x14:cfRule><xm:sqref>A1:A3</xm:sqref>',
    ],
  ])("%s", (_, fill, markup) => {
    expect(written(fill).sheet).toContain(markup);
  });

  test.each<[string, Parameters<Worksheet["setCell"]>[2], string]>([
    ["a text", { value: " a " }, '<c r="C2" t="s"><v>0</v></c>'],
    ["an error", { value: { error: "#N/A" } }, '<c r="C2" t="e"><v>#N/A</v></c>'],
    ["a moment", { value: new Date(Date.UTC(2024, 0, 1, 12)) }, '<c r="C2"><v>45292.5</v></c>'],
    ["what is no number", { value: Number.NaN }, '<c r="C2" t="e"><v>#NUM!</v></c>'],
    [
      "a formula with its result",
      { formula: 'A1&"<"', value: "x" },
      '<c r="C2" t="str"><f>A1&amp;"&lt;"</f><v>x</v></c>',
    ],
    ["a formula without", { formula: "A1" }, '<c r="C2"><f>A1</f></c>'],
    ["an array", { arrayFormula: "SUM(A1:A2)" }, '<c r="C2"><f t="array" ref="C2">SUM(A1:A2)</f><v>0</v></c>'],
    [
      "a shared formula",
      { formula: "A1", _sharedIdx: 0, _sharedRef: "C2:C3" },
      '<f t="shared" ref="C2:C3" si="0">A1</f>',
    ],
    ["its follower", { _sharedIdx: 0 }, '<f t="shared" si="0"/>'],
    ["a look alone", { style: { font: { bold: true } } }, '<c r="C2" s="1"/>'],
    ["nothing", {}, '<row r="2"/>'],
  ])("writes a cell with %s", (_, cell, markup) => {
    expect(written((sheet) => sheet.setCell(2, 3, cell)).sheet).toContain(markup);
  });
});

it("stores equal formats and texts once", () => {
  const { parts, sheet } = written((sheet) => {
    const look = {
      font: { bold: true, color: "theme:4:tint:0.4" },
      fill: { type: "pattern", pattern: "solid", fgColor: "#0a0b0c" },
    } as const;
    sheet.setCell(1, 1, { value: "x\n", style: look });
    sheet.setCell(1, 2, { value: "x\n", style: structuredClone(look) });
    sheet.setCell(1, 3, { richText: [{ text: "x", font: { italic: true, underline: "none" } }, { text: "y" }] });
    sheet.setCell(1, 4, { value: 1, style: { numberFormat: "0.0", locked: false, alignment: { textRotation: 0 } } });
  });
  expect(sheet.match(/ s="1" t="s"><v>0</g)).toHaveLength(2);
  expect(parts.get("xl/sharedStrings.xml")).toMatch(
    /count="3" uniqueCount="2"><si><t xml:space="preserve">x\n<\/t><\/si><si><r><rPr><i\/><\/rPr><t xml:space="preserve">x<\/t><\/r><r><t/,
  );
  const styles = parts.get("xl/styles.xml");
  expect(styles).toContain('<b/><color theme="4" tint="0.4"/>');
  expect(styles).toContain('<fgColor rgb="FF0A0B0C"/>');
  expect(styles).toContain('<alignment textRotation="0"/><protection locked="0"/>');
});

it("writes notes and controls with consecutive shape ids", () => {
  const { parts, sheet } = written(
    (sheet) => {
      for (const [row, author] of [
        [1, "A"],
        [3, "B"],
        [5, "A"],
      ] as const)
        sheet.getCell(row, 2).comment = { author, text: "n" };
      sheet.formControls.push({ type: "scrollBar", min: 0, ...MARKERS }, { type: "other", text: "确定", ...MARKERS });
    },
    ["甲", "乙", "丙"],
  );
  expect(parts.get("xl/comments1.xml")?.match(/authorId="\d"/g)).toEqual([
    'authorId="0"',
    'authorId="1"',
    'authorId="0"',
  ]);
  const boxes = parts.get("xl/drawings/vmlDrawing1.vml");
  expect(boxes?.match(/_x0000_s\d+/g)).toEqual([3025, 3026, 3027, 3028, 3029].map((id) => `_x0000_s${id}`));
  expect(boxes).toContain(
    "<x:Anchor>3,15,2,10,5,15,7,4</x:Anchor><x:AutoFill>False</x:AutoFill><x:Row>2</x:Row><x:Column>1<",
  );
  expect(boxes).toContain("<x:Anchor>1, 0, 2, 0, 3, 1, 4, 0</x:Anchor>");
  expect(sheet).toMatch(/<control shapeId="3028" r:id="rId\d" name="scrollBar 1">.*name="确定"/);
  expect(parts.get("xl/ctrlProps/ctrlProp1.xml")).toMatch(/objectType="Scroll" lockText="1" min="0"\/>/);
  expect(parts.get("xl/ctrlProps/ctrlProp2.xml")).toContain('objectType="Button"');
});

it("writes tables with their totals, areas to print and pictures in cells", () => {
  const { parts, sheet } = written(
    (sheet, workbook) => {
      const columns = [
        { name: "a", totalsRowLabel: "合计" },
        { name: "b", totalsRowFunction: "sum" },
      ];
      sheet.addTable({ name: "T", ref: "A1:B11", totalsRow: true, columns });
      sheet.printArea = "A1:B2";
      sheet.cellImages.push({ row: 1, col: 4, data: new Uint8Array([1]), format: "jpeg" });
      sheet.setCell(1, 4, { hyperlink: { target: "我的 [1].xlsx" } });
      workbook.properties = { author: "张", company: "司" };
    },
    ["O'H"],
  );
  expect(parts.get("xl/tables/table1.xml")).toMatch(
    /totalsRowCount="1"><autoFilter ref="A1:B10"\/>.*totalsRowLabel="合计".*totalsRowFunction="sum"/,
  );
  expect(sheet).toContain("<f>SUBTOTAL(109,B2:B10)</f>");
  expect(sheet).toContain('<c r="D1" vm="1" t="e"><v>#VALUE!</v></c>');
  expect(parts.get("xl/workbook.xml")).toContain("localSheetId=\"0\">'O''H'!A1:B2<");
  expect(parts.get("xl/worksheets/_rels/sheet1.xml.rels")).toContain(
    'Target="我的%20%5B1%5D.xlsx" TargetMode="External"',
  );
  expect(parts.get("docProps/core.xml")).toMatch(/<dc:creator>张<.*<cp:revision>1</);
  expect(parts.get("docProps/app.xml")).toContain("<Company>司</Company>");
  expect(parts.get("[Content_Types].xml")).toContain('"/xl/media/image1.jpeg" ContentType="image/jpeg"');
});

it("writes embedded objects with their preview pictures", () => {
  const object = { data: new Uint8Array([7]), picture: { data: new Uint8Array([8]), format: "emf" }, ...MARKERS };
  const { parts, sheet } = written(
    (sheet) => sheet.oleObjects.push(object, { ...object, progId: "Word.Document.8" }, object),
    ["甲", "乙"],
  );
  expect(sheet).toContain('<oleObject progId="Word.Document.8" shapeId="3026"');
  expect(sheet).toContain('<oleObject progId="Package" shapeId="3027"');
  expect(parts.get("xl/drawings/vmlDrawing1.vml")).toMatch(/id="_x0000_s3027".*<v:imagedata o:relid="rId3"/);
  expect([...parts.keys()].filter((path) => path.includes("embeddings"))).toHaveLength(3);
});
