import { expect, it } from "vitest";
import { readZipSync } from "../../../../ooxml/index.ts";
import { parseArea, workbookFileSchema } from "../../../../shared/workbook/index.ts";
import { art, font, macros, oldWorkbook, type Piece, record, shortText, text } from "../../../testing/old-workbook.ts";
import { openWorkbookBytes } from "../../index.ts";
import { convertOldWorkbook } from "./convert.ts";

async function opened(bytes: Uint8Array) {
  const converted = await convertOldWorkbook(bytes);
  const book = await openWorkbookBytes(converted, "book.xlsx");
  workbookFileSchema.parse(book.file);
  const parts = readZipSync(converted);
  const part = (path: string) => Buffer.from(parts.get(path) ?? []).toString();
  const cells = (area: string) => book.readRange({ sheetId: book.file.sheets[0]!.id, range: parseArea(area)! }).cells;
  return { book, part, cells, sheet: book.file.sheets[0]!, sheetXml: part("xl/worksheets/sheet1.xml") };
}

const number = (row: number, column: number, value: number, format = 15) =>
  record(0x203, row, column, format, [8, value]);
const area = (...edges: readonly number[]) => [1, ...edges];

it("keeps how cells, rows and columns look", async () => {
  const look: Piece[] = [
    // A format with a font, a number format and without locking. The text is centred, wrapped, at the top, rotated by
    // 45 degrees and indented by 2.
    ...[5, 164, 0, [1, 0x0a] as const, [1, 45] as const, [1, 2] as const, [1, 0] as const],
    // A thin red border on the left, a double one at the bottom, and a solid fill with a colour of the palette.
    [4, 0x6001 | (10 << 16)],
    [4, (9 << 7) | (1 << 26)],
    8 | (9 << 7),
  ];
  const { book, cells, sheet } = await opened(
    oldWorkbook(
      [
        {
          name: "预算",
          records: [
            record(0x7d, 1, 3, 20 * 256, 15, 0, 0),
            record(0x208, 1, 0, 2, 600, 0, 0, [4, 0x0f0140]),
            number(0, 0, 1.5, 16),
            record(0x23e, 0x02bc, 0, 0, 64, 0, 0, 120, [4, 0]),
            record(0x41, 1, 2, 2, 1, [1, 0], [1, 0]),
          ],
        },
      ],
      [
        font("黑体", 14, { color: 12, bold: true, italic: true }),
        record(0x92, 1, [4, 0x0030_2010]),
        record(0x41e, 164, ...text("0.0%")),
        record(0xe0, ...look),
      ],
    ),
  );
  const [cell] = cells("A1");
  expect(book.file.styles[cell!.styleIndex!]).toMatchObject({
    fontFamily: "黑体",
    fontSize: 14,
    bold: true,
    italic: true,
    fontColor: "#0000FF",
    numberFormat: "0.0%",
    fillColor: "#102030",
    horizontalAlignment: "center",
    wrapText: true,
  });
  expect(sheet).toMatchObject({
    freeze: { frozenColumns: 1, frozenRows: 2 },
    showGridLines: false,
    zoomScale: 120,
    columnWidths: [1, 2, 3].map((column) => ({ startColumn: column, endColumn: column, width: 20 })),
  });
});

it("keeps the rules of a sheet, and its page setup", async () => {
  // A function of the cell to the left. Rules store references as distances.
  const lengthOfLeft = [[1, 0x2c], 0, 0xc0ff, [1, 0x41], 32, [1, 0x1e], 8, [1, 0x0a]] as const;
  const answers = '是\0"否"';
  const rule = (flags: number, first: readonly Piece[], sqref: readonly number[]) =>
    record(
      0x1be,
      ...[[4, flags] as const, ...text("\0"), ...text("请看"), ...text("\0"), ...text("不对")],
      ...[Buffer.concat([record(0, ...first).subarray(2, 4), Buffer.alloc(2), record(0, ...first).subarray(4)])],
      ...[0, 0, ...sqref],
    );
  const { part } = await opened(
    oldWorkbook(
      [
        { name: "第 1 组", records: [record(0x0d, 0), record(0x0c, 7), record(0x11, 1), number(0, 0, 1)] },
        {
          name: "O'Hara",
          records: [
            record(0x81, 0x01c1),
            record(0x26, [8, 0.5]),
            record(0x14, ...text("&C月报")),
            record(0xa1, 9, 100, 3, 1, 0, 0x80, 600, 600, [8, 0.25], [8, 0.4], 1),
            record(0x1b, 1, 7, 0, 255),
            ...[number(0, 0, 1), number(4, 1, 2)],
            record(0x9d, 2),
            record(0x9e, 1, 1, [1, 6], [1, 2], [4, 0], [1, 2], [1, 1], 0, [1, 0], [1, 0], [8, 0], "甲乙"),
            rule(0x0008_0103, [[1, 0x17], ...shortText(answers)], area(0, 2, 3, 3)),
            rule(0x0008_0007, lengthOfLeft, area(5, 5, 1, 1)),
            record(0x1b0, 1, 1, 0, 9, 0, 0, ...area(0, 9, 0, 0)),
            record(0x1b1, [1, 1], [1, 5], 3, 0, [4, 0x2000_0000], 0, 0x0400, (13 << 7) | 64, [1, 0x1e], 100),
            record(0x12, 1),
            record(0x867, 0x867, 0, [8, 0], 2, [1, 1], [4, 0xffff_ffff], [4, 0x0404]),
          ],
        },
      ],
      [
        record(0x12, 1),
        record(0x13, 0x0abc),
        record(0x1ae, 2, 0x0401),
        record(0x17, 1, 0, 1, 1),
        // The area of the filter. It is stored as a hidden name with a predefined number.
        record(0x18, 0x21, [1, 0], [1, 1], 11, 0, 2, [4, 0], [1, 0], [1, 13], [1, 0x3b], 0, 0, 4, 0, 1),
      ],
    ),
  );
  const sheet = part("xl/worksheets/sheet2.xml");
  for (const markup of [
    '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
    '<sheetProtection sheet="1" selectUnlockedCells="1" formatCells="0"/>',
    '<autoFilter ref="A1:B5"><filterColumn colId="1"><filters><filter val="甲乙"/></filters></filterColumn></autoFilter>',
    '<conditionalFormatting sqref="A1:A10"><cfRule type="cellIs" dxfId="0" priority="1" stopIfTrue="1" operator="greaterThan"><formula>100</formula>',
    'type="list" sqref="D1:D3" allowBlank="1" showErrorMessage="1" errorTitle="请看" error="不对"><formula1>"是,""否"""</formula1>',
    'type="custom" sqref="B6" showDropDown="1" showErrorMessage="1" errorTitle="请看" error="不对"><formula1>LEN(A6)&lt;=8</formula1>',
    '<pageMargins left="0.5" right="0.75" top="1" bottom="1" header="0.25" footer="0.4"/>',
    '<pageSetup paperSize="9" orientation="landscape" fitToWidth="1" fitToHeight="0" horizontalDpi="600" verticalDpi="600" firstPageNumber="3" useFirstPageNumber="1"/>',
    "<oddHeader>&amp;C月报</oddHeader>",
    '<brk id="7" max="16383" man="1"/>',
  ])
    expect(sheet).toContain(markup);
  expect(part("xl/styles.xml")).toContain('<patternFill patternType="solid"><bgColor rgb="FFFFFF00"/></patternFill>');
  const book = part("xl/workbook.xml");
  expect(book).toContain("'O''Hara'!$A$1:$B$5");
  expect(book).toContain('<workbookProtection workbookPassword="0ABC" lockStructure="1"/>');
  expect(book).toContain('<calcPr calcId="191028" calcMode="manual" fullCalcOnLoad="1" iterate="1" iterateCount="7"/>');
});

it("keeps texts in several fonts, notes, pictures and shapes", async () => {
  const pixel = Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
    "base64",
  );
  const entry = art(
    0xf007,
    6,
    [1, 6],
    [1, 6],
    Buffer.alloc(18),
    [4, 0],
    [4, 1],
    [4, 0],
    [4, 0],
    art(0xf01e, 0x6e0, Buffer.alloc(17), pixel),
  );
  const anchor = (column: number, row: number) => art(0xf010, 0, 0, column, 512, row, 128, column + 2, 0, row + 4, 0);
  const shape = (kind: number, place: Buffer, properties: readonly (readonly [number, number])[], ...more: Buffer[]) =>
    art(
      ...([0xf004, -1, art(0xf00a, kind, [4, 1025], [4, 0xa00])] as const),
      art(0xf00b, properties.length, ...properties.flatMap(([id, value]): Piece[] => [id, [4, value]])),
      ...[place, art(0xf011, 0), ...more],
    );
  const object = (kind: number, id: number) => record(0x5d, 0x15, 0x12, kind, id, 0x6011, [4, 0], [8, 0], 0, 0);
  const said = (letters: string, at: number, fontIndex: number) => [
    record(0x1b6, 0x0212, 0, 0, 0, 0, letters.length, 16, [4, 0]),
    record(0x3c, letters),
    record(0x3c, at, fontIndex, [4, 0], letters.length, 0, [4, 0]),
  ];
  // The second text continues in the next record, with another size of letters. The first text is skipped.
  const texts = [
    record(0xfc, [4, 2], [4, 2], ...text("无"), 6, [1, 0x08], 1, [1, 0x61], [1, 0x62]),
    record(0x3c, "红字cd", 2, 5),
  ];
  const { book, cells, part } = await opened(
    oldWorkbook(
      [
        {
          name: "图",
          records: [
            record(0xfd, 1, 0, 15, [4, 1]),
            record(0xec, art(0xf002, -1, art(0xf003, -1, shape(75, anchor(1, 2), [[0x0104, 1]])))),
            object(8, 1),
            record(
              0xec,
              shape(
                2,
                anchor(4, 2),
                [
                  [0x0181, 0x0000ff],
                  [0x01ff, 0x8_0000],
                ],
                art(0xf00d, 0),
              ),
            ),
            ...[object(30, 2), ...said("圆角", 0, 5)],
            record(0xec, shape(202, anchor(7, 2), [], art(0xf00d, 0))),
            ...[object(25, 3), ...said("请复核", 1, 5)],
            record(0x1c, 1, 0, 0, 3, ...text("张三")),
          ],
        },
      ],
      [font("黑体", 9, { color: 10, bold: true }), record(0xeb, art(0xf000, -1, art(0xf001, -1, entry))), ...texts],
    ),
  );
  expect(cells("A2")).toMatchObject([
    { value: "ab红字cd", rich: [{ text: "ab" }, { text: "红字cd", bold: true, color: "#FF0000" }] },
  ]);
  expect(book.file.visuals).toMatchObject([
    { kind: "shape", shapeType: "roundRect", fillColor: "#FF0000", text: "圆角", anchor: { fromColumn: 4 } },
    { kind: "image", anchor: { fromColumn: 1, fromRow: 2, toColumn: 3, toRow: 6 } },
  ]);
  expect(part("xl/media/image1.png").length).toBeGreaterThan(0);
  expect(part("xl/comments1.xml")).toContain("<author>张三</author>");
  expect(part("xl/comments1.xml")).toMatch(/ref="A2".*请<.*<b\/>.*复核</);
});

it("keeps charts, with copies of the values that they show", async () => {
  const within = (head: Buffer, ...children: readonly Buffer[]) => [head, record(0x1033), ...children, record(0x1034)];
  const source = (part: number, column: number) =>
    record(0x1051, [1, part], [1, 2], 0, 0, 11, [1, 0x3b], 0, 0, 1, column, column);
  const series = (column: number, group: number, ...looks: readonly Buffer[]) =>
    within(record(0x1003, 1, 1, 2, 2, 1, 0), source(1, column), source(2, 0), ...looks, record(0x1045, group));
  const caption = (letters: string, what: number) =>
    within(record(0x1025), record(0x100d, 0, ...shortText(letters)), record(0x1027, what, 0, 0));
  const red = within(record(0x1006, 0xffff, 0, 0), record(0x100a, [4, 0x0000ff], [4, 0], 1, 0, 8, 9));
  const { book, part } = await opened(
    oldWorkbook(
      [
        {
          name: "数据",
          records: [
            ...[number(0, 0, 2023), number(1, 0, 2024), number(0, 1, 5), number(1, 1, 7), number(0, 2, 0.5)],
            record(0xec, art(0xf002, -1, art(0xf004, -1, art(0xf010, 0, 0, 3, 0, 1, 0, 9, 0, 15, 0), art(0xf011, 0)))),
            record(0x5d, 0x15, 0x12, 5, 1, 0x6011, [4, 0], [8, 0], 0, 0),
            record(0x809, 0x600, 0x20, 0, 0, [4, 0], [4, 0]),
            ...within(
              record(0x1002, [8, 0], [8, 0]),
              ...series(1, 0, ...red),
              ...series(2, 1),
              ...within(
                record(0x1041, 0, [8, 0], [8, 0]),
                ...within(record(0x101d, 1, [8, 0], [8, 0]), record(0x1021, 1)),
                ...caption("万元", 2),
                ...within(
                  record(0x1014, [8, 0], [8, 0], 0, 0),
                  record(0x1017, 0, 80, 2),
                  record(0x1015, [8, 0], [8, 0], [1, 0]),
                ),
              ),
              ...within(
                record(0x1041, 1, [8, 0], [8, 0]),
                ...within(record(0x1014, [8, 0], [8, 0], 0, 1), record(0x1018, 0)),
              ),
              ...caption("收入", 1),
            ),
            record(0x0a),
            number(4, 0, 1),
          ],
        },
      ],
      [record(0x1ae, 1, 0x0401), record(0x17, 1, 0, 0, 0)],
    ),
  );
  expect(book.file.sheets[0]).toMatchObject({ rowCount: 5 });
  expect(book.file.visuals).toMatchObject([{ kind: "chart", anchor: { fromColumn: 3, toRow: 15 } }]);
  const chart = part("xl/charts/chart1.xml").replace(/<(\/?)[ac]:/g, "<$1");
  for (const markup of [
    "<t>收入</t>",
    "<t>万元</t>",
    '<legendPos val="b"/>',
    '<gapWidth val="80"/>',
    '<srgbClr val="FF0000"/>',
  ])
    expect(chart).toContain(markup);
  expect(chart).toMatch(
    /<barChart>.*<grouping val="stacked"\/>.*<f>数据!\$B\$1:\$B\$2<.*<v>5<.*<v>7<.*<\/barChart><lineChart>/,
  );
  expect(chart).toMatch(/<lineChart>.*<axId val="50040"\/><\/lineChart>.*<crosses val="max"\/>/);
});

it("only loses invalid records, and shows links, results and arrays", async () => {
  const sum = [[1, 0x25] as const, 0, 1, 0xc000, 0xc000, [1, 0x22] as const, [1, 1] as const, 4];
  const formula = (row: number, tokens: readonly Piece[], size: number) =>
    record(0x06, row, 1, 15, [8, 42], 0, [4, 0], size, ...tokens);
  const { cells, sheetXml } = await opened(
    oldWorkbook([
      {
        name: "a",
        records: [
          number(0, 0, 1),
          record(0x1be, [4, 3], 9),
          record(0x14, 99),
          formula(0, sum, 13),
          formula(1, [[1, 0x01], 1, 1], 5),
          record(0x221, 1, 1, [1, 1], [1, 1], 0, [4, 0], 13, ...sum),
        ],
      },
    ]),
  );
  expect(cells("A1:B2")).toMatchObject([{ value: 1 }, { value: 42, formula: "=SUM(A1:A2)" }, { value: 42 }]);
  expect(sheetXml).toContain('<f t="array" ref="B2">SUM(A1:A2)</f><v>42</v>');
});

it("carries macros along, unless they are broken", async () => {
  const sheets = [{ name: "a", records: [record(0x1ba, ...text("Sheet7")), number(0, 0, 1)] }];
  const project = macros("Sheet7");
  const { book, part, sheetXml } = await opened(oldWorkbook(sheets, [], project));
  expect(book.file.hasMacros).toBe(true);
  expect(part("[Content_Types].xml")).toContain("application/vnd.ms-excel.sheet.macroEnabled.main+xml");
  expect(sheetXml).toContain('<sheetPr codeName="Sheet7"/>');
  const broken = await opened(
    oldWorkbook(sheets, [], { ...project, "/_VBA_PROJECT_CUR/VBA/Sheet7": Buffer.from("x") }),
  );
  expect(broken.book.file.hasMacros).toBeUndefined();
});

it("places shapes in groups, and keeps freeforms, arrows and WordArt", async () => {
  const kind = (number: number, flags = 0xa00) => art(0xf00a, number, [4, 1025], [4, flags]);
  const within = (...edges: readonly number[]) => art(0xf00f, 0, ...edges.map((edge) => [4, edge] as const));
  const anchor = art(0xf010, 0, 0, 1, 0, 2, 0, 5, 0, 10, 0);
  const object = art(0xf011, 0);
  const long = (id: number, value: Buffer): readonly [Piece[], Buffer] => [[id | 0x8000, [4, value.length]], value];
  const properties = (
    numbers: readonly (readonly [number, number])[],
    longs: readonly (readonly [Piece[], Buffer])[] = [],
  ) =>
    art(
      ...([
        0xf00b,
        numbers.length + longs.length,
        ...numbers.flatMap(([id, value]): Piece[] => [id, [4, value]]),
      ] as const),
      ...[...longs.flatMap(([head]) => head), ...longs.map(([, value]) => value)],
    );
  const triangle = Buffer.from(Uint16Array.of(3, 3, 0xfff0, 0, 0, 90, 0, 0, 60).buffer);
  const steps = Buffer.from(Uint16Array.of(4, 4, 2, 0x4000, 2, 0x6000, 0x8000).buffer);
  const group = art(
    ...([0xf003, -1] as const),
    // The group's coordinates are from 100 to 500 horizontally, over four columns, and from 0 to 80 vertically, over
    // eight rows.
    art(0xf004, -1, art(0xf009, 0, [4, 100], [4, 0], [4, 500], [4, 80]), kind(0, 0x201), anchor, object),
    art(
      0xf004,
      -1,
      kind(20),
      properties([
        [0x01d1, 1],
        [0x01c0, 0x0800_000a],
      ]),
      within(200, 20, 300, 60),
      object,
    ),
  );
  const drawn = art(
    0xf004,
    -1,
    kind(0),
    properties(
      [
        [0x0142, 90],
        [0x0143, 60],
      ],
      [long(0x0145, triangle), long(0x0146, steps)],
    ),
    anchor,
    object,
  );
  const letters = art(
    0xf004,
    -1,
    kind(136),
    properties([[0x0181, 0xff0000]], [long(0x00c0, Buffer.from("艺术\0", "utf16le"))]),
    anchor,
    object,
  );
  const objects = [0, 1, 30, 30].map((type, id) =>
    record(0x5d, 0x15, 0x12, type, id + 1, 0x6011, [4, 0], [8, 0], 0, 0),
  );
  const { book, part } = await opened(
    oldWorkbook([{ name: "a", records: [record(0xec, art(0xf002, -1, group, drawn, letters)), ...objects] }]),
  );
  expect(book.file.visuals).toMatchObject([
    { shapeType: "line", anchor: { fromColumn: 2, fromRow: 4, toColumn: 3, toRow: 8 } },
    { customPath: { d: expect.any(String) } },
    { text: "艺术" },
  ]);
  const xml = part("xl/drawings/drawing1.xml");
  expect(xml).toContain('<a:srgbClr val="FF0000"/></a:solidFill><a:tailEnd type="triangle"/>');
  expect(xml).toContain(
    '<a:path w="90" h="60"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="90" y="0"/></a:lnTo>',
  );
  expect(xml).toMatch(/<a:prstTxWarp prst="textPlain">.*<a:srgbClr val="0000FF"\/><\/a:solidFill><\/a:rPr><a:t>艺术</);
});

it("keeps controls with what they are linked to", async () => {
  const link = (type: number, row: number) => [
    type,
    12,
    5,
    [4, 0] as const,
    [1, 0x24] as const,
    row,
    3,
    [1, 0] as const,
  ];
  const checkBox = [0x0a, 12, Buffer.alloc(12), ...link(0x14, 0), 0x12, 8, 1, 0, 0, 3, 0, 0];
  const range = [16, 9, [4, 0] as const, [1, 0x25] as const, 0, 1, 0, 0, [1, 0] as const];
  const list = [0x0c, 20, Buffer.alloc(20), ...link(0x0e, 1), 0x13, 0x1fee, ...range, 2, 2, 0, 0, 0, 5, 0, 0];
  const controls = [
    [11, checkBox],
    [20, list],
  ] as const;
  const shape = (_: unknown, at: number) =>
    art(
      0xf004,
      -1,
      art(0xf00a, 201, [4, 1025], [4, 0xa00]),
      art(0xf010, 0, 0, 4, 0, at * 3, 0, 6, 0, at * 3 + 2, 0),
      art(0xf011, 0),
    );
  const { part, sheetXml } = await opened(
    oldWorkbook([
      {
        name: "a",
        records: [
          record(0xec, art(0xf002, -1, ...controls.map(shape))),
          ...controls.map(([kind, parts], at) =>
            record(0x5d, 0x15, 0x12, kind, at + 1, 0x6011, [4, 0], [8, 0], ...parts),
          ),
        ],
      },
    ]),
  );
  expect(sheetXml.match(/<control /g)).toHaveLength(2);
  expect(part("xl/ctrlProps/ctrlProp1.xml")).toContain(
    '"CheckBox" lockText="1" fmlaLink="$D$1" checked="Checked" noThreeD="1"',
  );
  expect(part("xl/ctrlProps/ctrlProp2.xml")).toContain('fmlaLink="$D$2" fmlaRange="$A$1:$A$2" dropLines="5" val="2"');
});

it("keeps colour scales, data bars and icons", async () => {
  const header = Buffer.alloc(12);
  const red = [[4, 2] as const, [4, 0x0000ff] as const, [8, 0] as const];
  const lowest = [[1, 2] as const, 0];
  const percent = (value: number): Piece[] => [[1, 4], 0, [8, value]];
  const rule = (kind: number, priority: number, ...parts: readonly Piece[]) => [
    record(0x879, header, 1, 1, 0, 8, 0, 0, ...area(0, 8, 0, 0)),
    record(
      0x87a,
      header,
      [1, kind],
      [1, 0],
      0,
      0,
      [4, 0],
      0,
      0,
      [1, 0],
      priority,
      0,
      [1, 16],
      Buffer.alloc(16),
      0,
      [1, 0],
      ...parts,
    ),
  ];
  const { sheetXml } = await opened(
    oldWorkbook([
      {
        name: "a",
        records: [
          ...rule(
            3,
            1,
            [1, 2],
            [1, 2],
            [1, 3],
            ...lowest,
            [8, 0],
            ...percent(90),
            [8, 1],
            [8, 0],
            ...red,
            [8, 1],
            ...red,
          ),
          ...rule(4, 2, [1, 2], [1, 10], [1, 90], ...red, ...lowest, [1, 3], 0),
          ...rule(
            6,
            3,
            [1, 3],
            [1, 3],
            [1, 4],
            ...[0, 33, 67].flatMap((value) => [...percent(value), [1, 1] as const, [4, 0] as const]),
          ),
        ],
      },
    ]),
  );
  for (const markup of [
    '<colorScale><cfvo type="min"/><cfvo type="percent" val="90"/><color rgb="FFFF0000"/><color rgb="FFFF0000"/></colorScale>',
    '<dataBar><cfvo type="min"/><cfvo type="max"/><color rgb="FFFF0000"/></dataBar>',
    '<iconSet iconSet="3TrafficLights1" reverse="1"><cfvo type="percent" val="0"/>',
  ])
    expect(sheetXml).toContain(markup);
});

it("renames names that are cell addresses in larger sheets", async () => {
  const formula = [record(0x06, 0, 0, 15, [8, 7], 0, [4, 0], 5, [1, 0x23], [4, 1])];
  const name = record(0x18, 0, [1, 0], [1, 7], 3, 0, 0, [4, 0], "TAX2010", [1, 0x1e], 7);
  const { book, cells } = await opened(oldWorkbook([{ name: "a", records: formula }], [name]));
  expect(book.file.definedNames).toEqual([{ name: "_TAX2010", formula: "7" }]);
  expect(cells("A1")).toMatchObject([{ value: 7, formula: "=_TAX2010" }]);
});

it.each([
  ["calculates what a program has left open in a template", 0x02, true],
  ["takes results as they are, also of what is calculated each time", 0x01, undefined],
])("%s", async (_, mark, calculateOnLoad) => {
  const formula = record(0x06, 0, 0, 15, [8, 0], mark, [4, 0], 5, [1, 0x1e], 7, [1, 0x12], [1, 0x12]);
  const calculatedBy = record(0x1c1, 0x1c1, 0, [4, 191_029]);
  const { book } = await opened(oldWorkbook([{ name: "a", records: [formula] }], [calculatedBy]));
  expect(book.file.calculateOnLoad).toBe(calculateOnLoad);
});
