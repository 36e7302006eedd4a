import { describe, expect, it } from "vitest";
import { editSlide, slideAt, tableXml } from "../../../testing/index.ts";
import type { SlideModel } from "../../model/index.ts";
import {
  addTable,
  dressTableColumn,
  editTableCellText,
  editTableStructure,
  editTableStyle,
  mergeTableCells,
  resizeTable,
  setTableCellAnchor,
  setTableColWidth,
  setTableRowHeight,
  type TableMergeEdit,
  type TableStructureEdit,
} from "../index.ts";
import { scaleToSum } from "./sizing.ts";

const TABLE = tableXml(
  [
    ["A", "B", " "],
    ["C", "D", "E"],
  ],
  { box: [1000, 0, 300, 200] },
);

/** The texts of a table: rows are separated by "/", cells by "," and paragraphs by "+". A covered cell is "#". */
function texts({ elements: [table] }: SlideModel): string {
  const rows = table?.type === "table" ? table.rows : [];
  return rows
    .map((cells) =>
      cells.map(({ text, merged }) =>
        merged ? "#" : text?.paragraphs.map(({ runs }) => runs.map((run) => run.text).join("")).join("+"),
      ),
    )
    .join("/");
}

it("adds tables that share one registered style", async () => {
  const spec = { rows: 2, cols: 3, offset: { x: 0, y: 0, cx: 300, cy: 200 } };
  const { slide, reopened, result } = await editSlide("", ({ opened, id }) => {
    addTable(opened, 0, spec);
    const second = addTable(opened, 0, spec)?.elementId === id(1);
    return [second, editTableStyle(slideAt(opened), id(1), { shadingColor: "FF0000" }), addTable(opened, 1, spec)];
  });
  expect(result).toEqual([true, true, null]);
  expect(slide.elements).toMatchObject([{ styleIsCustom: true, colWidths: [100, 100, 100] }, { name: "Table 3" }]);
  expect(slide.elements[1]).toHaveProperty("rows.1.0.fill.color", "#FF0000");
  expect(reopened.archive.readText("ppt/tableStyles.xml")?.match(/<a:tblStyle /g)).toHaveLength(1);
});

it("an empty column gets the fill of another one, even if its cells have no properties", async () => {
  const filled = '<a:tcPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:tcPr>';
  const [first = "", ...others] = tableXml([["A", "", ""]]).split("<a:tcPr/>");
  const { slide } = await editSlide(first + filled + others.join(""), ({ opened, id }) =>
    dressTableColumn(slideAt(opened), id(), 2, 0),
  );
  expect(slide.elements[0]).toMatchObject({ rows: [[{}, {}, { fill: { color: "#FF0000" } }]] });
});

describe("cells", () => {
  const letters = '<a:defRPr sz="4000"/></a:pPr><a:r><a:rPr b="1"';
  const formatted = TABLE.replace('<a:r><a:rPr lang="en-US"/>', `<a:pPr algn="r">${letters}/>`);
  const inherited = (text: string) => `<a:p><a:pPr algn="r">${letters}/><a:t>${text}</a:t></a:r></a:p>`;

  it.each([
    [[{ runs: [{ text: "x<" }] }, { runs: [{ text: "$&" }] }], inherited("x&lt;") + inherited("$&amp;")],
    [[], inherited("")],
    [
      [{ align: "center" as const, runs: [{ text: "x", italic: true }] }],
      `<a:p><a:pPr algn="ctr"><a:defRPr sz="4000"/></a:pPr><a:r><a:rPr i="1" b="1"/><a:t>x</a:t></a:r></a:p>`,
    ],
  ])("writes %j in the old text's format where it has none", async (paragraphs, written) => {
    const { xml } = await editSlide(formatted, ({ slide, id }) => editTableCellText(slide, id(), 0, 0, paragraphs));
    expect(xml).toContain(`<a:lstStyle/>${written}</a:txBody>`);
  });

  it("refuses covered and missing cells", async () => {
    const { result } = await editSlide(TABLE.replace("<a:tc>", '<a:tc vMerge="1">'), ({ slide, id }) =>
      [0, 3].flatMap((col) => [
        editTableCellText(slide, id(), 0, col, []),
        setTableCellAnchor(slide, id(), 0, col, "top"),
      ]),
    );
    expect(result).not.toContain(true);
  });

  it.each(['<a:tcPr anchor="b"/>', ""])("anchors a cell with the properties %j", async (tcPr) => {
    const table = TABLE.replace("<a:tcPr/>", `${tcPr}<a:extLst/>`);
    const { xml } = await editSlide(table, ({ slide, id }) => setTableCellAnchor(slide, id(), 0, 0, "middle"));
    expect(xml).toContain('</a:txBody><a:tcPr anchor="ctr"/><a:extLst/>');
  });
});

describe("rows and columns", () => {
  const restructure = (table: string, edit: TableStructureEdit) =>
    editSlide(table, ({ opened, id }) => editTableStructure(opened, 0, id(), edit));

  it.each<[TableStructureEdit, string, number, number]>([
    [{ kind: "insert-row", index: 0, before: true }, ",,/A,B, /C,D,E", 300, 300],
    [{ kind: "insert-col", index: 0 }, "A,,B, /C,,D,E", 400, 200],
    [{ kind: "delete-row", index: 0 }, "C,D,E", 300, 100],
    [{ kind: "delete-col", index: 2 }, "A,B/C,D", 200, 200],
  ])("%j", async (edit, cells, cx, cy) => {
    const { slide, result, opened } = await restructure(TABLE, edit);
    expect(texts(slide)).toBe(cells);
    expect(slide.elements[0]?.transform.offset).toMatchObject({ cx, cy });
    expect(result?.elementId).toBe(slideAt(opened).elements[0]?.id);
  });

  it.each<[string, TableStructureEdit]>([
    [TABLE.replace("<a:tc>", '<a:tc gridSpan="1">'), { kind: "insert-row", index: 1 }],
    [TABLE, { kind: "insert-col", index: 3 }],
    [tableXml([["A"]]), { kind: "delete-row", index: 0 }],
    [tableXml([["A"]]), { kind: "delete-col", index: 0 }],
  ])("refusal %#", async (table, edit) => {
    expect((await restructure(table, edit)).result).toBeNull();
  });

  it("makes all columns narrower if a new one would be outside the page", async () => {
    const table = tableXml([["A", "B"]], { box: [12_192_000 - 310, 0, 300, 100] });
    const { slide } = await restructure(table, { kind: "insert-col", index: 1 });
    expect(slide.elements[0]).toMatchObject({ colWidths: [100, 100, 100], transform: { offset: { cx: 300 } } });
  });

  it("shares a height that is only stored in the last row among all", async () => {
    const heights = ["0", "0", "300"];
    const table = tableXml([["A"], ["B"], ["C"]], { box: [0, 0, 300, 300] });
    const stretched = table.replace(/(<a:tr h=")\d+/g, (_, start) => start + heights.shift());
    const { slide } = await restructure(stretched, { kind: "insert-row", index: 2 });
    const rowHeights = [100, 100, 100, 100];
    expect(slide.elements[0]).toMatchObject({ rowHeights, transform: { offset: { cy: 400 } } });
  });

  it("the text of a new row has the formats of the row beside it", async () => {
    const [properties, look] = ['<a:pPr algn="ctr"/>', '<a:rPr lang="zh-CN" sz="1200" b="1"/>'];
    const cell = tableXml([["A"]]).replace(/<a:p>.*<\/a:p>/s, `<a:p>${properties}<a:r>${look}<a:t>A</a:t></a:r></a:p>`);
    const { xml } = await restructure(cell, { kind: "insert-row", index: 0 });
    expect(xml.split("<a:tr")[2]).toContain(`<a:p>${properties}<a:r>${look}<a:t></a:t></a:r>`);
  });

  it.each<[string, TableStructureEdit]>([
    ["above a total", { kind: "insert-row", index: 3, before: true }],
    ["below a header", { kind: "insert-row", index: 0 }],
  ])("a new row %s has the formats of ordinary rows", async (_, edit) => {
    const looks = ["1", "0", "0", "1"];
    const table = tableXml([["Item"], ["Rent"], ["Power"], ["Total"]]);
    const { xml } = await restructure(
      table.replace(/<a:rPr lang="en-US"\/>/g, () => `<a:rPr b="${looks.shift()}"/>`),
      edit,
    );
    expect(xml).toContain('<a:rPr b="0"/><a:t></a:t>');
  });

  it("continues stripes that are made of the cells' own fills", async () => {
    const fills = ["111111", "EEEEEE", "FFFFFF", "EEEEEE"];
    const left = [...fills];
    const striped = tableXml(fills.map((_, row) => [`row ${row}`])).replace(
      /<a:tcPr\/>/g,
      () =>
        `<a:tcPr><a:lnB w="1"><a:solidFill><a:srgbClr val="${left.length}00000"/></a:solidFill></a:lnB><a:solidFill><a:srgbClr val="${left.shift()}"/></a:solidFill></a:tcPr>`,
    );
    const fillsAfter = async (kind: TableStructureEdit["kind"], rows: readonly number[]) => {
      const { slide } = await editSlide(striped, ({ opened, id }) =>
        rows.map((index) => editTableStructure(opened, 0, id(), { kind, index })),
      );
      const [table] = slide.elements;
      return table?.type === "table" ? table.rows.map(([cell]) => cell?.fill) : [];
    };
    const shown = (colors: readonly string[]) => colors.map((color) => ({ color: `#${color}` }));
    const longer = [...fills, "FFFFFF", "EEEEEE"];
    expect(await fillsAfter("insert-row", [3, 4])).toMatchObject(shown(longer));
    expect(await fillsAfter("insert-row", [1])).toMatchObject(shown(longer.slice(0, 5)));
    expect(await fillsAfter("delete-row", [1])).toMatchObject(shown(fills.slice(0, 3)));
  });

  it("a copied column gets a new id", async () => {
    const column =
      '<a:gridCol w="100"><a:extLst><a:ext uri="u"><a16:colId xmlns:a16="n" val="1"/></a:ext></a:extLst></a:gridCol>';
    const { xml } = await restructure(TABLE.replace('<a:gridCol w="100"/>', column), { kind: "insert-col", index: 0 });
    expect(xml).toContain(column + column.replace('val="1"', 'val="2"'));
  });
});

describe("merges", () => {
  it.each<[TableMergeEdit["kind"][], boolean, string]>([
    [["merge-right", "merge-right"], true, "A+B,#,#/C,D,E"],
    [["merge-down"], true, "A+C,B, /#,D,E"],
    [["merge-right", "split"], true, "A+B,, /C,D,E"],
    [["merge-right", "merge-down"], false, "A+B,#, /C,D,E"],
    [["merge-down", "merge-down"], false, "A+C,B, /#,D,E"],
    [["split"], false, "A,B, /C,D,E"],
  ])("%j", async (kinds, accepted, cells) => {
    const { slide, result } = await editSlide(TABLE, ({ opened, id }) =>
      kinds.map((kind) => mergeTableCells(opened, 0, id(), { kind, row: 0, col: 0 })),
    );
    expect([result.at(-1) !== null, texts(slide)]).toEqual([accepted, cells]);
  });

  it("splits a block whose covered cells carry spans too", async () => {
    const tags = [
      'gridSpan="2" rowSpan="2"',
      'rowSpan="2" hMerge="1"',
      'gridSpan="2" vMerge="1"',
      'hMerge="1" vMerge="1"',
    ];
    const plain = tableXml([
      ["A", "B"],
      ["C", "D"],
    ]);
    const block = plain.replaceAll("<a:tc>", () => `<a:tc ${tags.shift()}>`);
    const { xml } = await editSlide(block, ({ opened, id }) =>
      mergeTableCells(opened, 0, id(), { kind: "split", row: 0, col: 0 }),
    );
    expect(xml).toContain(plain);
  });

  it("a merged cell keeps the text of the second cell if the first one has no text body", async () => {
    const table = TABLE.replace(/<a:txBody>.*?<\/a:txBody>/, "");
    const { slide } = await editSlide(table, ({ opened, id }) =>
      mergeTableCells(opened, 0, id(), { kind: "merge-right", row: 0, col: 0 }),
    );
    expect(texts(slide)).toBe("+B,#, /C,D,E");
  });
});

describe("sizes", () => {
  it("the frame grows with its columns and rows, and to the left in a right-to-left table", async () => {
    const { slide, opened, result } = await editSlide(
      TABLE.replace("<a:tblPr/>", '<a:tblPr rtl="1"/>'),
      ({ slide, id }) => [
        resizeTable(slide, id(), 601, 0),
        setTableColWidth(slide, id(), 1, 300),
        setTableRowHeight(slide, id(), 1, 49.5),
        setTableColWidth(slide, id(), 3, 1),
        setTableRowHeight(slide, id(), -1, 1),
      ],
    );
    expect(result).toEqual([true, true, true, false, false]);
    const sized = {
      colWidths: [200, 300, 201],
      rowHeights: [1, 50],
      transform: { offset: { x: 900, cx: 701, cy: 51 } },
    };
    for (const { elements } of [slide, slideAt(opened)]) expect(elements).toMatchObject([sized]);
  });

  it.each([
    [[1, 1, 1], 10, [3, 3, 4]],
    [[5, 5], 3, [2, 1]],
    [[10, 1, 1], 3, [3, 1, 1]],
    [[0, 0], 5, [0, 0]],
  ])("scales %j to %d", (values, target, scaled) => {
    expect(scaleToSum(values, target)).toEqual(scaled);
  });
});
