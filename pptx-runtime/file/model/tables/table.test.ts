import { describe, expect, test } from "vitest";
import { buildDeck, paragraphsXml, solidFillXml, tableXml } from "../../../testing/index.ts";
import { line, openPptx, solid, type TableElement, tableRowGridCols } from "../../index.ts";

const MEDIUM = "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}";

interface TableParts {
  styleId?: string;
  flags?: string;
  /** The cells of each row of a grid three columns wide. */
  rows?: string[];
  /** The `a:tblStyle` elements of the deck. */
  styles?: string;
  /** The fill of the table itself. */
  ground?: string;
  /** Whether the slide has light text on a dark background. */
  isDark?: boolean;
}

function cell(attributes = "", tcPr = "<a:tcPr/>"): string {
  return `<a:tc ${attributes}><a:txBody><a:bodyPr anchor="t" lIns="1"/>${paragraphsXml("x")}</a:txBody>${tcPr}</a:tc>`;
}

async function readTable(parts: TableParts): Promise<TableElement> {
  const { styleId = MEDIUM, flags = "", rows = Array(4).fill(cell().repeat(3)), styles = "", ground = "" } = parts;
  const tbl =
    `<a:tbl><a:tblPr ${flags}>${ground}<a:tableStyleId>${styleId}</a:tableStyleId></a:tblPr>` +
    `<a:tblGrid>${'<a:gridCol w="10"/>'.repeat(3)}</a:tblGrid>${rows.map((row) => `<a:tr>${row}</a:tr>`).join("")}</a:tbl>`;
  const shapes = tableXml([["x"]]).replace(/<a:tbl>.*<\/a:tbl>/, () => tbl);
  const after = parts.isDark ? '<p:clrMapOvr><a:overrideClrMapping bg1="dk1" tx1="lt1"/></p:clrMapOvr>' : "";
  const file = buildDeck({
    slides: [{ shapes, after }],
    parts: { "ppt/tableStyles.xml": `<a:tblStyleLst def="${MEDIUM}">${styles}</a:tblStyleLst>` },
  });
  const table = (await openPptx(file)).deck.slides[0]?.elements[0];
  if (table?.type !== "table") throw new Error("expected a table");
  return table;
}

const fills = ({ rows }: TableElement) =>
  rows.map((row) => row.map(({ fill }) => (fill?.type === "solid" ? fill.color : "-")).join(" "));

describe("cells", () => {
  test("a merged cell is read in the same way with and without the cells that it covers", async () => {
    const rows = [cell('gridSpan="2" rowSpan="1"') + cell('hMerge="1"') + cell(), cell('gridSpan="2"') + cell(), ""];
    const table = await readTable({ flags: 'lastCol="1"', rows });
    expect(table).toMatchObject({ colWidths: [10, 10, 10], rowHeights: [0, 0, 0], styleIsCustom: false });
    expect(table.rows[0]).toMatchObject([{ gridSpan: 2 }, { merged: true }, {}]);
    expect(table.rows[0]?.[0]).not.toHaveProperty("rowSpan");
    expect(fills(table)).toEqual(["#E9EBF5 #E9EBF5 #4472C4", "#E9EBF5 #4472C4", ""]);
  });

  test("a cell's own formats have priority over the style", async () => {
    const own = `<a:tcPr anchor="just" vert="vert270" marL="5"><a:lnL/><a:lnR w="7">${solidFillXml("FF0000")}</a:lnR><a:lnB><a:noFill/></a:lnB><a:noFill/></a:tcPr>`;
    const table = await readTable({
      flags: 'firstRow="1"',
      rows: [cell("", own).replace('lang="en-US"', 'b="0"') + cell()],
    });
    const [stated, styled] = table.rows[0]!;
    expect(stated).not.toHaveProperty("fill");
    expect(stated?.borders).toEqual({ l: line("#FFFFFF"), r: line("#FF0000", 7), t: line("#FFFFFF") });
    expect(stated?.text).toMatchObject({ anchor: "top", vert: "vert270", insets: { l: 5 } });
    expect(stated?.text?.paragraphs[0]?.runs[0]?.bold).toBeFalsy();
    expect(styled?.text).toMatchObject({
      anchor: "top",
      insets: { l: 91440, t: 45720, r: 91440, b: 45720 },
      paragraphs: [{ runs: [{ bold: true, color: "#FFFFFF" }] }],
    });
  });
});

describe("built-in styles", () => {
  test("formats of rows have priority over those of columns, and these over bands", async () => {
    const table = await readTable({
      styleId: "{125E5076-3810-47DD-B79F-674D7AD40C01}",
      flags: 'firstRow="1" lastRow="1" firstCol="1" bandRow="1"',
    });
    expect(fills(table)).toEqual([
      "#000000 #000000 #000000",
      "#34599C #2A4981 #2A4981",
      "#34599C #1C335D #1C335D",
      "#1C335D #1C335D #1C335D",
    ]);
  });

  test.each([
    ["{3C2FFA5D-87B4-456A-9821-1D502468CF0F}", "#4472C4", "#B4C7E7", "lrtb rb"],
    ["{D113A9D2-9D6B-4929-AA2D-F23B5EE8CBE7}", "#4472C4", "#698ED0", "ltb "],
    ["{5940675A-B579-460E-94D1-54222C63F5DA}", "-", "-", "lrtb rb"],
    ["{3B4B98B0-60AC-42C2-AFA5-B58CD77FA1E5}", "-", "#DAE3F3", "tb "],
    ["{793D81CF-94F2-401A-BA57-92F5A7B2D0C5}", "#000000", "#E7E7E7", "ltb b"],
    ["{0660B408-B3CF-4A94-85FC-2B1E0A45F4A2}", "#ED7D31", "#CFD5EA", " "],
    ["{2D5ABB26-0587-4C30-8999-92F81FD0307D}", "-", "-", " "],
  ])("%s has the header %s and the band %s", async (styleId, header, band, sides) => {
    const table = await readTable({ styleId, flags: 'firstRow="1" bandRow="1"' });
    expect(fills(table).slice(0, 2)).toEqual([header, band].map((color) => `${color} ${color} ${color}`));
    const sidesAt = (i: number) => Object.keys(table.rows[i]?.[i]?.borders ?? {}).join("");
    expect(`${sidesAt(0)} ${sidesAt(1)}`).toBe(sides);
  });
});

test.each([
  ["no style", "", "#FFFFFF", "-"],
  ["an unknown style", "{0}", "#FFFFFF", "-"],
  ["the plain style", "{2D5ABB26-0587-4C30-8999-92F81FD0307C}", "#FFFFFF", "-"],
  ["a light style", "{9D7B26C5-4107-4FEC-AEDC-1716B250A1EF}", "#FFFFFF", "#333333"],
  ["a style with a ground of its own", "{073A0DAA-6AF3-43AB-8588-CEC1D06C72B9}", "#000000", "#CBCBCB"],
])("on a dark slide, the text of a table with %s can be read", async (_, styleId, color, band) => {
  const table = await readTable({ styleId, flags: 'bandRow="1"', isDark: true });
  expect(table.rows[0]?.[0]?.text?.paragraphs).toMatchObject([{ runs: [{ color }] }]);
  expect(fills(table)[0]).toBe(`${band} ${band} ${band}`);
});

test.each([
  ["the plain style", "{2D5ABB26-0587-4C30-8999-92F81FD0307C}", false],
  ["a themed style", "{3C2FFA5D-87B4-456A-9821-1D502468CF0F}", true],
])("the first column in %s", async (_, styleId, bold) => {
  const table = await readTable({ styleId, flags: 'firstCol="1"' });
  expect(table.rows[0]?.[0]?.text?.paragraphs[0]?.runs[0]?.bold).toBe(bold);
});

test("a table's own background has priority over the style's", async () => {
  const styles = `<a:tblStyle styleId="{1}"><a:tblBg><a:fill>${solidFillXml("FF0000")}</a:fill></a:tblBg></a:tblStyle>`;
  const ground = (fill: string) => readTable({ styleId: "{1}", styles, ground: fill });
  expect(await ground("")).toMatchObject({ bgFill: solid("#FF0000") });
  expect(await ground(solidFillXml("00FF00"))).toMatchObject({ bgFill: solid("#00FF00") });
  expect(await ground("<a:noFill/>")).not.toHaveProperty("bgFill");
});

test.each([
  ["built-in", "{6E25E649-3F16-4E02-A733-19D2CDBF48F0}", ""],
  [
    "own",
    "{1}",
    '<a:tblStyle styleId="{1}"><a:lastCol><a:tcTxStyle><a:schemeClr val="lt1"/></a:tcTxStyle></a:lastCol>' +
      '<a:seCell><a:tcTxStyle><a:schemeClr val="dk1"/></a:tcTxStyle></a:seCell></a:tblStyle>',
  ],
])("a style's corner that is %s has priority over its row and its column", async (_, styleId, styles) => {
  const table = await readTable({ styleId, flags: 'lastRow="1" lastCol="1"', styles });
  const colors = table.rows.map((row) => row[2]?.text?.paragraphs[0]?.runs[0]?.color);
  expect(colors).toEqual(["#FFFFFF", "#FFFFFF", "#FFFFFF", "#000000"]);
});

describe("a deck's own styles", () => {
  const fill = (rgb: string) => `<a:fill>${solidFillXml(rgb)}</a:fill>`;
  const edges =
    '<a:left><a:lnRef idx="3"><a:schemeClr val="accent2"/></a:lnRef></a:left>' +
    `<a:top><a:ln><a:noFill/>${solidFillXml("FF0000")}</a:ln></a:top><a:insideH><a:ln w="0" cmpd="dbl">${solidFillXml("00FF00")}<a:prstDash val="dash"/></a:ln></a:insideH>`;
  const styles =
    '<a:tblStyle styleId="{OWN}"><a:tblBg><a:fillRef idx="1001"><a:prstClr val="black"/></a:fillRef></a:tblBg>' +
    `<a:wholeTbl><a:tcTxStyle b="on"><a:schemeClr val="accent1"/></a:tcTxStyle><a:tcStyle><a:tcBdr>${edges}</a:tcBdr></a:tcStyle></a:wholeTbl>` +
    `<a:band2V><a:tcStyle>${fill("222222")}</a:tcStyle></a:band2V></a:tblStyle>`;

  test("give fills, borders, text and a background", async () => {
    const table = await readTable({ styleId: "{OWN}", flags: 'bandCol="1" rtl="true"', styles });
    expect(table).toMatchObject({ styleIsCustom: true, rtl: true, bgFill: solid("#000000") });
    expect(fills(table)[0]).toBe("- #222222 -");
    expect(table.rows[0]?.[0]?.borders).toEqual({
      l: line("#ED7D31", 19050),
      b: { ...line("#00FF00"), dash: "dash", compound: "dbl" },
    });
    expect(table.rows[0]?.[0]?.text?.paragraphs).toMatchObject([{ runs: [{ bold: true, color: "#4472C4" }] }]);
  });

  test("don't replace the built-in ones", async () => {
    expect(fills(await readTable({ styles }))[0]).toBe("#E9EBF5 #E9EBF5 #E9EBF5");
  });
});

test("a deck's own style can use the theme's fills, and draw lines between rows", async () => {
  const accent = '<a:schemeClr val="accent1"/>';
  const rule = (side: string) => `<a:${side}><a:ln w="7">${solidFillXml("FF0000")}</a:ln></a:${side}>`;
  const part = (name: string, content: string) => `<a:${name}><a:tcStyle>${content}</a:tcStyle></a:${name}>`;
  const parts = [
    part("wholeTbl", `<a:tcBdr>${rule("insideV")}</a:tcBdr>`),
    part("band1H", `<a:tcBdr>${rule("top")}${rule("bottom")}</a:tcBdr>`),
    part(
      "firstRow",
      `<a:tcBdr><a:insideV><a:ln><a:noFill/></a:ln></a:insideV></a:tcBdr><a:fillRef idx="1">${accent}</a:fillRef>`,
    ),
  ];
  const styles = `<a:tblStyle styleId="{1}">${parts.join("")}</a:tblStyle>`;
  const table = await readTable({ styleId: "{1}", flags: 'firstRow="1" bandRow="1"', styles });
  expect(fills(table).slice(0, 2)).toEqual(["#4472C4 #4472C4 #4472C4", "- - -"]);
  expect(table.rows.map(([first]) => Object.keys(first?.borders ?? {}).join(""))).toEqual(["", "rtb", "r", "rtb"]);
});

test("finding the columns of a row takes linear time, even if cells have huge spans", () => {
  let looks = 0;
  const cells = new Proxy(Array(500).fill({ gridSpan: 1e9 }), {
    get(target, key) {
      looks++;
      return Reflect.get(target, key);
    },
  });
  expect(tableRowGridCols(cells)[2]).toBe(2e9);
  expect(looks).toBeLessThan(5000);
});
