import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { readZipSync, SPREADSHEET_NS, writeZipSync } from "../../../ooxml/index.ts";
import type { PivotTablePart, SheetPageSetup, WorkbookSavePayload } from "../../../shared/workbook/index.ts";
import { ANCHOR, CHART_TYPES, EVERYTHING } from "../../testing/full-workbook.ts";
import {
  area,
  cellsOf,
  editOf,
  hasOpenpyxl,
  hasValidator,
  savedAndReopened,
  schemaFaults,
  sheetXml,
  windowOf,
  withFile,
} from "../../testing/saves.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../index.ts";

const SLOW = 120_000;
const sheetId = "sheet-1";
const full = await savedAndReopened(smallWorkbook([{}, {}]), EVERYTHING);

test(
  "every kind of change is saved and read again",
  async () => {
    const { sheets, visuals, styles, themeFonts } = full.file;
    expect(cellsOf(full)).toMatchObject({ B4: 40, E1: "=SUM(Sales[Net])", E3: " a_x0041_\u0001<", G2: true });
    expect(sheetXml(full)).toMatch(/<c r="E2" t="e">/);
    expect(styles.at(-1)).toMatchObject({
      bold: true,
      fillColor: "#FFEE00",
      numberFormat: "0.0",
      borderTop: { style: "thin" },
    });
    expect(sheets[0]).toMatchObject({
      tables: [{ columns: ["City", "Net", "Tax"] }],
      comments: EVERYTHING.noteStates[0]!.notes,
      freeze: { frozenRows: 1 },
    });
    expect(windowOf(full)).toMatchObject({
      rowBreaks: [6],
      sheetProtection: { protected: true },
      dataValidations: [{ formulas: ['"10,20,40"'] }],
      pageSetup: { oddHeader: "&C&P" },
    });
    expect(windowOf(full).conditionalRules.map(({ ruleType }) => ruleType)).toEqual([
      "expression",
      "colorScale",
      "dataBar",
      "iconSet",
    ]);
    expect(windowOf(full, "sheet-2")).toMatchObject({ autoFilter: area("H1:I4"), rows: [{ row: 2, hidden: true }] });
    expect(visuals.map(({ chart, kind }) => chart?.title ?? kind)).toEqual([...CHART_TYPES, "shape", "image"]);
    expect(themeFonts?.minor).toBe("Verdana");
  },
  SLOW,
);

test("invalid formulas are written as texts, unless the file contained them", async () => {
  const before = smallWorkbook([{ rows: "<row r='1'><c r='A1'><f>1+</f><v>4</v></c></row>" }]);
  const saved = await savedAndReopened(before, {
    edits: [editOf("B1", "=IF(A1>1;2;3)"), editOf("C1", "=SUM（A1，2"), editOf("D1", '="abc')],
    formulaValues: [{ sheetId, row: 0, column: 1, value: "#NAME?" }],
  });
  expect(sheetXml(saved).match(/<f>[^<]*/g)).toEqual(["<f>1+", "<f>SUM(A1,2)"]);
  expect(windowOf(saved).cells[1]).toMatchObject({ value: "=IF(A1>1;2;3)" });
});

test("newer functions without their prefix get it when their cells are written", async () => {
  const cell = (row: number, formula: string) => `<row r="${row}"><c r="A${row}">${formula}<v>1</v></c></row>`;
  const rows = [
    cell(1, '<f>MAXIFS(B1:B2,C1:C2,"&gt;IFS(")</f>'),
    cell(2, "<f>IFNA(B1,0)</f>"),
    cell(3, '<f t="shared" ref="A3:A4" si="0">CONCAT(B3,"&amp;")</f>'),
    cell(4, '<f t="shared" si="0"/>'),
    cell(5, "<f>XOR(B9)</f>"),
  ];
  const book = smallWorkbook([{ rows: rows.join("") }]);
  const formulasAfter = async (records: Partial<WorkbookSavePayload>) =>
    [...sheetXml(await savedAndReopened(book, records)).matchAll(/<f[^>]*>([^<]+)/g)].map(([, text]) => text);
  const results = [0, 3].map((row) => ({ sheetId, row, column: 0, value: 2 }));
  expect(await formulasAfter({ formulaValues: results })).toEqual([
    '_xlfn.MAXIFS(B1:B2,C1:C2,"&gt;IFS(")',
    "IFNA(B1,0)",
    '_xlfn.CONCAT(B3,"&amp;")',
    "XOR(B9)",
  ]);
  const inserted = { kind: "insert-rows", sheetId, index: 6, count: 1 } as const;
  expect((await formulasAfter({ structuralOps: [inserted] })).slice(2)).toEqual([
    'CONCAT(B3,"&amp;")',
    "_xlfn.XOR(B10)",
  ]);
});

test("one edit leaves every other entry and row as it was", async () => {
  const before = smallWorkbook([
    { rows: "<row><c><v>1</v></c></row><row><c><v>2</v></c><c><v>3</v></c></row><row ht='9'><c><v>4</v></c></row>" },
    {},
  ]);
  const saved = await savedAndReopened(before, { edits: [editOf("B2", 9)] });
  expect(saved.touchedEntries).toEqual(["xl/worksheets/sheet1.xml"]);
  expect(sheetXml(saved)).toMatch(/<row><c><v>1<\/v><\/c><\/row>.*<row ht='9'><c><v>4/);
  expect(cellsOf(saved)).toEqual({ A1: 1, A2: 2, B2: 9, A3: 4 });
});

test("existing shared strings are reused, and only new ones are added", async () => {
  const items = [
    "<si><r><rPr><b/></rPr><t>甲</t></r></si>",
    '<si><t>甲</t><phoneticPr fontId="1"/></si>',
    '<si><t xml:space="preserve"> a&amp;b</t></si>',
  ];
  const strings = { kind: "sharedStrings", path: "xl/sharedStrings.xml", content: mainXml("sst", items.join("")) };
  const cells = items.map((_, at) => `<c r="A${at + 1}" s="0" t="s"><v>${at}</v></c>`);
  const before = smallWorkbook([{ rows: cells.map((cell) => `<row>${cell}</row>`).join("") }], { parts: [strings] });
  const traded = await savedAndReopened(before, { edits: [editOf("A1", " a&b"), editOf("A3", "甲")] });
  expect(traded.touchedEntries).toEqual(["xl/worksheets/sheet1.xml"]);
  expect(cellsOf(traded)).toEqual({ A1: " a&b", A2: "甲", A3: "甲" });
  const added = await savedAndReopened(before, { edits: ["A1", "A2"].map((address) => editOf(address, "乙")) });
  expect(cellsOf(added)).toEqual({ A1: "乙", A2: "乙", A3: " a&b" });
  expect(added.package.strings.starts).toHaveLength(4);
});

test("shared strings that the workbook doesn't refer to are replaced", async () => {
  const strings = { kind: "sharedStrings", path: "xl/sharedStrings.xml", content: mainXml("sst", "") };
  const saved = await savedAndReopened(smallWorkbook([{ parts: [strings] }]), { edits: [editOf("A1", "甲")] });
  expect(cellsOf(saved)).toEqual({ A1: "甲" });
  expect(saved.touchedEntries).toContain("xl/sharedStrings.xml");
});

const shiftedAndCopied = () =>
  savedAndReopened(full, {
    structuralOps: [
      { kind: "insert-rows", sheetId, index: 0, count: 2 },
      { kind: "insert-cols", sheetId, index: 1, count: 1 },
    ],
    sheetOps: [
      { kind: "duplicate-sheet", sheetId: "copy", sourceSheetId: sheetId, name: "Sheet1" },
      { kind: "rename-sheet", sheetId, newName: "Q 1" },
    ],
    sheetOrder: ["sheet-2", sheetId, "copy"],
    edits: [editOf("C3", "Gross")],
  });

test(
  "all objects move with their cells, also on a copied sheet",
  async () => {
    const saved = await shiftedAndCopied();
    const { sheets, visuals, definedNames } = saved.file;
    expect(cellsOf(saved)).toMatchObject({ B3: "Column1", C6: 40, F3: "=SUM(Sales[Gross])" });
    expect(cellsOf(saved, "sheet-2").A1).toBe("='Q 1'!C5*Rate");
    expect(cellsOf(saved, saved.sheetIdMap[2]!.candidateSheetId).E1).toBe("=SUM(Sales2[Net])");
    expect(sheets[1]).toMatchObject({
      tables: [{ range: area("A3:D6"), columns: ["City", "Column1", "Gross", "Tax"] }],
      comments: [{ row: 3, column: 2 }],
      sparklines: [{ cells: [{ cell: "G4", sourceRef: "'Q 1'!C4:D4" }] }],
    });
    expect(windowOf(saved)).toMatchObject({
      merges: [area("A10:C11")],
      rowBreaks: [8],
      hyperlinks: [{ row: 3 }, { row: 4, target: expect.stringContaining("'Q 1'!C6") }],
    });
    expect(windowOf(saved).conditionalRules[0]).toMatchObject({ ranges: [area("C4:C6")], formulas: ["C4>15"] });
    expect(visuals[0]).toMatchObject({
      anchor: { fromRow: 14, toColumn: 7 },
      chart: { series: [{ valuesRef: "'Q 1'!$C$4:$C$6" }, {}] },
    });
    expect(visuals[11]?.chart?.series[0]?.valuesRef).toBe("Sheet1!$B$2:$B$4");
    expect(definedNames).toContainEqual({ name: "_xlnm.Print_Area", formula: "'Q 1'!$A$3:$F$11", sheetIndex: 1 });
    const { path, cachePath } = sheets[0]!.pivotTables[0]!;
    expect(saved.readPivotDefinition({ path, cachePath: cachePath! })).toMatchObject({
      sourceSheet: "Q 1",
      sourceRef: "A3:D6",
    });
  },
  SLOW,
);

test("print titles are adjusted to removed rows, also if they are relative references", async () => {
  const titles = '<definedName name="_xlnm.Print_Titles" localSheetId="0">Sheet1!3:3</definedName>';
  const book = smallWorkbook([{ rows: "" }], { after: `<definedNames>${titles}</definedNames>` });
  const { file } = await savedAndReopened(book, {
    structuralOps: [{ kind: "remove-rows", sheetId, index: 0, count: 1 }],
  });
  expect(file.sheets[0]?.pageSetup?.printTitles).toMatch(/^\$?2:\$?2$/);
});

test("a sheet is removed with its parts, and references to it become #REF!", async () => {
  const saved = await savedAndReopened(full, {
    sheetOps: [{ kind: "remove-sheet", sheetId }],
    sheetOrder: ["sheet-2"],
  });
  expect(cellsOf(saved, "sheet-2").A1).toBe("=#REF!*Rate");
  expect([...saved.package.parts.entries.keys()].filter((path) => /chart|media|comments|tables\//.test(path))).toEqual(
    [],
  );
});

function withEditedObjects() {
  const { visuals, sheets } = full.file;
  const place = (at: number) => ({ drawingPath: visuals[at]!.drawingPath!, drawingIndex: at });
  return savedAndReopened(full, {
    chartEdits: (["pie", "line", "column", "doughnut", "bar", "area", "line", "column", "area"] as const).map(
      (chartType, at) => ({
        chartPath: visuals[at]!.chartPath!,
        chartType,
        title: "New",
        legend: "top",
        grouping: "stacked",
        valueAxis: { max: 90 },
        series: [{ index: 1, values: [5] }],
      }),
    ),
    visualEdits: [
      { ...place(9), remove: true },
      { ...place(10), anchor: { ...ANCHOR, fromRow: 3 } },
    ],
    pivotRefreshUpdates: [
      {
        cachePath: sheets[1]!.pivotTables[0]!.cachePath!,
        sheetId: "sheet-2",
        newOutputRef: "C6:G10",
        relayout: {
          ...EVERYTHING.pivotAdditions[0]!,
          columnFieldIndex: 2,
          columnItems: ["0-5"],
          groupings: [{ kind: "range", fieldIndex: 2, rangeStep: 5 }],
        },
      },
    ],
  });
}

test(
  "charts, objects and pivots are edited",
  async () => {
    const saved = await withEditedObjects();
    expect(saved.file.visuals[4]?.chart).toMatchObject({
      barDirection: "bar",
      title: "New",
      legend: "top",
      grouping: "stacked",
      valueAxis: { max: 90 },
      series: [{}, { values: [5] }],
    });
    expect(saved.file.visuals.slice(9)).toMatchObject([{ kind: "image", anchor: { fromRow: 3 } }]);
    expect(saved.file.sheets[1]?.pivotRanges).toEqual([area("C6:G10")]);
  },
  SLOW,
);

test("a pivot table groups the column with the field's heading, also after the column was moved", async () => {
  const row = (at: number, a: string, b: string) => `<row r="${at}"><c r="A${at}" t="str"><v>${a}</v></c>${b}</row>`;
  const rows = [
    row(1, "City", '<c r="B1" s="1"><v>46054</v></c>'),
    row(2, "Oslo", '<c r="B2"><v>12</v></c>'),
    row(3, "Rome", '<c r="B3"><v>31</v></c>'),
  ];
  const formats =
    '<numFmts count="1"><numFmt numFmtId="170" formatCode="yyyy&quot;年&quot;m&quot;月&quot;"/></numFmts>';
  const styles = mainXml(
    "styleSheet",
    `${formats}<cellXfs count="2"><xf numFmtId="0"/><xf numFmtId="170" applyNumberFormat="1"/></cellXfs>`,
  );
  const bytes = smallWorkbook([{ rows: rows.join("") }, {}], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }],
  });
  const saved = await savedAndReopened(bytes, {
    structuralOps: [{ kind: "insert-cols", sheetId, index: 1, count: 1 }],
    edits: [editOf("B1", "Size"), editOf("B2", 7000), editOf("B3", 8000)],
    pivotAdditions: [
      {
        sheetId: "sheet-2",
        sourceSheetId: sheetId,
        sourceArea: area("A1:C3"),
        location: area("A3:B6"),
        name: "Pivot1",
        fieldNames: ["City", "2026年2月"],
        rowFieldIndices: [1],
        rowItems: ["10-20", "30-40"],
        values: [{ fieldIndex: 0, agg: "count" }],
        groupings: [{ kind: "range", fieldIndex: 1, rangeStep: 10 }],
      },
    ],
  });
  expect(saved.package.parts.text("xl/pivotCache/pivotCacheDefinition1.xml")).toContain('startNum="10" endNum="31"');
});

test.each<[Partial<WorkbookSavePayload>, object]>([
  [{ edits: [editOf("B1", 0)] }, { B1: 0, B2: "=A2+A$1", B3: "=A3+A$1" }],
  [{ structuralOps: [{ kind: "remove-rows", sheetId, index: 0, count: 1 }] }, { B1: "=A1+#REF!", B2: "=A2+#REF!" }],
  [
    { structuralOps: [{ kind: "move-rows", sheetId, index: 0, count: 1, before: 3 }] },
    { B1: "=A1+A$3", B2: "=A2+A$3", B3: "=A3+A$3" },
  ],
])("a shared formula is kept for the other cells when its first cell changes: %j", async (records, expected) => {
  const follower = (row: number) => `<row r="${row}"><c r="B${row}"><f t="shared" si="0"/></c></row>`;
  const rows = `<row r="1"><c r="B1"><f t="shared" ref="B1:B3" si="0">A1+A$1</f></c></row>${follower(2)}${follower(3)}`;
  expect(cellsOf(await savedAndReopened(smallWorkbook([{ rows }]), records))).toEqual(expected);
});

test("a file opens again on the sheet that was looked at last, with no other tab selected", async () => {
  const views = (selected: string) => `<sheetViews><sheetView ${selected} workbookViewId="0"/></sheetViews>`;
  const sheets = ['tabSelected="1"', "", ""].map((selected) => ({ before: views(selected) }));
  const edit = { edits: [editOf("A1", 1)] };
  const saved = await savedAndReopened(smallWorkbook(sheets), { ...edit, activeSheetId: "sheet-3" });
  expect(saved.file.activeTab).toBe(2);
  const isSelected = () => saved.package.sheets.map(({ xml }) => String(xml.bytes).includes("tabSelected"));
  expect(isSelected()).toEqual([false, false, true]);
});

test("moved columns of a table keep their names", async () => {
  const saved = await savedAndReopened(full, {
    structuralOps: [
      { kind: "unmerge-cells", sheetId, range: area("A8") },
      { kind: "move-cols", sheetId, index: 1, count: 1, before: 3 },
    ],
    edits: [editOf("F1", "=SUM(Sales[Net])")],
  });
  expect(cellsOf(saved)).toMatchObject({ A1: "City", B1: "Tax", C1: "Net", C2: 10, F1: "=SUM(Sales[Net])" });
  expect(saved.file.sheets[0]?.tables).toMatchObject([{ columns: ["City", "Tax", "Net"] }]);
  // Other programs regard a file as damaged if the cells of a row aren't in order.
  expect(sheetXml(saved)).toMatch(/ r="A2".* r="B2".* r="C2"/s);
});

test("later merged ranges replace those that they overlap, also among 50,000 merged cells", async () => {
  const rows = Array.from({ length: 50_000 }, (_, at) => 3 * at + 10);
  const long = smallWorkbook([
    { after: `<mergeCells>${rows.map((row) => `<mergeCell ref="A${row}:B${row + 1}"/>`).join("")}</mergeCells>` },
  ]);
  const ops = (kind: "merge-cells" | "unmerge-cells", addresses: readonly string[]) =>
    addresses.map((address) => ({ kind, sheetId, range: area(address) }));
  const saved = await savedAndReopened(long, {
    structuralOps: [
      ...ops("merge-cells", ["A1:B2", "B2:C3", "E1:E90", "E90:F90", "G1:G90"]),
      ...ops("unmerge-cells", ["G40", ...rows.slice(1).map((row) => `A${row}`)]),
      ...ops("merge-cells", [...rows.slice(2).map((row) => `B${row}:C${row}`), "B16:D200000"]),
    ],
  });
  const left = ["A10:B11", "B2:C3", "E90:F90", "B16:D200000"].map((ref) => `<mergeCell ref="${ref}"/>`);
  expect(sheetXml(saved)).toContain(`<mergeCells count="4">${left.join("")}</mergeCells>`);
});

test("a reference across sheets is only adjusted if all its sheets are shifted", async () => {
  const before = smallWorkbook([{}, {}, { rows: "<row><c><f>SUM(Sheet1:Sheet2!A2)</f></c></row>" }]);
  const inserted = async (...ids: string[]) => {
    const structuralOps = ids.map((sheetId) => ({ kind: "insert-rows", sheetId, index: 0, count: 1 }) as const);
    return cellsOf(await savedAndReopened(before, { structuralOps }), "sheet-3").A1;
  };
  expect(await inserted(sheetId)).toBe("=SUM(Sheet1:Sheet2!A2)");
  expect(await inserted(sheetId, "sheet-2", sheetId)).toBe("=SUM(Sheet1:Sheet2!A3)");
});

test("a table without its header row keeps its records, and its formulas contain its name", async () => {
  const saved = await savedAndReopened(full, {
    structuralOps: [{ kind: "remove-rows", sheetId, index: 0, count: 1 }],
    edits: [editOf("C3", "=[@Net]/5")],
  });
  expect(cellsOf(saved)).toMatchObject({ A1: "Oslo", B1: 10, C3: "=Sales[[#This Row],[Net]]/5" });
  expect(saved.file.sheets[0]?.tables).toMatchObject([{ headerRowCount: 0, columns: ["City", "Net", "Tax"] }]);
});

test("a sheet is printed as it was set up, also after the save", async () => {
  const setup: SheetPageSetup = {
    orientation: "landscape",
    paperSize: 8,
    fitToPage: true,
    fitToWidth: 1,
    fitToHeight: 0,
    margins: "narrow",
    printGridlines: true,
    printArea: "A1:C9,E1:F2",
    printTitles: "$A:$B,$1:$2",
  };
  const saved = await savedAndReopened(full, { pageSetupStates: [{ sheetId, ...setup }] });
  expect(saved.file.sheets[0]?.pageSetup).toEqual(setup);
});

test("inserting rows stretches charts, but not pictures", async () => {
  const saved = await savedAndReopened(full, {
    structuralOps: [{ kind: "insert-rows", sheetId, index: 15, count: 5 }],
  });
  expect([0, 10].map((at) => saved.file.visuals[at]?.anchor.toRow)).toEqual([25, 20]);
});

test("a what-if table that is written anew has the results of all its cells", async () => {
  const rows = `<row r="2"><c r="A2"><v>5</v></c><c r="B2"><f t="dataTable" ref="B2:B3" r1="A9"/><v>1</v></c></row>
    <row r="3"><c r="A3"><v>6</v></c><c r="B3"><v>1</v></c></row>`;
  const saved = await savedAndReopened(smallWorkbook([{ rows }]), {
    edits: [editOf("B2", "=TABLE(,$A$9,A1:B1,A2:A3)")],
    formulaValues: [
      { sheetId, row: 1, column: 1, value: 50 },
      { sheetId, row: 2, column: 1, value: 60 },
    ],
  });
  expect(cellsOf(saved)).toMatchObject({ B2: "=TABLE(,$A$9,A1:B1,A2:A3)", B3: 60 });
});

test.each<[string, (pivot: PivotTablePart) => Partial<WorkbookSavePayload>]>([
  [
    "by itself",
    ({ path, cachePath }) => ({
      pivotRefreshUpdates: [
        { sheetId: "sheet-2", cachePath: cachePath!, newOutputRef: "C6:E9", removePivotPath: path },
      ],
    }),
  ],
  ["with its rows", () => ({ structuralOps: [{ kind: "remove-rows", sheetId: "sheet-2", index: 4, count: 8 }] })],
])("a pivot table that is removed %s is removed with its cache", async (_, removal) => {
  const saved = await savedAndReopened(full, removal(full.file.sheets[1]!.pivotTables[0]!));
  const { parts } = saved.package;
  expect([...parts.entries.keys()].filter((path) => /pivot/.test(path + parts.text(path)))).toEqual([]);
});

test.each<[string, (xml: string) => string, RegExp]>([
  [
    "strict",
    (xml) =>
      xml.replace(/schemas\.openxmlformats\.org\/(spreadsheetml|officeDocument)\/2006/g, "purl.oclc.org/ooxml/$1"),
    /openxmlformats\.org\/(spreadsheetml|drawingml|officeDocument)/,
  ],
  [
    "prefixed",
    (xml) => (xml.includes(SPREADSHEET_NS) ? xml.replace(/<(\/?)(?=\w)/g, "<$1x:").replace("xmlns=", "xmlns:x=") : xml),
    /<x:(worksheet|workbook)\b.*<\w+[\s/>]/s,
  ],
])(
  "a %s file stays one",
  async (_, convert, stranger) => {
    const entries = [...readZipSync(smallWorkbook([{}, {}]))];
    const before = writeZipSync(
      entries.map(([path, bytes]) => ({ path, bytes: Buffer.from(convert(Buffer.from(bytes).toString())) })),
    );
    const saved = await savedAndReopened(before, EVERYTHING);
    expect(windowOf(saved)).toEqual(windowOf(full));
    expect(saved.file.visuals).toEqual(full.file.visuals);
    expect(saved.touchedEntries.filter((path) => stranger.test(saved.package.parts.text(path) ?? ""))).toEqual([]);
    if (hasValidator) expect(await schemaFaults(saved.bytes)).toEqual([]);
  },
  SLOW,
);

test("an unchanged rule keeps settings that the grid doesn't support", async () => {
  const rule =
    '<cfRule type="dataBar" priority="1"><dataBar minLength="3"><cfvo type="min"/><cfvo type="num" val="50"/><color rgb="FF638EC6"/></dataBar></cfRule>';
  const before = smallWorkbook([{ after: `<conditionalFormatting sqref="B2:B4">${rule}</conditionalFormatting>` }]);
  expect(
    sheetXml(
      await savedAndReopened(before, { cfStates: [{ sheetId, rules: EVERYTHING.cfStates[0]!.rules.slice(2) }] }),
    ),
  ).toContain(rule);
});

test("a data bar is saved with its settings for negative values", async () => {
  const bar = (nativeColor: string, isGradient: boolean) => {
    const config = { min: { type: "min" }, max: { type: "num", value: 50 }, positiveColor: "#abd91a" };
    const rule = { type: "dataBar", config: { ...config, nativeColor, isGradient }, isShowValue: true };
    return { cfStates: [{ sheetId, rules: [{ ranges: [area("B2:B4")], stopIfTrue: false, rule }] }] };
  };
  const ends = [{ kind: "min" }, { kind: "num", value: "50" }];
  const solid = await savedAndReopened(smallWorkbook([{}]), bar("#ffbe38", false));
  expect(windowOf(solid).conditionalRules).toMatchObject([
    { colors: ["#ABD91A"], negativeColor: "#FFBE38", gradient: false, cfvos: ends },
  ]);
  const changed = await savedAndReopened(solid, bar("#112233", true));
  expect(windowOf(changed).conditionalRules).toMatchObject([{ negativeColor: "#112233", cfvos: ends }]);
  expect(sheetXml(changed)).not.toContain("FFBE38");
});

test("a gradient is read as its average colour, and is kept when only the cell's text format changes", async () => {
  const stops = ["FFFFFFFF", "FF4472C4"].map((rgb, at) => `<stop position="${at}"><color rgb="${rgb}"/></stop>`);
  const fill = `<fill><gradientFill degree="90">${stops.join("")}</gradientFill></fill>`;
  const content = mainXml(
    "styleSheet",
    `<fonts count="1"><font/></fonts><fills count="2"><fill/>${fill}</fills><borders count="1"><border/></borders>
    <cellXfs count="2"><xf/><xf fillId="1" applyFill="1"/></cellXfs>`,
  );
  const book = smallWorkbook([{ rows: '<row r="1"><c r="A1" s="1"><v>1</v></c></row>' }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content }],
  });
  const saved = await savedAndReopened(book, {
    edits: [{ sheetId, row: 0, column: 0, writeValue: false, value: null, style: { shrinkToFit: true } }],
  });
  const { styleIndex = 0 } = windowOf(saved).cells[0] ?? {};
  expect(saved.file.styles[styleIndex]).toMatchObject({ fillColor: "#A2B9E2", shrinkToFit: true });
  expect(saved.package.parts.text("xl/styles.xml")).toContain(fill);
});

test("a cell keeps the format of an earlier save when its value changes", async () => {
  const look = { bold: true, fillColor: "#FFFF00", numberFormat: "#,##0.00" };
  const style = { sheetId, row: 0, column: 0, writeValue: false, value: null, style: look };
  const plain = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>1</v></c></row>' }]);
  const formatted = await savedAndReopened(plain, { edits: [style] });
  const saved = await savedAndReopened(formatted, { edits: [editOf("A1", 2)] });
  const { value, styleIndex = 0 } = windowOf(saved).cells[0] ?? {};
  expect([value, saved.file.styles[styleIndex]]).toMatchObject([2, look]);
});

test("a cell that gets its present format again keeps its XML", async () => {
  const content = mainXml(
    "styleSheet",
    `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>
      <font><color theme="1"/><sz val="10"/><name val="Arial"/></font></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders>
    <cellXfs count="3"><xf/><xf fontId="1" numFmtId="40"/><xf fontId="1" numFmtId="40"/></cellXfs>`,
  );
  const cells = ["A1", "B1", "C1"].map((name) => `<c r="${name}" s="2"><v>1</v></c>`);
  const book = smallWorkbook([{ rows: `<row r="1">${cells.join("")}</row>` }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content }],
  });
  const number = { numberFormat: "#,##0.00;[Red](#,##0.00)" };
  const whole = { ...number, fontFamily: "Arial", fontSize: 10, fontColor: "#000000", fillColor: null, bold: false };
  const edit = { sheetId, row: 0, writeValue: false, value: null };
  const saved = await savedAndReopened(book, {
    edits: [
      { ...edit, column: 0, style: number },
      { ...edit, column: 1, style: whole, styleReset: true },
      { ...edit, column: 2, style: { ...whole, bold: true }, styleReset: true },
    ],
  });
  expect(windowOf(saved).cells.map(({ styleIndex }) => styleIndex)).toEqual([2, 2, 3]);
});

test("an edit that repeats the present format keeps the theme's font and colours", async () => {
  const font =
    '<font><b/><sz val="11"/><color theme="5" tint="-0.25"/><name val="Calibri"/><scheme val="minor"/></font>';
  const content = mainXml(
    "styleSheet",
    `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>${font}</fonts><fills count="1"><fill/></fills>
    <borders count="1"><border/></borders><cellXfs count="2"><xf/><xf fontId="1"/></cellXfs>`,
  );
  const cells = ["A1", "B1", "C1"].map((name) => `<c r="${name}" s="1"><v>1</v></c>`);
  const book = smallWorkbook([{ rows: `<row r="1">${cells.join("")}</row>` }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content }],
  });
  const { fontFamily, fontSize, fontColor } = (await openWorkbookBytes(book, "a.xlsx")).file.styles[1] ?? {};
  const style = { fontFamily, fontSize, fontColor };
  const saved = await savedAndReopened(book, {
    edits: [
      { ...editOf("A1", 2), style },
      { ...editOf("B1", 2), style: { ...style, italic: true } },
      { ...editOf("C1", 2), style: { ...style, italic: true }, styleReset: true },
    ],
  });
  expect(windowOf(saved).cells.map(({ styleIndex }) => styleIndex)).toEqual([1, 2, 3]);
  const styles = saved.package.parts.text("xl/styles.xml");
  expect(styles).toContain(font.replace("<b/>", "<b/><i/>"));
  expect(styles).toContain(font.replace("<b/>", "<i/>"));
});

test("a highlight is saved with its borders", async () => {
  const borders = { l: { s: 0 }, b: { s: 3, cl: { rgb: "#112233" } }, t: { s: 8, cl: { rgb: "rgb(1, 2, 3)" } } };
  const rule = { type: "highlightCell", subType: "number", operator: "greaterThan", value: 5, style: { bd: borders } };
  const rules = [{ ranges: [area("B2:B4")], stopIfTrue: false, rule }];
  const saved = await savedAndReopened(smallWorkbook([{}]), { cfStates: [{ sheetId, rules }] });
  const look = saved.file.dxfStyles[windowOf(saved).conditionalRules[0]?.dxfIndex ?? -1];
  const expected = {
    borderTop: { style: "medium", color: "#010203" },
    borderBottom: { style: "dotted", color: "#112233" },
  };
  expect(look).toMatchObject(expected);
  expect(look?.borderLeft).toBeUndefined();
});

test("a validation keeps its XML when its range changes, or if its type is unknown", async () => {
  // Our own saves would never write such a long list.
  const items = "item,".repeat(60);
  const list = `<dataValidation type="list" operator="equal" imeMode="off" sqref="B2:B4"><formula1>"${items}"</formula1>`;
  const odd = '<dataValidation type="unheard" sqref="C1"/>';
  const before = smallWorkbook([
    { after: `<dataValidations count="2">${list}</dataValidation>${odd}</dataValidations>` },
  ]);
  const rule = { type: "list", formula1: items, showDropDown: true };
  const saved = await savedAndReopened(before, {
    dvStates: [{ sheetId, rules: [{ ranges: [area("B2:B9")], rule }] }],
  });
  expect(sheetXml(saved)).toContain(`count="2">${list.replace("B4", "B9")}</dataValidation>${odd}`);
});

test("checkboxes are saved as cell formats, without changing other cells", async () => {
  const ruled = (...ranges: string[]) => ({
    dvStates: [{ sheetId, rules: [{ ranges: ranges.map(area), rule: { type: "checkbox" } }] }],
  });
  const boxesOf = (book: typeof full) => windowOf(book).dataValidations.map((rule) => [rule.ruleType, rule.ranges]);
  const plain = await savedAndReopened(smallWorkbook([{ rows: '<row r="1"><c r="C1"><v>5</v></c></row>' }]), {
    edits: [{ ...editOf("B2", true), style: { bold: true } }],
  });
  expect([...plain.package.parts.entries.keys()].join()).not.toContain("PropertyBag");
  const boxes = await savedAndReopened(plain, ruled("B2:B4", "C3:C1048576"));
  expect(boxesOf(boxes)).toEqual([["checkbox", [area("B2:B4"), area("C3:C1048576")]]]);
  expect(boxes.file.styles.filter(({ bold }) => bold)).toHaveLength(2);

  // A cell remains a checkbox if its format is replaced, as when a list is sorted.
  const sorted = await savedAndReopened(boxes, { edits: [{ ...editOf("B2", false), styleReset: true }] });
  expect(boxesOf(sorted)).toEqual(boxesOf(boxes));
  const moved = await savedAndReopened(boxes, {
    ...ruled("B3:B5", "C4:C1048576"),
    structuralOps: [{ kind: "insert-rows", sheetId, index: 0, count: 1 }],
  });
  expect(boxesOf(moved)).toEqual([["checkbox", [area("B3:B5"), area("C4:C1048576")]]]);
  const inLongList = await savedAndReopened(plain, ruled("D2:D20000"));
  expect(boxesOf(inLongList)).toEqual([["checkbox", [area("D2:D20000")]]]);
  const fewer = await savedAndReopened(moved, ruled("B4"));
  expect(boxesOf(fewer)).toEqual([["checkbox", [area("B4")]]]);
  expect(cellsOf(fewer)).toMatchObject({ B3: true, C2: 5 });
  expect(boxesOf(await savedAndReopened(fewer, { dvStates: [{ sheetId, rules: [] }] }))).toEqual([]);
});

test("a table can extend to the place of another one that is removed by the same save", async () => {
  const tables = [
    { sheetId, area: area("A1:B3"), name: "Sales", columnNames: ["City", "Tax"], bandedRows: true },
    { sheetId, area: area("A5:B6"), name: "Old", columnNames: ["City", "Tax"], bandedRows: true },
  ];
  const before = await savedAndReopened(smallWorkbook([{}]), { tableAdditions: tables });
  const tableGrowths = [{ sheetId, name: "Sales", rows: 2, columns: 0 }];
  await expect(savedAndReopened(before, { tableGrowths })).rejects.toThrow("can't end in B5");
  const { file } = await savedAndReopened(before, { tableGrowths, tableRemovals: [{ sheetId, name: "Old" }] });
  expect(file.sheets[0]?.tables.map(({ range }) => range)).toEqual([area("A1:B5")]);
});

test("formulas are adjusted once to each change of columns, also if a table's column is removed", async () => {
  const table = { sheetId, area: area("A1:C3"), name: "Sales", columnNames: ["City", "Tax", "Sum"], bandedRows: true };
  const rows = '<row r="1"><c r="H1"><f>G1</f><v>0</v></c></row>';
  const before = await savedAndReopened(smallWorkbook([{ rows }]), { tableAdditions: [table] });
  const structuralOps = [
    { kind: "insert-cols" as const, sheetId, index: 5, count: 2 },
    { kind: "remove-cols" as const, sheetId, index: 1, count: 1 },
  ];
  expect(cellsOf(await savedAndReopened(before, { structuralOps }))).toMatchObject({ I1: "=H1" });
});

test.each<[string, Partial<WorkbookSavePayload>, string]>([
  ["is renamed", { edits: [editOf("B1", "Due")] }, "SUM(Sales[Due])"],
  // The inserted rows move the formula to another address.
  [
    "is deleted",
    {
      structuralOps: [
        { kind: "remove-cols", sheetId, index: 1, count: 1 },
        { kind: "insert-rows", sheetId, index: 0, count: 9 },
      ],
    },
    "SUM(#REF!)",
  ],
  ["is in a table that is converted to cells", { tableRemovals: [{ sheetId, name: "Sales" }] }, "SUM($B$2:$B$3)"],
  ["doesn't change", { edits: [editOf("A1", "Town")] }, "SUM([Net])"],
])("a total that names its column without the table is saved correctly if that column %s", async (_, change, total) => {
  const rows = `<row r="1">${["City", "Net", "Sum"].map((name) => `<c t="str"><v>${name}</v></c>`).join("")}</row>
    <row r="4"><c r="C4"><f>SUM([Net])</f></c></row>`;
  const table = onlyTable("Sales", "A1:C4", ["City", "Net", "Sum"], { attributes: 'totalsRowCount="1"' });
  expect(sheetXml(await savedAndReopened(smallWorkbook([{ rows, ...table }]), change))).toContain(`<f>${total}</f>`);
});

test.each([
  ["another formula", ["=[@Net]*3", "=[@Net]*3"], "Sales[[#This Row],[Net]]*3"],
  ["values", [7, 8], undefined],
  ["one exception", [7], "Sales[[#This Row],[Net]]*2"],
])("a table's formula for new records matches the present cells of its column: %s", async (_, contents, formula) => {
  const cells = [2, 3].map((row) => `<row r="${row}"><c r="B${row}"><f>Sales[[#This Row],[Net]]*2</f></c></row>`);
  const table = onlyTable("Sales", "A1:B3", ["Net", "Twice"]);
  const calculated = "<calculatedColumnFormula>Sales[[#This Row],[Net]]*2</calculatedColumnFormula>";
  const parts = table.parts.map((part) => ({
    ...part,
    content: String(part.content).replace('name="Twice"/>', `name="Twice">${calculated}</tableColumn>`),
  }));
  const before = smallWorkbook([{ rows: cells.join(""), after: table.after, parts }]);
  const edits = contents.map((content, at) => editOf(`B${at + 2}`, content));
  const saved = await savedAndReopened(before, { edits });
  const xml = saved.package.parts.text("xl/tables/table1.xml");
  expect(/<calculatedColumnFormula>(.*)<\/calculated/.exec(String(xml))?.[1]).toBe(formula);
});

test("a table with a single row and without headings can be extended by a column", async () => {
  const table = { sheetId, area: area("A1:B2"), name: "Sales", columnNames: ["City", "Tax"], bandedRows: true };
  const before = await savedAndReopened(smallWorkbook([{}]), { tableAdditions: [table] });
  const structuralOps = [{ kind: "remove-rows" as const, sheetId, index: 0, count: 1 }];
  const bare = await savedAndReopened(before, { structuralOps });
  const { file } = await savedAndReopened(bare, { tableGrowths: [{ sheetId, name: "Sales", rows: 0, columns: 1 }] });
  expect(file.sheets[0]?.tables.map(({ range }) => range)).toEqual([area("A1:C1")]);
});

test("icon sets that only exist in the extended form are saved, also copied and new ones", async () => {
  const step = (percent: number) => `<x14:cfvo type="percent"><xm:f>${percent}</xm:f></x14:cfvo>`;
  const after = `<extLst><ext uri="{78C0D931-6437-407d-A8EE-F0AAD7539E65}" xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main"><x14:conditionalFormattings><x14:conditionalFormatting xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main"><x14:cfRule type="iconSet" priority="1" id="{1}"><x14:iconSet iconSet="3Stars">${step(0)}${step(33)}${step(67)}</x14:iconSet></x14:cfRule><xm:sqref>A1:A3</xm:sqref></x14:conditionalFormatting></x14:conditionalFormattings></ext></extLst>`;
  const config = [67, 33, 0].map((value, iconId) => ({
    iconType: "3Stars",
    iconId: `${iconId}`,
    operator: "greaterThanOrEqual",
    value: { type: "percent", value },
  }));
  const rule = { type: "iconSet", isShowValue: true, config };
  const other = { ...rule, config: config.map((one) => ({ ...one, iconType: "3Triangles" })) };
  const placed = [
    ["A1:A3", rule],
    ["C1:C3", rule],
    ["E1:E3", other],
  ] as const;
  const rules = placed.map(([cells, one]) => ({ ranges: [area(cells)], stopIfTrue: false, rule: one }));
  const saved = await savedAndReopened(smallWorkbook([{ after }]), { cfStates: [{ sheetId, rules }] });
  expect(windowOf(saved).conditionalRules.map(({ iconSetName, ranges }) => [iconSetName, ranges])).toEqual([
    ["3Stars", [area("A1:A3")]],
    ["3Stars", [area("C1:C3")]],
    ["3Triangles", [area("E1:E3")]],
  ]);
  expect(new Set(sheetXml(saved).match(/ id="[^"]+"/g)).size).toBe(3);
});

test.each<[Partial<WorkbookSavePayload>, string]>([
  [{ edits: [editOf("A1", 1, "gone")] }, "no sheet"],
  [{ tableAdditions: [{ ...EVERYTHING.tableAdditions[0]!, name: "Again" }] }, "overlaps"],
  [{ structuralOps: [{ kind: "move-rows", sheetId, index: 7, count: 1, before: 0 }] }, "merged"],
  [{ sheetOps: [{ kind: "rename-sheet", sheetId, newName: "sheet2" }], sheetOrder: [sheetId, "sheet-2"] }, "same name"],
  [
    {
      cfStates: [
        {
          sheetId,
          rules: [
            {
              ranges: [area("A1")],
              stopIfTrue: false,
              rule: { type: "iconSet", config: [0, 2, 1].map((iconId) => ({ iconType: "3Flags", iconId })) },
            },
          ],
        },
      ],
    },
    "Custom icon orderings",
  ],
  [
    {
      dvStates: [{ sheetId, rules: [{ ranges: [area("A1")], rule: { type: "list", formula1: "item,".repeat(60) } }] }],
    },
    "at most 255",
  ],
])("a record that can't be written fails the save: %#", (records, message) =>
  expect(savedAndReopened(full, records)).rejects.toThrow(message),
);

test.skipIf(!hasValidator)(
  "what was saved keeps to the format's schemas",
  async () => {
    for (const { bytes } of [full, await shiftedAndCopied(), await withEditedObjects()])
      expect(await schemaFaults(bytes)).toEqual([]);
  },
  SLOW,
);

test.skipIf(!hasOpenpyxl)(
  "openpyxl reads what was saved",
  async () => {
    const script =
      "import openpyxl,sys;b=openpyxl.load_workbook(sys.argv[1]);s=b.active;print(s['B2'].comment.author,s.tables['Sales'].ref,s['E3'].font.b,len(s._charts),b['Sheet2']._pivots[0].name)";
    expect(
      await withFile(full.bytes, (path) =>
        execFileSync("/usr/bin/python3", ["-W", "ignore", "-c", script, path]).toString().trim(),
      ),
    ).toBe("Ann A1:C4 True 9 Cities");
  },
  SLOW,
);
