/** Saves keep the parts that only other programs write. */
import { expect, test } from "vitest";
import type { WorkbookSavePayload } from "../../../shared/workbook/index.ts";
import { EVERYTHING } from "../../testing/full-workbook.ts";
import { area, editOf, savedAndReopened, sheetXml, windowOf } from "../../testing/saves.ts";
import { mainXml, type SmallPart, smallWorkbook } from "../../testing/small-workbook.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../index.ts";
import { EXTENSION_FORMULA_NS, EXTENSION_NS } from "./draft/markup.ts";

const sheetId = "sheet-1";
const part = (kind: string, root: string, content: string, attributes = "", parts?: SmallPart[]): SmallPart => ({
  kind,
  path: `xl/${kind}s/${kind}1.xml`,
  content: mainXml(root, content, attributes),
  parts,
});
const extension = (content: string) =>
  `<ext uri="u" xmlns:x14="${EXTENSION_NS}" xmlns:xm="${EXTENSION_FORMULA_NS}">${content}</ext>`;
const found = ({ package: { parts } }: OpenedWorkbook, path: RegExp, pattern: RegExp) =>
  [...parts.entries.keys()].filter((one) => path.test(one)).flatMap((one) => parts.text(one)?.match(pattern) ?? []);
const DUPLICATE = {
  sheetOps: [{ kind: "duplicate-sheet", sheetId: "copy", sourceSheetId: sheetId, name: "Copy" }],
  sheetOrder: [sheetId, "sheet-2", "copy"],
} satisfies Partial<WorkbookSavePayload>;

const CACHE = "xl/pivotCacheDefinitions/pivotCacheDefinition1.xml";
const cache = part("pivotCacheDefinition", "pivotCacheDefinition", "");
const frame = (mention: string) =>
  `<AlternateContent><Choice><twoCellAnchor>${mention}</twoCellAnchor></Choice></AlternateContent>`;
const sliced = smallWorkbook(
  [
    {
      after: `<tableParts><tablePart r:id="rId1"/></tableParts><extLst>${extension('<x14:slicerList><x14:slicer r:id="rId3"/></x14:slicerList>')}${extension('<x14:timelineRefs><x14:timelineRef r:id="rId4"/></x14:timelineRefs>')}</extLst>`,
      parts: [
        part(
          "table",
          "table",
          '<tableColumns><tableColumn id="1" name="City"/><tableColumn id="2" name="Net"/></tableColumns>',
          'id="1" displayName="Sales" ref="A1:B3"',
        ),
        part("pivotTable", "pivotTableDefinition", '<location ref="E1:F3"/>', 'name="Sums"', [cache]),
        part("slicer", "slicers", '<slicer name="City" cache="Slicer_City"/>'),
        part("timeline", "timelines", '<timeline name="Day" cache="Timeline_Day"/>'),
        part("drawing", "wsDr", frame('<slicer name="City"/>') + frame('<timeslicer name="Day"/>')),
      ],
    },
    {},
  ],
  {
    after: `<definedNames><definedName name="Slicer_City">#N/A</definedName><definedName name="Timeline_Day">#N/A</definedName></definedNames><extLst>${extension('<x14:slicerCaches><x14:slicerCache r:id="rId3"/></x14:slicerCaches>')}${extension('<x14:timelineCacheRefs><x14:timelineCacheRef r:id="rId4"/></x14:timelineCacheRefs>')}</extLst>`,
    parts: [
      part(
        "slicerCache",
        "slicerCacheDefinition",
        `<extLst>${extension('<tableSlicerCache tableId="1" column="1"/>')}</extLst>`,
        'name="Slicer_City" sourceName="City"',
      ),
      part(
        "timelineCache",
        "timelineCacheDefinition",
        '<pivotTables><pivotTable tabId="1" name="Sums"/></pivotTables>',
        'name="Timeline_Day"',
      ),
      cache,
    ],
  },
);
const pivotUpdate = { sheetId, cachePath: CACHE, newOutputRef: "E1:G4" };
const relayout = EVERYTHING.pivotAdditions[0];

test.each<[string, Partial<WorkbookSavePayload>, string[]]>([
  ["column", { structuralOps: [{ kind: "remove-cols", sheetId, index: 0, count: 1 }] }, ["timeline"]],
  [
    "pivot",
    { pivotRefreshUpdates: [{ ...pivotUpdate, removePivotPath: "xl/pivotTables/pivotTable1.xml" }] },
    ["slicer"],
  ],
  ["pivot's layout", { pivotRefreshUpdates: [{ ...pivotUpdate, relayout }] }, ["slicer"]],
  ["sheet", { sheetOps: [{ kind: "remove-sheet", sheetId }], sheetOrder: ["sheet-2"] }, []],
])("a slicer or timeline is removed completely with its %s", async (_, records, left) => {
  const traces = found(await savedAndReopened(sliced, records), /./, /\b(slicer|timeline|timeslicer)/gi);
  expect([...new Set(traces.map((word) => word.toLowerCase().replace("timeslicer", "timeline")))]).toEqual(left);
});

test("the slicers of a copied sheet filter the copy", async () => {
  const saved = await savedAndReopened(sliced, { ...DUPLICATE, edits: [editOf("A1", "Town")] });
  expect(
    found(saved, /slicers|timelines|drawings/, /(?<=name=")\w+/g)
      .sort()
      .join(),
  ).toBe("City,City,City2,City2,Day,Day,Day2,Day2");
  expect(found(saved, /slicers/, /(?<=cache=")\w+/g)).toEqual(["Slicer_City", "Slicer_City2"]);
  expect(found(saved, /slicerCaches/, /(?<=(sourceName|tableId)=")\w+/g)).toEqual(["Town", "1", "City", "2"]);
  expect(found(saved, /timelineCaches/, /(?<=tabId=")\d/g)).toEqual(["1", "3"]);
  expect(found(saved, /workbook.xml$/, /<x14:slicerCache /g)).toHaveLength(2);
  expect(saved.file.definedNames.map(({ name }) => name)).toContain("Slicer_City2");
});

test("threaded comments are read as notes, kept when notes are saved, and get new ids in a copied sheet", async () => {
  const [first, reply] = [1, 2].map((digit) => `{00000000-0000-0000-0000-00000000000${digit}}`);
  const parts = [
    part(
      "threadedComment",
      "ThreadedComments",
      `<threadedComment ref="A1" id="${first}" personId="a"><text>Why?</text></threadedComment><threadedComment ref="A1" id="${reply}" parentId="${first}" personId="a"><text>So.</text></threadedComment>`,
    ),
    part(
      "comments",
      "comments",
      `<authors><author>tc=${first}</author></authors><commentList><comment ref="A1" authorId="0"/></commentList>`,
    ),
  ];
  const people = part("person", "personList", '<person id="a" displayName="Ann"/>');
  const notes = [{ row: 0, column: 0, author: "Ann", text: "Why?\nAnn: So." }];
  const saved = await savedAndReopened(smallWorkbook([{ parts }, {}], { parts: [people] }), {
    ...DUPLICATE,
    noteStates: [{ sheetId: "copy", notes }],
  });
  expect(saved.file.sheets[0]?.comments).toEqual(notes);
  const ids = found(saved, /threadedComment/, /\{.*?\}/g);
  expect(ids).toEqual([first, reply, first, ids[3], ids[4], ids[3]]);
  expect(new Set(ids).size).toBe(4);
  expect(found(saved, /comments/, /(?<=tc=)\{.*?\}/g)).toEqual([first, ids[3]]);
});

test("a pivot chart is adjusted to its sheet's new name, and an unused cache is kept", async () => {
  const chart = part("chart", "chartSpace", "<pivotSource><name>[a.xlsx]Sheet1!Sums</name></pivotSource>");
  const before = smallWorkbook([{ parts: [part("drawing", "wsDr", "", "", [chart])] }, {}], { parts: [cache] });
  const saved = await savedAndReopened(before, {
    sheetOps: [
      { kind: "rename-sheet", sheetId, newName: "Q 1" },
      { kind: "remove-sheet", sheetId: "sheet-2" },
    ],
    sheetOrder: [sheetId],
  });
  expect(saved.package.parts.text(chart.path)).toContain("[a.xlsx]Q 1!Sums");
  expect(saved.package.parts.entries.has(CACHE)).toBe(true);
});

test("a table's query fields are adjusted to inserted and removed columns", async () => {
  const fields =
    '<queryTableField id="1" name="a" tableColumnId="1"/><queryTableField id="2" name="b" tableColumnId="2"/>';
  const query = part(
    "queryTable",
    "queryTable",
    `<queryTableRefresh><queryTableFields>${fields}</queryTableFields></queryTableRefresh>`,
  );
  const columns = '<tableColumns><tableColumn id="1" name="a"/><tableColumn id="2" name="b"/></tableColumns>';
  const saved = await savedAndReopened(
    smallWorkbook([{ parts: [part("table", "table", columns, 'name="T" ref="A1:B2"', [query])] }]),
    {
      structuralOps: [
        { kind: "insert-cols", sheetId, index: 1, count: 1 },
        { kind: "remove-cols", sheetId, index: 0, count: 1 },
      ],
    },
  );
  expect(found(saved, /queryTables/, /(?<=(tableColumnId|deletedField name)=")\w/g)).toEqual(["3", "2", "a"]);
  expect(found(saved, /tables/, /(?<=queryTableFieldId=")\d/g)).toEqual(["3"]);
});

test("the extended form of a data bar is shifted, changed and removed with it", async () => {
  const bar = '<cfvo type="min"/><cfvo type="num" val="50"/><color rgb="FF638EC6"/>';
  const twin = '<x14:cfRule type="dataBar" id="{1}"><x14:dataBar/></x14:cfRule><xm:sqref>B2:B4</xm:sqref>';
  const after = `<conditionalFormatting sqref="B2:B4"><cfRule type="dataBar" priority="1"><dataBar>${bar}</dataBar><extLst>${extension("<x14:id>{1}</x14:id>")}</extLst></cfRule></conditionalFormatting><extLst>${extension(`<x14:conditionalFormattings><x14:conditionalFormatting>${twin}</x14:conditionalFormatting></x14:conditionalFormattings>`)}</extLst>`;
  const areasAfter = async (records: Partial<WorkbookSavePayload>) => {
    const saved = await savedAndReopened(smallWorkbook([{ after }]), records);
    expect(
      windowOf(saved).conditionalRules.filter(({ negativeSameAsPositive }) => negativeSameAsPositive === undefined),
    ).toEqual([]);
    return sheetXml(saved).match(/(?<=sqref(="|>))[\w:]+/g);
  };
  const rule = { ...EVERYTHING.cfStates[0]!.rules[2]!, ranges: [area("D1:D9")] };
  expect(await areasAfter({ structuralOps: [{ kind: "insert-rows", sheetId, index: 0, count: 1 }] })).toEqual([
    "B3:B5",
    "B3:B5",
  ]);
  expect(await areasAfter({ cfStates: [{ sheetId, rules: [rule] }] })).toEqual(["D1:D9", "D1:D9"]);
  expect(await areasAfter({ cfStates: [{ sheetId, rules: [] }] })).toBeNull();
});

test.each([
  ['type="aboveAverage"', { subType: "average", operator: "greaterThan" }, { operator: "lessThan" }],
  ['type="aboveAverage"', { subType: "average", operator: "greaterThan" }, { operator: "greaterThanOrEqual" }],
  ['type="timePeriod" timePeriod="today"', { subType: "timePeriod", operator: "today" }, { operator: "lastWeek" }],
  ['type="containsText" text="a"', { subType: "text", operator: "containsText", value: "a" }, { value: "b" }],
  ['type="top10" rank="3"', { subType: "rank", value: 3, isBottom: false, isPercent: false }, { isPercent: true }],
])("a rule with %s keeps its XML until a setting is changed", async (attributes, settings, change) => {
  const after = `<conditionalFormatting sqref="B2:B4"><cfRule ${attributes} priority="1" unknown="1"/></conditionalFormatting>`;
  const keepsXml = async (changed: object) => {
    const rule = { type: "highlightCell", style: {}, ...settings, ...changed };
    const rules = [{ ranges: [area("B2:B4")], stopIfTrue: false, rule }];
    return sheetXml(await savedAndReopened(smallWorkbook([{ after }]), { cfStates: [{ sheetId, rules }] })).includes(
      'unknown="1"',
    );
  };
  expect([await keepsXml({}), await keepsXml(change)]).toEqual([true, false]);
});

test.each([
  [30, { width: 600_000, height: 190_500 }],
  [60, { width: 190_500, height: 600_000 }],
])("a shape rotated by %d degrees keeps its size when it is moved", async (degrees, stored) => {
  const corner = (name: string, row: number) =>
    `<${name}><col>3</col><colOff>0</colOff><row>${row}</row><rowOff>0</rowOff></${name}>`;
  const shape = `<sp><nvSpPr/><spPr><xfrm rot="${degrees * 60_000}"><off x="0" y="0"/><ext cx="600000" cy="190500"/></xfrm></spPr></sp>`;
  const drawing = part(
    "drawing",
    "wsDr",
    `<twoCellAnchor>${corner("from", 9)}${corner("to", 10)}${shape}</twoCellAnchor>`,
  );
  const before = await openWorkbookBytes(
    smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts: [drawing] }]),
    "a.xlsx",
  );
  const shown = before.file.visuals[0]!.anchor;
  const anchor = { ...shown, fromRow: shown.fromRow + 5, toRow: shown.toRow + 5 };
  const saved = await savedAndReopened(before, {
    visualEdits: [{ drawingPath: drawing.path, drawingIndex: 0, anchor }],
  });
  const numbers = found(saved, /drawings/, /(?<=>)\d+(?=<)/g).map(Number);
  const length = (at: number, cell: number) =>
    (numbers[at + 4]! - numbers[at]!) * cell + numbers[at + 5]! - numbers[at + 1]!;
  expect({ width: length(0, 609_600), height: length(2, 190_500) }).toEqual(stored);
  expect(saved.file.visuals[0]).toMatchObject({
    frameWidth: 600_000,
    anchor: { fromRow: anchor.fromRow, toRow: anchor.toRow },
  });
});
