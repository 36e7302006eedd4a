import { describe, expect, test } from "vitest";
import { type ChartModel, openPptx, type SlideElement } from "../../file/index.ts";
import {
  type Box,
  buildDeck,
  type DeckDescription,
  groupXml,
  pictureXml,
  type SlideDescription,
  shapeXml,
  solidFillXml,
  TINY_PNG,
  tableXml,
} from "../../testing/index.ts";
import { buildRenderSlide, type RenderNode, type RenderSlideOptions } from "../index.ts";

const PX = 9525;
const SIZE = { cx: 960 * PX, cy: 540 * PX };
const px = (x: number, y: number, w: number, h: number): Box => [x * PX, y * PX, w * PX, h * PX];
const RED = solidFillXml("FF0000");

async function readSlide(slide: SlideDescription, deck: DeckDescription = {}) {
  const rels = [{ id: "rId2", type: "image", target: "../media/a.png" }];
  const parts = { "ppt/media/a.png": TINY_PNG };
  return (await openPptx(buildDeck({ size: SIZE, slides: [{ rels, ...slide }], parts, ...deck }))).deck.slides[0]!;
}

/** The node of an element, with fields of its model replaced. */
async function nodeOf(shapes: string, change: object = {}, options: Partial<RenderSlideOptions> = {}) {
  const slide = await readSlide({ shapes });
  const elements = slide.elements.map((element): SlideElement => ({ ...element, ...change }));
  return buildRenderSlide({ ...slide, elements }, SIZE, { fitWidthPx: 960, ...options }).nodes[0];
}

const wordsOf = (node?: RenderNode) => (node && "text" in node ? node.text?.lines[0]?.runs[0]?.text : undefined);

describe("a slide", () => {
  test("shows its layout's shapes first, its number and its background, and stays as it was", async () => {
    const paragraphs = '<a:p><a:fld id="{1}" type="slidenum"><a:t>‹#›</a:t></a:fld></a:p>';
    const seeThrough = shapeXml({ id: 3 }).replace("<p:sp>", '<p:sp useBgFill="1">');
    const slide = await readSlide(
      { attributes: 'show="0"', background: `<p:bg><p:bgPr>${RED}</p:bgPr></p:bg>`, shapes: groupXml([seeThrough]) },
      { layouts: [{ shapes: shapeXml({ paragraphs }) }] },
    );
    const before = structuredClone(slide);
    const tree = buildRenderSlide(slide, SIZE, { fitWidthPx: 480, slideNo: 7 });
    expect(tree).toMatchObject({ heightPx: 270, scale: 0.5, hidden: true, bgOwn: true });
    expect(tree.nodes).toMatchObject([
      { decoration: true },
      { children: [{ fill: { kind: "solid", color: "#FF0000" } }] },
    ]);
    expect(wordsOf(tree.nodes[0])).toBe("7");
    expect(wordsOf(buildRenderSlide(slide, SIZE, { fitWidthPx: 480 }).nodes[0])).toBe("1");
    expect(slide).toEqual(before);
  });

  const panel = (box = px(0, 0, 960, 540), more = {}) => shapeXml({ box, properties: RED, ...more });
  test.each([
    ["leading panels only", [panel(), pictureXml("rId2", { box: px(0, 0, 960, 540) }), shapeXml(), panel()], 2],
    ["a panel 2 px short of the edges", [panel(px(2, 2, 956, 536))], 1],
    ["no panel 3 px short", [panel(px(3, 3, 954, 534))], 0],
    ["none far larger than the page", [panel(px(0, 0, 1536, 540))], 0],
    ["none with text", [panel(undefined, { text: "a" })], 0],
    ["none with an outline", [panel(undefined, { properties: `${RED}<a:ln w="9525">${RED}</a:ln>` })], 0],
  ])("takes as its background %s", async (_, shapes, count) => {
    const { nodes } = buildRenderSlide(await readSlide({ shapes }), SIZE, { fitWidthPx: 960 });
    expect(nodes.map(({ background }) => background ?? false)).toEqual(shapes.map((_, index) => index < count));
  });
});

test("a group scales its children into its box and names them durably", async () => {
  const stamp =
    '<a:extLst><a:ext uri="{FF2B5EF4-FFF2-40B4-BE49-F238E27FC236}"><a16:creationId xmlns:a16="http://schemas.microsoft.com/office/drawing/2014/main" id="{ABCDEF12-0000-0000-0000-000000000000}"/></a:ext></a:extLst>';
  const child = shapeXml({ id: 3, box: px(110, 120, 20, 30) }).replace('"Shape 3"/>', `"Shape 3">${stamp}</p:cNvPr>`);
  const childOffset = { x: 100 * PX, y: 100 * PX, cx: 100 * PX, cy: 0 };
  const group = await nodeOf(groupXml([child], { box: px(0, 0, 200, 100) }), { childOffset });
  expect(group).toMatchObject({
    durableId: "e_2",
    childScaleX: 2,
    children: [{ box: { x: 20, y: 20, w: 40, h: 30 }, durableId: "e_abcdef12", durableAliases: ["e_3"] }],
  });
  expect(group).not.toHaveProperty("childScaleY");
  expect(group).not.toHaveProperty("durableAliases");
});

test.each([
  [false, 60, 10],
  [true, 10, 60],
])("text stays in the rectangle of a freeform (mirrored: %s)", async (flipH, l, r) => {
  const customGeometry = { path: "M 0 0 L 1 0 L 1 1 Z", textMargins: { l: 0.25, t: 0.5, r: 0, b: 0 } };
  const transform = { offset: { x: 0, y: 0, cx: 200 * PX, cy: 100 * PX }, rot: 0, flipH, flipV: false };
  const node = await nodeOf(shapeXml({ text: "a" }), { customGeometry, transform });
  expect(node).toMatchObject({
    text: { insets: { l: expect.closeTo(l, 0), t: expect.closeTo(55, 0), r: expect.closeTo(r, 0) } },
  });
});

const BOX = { box: px(0, 0, 200, 100) };
const FLIPPED = { offset: { x: 0, y: 0, cx: 200 * PX, cy: 100 * PX }, rot: 0, flipH: true, flipV: false };

test.each([
  [{ presetGeometry: "roundRect", adjust: { adj: 80000 } }, { cornerRadiusPx: 50 }],
  [{ presetGeometry: "diamond" }, { polygonPoints: expect.arrayContaining([100, 200, 50]) }],
  [{ customGeometry: { strokePath: "M 0 -0.00054 L 1 0.125 Z" } }, { strokePathData: "M 0 -0.05 L 200 12.5 Z" }],
  [
    {
      presetGeometry: "line",
      transform: FLIPPED,
      stroke: {
        fill: { type: "solid", color: "#000000" },
        width: 4 * PX,
        tailEnd: { type: "oval", w: "lg", len: "sm" },
      },
    },
    { box: { flipH: false }, line: { points: [200, 0, 0, 100], tailEnd: { widthPx: 20, lengthPx: 8 } } },
  ],
])("a shape with %j", async (change, expected) => {
  expect(await nodeOf(shapeXml(BOX), change)).toMatchObject(expected);
});

test("an arc carries its arrow heads, and a closed outline none, whatever lines are in it", async () => {
  const properties = `<a:ln>${RED}<a:tailEnd type="triangle"/></a:ln>`;
  expect(await nodeOf(shapeXml({ ...BOX, preset: "arc", properties }))).toHaveProperty("tailEnd.type", "triangle");
  for (const preset of ["heart", "cube"])
    expect(await nodeOf(shapeXml({ ...BOX, preset, properties }))).not.toHaveProperty("tailEnd");
});

test.each([
  [1, 90],
  [0, 60],
])(
  "with rotWithShape %i, a gradient in a shape turned by 30 degrees has the angle %i",
  async (rotWithShape, angleDeg) => {
    const stops = `<a:gsLst><a:gs pos="0">${RED.replace(/<.?a:solidFill>/g, "")}</a:gs></a:gsLst>`;
    const properties = `<a:gradFill rotWithShape="${rotWithShape}">${stops}<a:lin ang="5400000"/></a:gradFill>`;
    const transform = { ...FLIPPED, flipH: false, rot: 30 * 60_000 };
    expect(await nodeOf(shapeXml({ ...BOX, properties }), { transform })).toMatchObject({ fill: { angleDeg } });
  },
);

test.each([
  ["", {}, undefined],
  ['rotWithShape="0"', {}, -30],
  ['rotWithShape="0"', { flipH: true }, 30],
])("a picture that fills a shape turned by 30 degrees, with '%s' and %j, is turned by %s", async (flag, flip, turn) => {
  const properties = `<a:blipFill ${flag}><a:blip r:embed="rId2"/><a:stretch/></a:blipFill>`;
  const transform = { ...FLIPPED, flipH: false, ...flip, rot: 30 * 60_000 };
  const node = await nodeOf(shapeXml({ ...BOX, properties }), { transform });
  expect(node?.type === "shape" && node.fill.kind === "image" && node.fill.rotationDeg).toBe(turn);
});

test("text stays inside its shape's outline, which may be mirrored", async () => {
  const insets = async (change: object) => {
    const node = await nodeOf(shapeXml({ ...BOX, text: "a" }), change);
    return node?.type === "shape" && node.text?.insets;
  };
  const arrow = { presetGeometry: "leftArrow" };
  expect(await insets(arrow)).toMatchObject({ l: expect.closeTo(34.6), r: expect.closeTo(9.6) });
  const flipped = { ...arrow, transform: FLIPPED };
  expect(await insets(flipped)).toMatchObject({ l: expect.closeTo(9.6), r: expect.closeTo(34.6) });
  const group = await nodeOf(groupXml([shapeXml({ ...BOX, preset: "leftArrow", text: "a" })]), { transform: FLIPPED });
  expect(group).toHaveProperty("children.0.text.insets.l", expect.closeTo(9.6));
});

test.each([
  [{ rotationDeg: 180 }, 0, 180],
  [{ isUpright: true }, 30, 330],
  [{ isUpright: true }, 0, undefined],
])("text with %o in a shape at %i degrees is turned against it by %s", async (body, rot, turned) => {
  const run = { text: "a", fontSize: 10 };
  const text = { paragraphs: [{ runs: [run] }], autofit: "none", wrap: true, ...body };
  const node = await nodeOf(shapeXml(BOX), { text, transform: { ...FLIPPED, flipH: false, rot: 60_000 * rot } });
  expect(node?.type === "shape" && node.text?.turned?.rotationDeg).toBe(turned);
});

test("an arrow end of an unknown type is left out", async () => {
  const properties = `<a:ln>${RED}<a:headEnd type="harpoon"/><a:tailEnd type="oval"/></a:ln>`;
  const node = await nodeOf(shapeXml({ preset: "line", properties }));
  expect(node).toHaveProperty("line.tailEnd.type", "oval");
  expect(node).not.toHaveProperty("line.headEnd");
});

test("a picture is clipped by its preset and mirrored by a flat camera", async () => {
  const scene3d = { cameraPreset: "orthographicFront", cameraRot: { lat: 0, lon: 10800000, rev: 0 } };
  const change = { presetGeometry: "ellipse", transform: FLIPPED, scene3d };
  expect(await nodeOf(pictureXml("rId2"), change, { media: (path) => `data:${path}` })).toMatchObject({
    dataUrl: "data:ppt/media/a.png",
    box: { flipH: false },
    clip: { pathData: "M 0 50 A 100 50 0 1 0 200 50 A 100 50 0 1 0 0 50 Z" },
  });
});

test("a bullet shows the picture that the slide or its master names", async () => {
  const blip = '<a:buBlip><a:blip r:embed="rId101"/></a:buBlip>';
  const paragraph = (properties = "") => `<a:p><a:pPr>${properties}</a:pPr><a:r><a:t>x</a:t></a:r></a:p>`;
  const textStyles = `<p:txStyles><p:bodyStyle><a:lvl1pPr>${blip}</a:lvl1pPr></p:bodyStyle></p:txStyles>`;
  const paragraphs = paragraph() + paragraph(blip) + paragraph('<a:buChar char="-"/>');
  const rel = (target: string) => [{ id: "rId101", type: "image", target: `../media/${target}.png` }];
  const slide = await readSlide(
    { shapes: shapeXml({ placeholder: 'idx="1"', paragraphs }), rels: rel("own") },
    {
      masters: [{ textStyles, rels: rel("master") }],
      parts: { "ppt/media/own.png": TINY_PNG, "ppt/media/master.png": TINY_PNG },
    },
  );
  const [node] = buildRenderSlide(slide, SIZE, { fitWidthPx: 960, media: (path) => path }).nodes;
  const bullets = node && "text" in node ? node.text?.lines.map(({ runs }) => runs[0]!.dataUrl) : [];
  expect(bullets).toEqual(["ppt/media/master.png", "ppt/media/own.png", undefined]);
});

describe("a table", () => {
  test("grows its rows to their text and takes the width of its grid", async () => {
    const table = tableXml([["a\nb"], ["c"]], BOX);
    const grown = 2 * 28.8 + 9.6;
    expect(await nodeOf(table, { colWidths: [150 * PX] })).toMatchObject({
      box: { w: 150, h: expect.closeTo(grown + 50), centerX: 100 },
      cells: [{ h: expect.closeTo(grown) }, { y: expect.closeTo(grown), h: expect.closeTo(50) }],
    });
  });

  test("makes room for margins that are taller than the row", async () => {
    const table = tableXml([["a"]], { box: px(0, 0, 200, 10) }).replace(
      "<a:tcPr",
      `<a:tcPr marT="${20 * PX}" marB="${20 * PX}"`,
    );
    expect(await nodeOf(table)).toMatchObject({ gridY: [0, expect.closeTo(68.8)] });
  });

  test("grows the last row under a cell that spans several", async () => {
    const table = tableXml(
      [
        ["a\nb\nc\nd", "x"],
        ["", "y"],
      ],
      { box: px(0, 0, 200, 60) },
    )
      .replace("<a:tc>", '<a:tc rowSpan="2">')
      .replace(/(<\/a:tr><a:tr [^>]*>)<a:tc>/, '$1<a:tc vMerge="1">');
    const tall = 4 * 28.8 + 9.6;
    expect(await nodeOf(table)).toMatchObject({ gridY: [0, expect.closeTo(38.4), expect.closeTo(tall)] });
  });

  test("anchors a cell's text in the height that its neighbour gave the row", async () => {
    const table = tableXml([["a", "b\nc"]], { box: px(0, 0, 200, 50) }).replace("<a:tcPr", '<a:tcPr anchor="b"');
    expect(await nodeOf(table)).toHaveProperty("cells.0.text.lines.0.top", expect.closeTo(28.8));
  });

  test("from right to left mirrors its cells and their borders, and leaves out covered cells", async () => {
    const l = { fill: { type: "solid", color: "#FF0000" }, width: PX };
    const rows = [[{ gridSpan: 2, borders: { l } }, { merged: true }, {}]];
    expect(await nodeOf(tableXml([["", "", ""]], { box: px(0, 0, 300, 50) }), { rows, rtl: true })).toMatchObject({
      cells: [
        { x: 100, w: 200, gridSpan: 2, borders: { r: { color: "#FF0000" } } },
        { x: 0, w: 100, col: 2 },
      ],
    });
  });
});

test("a chart gets its summary and what was drawn over it; one without anything to draw becomes a chip", async () => {
  const drawnOver = (await readSlide({ shapes: shapeXml({ box: px(50, 10, 20, 30) }) })).elements;
  const chart: ChartModel = { kind: "pie", categories: ["a"], series: [{ values: [1] }], holePct: 50, legendPos: "tr" };
  expect(await nodeOf(shapeXml(BOX), { type: "chart", descr: "vontra-chart", chart, drawnOver })).toMatchObject({
    appCreated: true,
    styleInfo: { kind: "doughnut", legendPos: "r", gridlines: false },
    over: [{ box: { x: 50, y: 10, w: 20, h: 30 } }],
  });
  const empty = { type: "chart", chart: { ...chart, series: [{ values: [undefined] }] } };
  expect(await nodeOf(shapeXml(), empty)).toMatchObject({ type: "placeholder-chip", label: "Chart" });
});

test("content without a model shows its preview, a chip or nothing", async () => {
  const frame = (more: object) => nodeOf(shapeXml(BOX), { type: "passthrough", kind: "unknown", ...more });
  const previewOf = async (xml: string) => (await readSlide({ shapes: xml })).elements;
  const reaching = async (w: number) => frame({ previewShapes: await previewOf(shapeXml({ box: px(0, 0, w, 100) })) });
  expect(await reaching(220)).toMatchObject({ type: "group", diagram: true, children: [{ box: { w: 220 } }] });
  expect(await reaching(480)).toMatchObject({ children: [{ box: { w: expect.closeTo(200), h: 100 } }] });
  const [previewPicture] = await previewOf(pictureXml("rId2"));
  expect(await frame({ previewPicture })).toMatchObject({ type: "picture", box: { w: 200 } });
  expect(await frame({})).toMatchObject({ label: "Unsupported element" });
  expect(await frame({ noChip: true })).toBeUndefined();
});
