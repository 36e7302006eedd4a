import { describe, expect, it } from "vitest";
import { buildDeck, corpusDecks, solidFillXml, tableXml } from "../../../testing/index.ts";
import {
  compileTableStyle,
  ensureTableStyleXml,
  materializeSlide,
  NEUTRAL_TABLE_STYLE,
  type OpenedPptx,
  openPptx,
  patchTableStyleXml,
  TABLE_STYLE_PRESETS,
  type TableElement,
  type TableStyleEdit,
} from "../../index.ts";

const header = { fill: "#aabbcc", text: "#FFFFFF" };
const RED = solidFillXml("FF0000");
const BLUE = solidFillXml("0000FF");
const tableOf = (cell: string) => `<a:tbl><a:tr h="1"><a:tc>${cell}</a:tc></a:tr></a:tbl>`;
const edges = (width: number, fill: string) =>
  ["L", "R", "T", "B"].map((side) => `<a:ln${side} w="${width}">${fill}</a:ln${side}>`).join("");

function restyled(opened: OpenedPptx, slideIndex: number, index: number, edit: TableStyleEdit): TableElement {
  const slide = opened.deck.slides[slideIndex]!;
  const { anchor } = slide.elements[index]!;
  anchor.originalXml = patchTableStyleXml(anchor.originalXml, edit);
  slide.structureDirty = true;
  return materializeSlide(opened, slideIndex)!.elements[index] as TableElement;
}

describe("compileTableStyle", () => {
  it.each([
    [{}, "Table style needs header:{fill,text,bold?}."],
    [{ header: {}, body: { text: null } }, "style.body.text: expected #RRGGBB."],
    [{ header, body: null }, "style.body"],
    [{ header, border: null }, "style.border"],
    [{ header, border: { color: "#000000", mode: "all", width: 0 } }, "needs a valid mode and positive width."],
    [{ header: { bold: 1 } }, "style.header.bold: expected boolean."],
    [{ header, band: "AABBCC" }, "style.band: expected #RRGGBB."],
    [{ header, totalRow: true }, "style.totalRow: expected {fill,text,bold?}."],
  ])("refuses %j", (spec, message) => {
    expect(() => compileTableStyle(spec)).toThrow(message);
  });

  it("equal styles have the same id", () => {
    const border = { color: "#000000", mode: "outer" };
    const style = compileTableStyle({ header, border });
    const respelled = { border: { ...border, width: 9525 }, firstCol: false, header: { ...header, fill: "#AABBCC" } };
    expect(compileTableStyle(respelled)).toEqual(style);
    expect(compileTableStyle({ header: { ...header, bold: false }, border }).styleId).not.toBe(style.styleId);
    expect(style.border).toEqual({ color: "#000000", widthEmu: 9525, mode: "outer" });
  });

  it("a table is drawn with the requested style", async () => {
    const totalRow = { fill: "#010101", text: "#020202" };
    const { styleId, styleDefXml, tblPrXml } = compileTableStyle({ header, band: "#EEEEEE", totalRow });
    const parts = { "ppt/tableStyles.xml": ensureTableStyleXml(null, styleId!, styleDefXml!) };
    const opened = await openPptx(buildDeck({ slides: [tableXml([["a"], ["b"], ["c"], ["d"]])], parts }));
    const fills = restyled(opened, 0, 0, { tblPrXml }).rows.map(([cell]) => cell?.fill);
    expect(fills).toEqual(["#AABBCC", "#EEEEEE", "#FFFFFF", "#010101"].map((color) => ({ type: "solid", color })));
  });

  it.each([null, "", '<a:tblStyleLst def="x"/>', '<tblStyleLst><tblStyle styleId="kept"/></tblStyleLst>'])(
    "adds a definition to the part %j once",
    (part) => {
      const { styleId, styleDefXml } = compileTableStyle(NEUTRAL_TABLE_STYLE);
      const added = ensureTableStyleXml(part, styleId!, styleDefXml!);
      expect(added).toMatch(/<a:insideH>.*<\/a:tblStyle><\/(a:)?tblStyleLst>$/);
      expect(added.includes("kept")).toBe(part?.includes("kept") ?? false);
      expect(ensureTableStyleXml(added, styleId!, "<other/>")).toBe(added);
    },
  );
});

describe("the presets", () => {
  const painted = async (table: string, styles: string, edit: TableStyleEdit) =>
    restyled(await openPptx(buildDeck({ slides: [table], parts: { "ppt/tableStyles.xml": styles } })), 0, 0, edit);
  const column = tableXml([["a"], ["b"], ["c"]]);

  it.each([
    ["none", "- - -"],
    ["lightGrid", "- - -"],
    ["zebraBlue", "#4472C4 #D6E4F0 #FFFFFF"],
    ["zebraGray", "#595959 #EDEDED #FFFFFF"],
    ["headerDarkBlue", "#1F3864 #FFFFFF #FFFFFF"],
    ["headerOrange", "#ED7D31 #FFFFFF #FFFFFF"],
    ["noBorder", "- #F2F2F2 -"],
    ["fullBorder", "- - -"],
  ])("the preset %s fills the rows %s", async (name, expected) => {
    const { styleId = "", styleDefXml = "", tblPrXml } = TABLE_STYLE_PRESETS.get(name)!;
    const { rows } = await painted(column, ensureTableStyleXml(null, styleId, styleDefXml), { tblPrXml });
    expect(rows.map(([cell]) => (cell?.fill?.type === "solid" ? cell.fill.color : "-")).join(" ")).toBe(expected);
  });

  it("and custom styles don't change the built-in styles of other tables", async () => {
    const edit = {
      tblPrXml: "<a:tblPr><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr>",
    };
    const fillWith = async (styles: string) => (await painted(column, styles, edit)).rows[0]?.[0]?.fill;
    const styles = [compileTableStyle({ header }), ...TABLE_STYLE_PRESETS.values()].reduce(
      (part, { styleId = "", styleDefXml = "" }) => ensureTableStyleXml(part, styleId, styleDefXml),
      "",
    );
    expect(await fillWith(styles)).toEqual({ ...(await fillWith("")), type: "solid" });
  });
});

describe("patchTableStyleXml", () => {
  it.each<[string, TableStyleEdit, string]>([
    ['<a:tblPr firstRow="1" rtl="1"><x/></a:tblPr>', { firstRow: false }, '<a:tblPr rtl="1"><x/></a:tblPr>'],
    ["<a:tblPr firstRow='0' rtl='1'/>", { firstRow: true }, `<a:tblPr rtl='1' firstRow="1"></a:tblPr>`],
    ['<a:tblPr rtl="1"/>', { tblPrXml: "<a:tblPr>$&</a:tblPr>", firstRow: true }, '<a:tblPr rtl="1">$&</a:tblPr>'],
    ["", { tblPrXml: "<a:tblPr/>" }, "<a:tblPr/>"],
    ["", { bandRow: true }, ""],
  ])("turns the table properties %j by %j into %j", (before, edit, after) => {
    expect(patchTableStyleXml(`<a:tbl>${before}<a:tr/></a:tbl>`, edit)).toBe(`<a:tbl>${after}<a:tr/></a:tbl>`);
  });

  it.each<[string, TableStyleEdit, string]>([
    [
      `<a:tcPr marL="1"><x/><a:extLst/>${BLUE}</a:tcPr>`,
      { shadingColor: "#ff0000" },
      `<a:tcPr marL="1">${RED}<a:extLst/><x/></a:tcPr>`,
    ],
    [`<a:tcPr>${BLUE}</a:tcPr>`, { shadingColor: null }, "<a:tcPr></a:tcPr>"],
    ["<a:txBody/><a:extLst/>", { shadingColor: "none" }, "<a:txBody/><a:tcPr><a:noFill/></a:tcPr><a:extLst/>"],
    [
      `<a:tcPr><a:lnTlToBr/><a:cell3D/>${BLUE}</a:tcPr>`,
      { clearDirectFormatting: true },
      "<a:tcPr><a:cell3D/></a:tcPr>",
    ],
    [
      "<a:tcPr><a:lnTlToBr/><a:lnL/></a:tcPr>",
      { borderPreset: "none" },
      `<a:tcPr>${edges(0, "<a:noFill/>")}<a:lnTlToBr/></a:tcPr>`,
    ],
    ["<a:tcPr/>", { borderPreset: "outer", borderColor: "FF0000" }, `<a:tcPr>${edges(12700, RED)}</a:tcPr>`],
    ["<a:tcPr><a:lnL/></a:tcPr>", { borderWidthEmu: -1 }, '<a:tcPr><a:lnL w="0"></a:lnL></a:tcPr>'],
    [
      "<a:tcPr/>",
      { borderPreset: "all", borderColor: "FF0000", borderWidthEmu: 1e21 },
      `<a:tcPr>${edges(20116800, RED)}</a:tcPr>`,
    ],
    ["<a:tcPr><a:lnL/></a:tcPr>", { borderPreset: "all" }, "<a:tcPr></a:tcPr>"],
    [
      `<a:tcPr><a:lnL w="1" cap="flat">${BLUE}<a:round/></a:lnL><a:lnB/></a:tcPr>`,
      { borderWidthEmu: 9524.5, borderColor: "#FF0000" },
      `<a:tcPr><a:lnL cap="flat" w="9525">${RED}<a:round/></a:lnL><a:lnB w="9525">${RED}</a:lnB></a:tcPr>`,
    ],
    [
      `<a:r><a:rPr><a:ln>${BLUE}</a:ln>${BLUE}<a:uFill>${BLUE}</a:uFill></a:rPr></a:r><a:br><a:rPr/></a:br>`,
      { textColor: "#FF0000" },
      `<a:r><a:rPr><a:ln>${BLUE}</a:ln>${RED}<a:uFill>${BLUE}</a:uFill></a:rPr></a:r><a:br><a:rPr/></a:br>`,
    ],
    [
      '<a:fld id="1"><a:t>$1</a:t></a:fld><a:endParaRPr b="1" lang="a/>"/>',
      { bold: false },
      '<a:fld id="1"><a:rPr b="0"></a:rPr><a:t>$1</a:t></a:fld><a:endParaRPr lang="a/>" b="0"></a:endParaRPr>',
    ],
    ["<a:tcPr/>", { shadingColor: "none", cells: [{ row: 5, col: 0 }] }, "<a:tcPr/>"],
    ["<a:tcPr/>", { borderPreset: "outer", borderColor: "FF0000", cells: [] }, "<a:tcPr/>"],
  ])("changes the cell %s by %j into %s, and nothing else when repeated", (before, edit, after) => {
    expect(patchTableStyleXml(tableOf(before), edit)).toBe(tableOf(after));
    expect(patchTableStyleXml(tableOf(after), edit)).toBe(tableOf(after));
  });

  it.each([
    { shadingColor: '"/><x' },
    { textColor: "#FF000080" },
    { borderPreset: "all", borderColor: "red" } as const,
  ])("refuses %j", (edit) => {
    expect(() => patchTableStyleXml(tableOf("<a:tcPr/>"), edit)).toThrow("#RRGGBB");
  });

  const merges = ['gridSpan="3"', 'hMerge="1"', 'hMerge="1"', "", 'gridSpan="2" rowSpan="2"', 'hMerge="1"'];
  const inRow1 = (...cols: number[]) => cols.map((col) => ({ row: 1, col }));
  it.each([
    [undefined, [], "lt t rt l  r bl b br"],
    [inRow1(0, 1), [], "   blt brt    "],
    [undefined, [...merges, "", 'vMerge="1"', 'hMerge="1" vMerge="1"'], "lrt t rt l br r bl b br"],
    [inRow1(1), merges, "    blrt    "],
  ])("draws an outer border around %j with the merges %j", async (cells, attributes, expected) => {
    const pending = [...attributes];
    const table = tableXml(Array(3).fill(["a", "b", "c"])).replace(/<a:tc>/g, () => `<a:tc ${pending.shift() ?? ""}>`);
    const opened = await openPptx(buildDeck({ slides: [table] }));
    const { rows } = restyled(opened, 0, 0, { borderPreset: "outer", borderColor: "#FF0000", cells });
    const sides = rows.flat().map(({ borders = {} }) => Object.keys(borders).sort().join(""));
    expect(sides.join(" ")).toBe(expected);
  });

  it.skipIf(corpusDecks().length === 0)("changes nothing else in real tables", { timeout: 120_000 }, async () => {
    const edit: TableStyleEdit = {
      tblPrXml: TABLE_STYLE_PRESETS.get("zebraBlue")!.tblPrXml,
      clearDirectFormatting: true,
      shadingColor: "#123456",
      textColor: "#654321",
      bold: true,
      borderPreset: "outer",
      borderColor: "#FF0000",
    };
    const rest = (xml: string) => xml.replace(/<(a:(?:tblPr|tcPr|rPr|endParaRPr))\b[^>]*?(?:\/>|>.*?<\/\1>)/gs, "");
    for (const { name, bytes } of corpusDecks()) {
      const opened = await openPptx(bytes).catch(() => undefined);
      opened?.deck.slides.forEach((slide, slideIndex) => {
        const index = slide.elements.findIndex((element) => element.type === "table");
        if (index < 0) return;
        const { anchor, rows } = restyled(opened, slideIndex, index, edit);
        expect(rest(opened.archive.readText(slide.path)!), name).toBe(rest(slide.originalXml));
        expect(patchTableStyleXml(anchor.originalXml, edit), name).toBe(anchor.originalXml);
        for (const cell of rows.flat().filter(({ merged }) => !merged)) {
          expect(cell.fill, name).toEqual({ type: "solid", color: "#123456" });
          const runs = cell.text?.paragraphs.flatMap((paragraph) => paragraph.runs) ?? [];
          for (const run of runs.filter(({ text, hyperlinkRId }) => text.trim() && !hyperlinkRId))
            expect(run, name).toMatchObject({ bold: true, color: "#654321" });
        }
      });
    }
  });
});
