import { describe, expect, it } from "vitest";
import type { TableCellModel, TableElement } from "../../../file/index.ts";
import { shapeXml, solidFillXml, tableXml } from "../../../testing/index.ts";
import { applyOps, batchRefusal } from "../../testing/apply-ops.ts";

const GRID = [
  ["a", "b", "c"],
  ["d", "e", "f"],
];
const BOLD_RED = `<a:rPr b="1">${solidFillXml("FF0000")}</a:rPr>`;
const THEMED = '<a:rPr lang="de-DE"><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></a:rPr>';
const TABLE = tableXml(GRID, { id: 2, box: [0, 0, 3000, 2000] }).replace('<a:rPr lang="en-US"/>', BOLD_RED);
const DECK = { slides: [shapeXml({ id: 3 }) + TABLE, ""] };
const target = { slide: 0, el: "e_2" };
const newTable = {
  op: "addTable",
  target: { slide: 0 },
  rows: 2,
  cols: 3,
  offset: { x: 0, y: 0, cx: 3000001, cy: 200 },
};
const STYLE = { header: { fill: "#17365D", text: "#FFFFFF" }, border: { color: "#112233", mode: "all" } };
const link = { kind: "url", url: "https://a.test/" };
const mergeRight = { op: "tableMerge", target, kind: "merge-right", row: 0, col: 0 };
const setCell = (...paragraphs: unknown[]) => ({ op: "setTableCell", target, row: 0, col: 0, paragraphs });

async function edited(...ops: unknown[]) {
  const { reopened, opened, result } = await applyOps(DECK, ...ops);
  const table = reopened.deck.slides[0]?.elements.at(-1) as TableElement;
  const liveId = opened.deck.slides[0]?.elements.at(-1)?.id;
  return { table, cell: table.rows[0]?.[0], record: result.at(-1), liveId, archive: reopened.archive };
}

const textOf = (cell: TableCellModel) =>
  cell.text?.paragraphs.flatMap(({ runs }) => runs.map(({ text }) => text)).join("");

describe("addTable", () => {
  it("divides the frame evenly, and reports the neutral style", async () => {
    const { table, cell, record, liveId } = await edited(newTable);
    expect(table.colWidths).toEqual([1000000, 1000000, 1000000]);
    expect(cell?.fill).toMatchObject({ color: "#F2F2F2" });
    expect(record).toMatchObject({ created: [liveId], notice: expect.stringContaining("neutral") });
  });

  it("takes sizes, texts and a preset", async () => {
    const cells = GRID.map((row) => row.map((text) => [{ runs: [{ text }] }]));
    const sizes = { colWidths: [10, 20, 30], rowHeights: [40, 50] };
    const { table, cell, record } = await edited({ ...newTable, ...sizes, cells, styleName: "zebraBlue" });
    expect(table).toMatchObject({ ...sizes, transform: { offset: { cx: 60, cy: 90 } } });
    expect(table.rows.map((row) => row.map(textOf))).toEqual(GRID);
    expect(cell?.fill).toMatchObject({ color: "#4472C4" });
    expect(record).not.toHaveProperty("notice");
  });

  it("accepts texts in the same form as a text edit", async () => {
    const cells = [[[{ runs: [{ text: "a", link }], spaceBeforePt: 6 }]]];
    const { cell } = await edited({ ...newTable, rows: 1, cols: 1, cells });
    expect(cell?.text?.paragraphs).toMatchObject([{ runs: [{ hyperlink: link.url }], spaceBefore: 6 }]);
  });
});

describe("setTableCell", () => {
  it("in a cell with a list, each line becomes a list item, without its typed bullet", async () => {
    const list = TABLE.replace("<a:p>", '<a:p><a:pPr marL="100" indent="-100"><a:buChar char="•"/></a:pPr>');
    const { reopened } = await applyOps({ slides: [list] }, setCell({ runs: [{ text: "• One\n• Two" }] }));
    const [table] = reopened.deck.slides[0]?.elements ?? [];
    const { paragraphs } = (table as TableElement).rows[0]?.[0]?.text ?? {};
    expect(paragraphs).toMatchObject(["One", "Two"].map((text) => ({ runs: [{ text }], bullet: { char: "•" } })));
  });

  it.each([
    [{ runs: [{ text: "A" }] }, { runs: [{ text: "A", bold: true, color: "#FF0000" }] }],
    [{ srcPara: 0, runs: [{ text: "A", bold: false }] }, { runs: [{ bold: false, color: "#FF0000" }] }],
    [
      { runs: [{ text: "A" }], bullet: "none", lineSpacingPct: 150 },
      { bullet: { type: "none" }, marL: 0, lineHeight: 150 },
    ],
    [
      { runs: [{ text: "A" }], bullet: "char", bulletChar: "-" },
      { bullet: { char: "-" }, indent: -228600 },
    ],
    [
      { srcPara: 0, runs: [{ text: "A" }], align: "left", lineExact: 12, marL: 5, bullet: { type: "number" } },
      { lineExact: 12, marL: 5, bullet: { type: "number" }, pPrExplicit: { align: true } },
    ],
    [{ runs: [{ text: "A", eaFont: "SimSun" }] }, { runs: [{ eaFont: "SimSun" }] }],
    [
      { runs: [{ text: "A", link: { kind: "url", url: "https://a.test/" } }] },
      { runs: [{ hyperlink: "https://a.test/" }] },
    ],
  ])("writes %j", async (paragraph, expected) => {
    expect((await edited(setCell(paragraph))).cell?.text?.paragraphs).toMatchObject([expected]);
  });

  it("the model has the inherited formats of new text immediately, and the table keeps its id", async () => {
    const { result, opened } = await applyOps(
      DECK,
      { op: "setTableStyle", target, edit: {} },
      setCell({ runs: [{ text: "A" }] }),
    );
    const table = opened.deck.slides[0]?.elements[1] as TableElement;
    expect(result[0]?.after).toEqual({ elementId: table.id });
    expect(table.rows[0]?.[0]?.text?.paragraphs).toMatchObject([{ runs: [{ bold: true, color: "#FF0000" }] }]);
  });

  it.each([
    ["takes off the only format that a run has", '<a:rPr b="1"/>', { bold: false }, /<a:rPr( b="0")?\/><a:t>A</],
    ["keeps a theme colour and the language", THEMED, {}, new RegExp(`${THEMED}<a:t>A<`)],
  ])("%s", async (_, properties, run, expected) => {
    const deck = { slides: [TABLE.replace(BOLD_RED, properties)] };
    const { reopened } = await applyOps(deck, setCell({ srcPara: 0, runs: [{ text: "A", ...run }] }));
    expect(reopened.deck.slides[0]?.originalXml).toMatch(expected);
  });

  it("takes many cells at once, and one of them twice", async () => {
    const write = (col: number, run: object) => ({ ...setCell({ srcPara: 0, runs: [{ srcRun: 0, ...run }] }), col });
    const { opened } = await applyOps(
      DECK,
      write(0, { text: "A" }),
      write(1, { text: "B", bold: true }),
      write(1, { text: "C" }),
      { op: "setFont", target, font: { italic: true } },
    );
    const table = opened.deck.slides[0]?.elements[1] as TableElement;
    expect(table.rows[0]?.map(({ text }) => text?.paragraphs[0]?.runs)).toMatchObject([
      [{ text: "A", bold: true, italic: true, color: "#FF0000" }],
      [{ text: "C", bold: true, italic: true }],
      [{ text: "c", bold: false, italic: true }],
    ]);
  });

  it("keeps levels on their lines when the new text leaves an empty line out", async () => {
    const levelled = (level: number) => `<a:p><a:pPr lvl="${level}"/><a:r><a:rPr/><a:t>old</a:t></a:r></a:p>`;
    const spacer = '<a:p><a:endParaRPr lang="de"/></a:p>';
    const deck = { slides: [TABLE.replace(/<a:p>.*?<\/a:p>/, spacer + levelled(1) + levelled(2))] };
    const lines = ["one", "two"].map((text) => ({ runs: [{ text }] }));
    const { reopened } = await applyOps(deck, setCell(...lines));
    const table = reopened.deck.slides[0]?.elements[0] as TableElement;
    expect(table.rows[0]?.[0]?.text?.paragraphs).toMatchObject([{ level: 1 }, { level: 2 }]);
  });

  it("a line spacing in percent replaces one in points", async () => {
    const spaced = (format: object) => setCell({ srcPara: 0, runs: [{ text: "A" }], ...format });
    const { cell } = await edited(spaced({ lineExact: 12 }), spaced({ lineHeight: 150 }));
    expect(cell?.text?.paragraphs).toMatchObject([{ lineHeight: 150 }]);
  });

  it("a text without paragraphs becomes an empty one", async () => {
    const { cell } = await edited(setCell());
    expect([cell?.text?.paragraphs.length, textOf(cell!)]).toEqual([1, ""]);
  });
});

describe("the grid", () => {
  it("merges and splits, and reports the table's id", async () => {
    const { cell, record, liveId } = await edited(mergeRight, mergeRight);
    expect([cell?.gridSpan, textOf(cell!), record?.after]).toEqual([3, "abc", { elementId: liveId }]);
    const { table } = await edited(mergeRight, { ...mergeRight, kind: "split" });
    expect(table.rows[0]?.map(textOf)).toEqual(["ab", "", "c"]);
  });

  it("inserts, sizes and anchors", async () => {
    const { table, cell } = await edited(
      { op: "tableStructure", target, kind: "insert-col", index: 1, before: true },
      { op: "setTableColWidth", target, col: 0, wEmu: 500.4 },
      { op: "setTableRowHeight", target, row: 1, hEmu: 0 },
      { op: "setTableCellAnchor", target, row: 0, col: 0, anchor: "bottom" },
    );
    expect(table.rows[0]?.map(textOf)).toEqual(["a", "", "b", "c"]);
    expect(table).toMatchObject({ colWidths: [500, 1000, 1000, 1000], transform: { offset: { cx: 3500, cy: 1001 } } });
    expect(cell?.text?.anchor).toBe("bottom");
  });
});

describe("setTableStyle", () => {
  const restyle = { op: "setTableStyle", target };
  const edit = { shadingColor: "#FFF2CC", cells: [{ row: 0, col: 1 }] };

  it("formats just the cells that an edit names", async () => {
    const { table, record, liveId } = await edited({ ...restyle, edit });
    expect(table.rows.flat().map(({ fill }) => fill?.type === "solid" && fill.color === "#FFF2CC")).toEqual(
      GRID.flat().map((text) => text === "b"),
    );
    expect(record?.after).toEqual({ elementId: liveId });
  });

  it("clears direct formatting for a preset, and ignores an edit beside it", async () => {
    const { table } = await edited({ ...restyle, edit }, { ...restyle, styleName: "zebraGray", edit });
    expect(table.rows[0]?.[1]?.fill).toMatchObject({ color: "#595959" });
  });

  it("texts get the colour of the new style, except for highlighted words", async () => {
    const inInk = (rgb: string) => `<a:rPr b="0">${solidFillXml(rgb)}</a:rPr>`;
    const rows = [
      ["Branch", "Result"],
      ["North", "Late"],
      ["South", "Done"],
      ["Total", "2"],
    ];
    const table = tableXml(rows, { id: 2 })
      .replaceAll('<a:rPr lang="en-US"/>', inInk("FFFFFF"))
      .replace(`${inInk("FFFFFF")}<a:t>Late`, `${inInk("C00000")}<a:t>Late`)
      .replace(`${inInk("FFFFFF")}<a:t>Total`, `<a:rPr b="1"/><a:t>Total`);
    const style = { header: { fill: "#FFC000", text: "#101010", bold: true }, body: { text: "#202020" } };
    const { reopened } = await applyOps({ slides: [table, ""] }, { ...restyle, style });
    const restyled = reopened.deck.slides[0]?.elements.at(-1) as TableElement;
    const looks = restyled.rows.map((cells) =>
      cells.map(({ text }) => {
        const run = text?.paragraphs[0]?.runs[0];
        return `${run?.color} ${run?.bold ?? false}`;
      }),
    );
    expect(looks).toEqual([
      ["#101010 true", "#101010 true"],
      ["#202020 false", "#C00000 false"],
      ["#202020 false", "#202020 false"],
      ["#202020 true", "#202020 false"],
    ]);
  });

  it("a header's text looks like the others if the new style has no header", async () => {
    const table = tableXml([["Branch"], ["North"]], { id: 2 })
      .replace('<a:rPr lang="en-US"/>', `<a:rPr>${solidFillXml("101010")}</a:rPr>`)
      .replace('<a:rPr lang="en-US"/>', `<a:rPr>${solidFillXml("F0F0F0")}</a:rPr>`);
    const { reopened } = await applyOps({ slides: [table, ""] }, { ...restyle, styleName: "lightGrid" });
    const { rows } = reopened.deck.slides[0]!.elements.at(-1) as TableElement;
    expect(rows.flat().map(({ text }) => text?.paragraphs[0]?.runs[0]?.color)).toEqual(["#F0F0F0", "#F0F0F0"]);
  });

  it("takes table properties and their style as markup", async () => {
    const tblPrXml = '<a:tblPr firstCol="1"><a:tableStyleId>{1}</a:tableStyleId></a:tblPr>';
    const stylePart = { styleId: "{1}", styleDefXml: '<a:tblStyle styleId="{1}" styleName="Own"></a:tblStyle>' };
    const { table, archive } = await edited({ ...restyle, edit: { tblPrXml }, stylePart });
    expect(table.anchor.originalXml).toContain(tblPrXml);
    expect(archive.readText("ppt/tableStyles.xml")).toContain(stylePart.styleDefXml);
  });

  it("defines a custom style once, and draws its border", async () => {
    const { archive, cell } = await edited({ ...restyle, style: STYLE }, { ...newTable, style: STYLE });
    expect(archive.readText("ppt/tableStyles.xml")?.match(/<a:tblStyle /g)).toHaveLength(1);
    expect(cell?.borders?.l?.fill).toMatchObject({ color: "#112233" });
  });
});

it.each([
  [[{ ...newTable, styleName: "zebra" }], "unknown styleName (none/lightGrid/zebraBlue/zebraGray/headerDarkBlue/"],
  [[{ ...newTable, styleName: "none", style: STYLE }], 'op "addTable" accepts either style or styleName.'],
  [[{ ...newTable, style: {} }], "Table style needs header:{fill,text,bold?}."],
  [[mergeRight, { ...setCell(), col: 1 }], ": it is part of the merged cell (0, 0)"],
  [
    [mergeRight, { ...mergeRight, kind: "merge-down" }],
    "merge-down is not possible at (0, 0) — check merge boundaries.",
  ],
  [[{ ...mergeRight, kind: "merge-left" }], 'needs "kind": merge-right/merge-down/split.'],
  [[mergeRight, { op: "tableStructure", target, kind: "delete-row", index: 1 }], "delete-row at index 1 failed"],
  [[{ op: "setTableColWidth", target, col: 5, wEmu: 1 }], "column 5 does not exist"],
  [[{ op: "setTableRowHeight", target, row: 0 }], 'needs "row" and "hEmu".'],
  [[{ op: "setTableCellAnchor", target, row: 0, col: 0, anchor: "center" }], 'needs "anchor": top/middle/bottom.'],
  [[{ op: "setTableStyle", target, style: STYLE, edit: {} }], "accepts style, styleName, or edit."],
  [[{ op: "setTableStyle", target }], 'or "edit": a TableStyleEdit object.'],
  [[{ op: "setTableStyle", target, edit: { tblPrXml: "<a:tblPr/><a:tr/>" } }], "edit.tblPrXml is not valid"],
  [[{ op: "setTableStyle", target, edit: { tblPrXml: "<a:tblPr>" } }], "edit.tblPrXml is not valid"],
  [[{ ...mergeRight, target: { slide: 0, el: "e_3" } }], "it only works on table elements."],
])("refuses a bad table op (%#)", async (ops, message) => {
  expect(await batchRefusal(DECK, ...ops)).toContain(message);
});
