import { expect, test } from "vitest";
import { buildDeck, groupXml, pictureXml, relsXml, type SlideDescription, shapeXml } from "../../testing/index.ts";
import { buildDecorations, listMasterParts, openPptx, parseMasterPart } from "../index.ts";

const NUMBER_FIELD = '<a:p><a:fld id="{1}" type="slidenum"><a:t>‹#›</a:t></a:fld></a:p>';
const number = (name: string) => shapeXml({ name, placeholder: 'type="sldNum"', paragraphs: NUMBER_FIELD });
const MASTER = {
  shapes: [
    pictureXml("img", { name: "logo" }),
    number("master number"),
    shapeXml({ name: "footer", placeholder: 'type="ftr"' }),
    shapeXml({ name: "title", placeholder: 'type="title"', box: [1, 2, 3, 4] }),
    groupXml([shapeXml({ placeholder: 'type="body"' })]),
    shapeXml().replace("<p:cNvPr ", '<p:cNvPr hidden="1" '),
  ],
  rels: [{ id: "img", type: "image", target: "../media/logo.png" }],
};
const RULE = shapeXml({ name: "rule" });
const ADRIFT = shapeXml({ paragraphs: NUMBER_FIELD }).replace(/<p:spPr>.*<\/p:spPr>/, "<p:spPr/>");
const NUMBERED = { after: '<p:hf sldNum="1" dt="0"/>' };
const HIDING = { attributes: 'showMasterSp="0"' };

type Pages = Partial<Record<"master" | "layout" | "slide", SlideDescription>>;

function open({ master, layout, slide = {} }: Pages) {
  const layouts = [{ shapes: RULE, ...layout }];
  return openPptx(buildDeck({ masters: [{ ...MASTER, ...master }], layouts, slides: ["", "", slide] }));
}

test.each<[string, Pages, string[]]>([
  ["no placeholder unless it is switched on", {}, ["logo", "rule"]],
  ["the master's number", { master: NUMBERED }, ["logo", "master number", "rule"]],
  ["the layout's number instead", { master: NUMBERED, layout: { shapes: number("own") } }, ["logo", "own"]],
  ["no second number", { master: NUMBERED, slide: { shapes: number("own") } }, ["logo", "rule"]],
  [
    "no number that a layout refuses",
    { master: NUMBERED, layout: { after: '<p:hf sldNum="false"/>' } },
    ["logo", "rule"],
  ],
  ["only footers when it hides shapes", { master: NUMBERED, slide: HIDING }, ["master number"]],
  ["the layout's shapes when that hides the master's", { layout: HIDING }, ["rule"]],
  ["no words that have no position", { layout: { shapes: ADRIFT + RULE } }, ["logo", "rule"]],
  ["the layout's shapes under a damaged master", { master: { xml: "<p:sldMaster/>" } }, ["rule"]],
])("a slide shows %s", async (_, pages, names) => {
  const { deck } = await open(pages);
  expect(deck.slides[2]?.decorations?.map((element) => element.name)).toEqual(names);
});

test("each slide has its own decorations, with its number", async () => {
  const { deck, archive } = await open({ master: NUMBERED });
  deck.slides.forEach((slide, i) => {
    expect(slide.decorations).toMatchObject([
      { mediaRef: "ppt/media/logo.png", anchor: { spIndex: -1, originalXml: "" } },
      { text: { paragraphs: [{ runs: [{ text: String(i + 1) }] }] }, anchor: { spIndex: -2 } },
      { anchor: { spIndex: -1 } },
    ]);
  });
  expect(buildDecorations(archive, { ...deck.slides[0]!, masterSpHidden: true })).toHaveLength(1);
});

test("masters and layouts are listed by number under the names that people gave them", async () => {
  const masters = Array.from({ length: 10 }, () => ({}));
  const layouts = [
    { master: 9, name: "Title &amp; Content" },
    { master: 1, name: "" },
  ];
  const { archive } = await openPptx(buildDeck({ masters, layouts }));
  const listed = listMasterParts(archive).map(({ kind, name }) => `${kind} ${name}`);
  expect(listed.slice(1, 4)).toEqual(["master slideMaster2", "layout slideLayout2", "master slideMaster3"]);
  expect(listed.slice(-2)).toEqual(["master slideMaster10", "layout Title & Content"]);
});

test("a layout that is parsed without a slide inherits from its master", async () => {
  const path = "ppt/slideLayouts/slideLayout1.xml";
  const { archive } = await open({ master: NUMBERED, layout: { shapes: shapeXml({ placeholder: 'type="title"' }) } });
  expect(parseMasterPart(archive, path)).toMatchObject({
    masterPath: "ppt/slideMasters/slideMaster1.xml",
    elements: [{ transform: { offset: { x: 1, y: 2, cx: 3, cy: 4 } } }],
    decorations: [{ name: "logo" }],
  });
  expect(parseMasterPart(archive, "ppt/slideMasters/slideMaster1.xml")).not.toHaveProperty("decorations");
  expect(parseMasterPart((await open({ layout: HIDING })).archive, path)).not.toHaveProperty("decorations");
  expect(parseMasterPart(archive, "ppt/slideLayouts/slideLayout9.xml")).toBeUndefined();
});

test.each([
  ["its own picture", `<p:oleObj>${pictureXml("img")}</p:oleObj>`],
  ["the image of its VML shape", '<p:oleObj spid="s1"/>'],
])("an object embedded in a master shows %s", async (_, object) => {
  const shapes = `<p:graphicFrame><a:graphic><a:graphicData uri="x/ole">${object}</a:graphicData></a:graphic></p:graphicFrame>`;
  const rels = [...MASTER.rels, { id: "vml", type: "vmlDrawing", target: "../drawings/a.vml" }];
  const parts = {
    "ppt/drawings/a.vml": '<v:shape id="s1"><v:imagedata o:relid="img"/></v:shape>',
    "ppt/drawings/_rels/a.vml.rels": relsXml(MASTER.rels),
  };
  const { deck, archive } = await openPptx(buildDeck({ masters: [{ shapes, rels }], parts }));
  for (const page of [deck.slides[0], parseMasterPart(archive, "ppt/slideLayouts/slideLayout1.xml")])
    expect(page?.decorations).toMatchObject([{ previewPicture: { mediaRef: "ppt/media/logo.png" } }]);
});
