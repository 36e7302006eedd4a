import { describe, expect, it } from "vitest";
import {
  buildDeck,
  type DeckDescription,
  editDeck,
  groupXml,
  pictureXml,
  shapeXml,
  slideAt,
  TINY_PNG,
  tableXml,
  themeXml,
} from "../../../testing/index.ts";
import { captures } from "../../deck/deck.fixture.ts";
import {
  addSlideComment,
  copySlide,
  deleteSlideComment,
  getSections,
  getSlideAnimations,
  getSlideComments,
  setSections,
  setSlideAnimations,
} from "../../deck/index.ts";
import { openPptx } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import {
  addChart,
  deleteSlide,
  duplicateSlide,
  extractMergeSlideSource,
  insertBlankSlide,
  insertSlideWithLayout,
  mergeSlideFromSource,
  pasteSlide,
} from "../index.ts";

const LAYOUT = "ppt/slideLayouts/slideLayout1.xml";
const IMAGE = { id: "rId2", type: "image", target: "../media/image1.png" };
const WITH_PICTURE: DeckDescription = {
  slides: [{ shapes: pictureXml("rId2") + shapeXml({ id: 3, text: "a\nb" }), rels: [IMAGE] }, ""],
  parts: { "ppt/media/image1.png": TINY_PNG },
};
const link = (id: string) =>
  shapeXml({ id: 9 }).replace('"Shape 9"/>', `"Shape 9"><a:hlinkClick r:id="${id}"/></p:cNvPr>`);
const numbers = ({ deck }: OpenedPptx) => deck.slides.map(({ path }) => Number(/\d+/.exec(path)));

describe("new slides", () => {
  it("come after the slide they are made from, also in the saved file and in its section", async () => {
    const { opened, reopened, result } = await editDeck(WITH_PICTURE, (opened) => {
      setSections(opened, [
        { name: "A", slideIndices: [0] },
        { name: "B", slideIndices: [1] },
      ]);
      insertBlankSlide(opened, 0);
      insertSlideWithLayout(opened, 2, LAYOUT);
      duplicateSlide(opened, 0, { clearText: true });
      return [
        insertBlankSlide(opened, 9),
        duplicateSlide(opened, 9),
        insertSlideWithLayout(opened, 0, "builtin:blank"),
      ];
    });
    expect(result).toEqual([null, null, null]);
    for (const deck of [opened, reopened]) expect(numbers(deck)).toEqual([1, 5, 3, 2, 4]);
    expect(getSections(reopened).map(({ slideIndices }) => slideIndices)).toEqual([
      [0, 1, 2],
      [3, 4],
    ]);
    expect(slideAt(reopened, 2)).toMatchObject({ layoutPath: LAYOUT, elements: [] });
    expect(slideAt(reopened, 1).elements).toMatchObject([
      { mediaRef: "ppt/media/image1.png" },
      { text: { paragraphs: [{ runs: [{ text: "" }] }] } },
    ]);
  });

  it("a duplicate without texts keeps their formats, and also footers and slide numbers", async () => {
    const run = (text: string, looks: string) => `<a:r><a:rPr ${looks}/><a:t>${text}</a:t></a:r>`;
    const paragraphs = `<a:p><a:pPr algn="r"/>${run("Plan", 'b="1" sz="2800"')}${run("!", "")}</a:p><a:p/>${`<a:p>${run("Point", 'sz="1400"')}</a:p>`.repeat(2)}`;
    const number = '<a:p><a:fld id="{1}" type="slidenum"><a:rPr/><a:t>7</a:t></a:fld></a:p>';
    const shapes = [
      shapeXml({ id: 2, paragraphs, bodyPr: '<a:bodyPr><a:normAutofit fontScale="50000"/></a:bodyPr>' }),
      groupXml([shapeXml({ id: 4, text: "In a group" })], { id: 3 }),
      tableXml([["In a cell"]], { id: 5 }),
      shapeXml({ id: 6, placeholder: 'type="ftr"', text: "Footer" }),
      shapeXml({ id: 7, paragraphs: number }),
    ];
    const { reopened } = await editDeck({ slides: [{ shapes }] }, (opened) =>
      duplicateSlide(opened, 0, { clearText: true }),
    );
    const xml = slideAt(reopened, 1).originalXml;
    expect(captures(xml, /<a:t>([^<]+)/g)).toEqual(["Footer", "7"]);
    expect(xml).toContain("<a:normAutofit/>");
    expect(slideAt(reopened, 1).elements[0]).toMatchObject({
      text: {
        paragraphs: [
          { align: "right", runs: [{ text: "", bold: true, fontSize: 28 }] },
          { runs: [{ text: "", fontSize: 14 }] },
        ],
      },
    });
  });

  it("a duplicate without texts has no animations of single paragraphs", async () => {
    const shapes = [shapeXml({ id: 2, text: "First\nSecond" }), shapeXml({ id: 3, text: "Answer" })];
    const { reopened } = await editDeck({ slides: [{ shapes }] }, (opened) => {
      const fade = { effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 } as const;
      const lines = [0, 1].map((paragraph) => ({ ...fade, spid: 2, paragraph }));
      setSlideAnimations(slideAt(opened), [...lines, { ...fade, spid: 3 }]);
      duplicateSlide(opened, 0, { clearText: true });
      duplicateSlide(opened, 0, { clearText: ["e_3"] });
    });
    const animated = reopened.deck.slides.map((slide) => getSlideAnimations(slide).map(({ spid }) => spid));
    expect(animated).toEqual([[2, 2, 3], [2, 2, 3], [3]]);
    expect(slideAt(reopened, 2).originalXml).not.toContain('<p:bldP spid="2"');
  });

  it("the emptied text of a duplicate isn't bold because of a single bold word", async () => {
    const run = (text: string, looks: string) => `<a:r><a:rPr ${looks}/><a:t>${text}</a:t></a:r>`;
    const paragraphs = `<a:p>${run("Up ", 'lang="en-US"')}${run("9.4 per cent", 'b="1"')}${run(" in May", 'lang="de-DE"')}</a:p><a:p>${run("Costs fell", "")}</a:p>`;
    const { reopened } = await editDeck({ slides: [{ shapes: [shapeXml({ id: 2, paragraphs })] }] }, (opened) =>
      duplicateSlide(opened, 0, { clearText: true }),
    );
    expect(slideAt(reopened, 1).originalXml).not.toContain('b="1"');
  });

  it("a duplicate has its own chart and no notes", async () => {
    const notes = "ppt/notesSlides/notesSlide1.xml";
    const deck = {
      slides: [{ rels: [{ id: "rId2", type: "notesSlide", target: `/${notes}` }] }],
      parts: { [notes]: "<notes/>" },
      contentTypes: { [notes]: "application/xml" },
    };
    const { reopened } = await editDeck(deck, (opened) => {
      addChart(opened, 0, {
        kind: "bar",
        categories: ["a"],
        series: [{ values: [1] }],
        offset: { x: 0, y: 0, cx: 9, cy: 9 },
      });
      duplicateSlide(opened, 0);
    });
    const related = ["/chart", "/notesSlide"].map((type) =>
      reopened.archive.relatedPath(slideAt(reopened, 1).path, type),
    );
    expect(related).toEqual(["ppt/charts/chart2.xml", undefined]);
  });

  it.each([
    [-1, false, [3, 1, 2], LAYOUT],
    [9, true, [1, 2, 3], "ppt/slideLayouts/slideLayout2.xml"],
  ])("a slide of another deck is pasted after %d", async (index, keepSourceFormatting, order, layoutPath) => {
    const bundle = copySlide(
      await openPptx(buildDeck({ ...WITH_PICTURE, masters: [{ theme: themeXml({ dk1: "111111" }) }] })),
      0,
    );
    const { opened, reopened } = await editDeck(
      { slides: ["", ""] },
      (opened) => bundle && pasteSlide(opened, index, bundle, { keepSourceFormatting }),
    );
    for (const deck of [opened, reopened]) expect(numbers(deck)).toEqual(order);
    expect(slideAt(reopened, order.indexOf(3))).toMatchObject({ layoutPath, elements: [{ type: "picture" }, {}] });
  });
});

describe("merging", () => {
  const page = buildDeck({
    ...WITH_PICTURE,
    slides: [
      {
        shapes: pictureXml("rId3") + pictureXml("rId2", { id: 3 }) + link("rId4"),
        rels: [
          { ...IMAGE, id: "rId3" },
          IMAGE,
          { id: "rId4", type: "hyperlink", target: "https://example.com", external: true },
        ],
      },
    ],
  });
  const merge = async (opened: OpenedPptx) => {
    const source = await extractMergeSlideSource(page);
    return source && mergeSlideFromSource(opened, source);
  };

  it("copies the images of pictures, but no links", async () => {
    const { reopened } = await editDeck({}, merge);
    const { elements, originalXml, layoutPath } = slideAt(reopened, 1);
    expect(elements).toMatchObject([{ mediaRef: "ppt/media/merged1.png" }, { mediaRef: "ppt/media/merged2.png" }, {}]);
    expect([originalXml.includes("hlinkClick"), layoutPath]).toEqual([false, LAYOUT]);
  });

  it("returns null if either deck has no slides", async () => {
    expect((await editDeck({ slides: [] }, merge)).result).toBeNull();
    expect(await extractMergeSlideSource(buildDeck({ slides: [] }))).toBeNull();
  });
});

describe("deleting", () => {
  it("removes the parts that no other slide uses, doesn't reuse the slide's file name, and refuses to delete the last slide", async () => {
    const { result, reopened } = await editDeck(WITH_PICTURE, (opened) => {
      const hasImage = () => opened.archive.has("ppt/media/image1.png");
      duplicateSlide(opened, 0);
      return [
        deleteSlide(opened, 0),
        hasImage(),
        deleteSlide(opened, 0),
        hasImage(),
        deleteSlide(opened, 0),
        insertBlankSlide(opened, 0)?.path,
      ];
    });
    expect(result).toEqual([true, true, true, false, false, "ppt/slides/slide4.xml"]);
    expect(numbers(reopened)).toEqual([2, 4]);
  });

  it("removes the links, custom-show entries and section entries that named the slide", async () => {
    const deck = {
      slides: [{ shapes: link("rId2"), rels: [{ id: "rId2", type: "slide", target: "slide2.xml" }] }, ""],
      presentation: {
        after:
          '<p:custShowLst><p:custShow name="s" id="0"><p:sldLst><p:sld r:id="rId3"/></p:sldLst></p:custShow></p:custShowLst>',
      },
    };
    const { reopened } = await editDeck(deck, (opened) => {
      setSections(opened, [{ name: "A", slideIndices: [0, 1] }]);
      deleteSlide(opened, 1);
    });
    expect(slideAt(reopened).originalXml).not.toContain("hlinkClick");
    expect(reopened.archive.readText("ppt/presentation.xml")).not.toMatch(/"257"|"rId3"/);
  });
});

it("a duplicate has its own copy of the comments", async () => {
  const { reopened } = await editDeck({}, (opened) => {
    addSlideComment(opened, 0, { author: "Ann", text: "both" });
    const [copied] = getSlideComments(opened.archive, duplicateSlide(opened, 0)?.path ?? "");
    addSlideComment(opened, 1, { author: "Ann", text: "copy" });
    expect(copied && deleteSlideComment(opened, 1, copied)).toBe(true);
  });
  expect(reopened.deck.slides.map(({ path }) => getSlideComments(reopened.archive, path))).toMatchObject([
    [{ author: "Ann", text: "both" }],
    [{ author: "Ann", text: "copy" }],
  ]);
});
