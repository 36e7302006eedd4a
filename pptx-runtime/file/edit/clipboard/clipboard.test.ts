import { expect, it } from "vitest";
import {
  buildDeck,
  type DeckDescription,
  editDeck,
  editSlide,
  groupXml,
  pictureXml,
  shapeXml,
  slideAt,
  themeXml,
} from "../../../testing/index.ts";
import { copySlide } from "../../deck/index.ts";
import { deleteElement, openPptx } from "../../document/index.ts";
import { elementDurableId, type OpenedPptx } from "../../model/index.ts";
import { addChart, addTable, copyElementData, pasteElements, pasteSlide, ungroupElement } from "../index.ts";

const SHIFT = { dx: 10, dy: 20 };
const image = (id: string) => ({ id, type: "image", target: "../media/image1.png" });
const LINKED_PICTURE: DeckDescription = {
  slides: [
    {
      shapes: pictureXml("rId2").replace('"Picture 2"/>', '"Picture 2"><a:hlinkClick r:id="rId3"/></p:cNvPr>'),
      rels: [image("rId2"), { id: "rId3", type: "hyperlink", target: "https://example.com/?a&amp;b", external: true }],
    },
    { shapes: pictureXml("rId3"), rels: [image("rId3")] },
  ],
  parts: { "ppt/media/image1.png": "source" },
};

function copyAll(opened: OpenedPptx) {
  return slideAt(opened).elements.map((element) => copyElementData(opened, slideAt(opened), element));
}

it("a pasted element uses existing relationships of the slide, and its references get their ids", async () => {
  const { reopened } = await editDeck(LINKED_PICTURE, (opened) =>
    [0, 1].map((index) => pasteElements(opened, index, copyAll(opened).slice(0, 1), SHIFT)),
  );
  expect(reopened.archive.readRels(slideAt(reopened).path).size).toBe(3);
  const { path, elements } = slideAt(reopened, 1);
  expect(elements[1]?.anchor.originalXml).toMatch(/r:id="rId4".*r:embed="rId3"/);
  expect(reopened.archive.readRels(path).get("rId4")).toMatchObject({
    target: "https://example.com/?a&b",
    targetMode: "External",
  });
});

it("a picture pasted twice into a deck with another image of that name adds one image under a new name", async () => {
  const items = copyAll(await openPptx(buildDeck(LINKED_PICTURE)));
  const other = { ...LINKED_PICTURE, parts: { "ppt/media/image1.png": "other" } };
  const { slide, reopened } = await editSlide(other, ({ opened }) =>
    [1, 2].map(() => pasteElements(opened, 0, items, SHIFT)),
  );
  expect(slide.elements).toMatchObject([1, 2, 2].map((n) => ({ mediaRef: `ppt/media/image${n}.png` })));
  expect(reopened.archive.readText("ppt/media/image2.png")).toBe("source");
});

it("every pasted chart has its own part and durable id, even if the original was cut", async () => {
  const { slide, reopened } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, {
      kind: "bar",
      categories: ["a"],
      series: [{ values: [1] }],
      offset: { x: 0, y: 0, cx: 9, cy: 9 },
    });
    const items = copyAll(opened);
    deleteElement(opened, slideAt(opened), id());
    for (const _ of [1, 2]) pasteElements(opened, 0, items, SHIFT);
  });
  expect(slide.elements.map(({ type }) => type)).toEqual(["chart", "chart"]);
  expect(new Set(slide.elements.map(elementDurableId)).size).toBe(2);
  expect([...reopened.archive.entries.keys()].filter((path) => /chart\d.xml$|xlsx$/.test(path))).toHaveLength(4);
});

it("pasted elements get new ids, are moved without moving a group's children twice, and connectors join the copies", async () => {
  const connector =
    '<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="2" name="c"/><p:cNvCxnSpPr><a:stCxn id="4" idx="0"/></p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr><p:spPr/></p:cxnSp>';
  const group = groupXml([shapeXml({ id: 4, box: [1, 1, 5, 5] })], { id: 3, box: [1, 1, 5, 5] });
  const { slide, result } = await editSlide(connector + group, ({ opened }) =>
    [[], copyAll(opened)].map((items) => pasteElements(opened, 0, items, SHIFT)?.elementIds.length),
  );
  expect(result).toEqual([undefined, 2]);
  expect(slide.elements.slice(2)).toMatchObject([
    { connection: { start: { id: 7 } } },
    {
      transform: { offset: { x: 11, y: 21 } },
      childOffset: { x: 1 },
      children: [{ nvId: "7", transform: { offset: { x: 1 } } }],
    },
  ]);
});

it("pasted XML declares the namespaces that it uses, and so do a group's children after ungrouping", async () => {
  const extension = '<a:extLst><a:ext uri="x"><p14:mark a14:on="1"/></a:ext></a:extLst>';
  const source = {
    attributes: 'xmlns:p14="urn:p14" xmlns:a14="urn:a14" xmlns:unused="urn:unused"',
    shapes: groupXml([shapeXml({ id: 3, properties: extension })]),
  };
  const { reopened } = await editDeck({ slides: [source, ""] }, (opened) => {
    const ids = pasteElements(opened, 1, [...copyAll(opened), ...copyAll(opened)], SHIFT)?.elementIds;
    ungroupElement(opened, 1, ids?.[0] ?? "");
  });
  expect(slideAt(reopened, 1).elements.map(({ anchor }) => anchor.originalXml.split(">")[0])).toEqual(
    ["p:grpSp", "p:sp"].map((name) => `<${name} xmlns:p14="urn:p14" xmlns:a14="urn:a14"`),
  );
});

it("a table keeps its style in another deck", async () => {
  const source = await openPptx(buildDeck());
  addTable(source, 0, { rows: 1, cols: 1, offset: { x: 0, y: 0, cx: 9, cy: 9 } });
  const { slide } = await editSlide("", ({ opened }) => pasteElements(opened, 0, copyAll(source), SHIFT));
  expect(slide.elements).toMatchObject([{ rows: [[{ fill: { color: "#F2F2F2" } }]] }]);
});

it("a pasted gradient without stops is only kept if the deck's theme defines them", async () => {
  const style = '<p:style><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef></p:style>';
  const shape = shapeXml({ properties: '<a:gradFill><a:lin ang="0"/></a:gradFill>' }).replace("</p:sp>", `${style}$&`);
  const gradient = '<a:gradFill><a:gsLst><a:gs pos="0"><a:schemeClr val="phClr"/></a:gs></a:gsLst></a:gradFill>';
  const items = copyAll(await openPptx(buildDeck({ slides: [shape] })));
  const keeps = async (theme: string) => {
    const { xml } = await editSlide({ masters: [{ theme }] }, ({ opened }) => pasteElements(opened, 0, items, SHIFT));
    return xml.includes("<a:gradFill");
  };
  expect(await keeps(themeXml().replace("<a:fillStyleLst>", `$&${gradient}`))).toBe(true);
  expect(await keeps(themeXml())).toBe(false);
});

it("a pasted placeholder keeps its position, even if its new layout has no placeholder of this kind or another position", async () => {
  const date = shapeXml({ placeholder: 'type="dt"', box: [80, 60, 640, 100] });
  const slide = { shapes: date.replace(/<a:xfrm>.*?<\/a:xfrm>/, "") };
  const layouts = [{ shapes: date }, {}, { shapes: date.replace('x="80"', 'x="500"') }];
  const { reopened } = await editDeck({ slides: [slide, { layout: 1 }, { layout: 2 }, slide], layouts }, (opened) =>
    [0, 1, 2, 3].map((index) => {
      const shift = index === 0 ? SHIFT : { dx: 0, dy: 0 };
      return pasteElements(opened, index, copyAll(opened).slice(0, 1), shift);
    }),
  );
  const pasted = [0, 1, 2, 3].map((index) => slideAt(reopened, index).elements.at(-1));
  expect(pasted.map((element) => element?.transform.offset)).toMatchObject([
    { x: 90, y: 80, cx: 640, cy: 100 },
    { x: 80, y: 60, cx: 640, cy: 100 },
    { x: 80, y: 60, cx: 640, cy: 100 },
    { x: 80, y: 60, cx: 640, cy: 100 },
  ]);
  expect(pasted[3]?.anchor.originalXml).not.toContain("<a:xfrm");
});

it("a pasted text keeps the default formats of its deck, whether its shape or the whole slide was copied", async () => {
  const presentation = (level: string) => ({ after: `<p:defaultTextStyle>${level}</p:defaultTextStyle>` });
  const paragraphs = '<a:p><a:r><a:t>a</a:t></a:r></a:p><a:p><a:pPr algn="r"/><a:r><a:t>b</a:t></a:r></a:p>';
  const centred = presentation('<a:lvl1pPr algn="ctr"><a:defRPr sz="2400"/></a:lvl1pPr>');
  const source = await openPptx(buildDeck({ presentation: centred, slides: [shapeXml({ paragraphs })] }));
  const pasteBoth = async (deck: DeckDescription) => {
    const { reopened } = await editDeck(deck, (opened) => {
      pasteElements(opened, 0, copyAll(source), SHIFT);
      const bundle = copySlide(source, 0);
      if (bundle) pasteSlide(opened, 0, bundle);
    });
    return [0, 1].map((index) => slideAt(reopened, index).elements[0]);
  };
  const shown = { text: { paragraphs: [{ align: "center", runs: [{ fontSize: 24 }] }, { align: "right" }] } };
  const written = { anchor: { originalXml: expect.stringContaining("<a:lvl1pPr") } };
  expect(await pasteBoth({})).toMatchObject([shown, shown]);
  expect(await pasteBoth({ presentation: centred })).toMatchObject([shown, shown]);
  expect(await pasteBoth({ presentation: centred })).not.toMatchObject([written, written]);
});
