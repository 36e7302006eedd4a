import { expect, it } from "vitest";
import { overrideContentType } from "../../../ooxml/index.ts";
import {
  buildDeck,
  comparePackages,
  type DeckDescription,
  NO_DIFFERENCE,
  pictureXml,
  relsXml,
  shapeXml,
  TINY_PNG,
} from "../../testing/index.ts";
import {
  addElement,
  cleanupSupersededSlideResources,
  deleteElement,
  openPptx,
  removePartWithOwnedResources,
  savePptx,
} from "../index.ts";

const IMAGE = "ppt/media/image1.png";
const CHART = "ppt/charts/chart1.xml";
const imageRel = { id: "rId2", type: "image", target: "../media/image1.png" };

async function open(description: DeckDescription) {
  const file = buildDeck({ ...description, parts: { [IMAGE]: TINY_PNG, ...description.parts } });
  const opened = await openPptx(file);
  const deleteFirst = (slideIndex = 0) => {
    const slide = opened.deck.slides[slideIndex]!;
    deleteElement(opened, slide, slide.elements[0]!.id);
  };
  return { opened, deleteFirst, difference: async () => comparePackages(file, await savePptx(opened)) };
}

it("keeps an image until its last picture goes", async () => {
  const { opened, deleteFirst } = await open({
    slides: [
      { shapes: [pictureXml("rId2"), pictureXml("rId2", { id: 3 })], rels: [imageRel] },
      { shapes: pictureXml("rId2"), rels: [imageRel] },
    ],
  });
  const states = [0, 0, 1].map((slideIndex) => {
    deleteFirst(slideIndex);
    return [opened.archive.readRels("ppt/slides/slide1.xml").has("rId2"), opened.archive.has(IMAGE)];
  });
  expect(states).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ]);
});

it.each(['x = "', "x = '"])("keeps an image whose other picture follows the text %s", async (text) => {
  const typed = `<p:sp><p:txBody><a:p><a:r><a:t>let ${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
  const picture = '<p:pic><p:blipFill><a:blip r:embed="rId2"/></p:blipFill></p:pic>';
  const shapes = [pictureXml("rId2"), typed, picture, shapeXml({ id: 4, name: "it's" })];
  const { opened, deleteFirst } = await open({ slides: [{ shapes, rels: [imageRel] }] });
  deleteFirst();
  expect(opened.archive.has(IMAGE)).toBe(true);
});

it("leaves the package alone for an element that refers to nothing", async () => {
  const { deleteFirst, difference } = await open({ slides: [{ shapes: shapeXml(), rels: [imageRel] }] });
  deleteFirst();
  expect(await difference()).toEqual({ ...NO_DIFFERENCE, changed: ["ppt/slides/slide1.xml"] });
});

it("finds all parts of a chart, except for those that others use", async () => {
  const chartRels = "ppt/charts/_rels/chart1.xml.rels";
  const bookRel = { id: "rId1", type: "package", target: "../embeddings/book.xlsx" };
  const rels = [
    { id: "rId3", type: "chart", target: "../charts/chart1.xml" },
    { id: "rId4", type: "hyperlink", target: "../media/image1.png", external: true },
  ];
  const { opened, difference } = await open({
    slides: [{ rels }, { rels: [imageRel] }],
    contentTypes: { [CHART]: "chart" },
    parts: {
      [CHART]: "<c/>",
      [chartRels]: relsXml([bookRel, imageRel]),
      "ppt/embeddings/book.xlsx": "book",
      "ppt/charts/_rels/gone.xml.rels": relsXml([bookRel]),
    },
  });
  const stats = cleanupSupersededSlideResources(
    opened,
    opened.deck.slides[0]!,
    `<x a="rId3" b='rId4' c="rId1"/>`,
    "<x d='rId1'/>",
  );
  expect(stats).toEqual({ relationshipsRemoved: 2, partsRemoved: 2, bytesRemoved: 8 });
  expect(overrideContentType(opened.archive, CHART)).toBeUndefined();
  expect(await difference()).toEqual({
    ...NO_DIFFERENCE,
    removed: [CHART, chartRels, "ppt/embeddings/book.xlsx"],
    changed: ["[Content_Types].xml", "ppt/slides/_rels/slide1.xml.rels"],
  });
});

it("keeps a 3D model while any slide refers to it, also if that change isn't saved yet", async () => {
  const reference = `vontra-3d:${IMAGE}`;
  const { opened, deleteFirst } = await open({ slides: [shapeXml({ name: reference }), ""] });
  const offset = { x: 0, y: 0, cx: 1, cy: 1 };
  addElement(opened.deck.slides[1]!, { kind: "rect", offset, paragraphs: [{ runs: [{ text: reference }] }] });
  deleteFirst(0);
  expect(opened.archive.has(IMAGE)).toBe(true);
  deleteFirst(1);
  expect(opened.archive.has(IMAGE)).toBe(false);
});

it("removes a slide with its notes, which link back to it, and never its layout", async () => {
  const notes = ["ppt/notesSlides/notesSlide1.xml", "ppt/notesSlides/_rels/notesSlide1.xml.rels"] as const;
  const { opened, difference } = await open({
    slides: [{ rels: [{ id: "rId2", type: "notesSlide", target: "../notesSlides/notesSlide1.xml" }] }],
    parts: { [notes[0]]: "<n/>", [notes[1]]: relsXml([{ id: "rId1", type: "slide", target: "../slides/slide1.xml" }]) },
  });
  expect(removePartWithOwnedResources(opened.archive, "ppt/slides/slide1.xml").partsRemoved).toBe(2);
  expect((await difference()).removed).toEqual(["ppt/slides/slide1.xml", "ppt/slides/_rels/slide1.xml.rels", ...notes]);
});
