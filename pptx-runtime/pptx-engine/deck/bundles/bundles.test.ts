import { expect, test } from "vitest";
import { buildDeck, comparePackages, editDeck, pictureXml, slideAt, TINY_PNG } from "../../../testing/index.ts";
import {
  addSlideComment,
  addTable,
  chooseLayout,
  copySlide,
  createBlankPptx,
  getSlideComments,
  type OpenedPptx,
  openPptx,
  pasteSlide,
  type SlideBundle,
  setSlideNotes,
} from "../../index.ts";
import { captures, partOf, targetsOf } from "../deck.fixture.ts";

const image = { id: "rId2", type: "image", target: "../media/image1.png" };
const jump = { id: "rId4", type: "slide", target: "slide3.xml" };
const SOURCE = buildDeck({
  slides: [
    {
      layout: 1,
      shapes: pictureXml("rId2"),
      rels: [image, { id: "rId3", type: "hyperlink", target: "https://a.test/?a&amp;b", external: true }, jump],
    },
    "",
    "",
  ],
  layouts: [{ name: "One" }, { name: "Two" }],
  masters: [{ rels: [image, { ...jump, target: "../slides/slide3.xml" }] }],
  parts: { "ppt/media/image1.png": TINY_PNG },
});

async function bundleOf(prepare: (opened: OpenedPptx) => unknown = () => {}): Promise<SlideBundle> {
  const opened = await openPptx(SOURCE);
  prepare(opened);
  return JSON.parse(JSON.stringify(copySlide(opened, 0)));
}

function pasteLast(opened: OpenedPptx, bundle: SlideBundle, keepSourceFormatting = false): string {
  return pasteSlide(opened, opened.deck.slides.length - 1, bundle, { keepSourceFormatting })?.path ?? "";
}

test("a copy in its own deck has its own picture, the same links and no notes", async () => {
  const bundle = await bundleOf((opened) => setSlideNotes(opened, 0, "private"));
  const { result, reopened, saved } = await editDeck(SOURCE, (opened) => pasteLast(opened, bundle, true));
  expect(targetsOf(reopened, result)).toEqual([
    "../slideLayouts/slideLayout2.xml",
    "../media/image2.png",
    "https://a.test/?a&b",
    "slide3.xml",
  ]);
  expect(comparePackages(SOURCE, saved).added.sort()).toEqual([
    "ppt/media/image2.png",
    "ppt/slides/_rels/slide4.xml.rels",
    "ppt/slides/slide4.xml",
  ]);
});

test("a family is imported once, under ids that no master or layout has, and without the slides it links to", async () => {
  const bundle = await bundleOf();
  const { reopened } = await editDeck(await createBlankPptx(), (opened) => {
    pasteLast(opened, bundle, true);
    pasteLast(opened, bundle, true);
  });
  const masters = reopened.archive.pathsMatching(/^ppt\/slideMasters\/\w+\.xml$/);
  const lists = ["ppt/presentation.xml", ...masters].map((path) => partOf(reopened, path)).join("");
  expect(captures(lists, /<p:sld(?:Master|Layout)Id id="21474836(\d+)"/g)).toEqual(["48", "50", "49", "51", "52"]);
  expect(reopened.deck.slides.map(({ masterPath }) => masterPath)).toEqual([masters[0], masters[1], masters[1]]);
  expect(reopened.archive.pathsMatching(/^ppt\/slides\/\w+\.xml$/)).toHaveLength(3);
  expect(targetsOf(reopened, "ppt/slides/slide2.xml").at(-1)).toBe("slide2.xml");
  expect(targetsOf(reopened, "ppt/slideMasters/slideMaster2.xml").at(-1)).toBe("../slides/slide1.xml");
});

test.each([
  ["its name", ["A", "B", "Two"], "ppt/slides/slide1.xml", 3],
  ["the neighbour", ["A", "B"], "ppt/slides/slide1.xml", 2],
  ["position", ["A", "B"], undefined, 1],
])("a layout is chosen by %s", async (_, names, neighbour, number) => {
  const { archive } = await openPptx(buildDeck({ layouts: names.map((name) => ({ name })), slides: [{ layout: 1 }] }));
  expect(chooseLayout(archive, await bundleOf(), neighbour)).toBe(`ppt/slideLayouts/slideLayout${number}.xml`);
});

test("comments keep their authors in a deck that numbers its own otherwise", async () => {
  const bundle = await bundleOf((opened) => addSlideComment(opened, 0, { author: "Ann", text: "theirs" }));
  const { result, reopened } = await editDeck({}, (opened) => {
    addSlideComment(opened, 0, { author: "Bo", text: "ours" });
    return pasteLast(opened, bundle);
  });
  expect(getSlideComments(reopened.archive, result)).toMatchObject([{ author: "Ann", authorId: 1, text: "theirs" }]);
});

test("a table takes its style along, once", async () => {
  const offset = { x: 0, y: 0, cx: 900, cy: 500 };
  const source = await editDeck({}, (opened) => addTable(opened, 0, { rows: 2, cols: 2, offset }));
  const bundle = copySlide(source.opened, 0);
  const { reopened } = await editDeck({}, (opened) => bundle && [pasteLast(opened, bundle), pasteLast(opened, bundle)]);
  expect(slideAt(reopened, 1).elements).toMatchObject([{ styleIsCustom: true }]);
  expect(partOf(reopened, "ppt/tableStyles.xml")).toBe(partOf(source.reopened, "ppt/tableStyles.xml"));
});
