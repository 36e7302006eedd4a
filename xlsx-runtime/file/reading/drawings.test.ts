import { expect, it } from "vitest";
import {
  workbookFileSchema,
  workbookRangeResultSchema,
  workbookSavePayloadSchema,
} from "../../../shared/workbook/index.ts";
import { mainXml, type SmallPart, smallWorkbook } from "../../testing/small-workbook.ts";
import { openWorkbookBytes, saveWorkbookFile } from "../index.ts";

function openDrawing(anchors: string, parts: SmallPart[] = [], before = "") {
  const drawing = { kind: "drawing", path: "xl/drawings/drawing1.xml", content: mainXml("wsDr", anchors), parts };
  return openWorkbookBytes(smallWorkbook([{ before, after: '<drawing r:id="rId1"/>', parts: [drawing] }]), "book.xlsx");
}

/** All positions are within the first cell, so offsets are the same as positions. */
const anchored = (object: string, x = 0, y = 0, width = 100, height = 100) =>
  `<absoluteAnchor><pos x="${x}" y="${y}"/><ext cx="${width}" cy="${height}"/>${object}</absoluteAnchor>`;
const shape = (name: string, properties = "", rest = "") =>
  `<sp><nvSpPr><cNvPr name="${name}"/></nvSpPr><spPr>${properties}</spPr>${rest}</sp>`;
const fill = (color: string) => `<solidFill><srgbClr val="${color}"/></solidFill>`;

it("reads a turned shape with its outline and text", async () => {
  const properties = `<xfrm rot="5400000" flipV="1"><ext cx="400" cy="100"/></xfrm><prstGeom prst="ellipse"/>${fill("112233")}
    <ln w="25400">${fill("445566")}<prstDash val="dash"/></ln>`;
  const text = `<txBody><bodyPr anchor="b"/><p><pPr algn="ctr"/><r><rPr sz="1450" b="1"/><t>a</t></r></p><p><r><t>b</t></r></p></txBody>`;
  const { file } = await openDrawing(anchored(shape("Oval", properties, text), 1000, 2000, 100, 400));
  expect(workbookFileSchema.parse(file).visuals).toMatchObject([
    {
      shapeType: "ellipse",
      rotation: 90,
      flipV: true,
      frameWidth: 400,
      anchor: { fromColumnOffset: 1000, fromRowOffset: 2000, toColumnOffset: 1100, toRowOffset: 2400 },
      fillColor: "#112233",
      lineColor: "#445566",
      lineWidth: 2,
      lineDash: "dash",
      text: "a\nb",
      textAnchor: "b",
      paragraphs: [{ align: "ctr", runs: [{ size: 14.5, bold: true }] }, { runs: [{ text: "b" }] }],
    },
  ]);
});

it("keeps a sized object at its cell, and as large as it is, where columns are hidden", async () => {
  const place = "<from><col>1</col><colOff>9525</colOff><row>2</row></from>";
  const anchor = `<oneCellAnchor>${place}<ext cx="2000000" cy="100000"/>${shape("Box")}</oneCellAnchor>`;
  const { file } = await openDrawing(anchor, [], '<cols><col min="2" max="9" width="9" hidden="1"/></cols>');
  expect(workbookFileSchema.parse(file).visuals).toMatchObject([
    { anchor: { fromColumn: 1, fromColumnOffset: 9525, fromRow: 2 }, ownSize: { width: 2000000, height: 100000 } },
  ]);
});

it.each([
  ["scaled", "", [800, 200], [1000, 2000, 1200, 2100], {}],
  ["mirrored", 'flipH="1"', [800, 200], [1600, 2000, 1800, 2100], { flipH: true }],
  ["turned", 'rot="5400000"', [200, 800], [1100, 2000, 1200, 2200], { rotation: 90 }],
])("places the member of a %s group", async (_, pose, [width, height], [left, top, right, bottom], look) => {
  const member = shape("Member", '<xfrm><off x="10" y="20"/><ext cx="100" cy="50"/></xfrm>');
  const group = `<grpSp><grpSpPr><xfrm ${pose}><chOff x="10" y="20"/><chExt cx="400" cy="100"/></xfrm></grpSpPr>${member}</grpSp>`;
  const { file } = await openDrawing(anchored(group, 1000, 2000, width, height));
  const anchor = { fromColumnOffset: left, fromRowOffset: top, toColumnOffset: right, toRowOffset: bottom };
  expect(file.visuals).toMatchObject([{ anchor, ...look }]);
});

it("stretches a rotated shape in a group by its visible width and height", async () => {
  const member = shape("Member", '<xfrm rot="5400000"><off x="0" y="25"/><ext cx="100" cy="50"/></xfrm>');
  const group = `<grpSp><grpSpPr><xfrm><chOff x="0" y="0"/><chExt cx="100" cy="100"/></xfrm></grpSpPr>${member}</grpSp>`;
  const { file } = await openDrawing(anchored(group, 1000, 2000, 400, 100));
  expect(file.visuals).toMatchObject([{ frameWidth: 100, frameHeight: 200, rotation: 90 }]);
});

it("reads a chart's series, labels and both value axes", async () => {
  const series = `<ser><tx><strRef><f>S!$B$1</f></strRef></tx><spPr>${fill("AA0000")}</spPr>
    <dPt><idx val="2"/><spPr>${fill("00BB00")}</spPr></dPt>
    <yVal><numRef><f>S!$B$2:$B$4</f><numCache><ptCount val="3"/><pt idx="0"><v>7</v></pt><pt idx="2"><v>-2.5</v></pt></numCache></numRef></yVal></ser>`;
  const axis = (id: number, side: string) =>
    `<valAx><axId val="${id}"/><scaling><max val="${id}0"/><orientation val="${id === 2 ? "maxMin" : "minMax"}"/></scaling><axPos val="${side}"/></valAx>`;
  const content = mainXml(
    "chartSpace",
    `<pivotSource><name>S!Sums</name></pivotSource><chart><title><tx><rich><p><r><t>Sales</t></r></p></rich></tx></title><plotArea>
    <scatterChart>${series}<dLbls><showVal val="1"/></dLbls><axId val="1"/><axId val="2"/></scatterChart>
    <scatterChart><ser/><axId val="3"/><axId val="4"/></scatterChart>
    ${axis(1, "b")}${axis(2, "l")}${axis(4, "r")}${axis(3, "t")}</plotArea><legend><legendPos val="t"/></legend><plotVisOnly val="0"/><dispBlanksAs val="span"/></chart>`,
  );
  const { file } = await openDrawing(
    anchored('<graphicFrame><graphic><graphicData><chart r:id="rId1"/></graphicData></graphic></graphicFrame>'),
    [{ kind: "chart", path: "xl/charts/chart1.xml", content }],
  );
  expect(file.visuals[0]?.chart).toMatchObject({
    chartTypes: ["scatterChart"],
    title: "Sales",
    legend: "top",
    dataLabels: "value",
    series: [
      { nameRef: "S!$B$1", values: [7, null, -2.5], color: "#AA0000", pointColors: [{ index: 2, color: "#00BB00" }] },
      { onSecondaryAxis: true, labels: { dataLabels: "none" } },
    ],
    xAxis: { max: 10 },
    yAxis: { max: 20, reversed: true },
    secondaryYAxis: { max: 40 },
    blanks: "span",
    drawsHidden: true,
    isPivotChart: true,
  });
});

it("tells which objects stay open on a protected sheet", async () => {
  const client = (locks: string) => `<clientData${locks}/>`;
  const { file } = await openDrawing(
    anchored(shape("Kept") + client("")) + anchored(shape("Open") + client(' fLocksWithSheet="0"')),
  );
  expect(file.visuals.map(({ name, unlocked }) => [name, unlocked])).toEqual([
    ["Kept", undefined],
    ["Open", true],
  ]);
});

it("removes the right object if one with a fallback precedes it", async () => {
  const wrapped = `<AlternateContent><Choice>${anchored(shape("New"))}</Choice><Fallback>${anchored(shape("Old"))}</Fallback></AlternateContent>`;
  const book = await openDrawing(wrapped + anchored(shape("Goes")) + anchored(shape("Stays")));
  const { drawingPath, drawingIndex } = book.file.visuals.find(({ name }) => name === "Goes")!;
  const unchanged = Object.entries(workbookSavePayloadSchema.shape).map(([key, field]) => [
    key,
    [undefined, null, []].find((empty) => field.safeParse(empty).success),
  ]);
  const records = { ...Object.fromEntries(unchanged), visualEdits: [{ drawingPath, drawingIndex, remove: true }] };
  const { bytes } = await saveWorkbookFile(book, workbookSavePayloadSchema.parse(records));
  expect((await openWorkbookBytes(bytes, "book.xlsx")).file.visuals.map(({ name }) => name)).toEqual(["New", "Stays"]);
});

it("reads the drawing that a sheet shows, and not another one to which it links", async () => {
  const parts = ["Stray", "Shown"].map((name, at) => ({
    kind: "drawing",
    path: `xl/drawings/drawing${at + 1}.xml`,
    content: mainXml("wsDr", anchored(shape(name))),
  }));
  const { file } = await openWorkbookBytes(smallWorkbook([{ after: '<drawing r:id="rId2"/>', parts }]), "book.xlsx");
  expect(file.visuals.map(({ name }) => name)).toEqual(["Shown"]);
});

it("reads the pictures of a header and footer with their sizes, and leaves out what has none", async () => {
  const shape = (place: string, style: string, image: string) =>
    `<v:shape id="${place}" style="position:absolute;${style}"><v:imagedata ${image}/></v:shape>`;
  const content = `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office">
    ${shape("LH", "margin-left:0;width:165pt;height:1in;z-index:1", 'o:relid="rId1"')}
    ${shape("CF", "height:10pt;width:20pt", 'o:relid="rId1" gain="19661f" blacklevel="22938f"')}
    ${shape("RH", "margin-left:0", 'o:relid="rId1"')}${shape("RF", "width:1pt;height:1pt", 'o:relid="rId2"')}</xml>`;
  const image = { kind: "image", path: "xl/media/logo.png", content: Buffer.from("logo") };
  const drawing = { kind: "vmlDrawing", path: "xl/drawings/vmlDrawing1.vml", content, parts: [image] };
  const after = `<pageMargins header="0.5"/><headerFooter><oddHeader>&amp;L&amp;G</oddHeader></headerFooter>
    <legacyDrawingHF r:id="rId1"/>`;
  const opened = await openWorkbookBytes(smallWorkbook([{ after, parts: [drawing] }]), "book.xlsx");
  const range = { startRow: 0, startColumn: 0, endRow: 0, endColumn: 0 };
  const { pageSetup } = workbookRangeResultSchema.parse(
    opened.readRange({ sheetId: opened.file.sheets[0]?.id ?? "", range }),
  );
  expect(pageSetup?.pictures).toEqual([
    { place: "LH", id: image.path, width: 165, height: 72, fromEdge: 0.5 },
    { place: "CF", id: image.path, width: 20, height: 10, fromEdge: 0.3, opacity: expect.closeTo(0.3) },
  ]);
  expect(await opened.readMedia(image.path)).toEqual({
    mediaType: "image/png",
    base64: image.content.toString("base64"),
  });
});
