import { createCanvas } from "@napi-rs/canvas";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { budgetWorkbook } from "../../renderer/previews/workbook/testing/budget.ts";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { printableHtml, workbookExportPdfRequestSchema } from "../../shared/workbook/index.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

/** Opens a page with the print version of the first sheet. */
async function openPrinted(bytes: Uint8Array) {
  const sent: unknown[] = [];
  const exportPdf = (request: unknown) => {
    sent.push(request);
    return { canceled: true };
  };
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes,
    name: "printed.xlsx",
    answers: { exportPdf },
  });
  await untilOpen();
  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => sent.length).toBe(1);
  expect(problems).toEqual([]);
  const request = workbookExportPdfRequestSchema.parse(sent[0]);
  await page.setContent(request.html);
  return { page, request, close };
}

test("charts and shapes are printed on the pages of their cells, and the exported PDF can be opened", async () => {
  const sent: unknown[] = [];
  const exportPdf = (request: unknown) => {
    sent.push(request);
    return { canceled: false, path: "/out/预算.pdf" };
  };
  const opened: unknown[] = [];
  const openExportedPdf = (path: unknown) => opened.push(path) > 0;
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes: budgetWorkbook(),
    name: "预算.xlsx",
    answers: { exportPdf, openExportedPdf },
  });
  await untilOpen();
  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => sent.length).toBe(1);
  const { html } = workbookExportPdfRequestSchema.parse(sent[0]);
  const pages = html.split("<table").slice(1);
  expect(pages.map((each) => [each.includes("108.00%"), each.includes("预算与实际")])).toEqual([
    [true, false],
    [false, true],
  ]);
  await page.getByRole("button", { name: "打开", exact: true }).click();
  await expect.poll(() => opened).toEqual(["/out/预算.pdf"]);
  expect(problems).toEqual([]);
  await close();
});

test("a failed PDF export is reported in plain words", async () => {
  const exportPdf = () => Promise.reject(new Error("NO_SESSION: the workbook is not open in this view"));
  const { page, untilOpen, close } = await openWorkbookPage({
    bytes: budgetWorkbook(),
    name: "预算.xlsx",
    answers: { exportPdf },
  });
  await untilOpen();
  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => page.getByTestId("status").textContent()).toMatch(/^操作没有完成，请再试一次/);
  await close();
});

test("before printing too many cells, people get to the page setup, where an empty number of pages means automatic", async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row><row r="1001"><c r="CV1001"><v>2</v></c></row>';
  const sent: unknown[] = [];
  const exportPdf = (request: unknown) => {
    sent.push(request);
    return { canceled: true };
  };
  const { page, untilOpen, problems, save, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "large.xlsx",
    answers: { exportPdf },
  });
  await untilOpen();
  const print = async () => {
    await page.getByRole("button", { name: "文件" }).first().click();
    await page.getByText("导出为 PDF…").click();
  };
  await print();
  await page.getByRole("alertdialog").getByRole("button", { name: "页面设置" }).click();
  const setup = page.getByRole("dialog", { name: "页面设置" });
  await setup.getByLabel("调整为指定页数").click();
  await setup.getByLabel("页高").fill("");
  await setup.getByLabel("打印区域").fill("A1:B9");
  await setup.getByRole("button", { name: "确定" }).click();
  await print();
  await expect.poll(() => sent.length).toBe(1);
  const [sheet] = (await save()).file.sheets;
  expect(sheet?.pageSetup).toMatchObject({ fitToPage: true, fitToWidth: 1, fitToHeight: 0, printArea: "A1:B9" });
  expect(problems).toEqual([]);
  await close();
});

test("merged cells continue on the next page, and show their text only once", async () => {
  const row = (at: number) => `<row r="${at}"><c r="A${at}"/><c r="B${at}"><v>${at}</v></c></row>`;
  const group = '<c r="A41" t="str"><v>East</v></c>';
  const rows = Array.from({ length: 80 }, (_, at) => row(at + 1))
    .join("")
    .replace('<c r="A41"/>', group);
  const after = '<mergeCells count="1"><mergeCell ref="A41:A80"/></mergeCells>';
  const { page, request, close } = await openPrinted(smallWorkbook([{ rows, after }]));
  const parts = await page
    .locator("td[rowspan]")
    .evaluateAll((cells) => cells.map((cell) => Number(cell.getAttribute("rowspan"))));
  expect(parts).toHaveLength(2);
  expect((parts[0] ?? 0) + (parts[1] ?? 0)).toBe(40);
  expect(request.html.match(/break-before:page/g)).toHaveLength(1);
  expect(request.html).toMatch(/<title>[^<.]+<\/title>/);
  await close();
});

test("a shape across two pages continues below the repeated print titles", async () => {
  const rows = Array.from({ length: 60 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at + 1}</v></c></row>`);
  const cell = (name: string, row: number) =>
    `<xdr:${name}><xdr:col>1</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  const content = `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"
    xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><xdr:twoCellAnchor>${cell("from", 40)}${cell("to", 58)}
    <xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="Box"/><xdr:cNvSpPr/></xdr:nvSpPr><xdr:spPr><a:prstGeom prst="rect"/></xdr:spPr></xdr:sp>
    <xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;
  const bytes = smallWorkbook(
    [
      {
        name: "S",
        rows: rows.join(""),
        after: '<drawing r:id="rId1"/>',
        parts: [{ kind: "drawing", path: "xl/drawings/drawing1.xml", content }],
      },
    ],
    {
      after:
        '<definedNames><definedName name="_xlnm.Print_Titles" localSheetId="0">S!$1:$2</definedName></definedNames>',
    },
  );
  const { page, close } = await openPrinted(bytes);
  const parts = await page.locator(".object").evaluateAll((objects) =>
    objects.map((object) => {
      const [row, part] = [object.closest("tr"), object.getBoundingClientRect()];
      const rowTop = row?.getBoundingClientRect().top ?? 0;
      return {
        beginsPage: row?.style.breakBefore === "page",
        below: Math.round(part.top - rowTop),
        height: Math.round(part.height),
      };
    }),
  );
  expect(parts.map(({ beginsPage, below }) => [beginsPage, below])).toEqual([
    [false, 0],
    [true, 0],
  ]);
  // Together, the parts have 18 rows.
  expect((parts[0]?.height ?? 0) + (parts[1]?.height ?? 0)).toBe(18 * 20);
  await close();
});

test("Ctrl+P prints the same pages as the export, with text from the cell editor and results that are still computed", async () => {
  const { page, readOn, problems, close } = await openHalfRead(budgetWorkbook());
  const printed: string[] = [];
  await page.exposeFunction("tellPrinted", (html: string) => void printed.push(html));
  await page.addInitScript(() => {
    window.print = () => void Reflect.get(window, "tellPrinted")(document.documentElement.outerHTML);
  });
  await page.keyboard.type("Neu");
  await page.keyboard.press("ControlOrMeta+P");
  await page.getByText("正在准备打印…").first().waitFor();
  readOn();
  await expect.poll(() => printed.length).toBe(1);
  expect(printed[0]).toMatch(/@page\s*\{size:/);
  expect(printed[0]).toContain(">Neu<");
  expect(printed[0]).toContain("108.00%");
  await expect.poll(() => page.locator("iframe").count()).toBe(0);
  expect(problems).toEqual([]);
  await close();
});

test("print titles are repeated on each page, and a long text is cut off at the next filled cell", async () => {
  const texts = ["A very long name for such a narrow column", "B", "Another long name, beside nothing", "", "", "F"];
  const cells = (row: number) =>
    texts.map((text, at) => `<c r="${"ABCDEF"[at]}${row}" t="str"><v>${text && `${text} ${row}`}</v></c>`).join("");
  const wrapped =
    '<row r="4"><c r="A4" s="1" t="str"><v>622202106539880486</v></c><c r="B4" s="1"><v>12345678901</v></c></row>';
  const styles = '<cellXfs><xf/><xf numFmtId="4" applyAlignment="1"><alignment wrapText="1"/></xf></cellXfs>';
  const bytes = smallWorkbook(
    [
      {
        name: "S",
        rows: [1, 2, 3].map((row) => `<row r="${row}">${cells(row)}</row>`).join("") + wrapped,
        after: '<colBreaks count="1" manualBreakCount="1"><brk id="5" max="1048575" man="1"/></colBreaks>',
      },
    ],
    {
      after:
        '<definedNames><definedName name="_xlnm.Print_Titles" localSheetId="0">S!$B:$B,S!$2:$2</definedName></definedNames>',
      parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
    },
  );
  const { page, close } = await openPrinted(bytes);
  const across = page.locator(".across");
  expect(await across.nth(1).locator("tr").allInnerTexts()).toEqual(["B 1\tF 1", "B 2\tF 2", "B 3\tF 3"]);
  expect(await across.nth(0).locator("thead").textContent()).toMatch(/^A very long .* 2B 2/);
  const reach = await across
    .nth(0)
    .locator("tbody tr")
    .nth(-2)
    .evaluate((row) => {
      const cells = [...row.querySelectorAll("td")];
      const endOf = (at: number) => cells[at]?.firstElementChild?.getBoundingClientRect().right ?? 0;
      const startOf = (at: number) => cells[at]?.getBoundingClientRect().left ?? 0;
      return [endOf(0) <= startOf(1), endOf(2) > startOf(4)];
    });
  expect(reach).toEqual([true, true]);
  const [account, amount] = await across.nth(0).locator("tr").last().locator("td").all();
  expect(await account?.evaluate((cell) => cell.scrollWidth <= cell.clientWidth)).toBe(true);
  expect(await amount?.textContent()).toMatch(/^#+$/);
  await close();
});

test("each print area begins on a new page, with the margins and the header of the file", async () => {
  const cell = (row: number) => `<row r="${row}"><c r="B${row}" t="str"><v>Row ${row}</v></c></row>`;
  const area = '<definedName name="_xlnm.Print_Area" localSheetId="0">S!$A$1:$B$2,S!$B$4:$C$5</definedName>';
  const after = `<printOptions horizontalCentered="1"/><pageMargins left="0.5" right="1.2" top="1.5" bottom="1"/>
    <headerFooter><oddHeader>&amp;C&amp;16Rows</oddHeader></headerFooter>`;
  const bytes = smallWorkbook([{ name: "S", rows: [1, 2, 3, 4, 5, 6].map(cell).join(""), after }], {
    after: `<definedNames>${area}</definedNames>`,
  });
  const { request, close } = await openPrinted(bytes);
  const { html, margins } = request;
  expect(margins).toEqual({ left: 0.5, right: 1.2, top: 1.5, bottom: 1 });
  expect(html).toMatch(/margin-inline: auto/);
  expect(html).toMatch(/@top-center \{ content: "Rows"; font: 16pt/);
  const pages = html.split('class="across"').slice(1);
  expect(pages.map((each) => each.match(/Row \d/g))).toEqual([
    ["Row 1", "Row 2"],
    ["Row 4", "Row 5"],
  ]);
  await close();
});

const textCell = (ref: string, text: string, style = 0) => `<c r="${ref}" s="${style}" t="str"><v>${text}</v></c>`;
const stylesPart = (content: string) => ({
  parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", content) }],
});

test("rotated text, diagonal borders and rich text are printed", async () => {
  const turned = [90, 45, 255].map((angle) => `<xf applyAlignment="1"><alignment textRotation="${angle}"/></xf>`);
  const diagonal = '<diagonal style="thin"><color rgb="FFFF0000"/></diagonal>';
  const styles = `<borders><border/><border diagonalDown="1" diagonalUp="1">${diagonal}</border></borders>
    <cellXfs><xf/>${turned.join("")}<xf borderId="1" applyBorder="1"/></cellXfs>`;
  const rich = `<c r="E1" t="inlineStr"><is><r><t>m</t></r><r><rPr><vertAlign val="superscript"/></rPr><t>2</t></r>
    <r><rPr><b/><color rgb="FFFF0000"/></rPr><t>red</t></r></is></c>`;
  const cells = ["A1", "B1", "C1"].map((ref, at) => textCell(ref, "Present", at + 1)).join("");
  const rows = `<row r="1" ht="120" customHeight="1">${cells}<c r="D1" s="4"/>${rich}</row>`;
  const { page, close } = await openPrinted(smallWorkbook([{ rows }], stylesPart(styles)));
  const words = await page.getByText("Present").evaluateAll((texts) =>
    texts.map((text) => {
      const [cell, box] = [text.closest("td")?.getBoundingClientRect(), text.getBoundingClientRect()];
      const isInside = cell && box.left >= cell.left && box.top >= cell.top && box.bottom <= cell.bottom + 0.5;
      return { isInside, slope: box.height / box.width };
    }),
  );
  expect(words.map(({ isInside, slope }) => [isInside, slope > 2, slope > 0.8])).toEqual([
    [true, true, true],
    [true, false, true],
    [true, true, true],
  ]);
  expect(await page.locator("td").nth(3).locator("line").count()).toBe(2);
  const looks = await page
    .locator("td")
    .nth(4)
    .locator("span")
    .evaluateAll((spans) =>
      spans.map((span) => {
        const { color, fontWeight, verticalAlign } = getComputedStyle(span);
        return [span.textContent, color, fontWeight, verticalAlign];
      }),
    );
  expect(looks.slice(-2)).toEqual([
    ["2", "rgb(0, 0, 0)", "400", "super"],
    ["red", "rgb(255, 0, 0)", "700", "baseline"],
  ]);
  await close();
});

test("printed text doesn't touch the lines above and below it, even in rows without a height", async () => {
  const fonts = ["Calibri", "黑体"].flatMap((name) =>
    [11, 20].map((size) => `<font><sz val="${size}"/><name val="${name}"/></font>`),
  );
  const styles = `<fonts><font><sz val="11"/></font>${fonts.join("")}</fonts>
    <cellXfs><xf/>${fonts.map((_, at) => `<xf fontId="${at + 1}" applyFont="1"/>`).join("")}</cellXfs>`;
  const rows = fonts.map((_, at) => `<row r="${at + 1}">${textCell(`A${at + 1}`, "工资表", at + 1)}</row>`);
  const { page, close } = await openPrinted(smallWorkbook([{ rows: rows.join("") }], stylesPart(styles)));
  const room = await page.locator("td").evaluateAll((cells) =>
    cells.map((cell) => {
      const context = document.createElement("canvas").getContext("2d");
      if (!context) throw new Error("Nothing to measure with");
      const { fontSize, fontFamily } = getComputedStyle(cell);
      context.font = `${fontSize} ${fontFamily}`;
      const ink = context.measureText("工资表");
      const holder = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT).nextNode()?.parentElement;
      const mark = document.createElement("span");
      mark.style.display = "inline-block";
      holder?.append(mark);
      const baseline = mark.getBoundingClientRect().bottom;
      const { top, bottom } = cell.getBoundingClientRect();
      return Math.min(baseline - ink.actualBoundingBoxAscent - top, bottom - baseline - ink.actualBoundingBoxDescent);
    }),
  );
  expect(room).toHaveLength(4);
  expect(Math.min(...room)).toBeGreaterThan(1);
  await close();
});

test("long texts and merged cells continue on the next page, and beyond the last column", async () => {
  const styles = `<borders><border/><border><right style="thick"/></border></borders>
    <cellXfs><xf/><xf applyAlignment="1"><alignment horizontal="center"/></xf><xf borderId="1" applyBorder="1"/></cellXfs>`;
  const rows = [
    textCell("A1", "A title in the middle of both pages", 1),
    textCell("C2", "Begins on one page and ends on another"),
    textCell("F3", "Reaches beyond the last column"),
    `${textCell("A4", "Framed")}<c r="B4" s="2"/>`,
  ].map((cells, at) => `<row r="${at + 1}">${cells}</row>`);
  const after = `<mergeCells count="2"><mergeCell ref="A1:F1"/><mergeCell ref="A4:B4"/></mergeCells>
    <colBreaks count="1" manualBreakCount="1"><brk id="3" max="1048575" man="1"/></colBreaks>`;
  const { page, close } = await openPrinted(smallWorkbook([{ rows: rows.join(""), after }], stylesPart(styles)));
  // The distance of each text from the left edge of its page, and the page's width.
  const startsOf = (text: string) =>
    page.getByText(text).evaluateAll((parts) =>
      parts.map((part) => {
        const table = part.closest("table")?.getBoundingClientRect();
        return { start: part.getBoundingClientRect().left - (table?.left ?? 0), width: table?.width ?? 0 };
      }),
    );
  for (const text of ["A title in", "Begins on"]) {
    const [first, second, ...more] = await startsOf(text);
    expect(more).toEqual([]);
    expect(second?.start).toBeCloseTo((first?.start ?? 0) - (first?.width ?? 0), 0);
  }
  const seen = await page.getByText("Reaches beyond").evaluate((text) => {
    const [cell, box] = [text.closest("td"), text.getBoundingClientRect()];
    const window = cell?.firstElementChild?.getBoundingClientRect();
    return box.right > (cell?.getBoundingClientRect().right ?? 0) && box.right <= (window?.right ?? 0);
  });
  expect(seen).toBe(true);
  const framed = page.locator("td", { hasText: "Framed" });
  expect(await framed.evaluate((cell) => getComputedStyle(cell).borderRightWidth)).toBe("3px");
  await close();
});

test("a border from a conditional format is printed over the borders of the cells", async () => {
  const side = (name: string, color: string) => `<${name} style="thin"><color rgb="${color}"/></${name}>`;
  const frame = ["left", "right", "top", "bottom"].map((name) => side(name, "FF00FF00")).join("");
  const styles = `<borders><border/><border>${frame}</border></borders><cellXfs><xf/><xf borderId="1" applyBorder="1"/></cellXfs>
    <dxfs><dxf><border>${side("left", "FFFF0000")}</border></dxf></dxfs>`;
  const after = `<conditionalFormatting sqref="A1:B1"><cfRule type="expression" dxfId="0" priority="1">
    <formula>A1="today"</formula></cfRule></conditionalFormatting>`;
  const rows = `<row r="1">${textCell("A1", "yesterday", 1)}${textCell("B1", "today", 1)}</row>`;
  const { page, close } = await openPrinted(smallWorkbook([{ rows, after }], stylesPart(styles)));
  const sides = await page.locator("td").evaluateAll((cells) =>
    cells.map((cell) => {
      const { borderLeftColor, borderRightColor, borderTopColor } = getComputedStyle(cell);
      return [borderLeftColor, borderRightColor, borderTopColor];
    }),
  );
  const [green, red] = ["rgb(0, 255, 0)", "rgb(255, 0, 0)"];
  expect(sides).toEqual([
    [green, red, green],
    [red, green, green],
  ]);
  await close();
});

test("checkboxes and lists with several chosen items are printed", async () => {
  const ruled = (type: string, ref: string, formula: string) =>
    `<dataValidation type="${type}" sqref="${ref}"><formula1>${formula}</formula1></dataValidation>`;
  const after = `<dataValidations count="2">${ruled("checkbox", "A1:B1", "1")}${ruled("listMultiple", "C1", '"Ann,Bob,Eve"')}</dataValidations>`;
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>0</v></c>${textCell("C1", "Ann,Eve")}</row>`;
  const { page, close } = await openPrinted(smallWorkbook([{ rows, after }]));
  expect(await page.locator("td").allTextContents()).toEqual(["☑", "☐", "Ann,Eve"]);
  await close();
});

test("a number that has no room beside its icon is printed as ###, and the header's date in the local format", async () => {
  const rule =
    '<cfRule type="iconSet" priority="1"><iconSet iconSet="3Arrows"><cfvo type="percent" val="0"/><cfvo type="percent" val="33"/><cfvo type="percent" val="67"/></iconSet></cfRule>';
  const { page, request, close } = await openPrinted(
    smallWorkbook([
      {
        before: '<cols><col min="1" max="2" width="9" customWidth="1"/></cols>',
        rows: '<row r="1"><c r="A1"><v>1234567</v></c><c r="B1"><v>1234567</v></c></row>',
        after: `<conditionalFormatting sqref="A1">${rule}</conditionalFormatting><headerFooter><oddHeader>&amp;D</oddHeader></headerFooter>`,
      },
    ]),
  );
  expect(await page.locator("td").allInnerTexts()).toEqual([expect.stringMatching(/^#+$/), "1234567"]);
  expect(request.html).toMatch(/"\d{4}\/\d{1,2}\/\d{1,2}"/);
  await close();
});

/**
 * The dark parts of a horizontal line through the first page of a PDF, at this share of its height. A point in the PDF
 * is four pixels wide.
 */
async function darkRuns(pdf: Uint8Array, height: number): Promise<{ pages: number; widths: number[] }> {
  const document = await getDocument({ data: new Uint8Array(pdf) }).promise;
  const first = await document.getPage(1);
  const viewport = first.getViewport({ scale: 4 });
  const context = createCanvas(viewport.width, viewport.height).getContext("2d");
  await first.render({ canvas: null, canvasContext: context as never, viewport }).promise;
  const { data } = context.getImageData(0, Math.round(viewport.height * height), Math.floor(viewport.width), 1);
  const pixels = Array.from({ length: data.length / 4 }, (_, at) => ((data[at * 4] ?? 0) < 128 ? "#" : " ")).join("");
  return { pages: document.numPages, widths: pixels.match(/#+/g)?.map((run) => run.length) ?? [] };
}

test("pictures in the header and footer are printed in their own sizes", async () => {
  const canvas = createCanvas(2, 1);
  canvas.getContext("2d").fillRect(0, 0, 2, 1);
  const content = `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office">
    <v:shape id="RH" style="width:150pt;height:60pt"><v:imagedata o:relid="rId1"/></v:shape>
    <v:shape id="LF" style="width:100pt;height:70pt"><v:imagedata o:relid="rId1"/></v:shape></xml>`;
  const image = { kind: "image", path: "xl/media/image1.png", content: canvas.toBuffer("image/png") };
  const { page, request, close } = await openPrinted(
    smallWorkbook([
      {
        rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
        after: `<headerFooter><oddHeader>&amp;R&amp;G</oddHeader><oddFooter>&amp;L&amp;G</oddFooter></headerFooter><legacyDrawingHF r:id="rId1"/>`,
        parts: [{ kind: "vmlDrawing", path: "xl/drawings/vmlDrawing1.vml", content, parts: [image] }],
      },
    ]),
  );
  await page.setContent(printableHtml(request));
  const pdf = await page.pdf({ preferCSSPageSize: true });
  // The pictures in the header and the footer begin 0.3 inches from the edges of the paper, which is 842 points high.
  const widths: number[][] = [];
  for (const y of [20, 23, 80, 84, 745, 755, 815, 822])
    widths.push((await darkRuns(pdf, y / 842)).widths.map((width) => Math.round(width / 4)));
  expect(widths).toEqual([[], [150], [150], [], [], [100], [100], []]);
  await close();
});

test.each([
  { side: "width", columns: 11, rows: 3, height: 0.0935 },
  { side: "height", columns: 2, rows: 55, height: 0.5 },
])(
  "a table with borders that fills the page's $side is printed on one page with all of its outer borders",
  async ({ columns, rows, height }) => {
    const frame = ["left", "right", "top", "bottom"].map((side) => `<${side} style="thick"/>`).join("");
    const styles = `<borders><border/><border>${frame}</border></borders><cellXfs><xf/><xf borderId="1" applyBorder="1"/></cellXfs>`;
    const cells = (row: number) =>
      Array.from({ length: columns }, (_, at) => `<c r="${"ABCDEFGHIJK"[at]}${row}" s="1"/>`);
    const { page, request, close } = await openPrinted(
      smallWorkbook(
        [
          {
            before: '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
            rows: Array.from({ length: rows }, (_, at) => `<row r="${at + 1}">${cells(at + 1).join("")}</row>`).join(
              "",
            ),
          },
        ],
        stylesPart(styles),
      ),
    );
    await page.setContent(printableHtml(request));
    const { pages, widths } = await darkRuns(await page.pdf({ preferCSSPageSize: true }), height);
    expect(pages).toBe(1);
    expect(widths).toHaveLength(columns + 1);
    expect(new Set(widths).size).toBe(1);
    await close();
  },
);

test("a workbook that is too large for the grid is printed with the rows that weren't loaded yet", async () => {
  const rows = Array.from(
    { length: 900 },
    (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at + 1}</v></c></row>`,
  );
  const sent: unknown[] = [];
  const { page, untilOpen, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join("") }]),
    name: "large.xlsx",
    answers: ({ opened }) => ({
      exportPdf(request: unknown) {
        sent.push(request);
        return { canceled: true };
      },
      selectWorkbook: () =>
        opened && {
          ...opened.file,
          sheets: opened.file.sheets.map((sheet) => ({ ...sheet, storedCellCount: 10_000_000 })),
        },
    }),
  });
  await untilOpen();
  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => sent.length).toBe(1);
  expect(workbookExportPdfRequestSchema.parse(sent[0]).html).toContain(">900<");
  await close();
});
