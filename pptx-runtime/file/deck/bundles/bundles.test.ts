import { expect, test } from "vitest";
import {
  buildDeck,
  comparePackages,
  editDeck,
  groupXml,
  pictureXml,
  shapeXml,
  slideAt,
  TINY_PNG,
} from "../../../testing/index.ts";
import {
  addSlideComment,
  addTable,
  chooseLayout,
  copySlide,
  createBlankPptx,
  fitSlideBundle,
  getSlideComments,
  getSlideNotes,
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
  const { saved: deck } = await editDeck(SOURCE, (opened) => setSlideNotes(opened, 0, "private"));
  const { result, reopened, saved } = await editDeck(deck, (opened) => pasteLast(opened, copySlide(opened, 0)!, true));
  expect(targetsOf(reopened, result)).toEqual([
    "../slideLayouts/slideLayout2.xml",
    "../media/image2.png",
    "https://a.test/?a&b",
    "slide3.xml",
  ]);
  expect(comparePackages(deck, saved).added.sort()).toEqual([
    "ppt/media/image2.png",
    "ppt/slides/_rels/slide4.xml.rels",
    "ppt/slides/slide4.xml",
  ]);
});

test("a slide that was cut keeps its formatted notes, also in another deck", async () => {
  const cut = await openPptx(SOURCE);
  setSlideNotes(cut, 0, "Say hello\nand wait");
  const [path = ""] = cut.archive.pathsMatching(/notesSlide\d+\.xml$/);
  cut.archive.writeText(
    path,
    cut.archive.readText(path)!.replace('dirty="0"', 'b="1"><a:hlinkClick r:id="rId9"/></a:rPr><a:rPr'),
  );
  const bundle = copySlide(cut, 0, { isCut: true })!;
  const { reopened } = await editDeck(await createBlankPptx(), (opened) => pasteLast(opened, bundle));
  expect(getSlideNotes(reopened.archive, reopened.deck.slides.at(-1)!.path)).toBe("Say hello\nand wait");
  const [pasted = ""] = reopened.archive.pathsMatching(/notesSlide\d+\.xml$/);
  expect(partOf(reopened, pasted)).toContain('b="1"');
  expect(partOf(reopened, pasted)).not.toContain("hlinkClick");
});

test("a master is imported once with its layouts, under unused ids, and without the slides to which it links", async () => {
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

test("a copy beside slides of its own master keeps its layout, even if another master has one of the same name", async () => {
  const bundle = await bundleOf();
  const { reopened } = await editDeck({ layouts: [{ name: "Two" }] }, (opened) => {
    pasteLast(opened, bundle, true);
    const copied = copySlide(opened, opened.deck.slides.length - 1);
    if (copied) pasteLast(opened, copied);
  });
  const [first, pasted, copy] = reopened.deck.slides.map(({ layoutPath }) => layoutPath);
  expect([copy, copy === first]).toEqual([pasted, false]);
});

test.each([
  ["its name", ["A", "B", "Two"], "ppt/slides/slide1.xml", 3],
  ["the neighbour", ["A", "B"], "ppt/slides/slide1.xml", 2],
  ["position", ["A", "B"], undefined, 1],
])("a layout is chosen by %s", async (_, names, neighbour, number) => {
  const { archive } = await openPptx(buildDeck({ layouts: names.map((name) => ({ name })), slides: [{ layout: 1 }] }));
  expect(chooseLayout(archive, await bundleOf(), neighbour)).toBe(`ppt/slideLayouts/slideLayout${number}.xml`);
});

test("if no layout has the name, one of the same type is chosen", async () => {
  const { archive } = await openPptx(buildDeck({ layouts: [{ name: "A" }, { name: "B" }], slides: [{ layout: 1 }] }));
  const giveType = (deck: OpenedPptx["archive"], path: string) =>
    deck.writeText(path, (deck.readText(path) ?? "").replace("<p:sldLayout ", '<p:sldLayout type="twoObj" '));
  giveType(archive, "ppt/slideLayouts/slideLayout1.xml");
  const bundle = await bundleOf((source) => giveType(source.archive, "ppt/slideLayouts/slideLayout2.xml"));
  expect(chooseLayout(archive, bundle, "ppt/slides/slide1.xml")).toBe("ppt/slideLayouts/slideLayout1.xml");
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

test("a slide is scaled to a deck of another size, together with its own layout, and only once", async () => {
  const standard = { cx: 800, cy: 600 };
  const placeholder = shapeXml({ placeholder: 'type="title"', box: [80, 60, 640, 100] });
  const content = [
    shapeXml({ box: [0, 0, 800, 600], paragraphs: '<a:p><a:r><a:rPr sz="1400"/><a:t>a</a:t></a:r></a:p>' }),
    groupXml([shapeXml({ id: 4, box: [10, 10, 20, 20] })], { id: 3, box: [10, 10, 20, 20] }),
    shapeXml({ id: 5, placeholder: 'type="title"' }).replace(/<a:xfrm>.*?<\/a:xfrm>/, ""),
  ];
  const source = await openPptx(
    buildDeck({ size: standard, slides: [{ shapes: content }], layouts: [{ shapes: placeholder }] }),
  );
  const copied = copySlide(source, 0);
  const { reopened } = await editDeck({ size: { cx: 3200, cy: 1200 } }, (opened) =>
    [1, 2].map(() => copied && pasteLast(opened, fitSlideBundle(copied, opened.deck.size), true)),
  );
  const box = (x: number, y: number, cx: number, cy: number) => ({ transform: { offset: { x, y, cx, cy } } });
  const fitted = [
    { ...box(800, 0, 1600, 1200), text: { paragraphs: [{ runs: [{ fontSize: 28 }] }] } },
    { ...box(820, 20, 40, 40), children: [box(10, 10, 20, 20)] },
    box(960, 120, 1280, 200),
  ];
  expect([1, 2].map((index) => slideAt(reopened, index).elements)).toMatchObject([fitted, fitted]);
  expect(reopened.archive.pathsMatching(/slideMaster\d+\.xml$/)).toHaveLength(2);
});

test("if the deck has no layout with the slide's placeholders, the slide brings their positions, but no formats", async () => {
  const at = (placeholder: string, y: number, size: number) =>
    shapeXml({ placeholder, box: [80, y, 640, 100], text: "a" }).replace(
      "<a:lstStyle/>",
      `<a:lstStyle><a:lvl1pPr><a:defRPr sz="${size}"><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill></a:defRPr></a:lvl1pPr></a:lstStyle>`,
    );
  const [title, second] = [at('type="title"', 60, 4000), at('type="body" idx="13"', 170, 1600)];
  const text = (shape: string) => shape.replace(/<a:xfrm>.*?<\/a:xfrm>|<a:lstStyle>.*<\/a:lstStyle>/g, "");
  const source = buildDeck({
    slides: [text(title) + text(second)],
    layouts: [{ name: "Lines", shapes: [title, second, shapeXml({ id: 9, text: "Logo" })] }],
  });
  const copied = copySlide(await openPptx(source), 0);
  const { reopened } = await editDeck(await createBlankPptx(), (opened) =>
    [1, 2].map(() => copied && pasteLast(opened, copied)),
  );
  expect(reopened.archive.pathsMatching(/slideMaster\d+\.xml$/)).toHaveLength(1);
  expect(new Set(reopened.deck.slides.map(({ layoutPath }) => layoutPath)).size).toBe(2);
  const { elements, layoutPath = "" } = slideAt(reopened, 2);
  expect(elements.map(({ transform }) => transform.offset.y)).toEqual([60, 170]);
  expect(elements[1]).toMatchObject({ text: { paragraphs: [{ runs: [{ fontSize: 16 }] }] } });
  expect(reopened.archive.readText(layoutPath)).not.toMatch(/FFFFFF|Logo/);
});

test("slides of another deck bring each of their layouts once, in any order of pasting", async () => {
  const slots = [[60], [60, 170]].map((tops) =>
    tops.map((y, i) => shapeXml({ id: i + 2, placeholder: `type="body" idx="${i + 1}"`, box: [80, y, 640, 100] })),
  );
  const withoutPlaces = (shapes: readonly string[]) => shapes.join("").replace(/<a:xfrm>.*?<\/a:xfrm>/g, "");
  const source = await openPptx(
    buildDeck({
      slides: slots.map((shapes, layout) => ({ layout, shapes: withoutPlaces(shapes) })),
      layouts: slots.map((shapes, i) => ({ name: `${i + 1} lines`, shapes })),
    }),
  );
  const { reopened } = await editDeck(await createBlankPptx(), (opened) => {
    for (const index of [1, 0, 1]) {
      const copied = copySlide(source, index);
      if (copied) pasteLast(opened, copied);
    }
    const copied = copySlide(opened, 2);
    if (copied) pasteLast(opened, copied);
  });
  const [, two, one, ...later] = reopened.deck.slides.map(({ layoutPath }) => layoutPath);
  expect([two === one, ...later]).toEqual([false, two, one]);
});

test("a slide pasted beside one of this deck gets that slide's layout, and not one that was imported earlier", async () => {
  const bundle = await bundleOf();
  const { reopened } = await editDeck({ layouts: [{ name: "Other" }] }, (opened) => {
    pasteLast(opened, bundle, true);
    pasteSlide(opened, 0, bundle, {});
  });
  const [first, copy, kept] = reopened.deck.slides.map(({ layoutPath }) => layoutPath);
  expect([copy, copy === kept]).toEqual([first, false]);
});
