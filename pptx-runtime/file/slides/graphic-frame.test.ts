import { describe, expect, test } from "vitest";
import { buildDeck, groupXml, pictureXml, type RelDescription, relsXml, shapeXml } from "../../testing/index.ts";
import { openPptx } from "../index.ts";

/** A relationship. Its id is the name of its type, and its target is in `ppt/`. */
const rel = (type: string, file: string): RelDescription => ({ id: type, type, target: `/ppt/${file}` });

async function readFrame(uri: string, data: string, rels: RelDescription[] = [], parts: Record<string, string> = {}) {
  const shapes =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name="Frame" descr="vontra-chart"/></p:nvGraphicFramePr>' +
    '<p:xfrm><a:off x="1" y="2"/><a:ext cx="6000000" cy="4000000"/></p:xfrm>' +
    `<a:graphic><a:graphicData uri="http://example.com/${uri}">${data}</a:graphicData></a:graphic></p:graphicFrame>`;
  return (await openPptx(buildDeck({ slides: [{ shapes, rels }], parts }))).deck.slides[0]?.elements[0];
}

test.each([
  ["table", "table"],
  ["chart", "chart"],
  ["chartex", "chart"],
  ["diagram", "smartart"],
  ["ole", "ole"],
  ["slicer", "unknown"],
])("unreadable %s data is kept as a chip of the kind %s", async (uri, kind) => {
  const element = await readFrame(uri, "<a:tbl/>");
  expect(element).toMatchObject({ type: "passthrough", kind, transform: { offset: { x: 1 } } });
  expect(Object.keys(element!)).toEqual(["id", "type", "anchor", "transform", "kind"]);
});

test("a chart has its description, its style part and the shapes drawn over it", async () => {
  const from = "<cdr:from><cdr:x>0.25</cdr:x></cdr:from>";
  const to = "<cdr:to><cdr:x>1</cdr:x><cdr:y>0.5</cdr:y></cdr:to>";
  const drawn = (anchor: string, place: string, shape: string) =>
    `<cdr:${anchor}>${from}${place}${shape.replace(/(<\/?)p:/g, "$1cdr:")}</cdr:${anchor}>`;
  const values = '<c:val><c:numLit><c:ptCount val="1"/><c:pt idx="0"><c:v>3</c:v></c:pt></c:numLit></c:val>';
  const element = await readFrame("chart", '<c:chart r:id="chart"/>', [rel("chart", "chart.xml")], {
    "ppt/chart.xml": `<c:chartSpace><c:chart><c:plotArea><c:barChart><c:ser>${values}</c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>`,
    "ppt/_rels/chart.xml.rels": relsXml([rel("chartStyle", "style.xml"), rel("chartUserShapes", "drawn.xml")]),
    "ppt/_rels/drawn.xml.rels": relsXml([rel("image", "logo.png")]),
    "ppt/drawn.xml": `<c:userShapes>${[
      drawn("relSizeAnchor", to, shapeXml({ text: "a note" })),
      drawn("relSizeAnchor", to, groupXml([shapeXml({ name: "grouped" })])),
      drawn("absSizeAnchor", '<cdr:ext cx="70" cy="80"/>', pictureXml("image")),
    ].join("")}</c:userShapes>`,
  });
  const { cx, cy } = element!.transform.offset;
  const offset = { x: Math.round(cx / 4), y: 0, cx: cx - Math.round(cx / 4), cy: Math.round(cy / 2) };
  expect(element).toMatchObject({
    type: "chart",
    name: "Frame",
    descr: "vontra-chart",
    chart: { hasStylePart: true },
    drawnOver: [
      { transform: { offset }, text: { paragraphs: [{ runs: [{ text: "a note" }] }] } },
      { transform: { offset }, children: [{ name: "grouped" }] },
      { transform: { offset: { ...offset, cx: 70, cy: 80 } }, mediaRef: "ppt/logo.png" },
    ],
  });
});

describe("a diagram", () => {
  const DATA =
    '<dgm:dataModel><dgm:ptLst><dgm:pt modelId="0" type="doc"/><dgm:pt modelId="1"><dgm:t><a:p><a:r><a:t>laid out</a:t></a:r></a:p></dgm:t></dgm:pt></dgm:ptLst>' +
    '<dgm:cxnLst><dgm:cxn modelId="2" srcId="0" destId="1" srcOrd="0"/></dgm:cxnLst><dsp:dataModelExt relId="diagramDrawing"/></dgm:dataModel>';
  const drawing = rel("diagramDrawing", "drawing.xml");

  test.each([
    ["the drawing that the slide relates to", "drawn", [drawing], [], "drawn"],
    ["the drawing that its data relates to", "drawn", [], [drawing], "drawn"],
    ["its data when the drawing is one blank shape", " ", [drawing], [], "laid out"],
    ["its data when there is no drawing", "drawn", [], [], "laid out"],
  ])("is shown by %s", async (_, text, slideRels, dataRels, expected) => {
    const shape = shapeXml({ text }).replace(/(<\/?)p:/g, "$1dsp:");
    const rels = [rel("diagramData", "data.xml"), ...slideRels];
    const element = await readFrame("diagram", '<dgm:relIds r:dm="diagramData"/>', rels, {
      "ppt/data.xml": DATA,
      "ppt/_rels/data.xml.rels": relsXml(dataRels),
      "ppt/drawing.xml": `<dsp:drawing><dsp:spTree>${shape}</dsp:spTree></dsp:drawing>`,
    });
    expect(JSON.stringify(element)).toContain(`"text":"${expected}"`);
  });

  test("shows nothing where it has no content", async () => {
    const rels = [rel("diagramData", "data.xml"), drawing];
    const element = await readFrame("diagram", '<dgm:relIds r:dm="diagramData"/>', rels, {
      "ppt/data.xml":
        '<dgm:dataModel><dgm:ptLst><dgm:pt modelId="0" type="doc"/></dgm:ptLst><dsp:dataModelExt relId="diagramDrawing"/></dgm:dataModel>',
      "ppt/drawing.xml": "<dsp:drawing><dsp:spTree/></dsp:drawing>",
    });
    expect(element).toMatchObject({ kind: "smartart", noChip: true });
  });
});

test.each([
  ["its picture", `<p:oleObj spid="s1">${pictureXml("image")}</p:oleObj>`, "ppt/own.png"],
  ["its VML shape", '<p:oleObj spid="s1"><p:pic><p:blipFill><a:blip/></p:blipFill></p:pic></p:oleObj>', "ppt/vml.emf"],
  [
    "the VML shape of its one choice",
    '<mc:AlternateContent><mc:Choice><p:oleObj spid="named"/></mc:Choice></mc:AlternateContent>',
    "ppt/vml.emf",
  ],
])("an embedded object is shown by %s", async (_, data, mediaRef) => {
  const element = await readFrame("ole", data, [rel("image", "own.png"), rel("vmlDrawing", "a.vml")], {
    "ppt/a.vml":
      '<xml><v:shapetype id="t"/><v:shape id="named" o:spid="s1"><br><v:imagedata o:relid="image"/></v:shape></xml>',
    "ppt/_rels/a.vml.rels": relsXml([rel("image", "vml.emf")]),
  });
  expect(element).toMatchObject({ kind: "ole", previewPicture: { type: "picture", mediaRef } });
});

test.each([
  ["no series", "", true],
  ["series without values", "<c:ser><c:val><c:numRef><c:numCache/></c:numRef></c:val></c:ser>", true],
  ["values that only its workbook knows", "<c:ser><c:val><c:numRef><c:f>A1</c:f></c:numRef></c:val></c:ser>", false],
])("a chart with %s is blank: %s", async (_, series, blank) => {
  const element = await readFrame("chart", '<c:chart r:id="chart"/>', [rel("chart", "chart.xml")], {
    "ppt/chart.xml": `<c:chartSpace><c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart></c:chartSpace>`,
  });
  expect(element).toMatchObject({ type: "passthrough", kind: "chart" });
  expect(element?.type === "passthrough" && (element.blank ?? false)).toBe(blank);
});

test.each([
  ["", "#112233"],
  ['<c:clrMapOvr accent1="accent2"/>', "#ED7D31"],
])("a chart with its own theme uses that theme's colours (%s)", async (clrMap, color) => {
  const fill = '<c:spPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></c:spPr>';
  const series = `<c:ser>${fill}<c:val><c:numLit><c:pt idx="0"><c:v>3</c:v></c:pt></c:numLit></c:val></c:ser>`;
  const element = await readFrame("chart", '<c:chart r:id="chart"/>', [rel("chart", "chart.xml")], {
    "ppt/chart.xml": `<c:chartSpace>${clrMap}<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart></c:chartSpace>`,
    "ppt/_rels/chart.xml.rels": relsXml([rel("themeOverride", "override.xml")]),
    "ppt/override.xml":
      '<a:themeOverride><a:clrScheme><a:accent1><a:srgbClr val="112233"/></a:accent1></a:clrScheme></a:themeOverride>',
  });
  expect(element).toMatchObject({ chart: { series: [{ color }] } });
});
