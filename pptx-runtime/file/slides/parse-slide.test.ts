import { describe, expect, test } from "vitest";
import {
  buildDeck,
  type DeckDescription,
  groupXml,
  pictureXml,
  type SlideDescription,
  shapeXml,
  solidFillXml,
  tableXml,
  themeXml,
} from "../../testing/index.ts";
import { openPptx, parseSlideFromArchive, patchSlideXml, sliceGroupChildXmls } from "../index.ts";

async function readSlide(slide: SlideDescription | string, deck: DeckDescription = {}) {
  return (await openPptx(buildDeck({ ...deck, slides: [slide] }))).deck.slides[0]!;
}

const hidden = (xml: string) => xml.replace("<p:cNvPr ", '<p:cNvPr hidden="1" ');
const EQUATION =
  '<m:oMath><m:r><a:rPr b="1"/><m:t>x=</m:t></m:r><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num><m:den><m:r><m:t>2</m:t></m:r></m:den></m:f></m:oMath>';
const solid = (color: string) => ({ type: "solid", color });

describe("the shape tree", () => {
  test("hidden and empty elements are kept without being drawn", async () => {
    const slide = await readSlide(`${hidden(shapeXml({ box: [1, 2, 3, 4] }))}<p:sp/> <p:extLst/>${pictureXml("x")}`);
    const silent = { type: "passthrough", kind: "unknown", noChip: true };
    expect(slide.elements).toMatchObject([
      { ...silent, transform: { offset: { x: 1, y: 2, cx: 3, cy: 4 } } },
      { ...silent, anchor: { spIndex: 1, originalXml: "<p:sp/>", gapAfter: " <p:extLst/>" } },
      { type: "picture" },
    ]);
    expect(patchSlideXml(slide)).toBe(slide.originalXml);
  });

  test.each([
    ["a table among the choices", tableXml([["a"]]), pictureXml("x"), { type: "table" }],
    ["the fallback for a frame that isn't understood", tableXml([]), pictureXml("x"), { type: "picture" }],
    ["the fallback for a shape", shapeXml({ name: "choice" }), shapeXml({ name: "fallback" }), { name: "fallback" }],
    [
      "a group",
      groupXml([]),
      groupXml([shapeXml({ name: "in it" })]),
      { previewGroup: { children: [{ name: "in it" }] } },
    ],
    ["the choice where the fallback is empty", shapeXml({ name: "choice" }), "", { name: "choice" }],
    [
      "an equation in one line where there is no picture of it",
      shapeXml({ box: [1, 2, 3, 4], paragraphs: `<a:p><a:r><a:t>so </a:t></a:r><a14:m>${EQUATION}</a14:m></a:p>` }),
      "",
      {
        type: "passthrough",
        transform: { offset: { x: 1, y: 2, cx: 3, cy: 4 } },
        previewGroup: {
          children: [{ text: { paragraphs: [{ runs: [{ text: "so " }, { text: "x=a/2", bold: true }] }] } }],
        },
      },
    ],
  ])("alternate content shows %s", async (_, choice, fallback, expected) => {
    const xml = `<mc:AlternateContent><mc:Choice>${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;
    expect((await readSlide(xml)).elements).toMatchObject([{ ...expected, anchor: { originalXml: xml } }]);
  });
});

test("form controls show their pictures", async () => {
  const { archive } = await openPptx(buildDeck({ slides: [""] }));
  const path = "ppt/slides/slide1.xml";
  const control = (content: string) => `<p:control spid="1">${content}</p:control>`;
  const controls = `<p:controls><mc:AlternateContent><mc:Choice>${control("")}</mc:Choice><mc:Fallback>${control(pictureXml("x", { name: "Button" }))}</mc:Fallback></mc:AlternateContent></p:controls>`;
  const slide = parseSlideFromArchive(
    archive,
    path,
    archive.readText(path)!.replace("</p:cSld>", `${controls}</p:cSld>`),
  );
  expect(slide).toMatchObject({ elements: [], controls: [{ type: "picture", name: "Button" }] });
});

describe("groups", () => {
  test("hold their visible children in document order, and their text holds all", async () => {
    const children = [
      pictureXml("x", { id: 3 }),
      hidden(shapeXml({ id: 4 })),
      groupXml([shapeXml({ id: 6 })], { id: 5 }),
    ];
    const equation = `<mc:AlternateContent><mc:Choice>${shapeXml({ id: 8 })}</mc:Choice><mc:Fallback>${pictureXml("x", { id: 8 })}</mc:Fallback></mc:AlternateContent>`;
    const xml = groupXml([...children, equation, shapeXml({ id: 7 })], { box: [1, 2, 3, 4] });
    expect((await readSlide(xml)).elements[0]).toMatchObject({
      childOffset: { x: 1, y: 2, cx: 3, cy: 4 },
      children: [
        { type: "picture", nvId: "3", anchor: { spIndex: -1, originalXml: "" } },
        { type: "group", nvId: "5", children: [{ nvId: "6" }] },
        { type: "picture", nvId: "8" },
        { nvId: "7" },
      ],
    });
    expect(sliceGroupChildXmls(xml)).toEqual([...children, equation, shapeXml({ id: 7 })]);
  });

  test.each([
    ["", solid("#FF0000")],
    ["<a:grpFill/>", solid("#FF0000")],
    ["<a:noFill/>", { type: "none" }],
    [solidFillXml("00FF00"), solid("#00FF00")],
  ])("an inner group with the fill '%s' hands down %j", async (innerFill, fill) => {
    const group = (own: string, child: string) => `<p:grpSp><p:grpSpPr>${own}</p:grpSpPr>${child}</p:grpSp>`;
    const slide = await readSlide(
      group(solidFillXml("FF0000"), group(innerFill, shapeXml({ properties: "<a:grpFill/>" }))),
    );
    expect(slide.elements).toMatchObject([{ children: [{ children: [{ fill }] }] }]);
  });
});

test("a group's picture or gradient extends over all shapes in it, also those in an inner group", async () => {
  const half = (x: number) => shapeXml({ id: 3 + x, box: [x, 0, 200, 100], properties: "<a:grpFill/>" });
  const inner = groupXml([half(0), half(200)], { id: 9, box: [0, 0, 400, 100] });
  const fills = async (fill: string) => {
    const outer = groupXml([inner.replace('<a:off x="0"', '<a:off x="400"')], { id: 10, box: [0, 0, 800, 100] });
    const shapes = outer.replace("</p:grpSpPr>", `${fill}</p:grpSpPr>`);
    const rels = [{ id: "img", type: "image", target: "../media/a.png" }];
    const [group] = (await readSlide({ shapes, rels })).elements;
    const [within] = group?.type === "group" ? group.children : [];
    return within?.type === "group" ? within.children.map((child) => "fill" in child && child.fill) : [];
  };
  const picture = '<a:blipFill><a:blip r:embed="img"/><a:stretch><a:fillRect/></a:stretch></a:blipFill>';
  expect(await fills(picture)).toMatchObject([
    { fillRect: { l: -2, t: 0, r: -1, b: 0 } },
    { fillRect: { l: -3, t: 0, r: 0, b: 0 } },
  ]);
  const stop = (pos: number, color: string) => `<a:gs pos="${pos}"><a:srgbClr val="${color}"/></a:gs>`;
  const stops = stop(0, "000000") + stop(50000, "000000") + stop(100000, "FF0000");
  expect(await fills(`<a:gradFill><a:gsLst>${stops}</a:gsLst><a:lin ang="0"/></a:gradFill>`)).toMatchObject([
    {
      stops: [
        { pos: 0, color: "#000000" },
        { pos: 1, color: "#800000" },
      ],
    },
    {
      stops: [
        { pos: 0, color: "#800000" },
        { pos: 1, color: "#FF0000" },
      ],
    },
  ]);
});

describe("the background", () => {
  const own = (fill: string) => `<p:bg><p:bgPr>${fill}</p:bgPr></p:bg>`;
  const reference = (idx: number) => `<p:bg><p:bgRef idx="${idx}"><a:schemeClr val="accent2"/></p:bgRef></p:bg>`;
  const masters = [{ background: own(solidFillXml("333333")) }];
  const imageLayout = {
    background: own('<a:blipFill><a:blip r:embed="img"/></a:blipFill>'),
    rels: [{ id: "img", type: "image", target: "../media/layout.png" }],
  };

  test.each<[string, SlideDescription, DeckDescription, object | undefined]>([
    ["the slide's", { background: own(solidFillXml("111111")) }, { masters }, solid("#111111")],
    ["a theme style", {}, { masters, layouts: [{ background: reference(1001) }] }, solid("#ED7D31")],
    ["a reference's colour", { background: reference(0) }, {}, solid("#ED7D31")],
    ["the master's, past an empty one", { background: "<p:bg></p:bg>" }, { masters }, solid("#333333")],
    ["the theme's", {}, { masters: [{ theme: themeXml({ lt1: "1F1F1F" }) }] }, solid("#1F1F1F")],
    ["none when that is white", {}, {}, undefined],
    [
      "the layout's image",
      {},
      { layouts: [imageLayout] },
      expect.objectContaining({ mediaRef: "ppt/media/layout.png" }),
    ],
  ])("is %s", async (_, description, deck, expected) => {
    const slide = await readSlide(description, deck);
    expect(slide.background).toEqual(expected);
    expect(slide.bgOwn).toBe(description.background ? true : undefined);
  });
});

describe("what slides share", () => {
  const title = shapeXml({ placeholder: 'type="title"', text: "Title" });
  const titleIn = (color: string) => ({ elements: [{ text: { paragraphs: [{ runs: [{ color }] }] } }] });

  test("is read under each slide's own colour map", async () => {
    const after = '<p:clrMapOvr><a:overrideClrMapping bg1="dk1" tx1="lt1"/></p:clrMapOvr>';
    const { deck } = await openPptx(buildDeck({ slides: [title, { shapes: title, after }, title] }));
    expect(deck.slides).toMatchObject([titleIn("#000000"), titleIn("#FFFFFF"), titleIn("#000000")]);
  });

  test("changes if its part is replaced, but not if another slide's model is edited", async () => {
    const { deck, archive } = await openPptx(buildDeck({ slides: [title, title] }));
    deck.slides[0]!.elements[0]!.transform.offset.x = 1;
    archive.writeText("ppt/theme/theme1.xml", themeXml({ dk1: "123456" }));
    const slide = parseSlideFromArchive(archive, "ppt/slides/slide2.xml");
    expect(slide).toMatchObject(titleIn("#123456"));
    expect([slide, deck.slides[1]].map((model) => model?.elements[0]?.transform.offset.x)).toEqual([838200, 838200]);
  });

  test("links to slides follow the presentation's order", async () => {
    const paragraphs = '<a:p><a:r><a:rPr><a:hlinkClick r:id="to"/></a:rPr><a:t>go</a:t></a:r></a:p>';
    const linking = { shapes: shapeXml({ paragraphs }), rels: [{ id: "to", type: "slide", target: "slide3.xml" }] };
    const { archive } = await openPptx(buildDeck({ slides: [linking, "", ""] }));
    const reread = () => JSON.stringify(parseSlideFromArchive(archive, "ppt/slides/slide1.xml"));
    expect(reread()).toContain('"slide:2"');
    const rels = "ppt/_rels/presentation.xml.rels";
    archive.writeText(rels, archive.readText(rels)!.replace("slide2.xml", "slide3.xml"));
    expect(reread()).toContain('"slide:1"');
  });
});
