import { describe, expect, it } from "vitest";
import {
  copySlide,
  createBlankPptx,
  extractMergeSlideSource,
  getSlideAdvanceTime,
  getSlideAnimations,
  getSlideComments,
  getSlideHidden,
  getSlideNotes,
  getSlideTransition,
  listSlideLayouts,
  type OpenedPptx,
  openPptx,
  readHeaderFooter,
  slideDurableId,
} from "../../../file/index.ts";
import { type Box, buildDeck, shapeXml, solidFillXml, TINY_PNG } from "../../../testing/index.ts";
import { applyOps, batchRefusal } from "../../testing/apply-ops.ts";

const DECK = {
  slides: ["A", "B", "C"].map((text) => shapeXml({ id: 2, text })),
  layouts: [{ shapes: shapeXml({ placeholder: 'type="title"', box: [0, 0, 100, 100] }) }],
};
const LAYOUT = "ppt/slideLayouts/slideLayout1.xml";
const SLIDE = "ppt/slides/slide1.xml";
const PAGE: Box = [0, 0, 12192000, 6858000];
const target = { slide: 0 };
const order = ({ deck }: OpenedPptx) => deck.slides.map(slideDurableId).join("").replaceAll("s_", "");
const backdrop = (id: number, text: string, box = PAGE) =>
  shapeXml({ id, box, text, properties: solidFillXml("112233") });

const bundle = copySlide(await openPptx(buildDeck(DECK)), 2);
const source = await extractMergeSlideSource(buildDeck({ slides: [backdrop(2, "") + shapeXml({ id: 3 })] }));
const png = Buffer.from(TINY_PNG).toString("base64");

describe("the list of slides", () => {
  it.each([
    [{ op: "deleteSlide", target: { slide: "s_2" } }, "13", { before: { index: 1 }, slideId: "s_2" }],
    [{ op: "duplicateSlide", target }, "1423", { created: ["s_4"], after: { index: 1 } }],
    [{ op: "addBlankSlide", target: { slide: 2 } }, "1234", { created: ["s_4"], after: { index: 3 } }],
    [{ op: "addSlideWithLayout", target, layoutPath: LAYOUT }, "1423", { after: { index: 1 } }],
    [{ op: "moveSlide", target, to: 9 }, "231", { before: { index: 0 }, after: { index: 9 } }],
    [{ op: "pasteSlide", afterIndex: -1, bundle }, "4123", { after: { index: 0 } }],
    [{ op: "pasteSlide", afterIndex: 9, bundle, mode: "source" }, "1234", { after: { index: 3 } }],
    [
      { op: "pasteSlide", afterIndex: 9, png, mode: "picture" },
      "123",
      { created: [expect.any(String)], after: { index: 2 } },
    ],
    [{ op: "insertSlidePptx", source }, "1234", { created: ["s_4"], after: { index: 3 } }],
    [{ op: "insertSlidePptx", source, at: 1 }, "1423", { after: { index: 1 } }],
    [{ op: "insertSlidePptx", source, at: 1, replace: true }, "143", { after: { index: 1 } }],
  ])("changes (%#)", async (op, expected, record) => {
    const { opened, reopened, result } = await applyOps(DECK, op);
    expect([order(opened), order(reopened)]).toEqual([expected, expected]);
    expect(result).toMatchObject([record]);
  });

  it.each([{ op: "addBlankSlide" }, { op: "addSlideWithLayout", layoutPath: LAYOUT }])(
    "adds a slide with its footer: $op",
    async (op) => {
      const headerFooter = { footer: "Plan", slideNum: true, date: null };
      const { reopened } = await applyOps(DECK, { ...op, target, headerFooter });
      expect(reopened.deck.slides.map((slide) => readHeaderFooter(slide).footer)).toEqual([null, "Plan", null, null]);
      expect(reopened.deck.slides[1] && readHeaderFooter(reopened.deck.slides[1])).toEqual(headerFooter);
    },
  );

  it("shows a copy's emptied text as the saved file does", async () => {
    const { opened, reopened } = await applyOps(DECK, { op: "duplicateSlide", target, clearText: true });
    const [live, saved] = [opened, reopened].map(({ deck }) =>
      deck.slides[1]?.elements.map((shape) => "text" in shape && shape.text),
    );
    expect(live).toEqual(saved);
  });

  it("makes a generated page's backdrop its background", async () => {
    const { reopened } = await applyOps(DECK, { op: "insertSlidePptx", source, at: 0 });
    expect(reopened.deck.slides[0]).toMatchObject({ background: { color: "#112233" }, elements: [{}] });
  });
});

describe("setBackground", () => {
  const deck = {
    slides: [[backdrop(2, "  "), backdrop(3, "x"), backdrop(4, "", [0, 0, 11000000, 6858000])].join(""), ""],
  };
  const op = { op: "setBackground", target };
  const image = { ...op, kind: "image", source: { bytes: TINY_PNG, ext: "png" }, tile: true };
  const untouched = { fill: { color: "#112233" } };
  const gradient = { kind: "gradient", from: "#000000", to: "#FFFFFF" };

  it.each([
    [{ kind: "solid", color: "abcdef" }, { color: "#ABCDEF" }],
    [
      { ...gradient, angleDeg: 45 },
      { angle: 2700000, stops: [{ color: "#000000" }, { pos: 1 }] },
    ],
    [{ ...gradient, angleDeg: -90 }, { angle: 16200000 }],
    [{ ...gradient, radial: true }, { path: "circle" }],
  ])("paints %j on the slide and its blank backdrops", async (fields, fill) => {
    const { reopened } = await applyOps(deck, { ...op, ...fields });
    expect(reopened.deck.slides[0]).toMatchObject({ background: fill, elements: [{ fill }, untouched, untouched] });
  });

  it("a new background image isn't hidden by a shape that covers the page, and a reset deletes it", async () => {
    const { reopened, result, saved } = await applyOps(deck, image);
    const elements = [{ fill: { type: "none" } }, untouched, untouched];
    expect(reopened.deck.slides[0]).toMatchObject({ background: { mode: "tile" }, elements });
    expect(result[0]?.after).toEqual({ kind: "image", mediaPath: "ppt/media/image1.png" });
    const reset = await applyOps(saved, { ...op, kind: "reset" }, { ...op, kind: "graphics", hidden: true });
    expect(reset.reopened.archive.has("ppt/media/image1.png")).toBe(false);
    expect(reset.reopened.deck.slides[0]?.masterSpHidden).toBe(true);
  });
});

const animation = {
  sourceId: "e_2",
  effect: "fade",
  trigger: "onClick",
  durationMs: 499.6,
  delayMs: -5,
  paragraph: null,
};
const animate = (...items: unknown[]) => ({ op: "setAnimations", target, items });

it("sets a slide's properties, and takes them back", async () => {
  const properties = (opened: OpenedPptx) => {
    const slide = opened.deck.slides[0]!;
    const comments = getSlideComments(opened.archive, SLIDE).map(({ text }) => text);
    const show = [getSlideHidden(slide), getSlideTransition(slide), getSlideAdvanceTime(slide)];
    return [...show, getSlideAnimations(slide), getSlideNotes(opened.archive, SLIDE), comments];
  };
  const set = await applyOps(
    DECK,
    { op: "addComment", target, text: "Why?", author: "ada lee" },
    { op: "setHidden", target, hidden: true },
    { op: "setAdvanceTime", target, ms: 1500.2 },
    { op: "setTransition", target, kind: "morph" },
    animate(animation),
    { op: "setNotes", target, text: "one\ntwo" },
    { op: "setSlideLayout", target, layoutPath: LAYOUT },
  );
  const played = { spid: 2, effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 };
  expect(properties(set.reopened)).toEqual([true, "morph", 1500, [played], "one\ntwo", ["Why?"]]);
  expect(set.reopened.deck.slides[0]?.elements[1]).toMatchObject({ placeholder: "title" });
  expect(set.result[0]?.after).toMatchObject({ initials: "AL" });

  const { reopened, result } = await applyOps(
    set.saved,
    { op: "setSlideLayout", target },
    { ...(set.result[0]?.after as object), op: "deleteComment", target },
    { op: "setHidden", target },
    { op: "setAdvanceTime", target, ms: null },
    animate(),
    { op: "setNotes", target, text: "" },
  );
  expect(properties(reopened)).toEqual([false, "morph", null, [], "", []]);
  expect(result[0]?.after).toBeNull();
});

it("a built-in layout is only written into the file when it is chosen", async () => {
  const { reopened } = await applyOps(
    await createBlankPptx(),
    { op: "setSlideLayout", target, layoutPath: "builtin:titleSlide" },
    { op: "addSlideWithLayout", target, layoutPath: "builtin:twoContent" },
    { op: "addSlideWithLayout", target, layoutPath: "builtin:titleSlide" },
  );
  const { archive, deck } = reopened;
  expect(listSlideLayouts(archive).map(({ name }) => name)).toEqual(["Blank", "Title Slide", "Two Content"]);
  expect(deck.slides.map(({ layoutPath, elements }) => [layoutPath?.at(-5), elements.length])).toEqual([
    ["2", 2],
    ["2", 2],
    ["3", 3],
  ]);
  const listed = archive.readText("ppt/slideMasters/slideMaster1.xml")?.match(/sldLayoutId id="\d+"/g);
  expect(new Set(listed).size).toBe(3);
});

it("keeps the last slide", async () => {
  expect(await batchRefusal({}, { op: "deleteSlide", target })).toBe('op "deleteSlide": slide 0 could not be removed.');
});

it.each([
  [{ op: "moveSlide", to: 0 }, "cannot move slide 0 to 0."],
  [{ op: "addSlideWithLayout", layoutPath: "x.xml" }, 'layout "x.xml" was not found.'],
  [{ op: "setSlideLayout", layoutPath: "x.xml" }, 'layout "x.xml" could not be applied to slide 0.'],
  [{ op: "pasteSlide", afterIndex: 0 }, 'needs "bundle": a copied slide bundle.'],
  [{ op: "pasteSlide", afterIndex: 0, mode: "picture", png: "?" }, "the slide bitmap could not be placed."],
  [{ op: "insertSlidePptx", source, at: 4 }, '"at" is out of range (0-3).'],
  [{ op: "insertSlidePptx", source, at: 3, replace: true }, '"replace" needs "at" pointing at an existing slide.'],
  [{ op: "setBackground", kind: "image", source: { mediaPath: "ppt/media/x.png" } }, "the image could not be landed."],
  [{ op: "setBackground", kind: "pattern" }, 'needs "kind": solid/gradient/image/reset/graphics.'],
  [{ op: "setTransition", kind: "swirl" }, 'needs "kind": none/fade/push/'],
  [{ op: "setAdvanceTime" }, 'needs "ms": milliseconds or null to clear.'],
  [{ op: "setAdvanceTime", ms: -1 }, 'needs "ms"'],
  [animate(animation, { ...animation, sourceId: "e_9" }), 'sourceId "e_9" did not resolve to an element on slide 0'],
  [animate({ ...animation, effect: "swirl" }), "items[0].effect is not valid"],
  [animate(1), "items[0] must be an object"],
  [{ op: "addComment", text: "a" }, 'op "addComment" needs "author".'],
  [{ op: "deleteComment", authorId: 0, idx: 1 }, "no comment (author 0, #1) on slide 0."],
])("refuses a bad slide op (%#)", async (op, message) => {
  expect(await batchRefusal(DECK, { target, ...op })).toContain(message);
});
