import { expect, test } from "vitest";
import { readZipSync } from "../../../../ooxml/index.ts";
import { savedAndReopened } from "../../../testing/saves.ts";
import { smallWorkbook } from "../../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../../index.ts";

const corner = (name: string, at: number) =>
  `<xdr:${name}><xdr:col>${at}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${at}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
const shape = (id: number, text: string) =>
  `<xdr:sp><xdr:nvSpPr><xdr:cNvPr id="${id}" name="Box ${id}"/><xdr:cNvSpPr/></xdr:nvSpPr><xdr:spPr><m:xfrm rot="600000"/><m:prstGeom prst="rect"><m:avLst/></m:prstGeom><m:gradFill><m:gsLst><m:gs pos="0"><m:srgbClr val="FF0000"/></m:gs><m:gs pos="100000"><m:srgbClr val="00FF00"/></m:gs></m:gsLst></m:gradFill><m:ln w="25400"/></xdr:spPr>${text}</xdr:sp>`;
const anchored = (object: string, at: number) =>
  `<xdr:twoCellAnchor>${corner("from", at)}${corner("to", at + 3)}${object}<xdr:clientData/></xdr:twoCellAnchor>`;
const UNTOUCHED =
  '<m:p><m:pPr lvl="0"/><m:r><m:rPr lang="en-US" b="0"><m:latin typeface="Arial"/></m:rPr><m:t>Costs fell</m:t></m:r><m:endParaRPr lang="de-DE"/></m:p>';
const TEXT = `<xdr:txBody><m:bodyPr anchor="ctr"/><m:p><m:pPr algn="ctr"/><m:r><m:rPr sz="2000" b="1"/><m:t>Old</m:t></m:r></m:p>${UNTOUCHED}<m:p><m:r><m:t>Sales: </m:t></m:r><m:r><m:rPr i="1"/><m:t>5%</m:t></m:r></m:p></xdr:txBody>`;
const DRAWING = `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:m="http://schemas.openxmlformats.org/drawingml/2006/main">${anchored(shape(2, TEXT), 1)}${anchored(shape(3, ""), 6)}</xdr:wsDr>`;

test("changing a shape's text and fill keeps its other formats", async () => {
  const drawing = { kind: "drawing", path: "xl/drawings/drawing1.xml", content: DRAWING };
  const book = await openWorkbookBytes(
    smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts: [drawing] }]),
    "a.xlsx",
  );
  const [first, second] = book.file.visuals.map(({ drawingPath = "", drawingIndex = 0 }) => ({
    drawingPath,
    drawingIndex,
  }));
  const visualEdits = [
    { ...first!, shape: { text: "Up & away\nCosts fell\nSales: 12%\nsoon" } },
    { ...second!, shape: { text: "New", fillColor: "#0070C0" } },
  ];
  const { file, bytes } = await savedAndReopened(book, { visualEdits });
  const figure = { italic: true };
  expect(file.visuals).toMatchObject([
    {
      paragraphs: [
        { align: "ctr", runs: [{ bold: true, size: 20, text: "Up & away" }] },
        { runs: [{ text: "Costs fell" }] },
        { runs: [{ text: "Sales: " }, { ...figure, text: "12%" }] },
        { runs: [{ ...figure, text: "soon" }] },
      ],
      fillGradient: {},
      textAnchor: "ctr",
      rotation: 10,
    },
    { text: "New", fillColor: "#0070C0", lineWidth: 2 },
  ]);
  expect(file.visuals[1]?.fillGradient).toBeUndefined();
  expect(Buffer.from(readZipSync(bytes).get(drawing.path) ?? []).toString()).toContain(UNTOUCHED);
});

test("a copied shape keeps the formats and picture fill, also on another sheet and after the original is removed", async () => {
  const fill =
    '<m:blipFill><m:blip xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" r:embed="rId1"/></m:blipFill>';
  const content = DRAWING.replace(/<m:gradFill>.*?<\/m:gradFill>/, fill);
  const picture = { kind: "image", path: "xl/media/image1.png", content: "picture" };
  const drawing = { kind: "drawing", path: "xl/drawings/drawing1.xml", content, parts: [picture] };
  const book = await openWorkbookBytes(
    smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts: [drawing] }, {}]),
    "a.xlsx",
  );
  const { drawingPath = "", drawingIndex = 0, anchor } = book.file.visuals[0]!;
  const copyOf = { drawingPath, drawingIndex };
  const { file, bytes } = await savedAndReopened(book, {
    visualEdits: [{ ...copyOf, remove: true }],
    visualAdditions: [{ sheetId: "sheet-2", anchor, shape: { shapeType: "rect", text: "New\nCosts fell", copyOf } }],
  });
  expect(file.visuals).toMatchObject([
    { name: "Box 3" },
    {
      sheetId: "sheet-2",
      anchor,
      paragraphs: [{ align: "ctr", runs: [{ bold: true, size: 20, text: "New" }] }, { runs: [{ text: "Costs fell" }] }],
      textAnchor: "ctr",
      rotation: 10,
    },
  ]);
  const parts = readZipSync(bytes);
  const textOf = (path: string) => Buffer.from(parts.get(path) ?? []).toString();
  expect(textOf("xl/drawings/drawing2.xml")).toContain(UNTOUCHED);
  expect(textOf("xl/drawings/_rels/drawing2.xml.rels")).toContain("media/image1.png");
  expect(textOf(picture.path)).toBe("picture");
});
