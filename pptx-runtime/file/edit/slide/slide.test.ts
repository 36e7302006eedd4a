import { describe, expect, it } from "vitest";
import {
  type Box,
  editDeck,
  editSlide,
  type ShapeOptions,
  shapeXml,
  slideAt,
  solidFillXml,
  TINY_PNG,
} from "../../../testing/index.ts";
import { readHeaderFooter } from "../../deck/index.ts";
import {
  getSlideAdvanceTime,
  getSlideHidden,
  getSlideTransition,
  headerFooterEdits,
  pasteElements,
  promoteSlideBackground,
  resetSlideBackground,
  setSlideAdvanceTime,
  setSlideBackground,
  setSlideBackgroundImage,
  setSlideBgGraphicsHidden,
  setSlideHidden,
  setSlideTransition,
} from "../index.ts";

const PAGE: Box = [0, 0, 12192000, 6858000];
const RED = solidFillXml("FF0000");
const backdrop = (options: ShapeOptions = {}) => shapeXml({ box: PAGE, properties: RED, ...options });
const promote = (shapes: string, after?: string) =>
  editSlide({ slides: [{ shapes, after }] }, ({ opened, slide }) => promoteSlideBackground(slide, opened.deck.size));

describe("promoteSlideBackground", () => {
  it("replaces all page-sized rectangles behind the content by a background in the colour of the front one", async () => {
    const shapes =
      backdrop({ properties: solidFillXml("00FF00") }) +
      backdrop({ id: 3 }) +
      shapeXml({ id: 4 }) +
      backdrop({ id: 5 });
    const { slide, opened } = await promote(shapes);
    expect(slide.elements.map(({ name }) => name)).toEqual(["Shape 4", "Shape 5"]);
    for (const model of [slide, slideAt(opened)])
      expect(model).toMatchObject({ bgOwn: true, background: { type: "solid", color: "#FF0000" } });
  });

  it.each<[string, string, boolean]>([
    ["blank text", backdrop({ text: "   " }), true],
    ["an outline of no width", backdrop({ properties: `${RED}<a:ln w="0">${RED}</a:ln>` }), true],
    ["a little too large", backdrop({ box: [0, 0, 12557760, 6858000] }), true],
    ["far too large", backdrop({ box: [0, 0, 13411200, 6858000] }), false],
    ["short of an edge", backdrop({ box: [0, 0, 12172000, 6858000] }), false],
    ["flipped", backdrop().replace("<a:xfrm>", '<a:xfrm flipH="1">'), false],
    ["a placeholder", backdrop({ placeholder: 'idx="1"' }), false],
    ["text", backdrop({ text: "Title" }), false],
    ["an outline", backdrop({ properties: `${RED}<a:ln w="9">${RED}</a:ln>` }), false],
    ["an ellipse", backdrop({ preset: "ellipse" }), false],
    ["translucent", backdrop({ properties: RED.replace("/>", '><a:alpha val="50000"/></a:srgbClr>') }), false],
  ])("%s", async (_, shape, promoted) => {
    expect((await promote(shape)).result).toBe(promoted);
  });

  it("keeps a rectangle with an animation", async () => {
    expect((await promote(backdrop(), '<p:timing><p:spTgt spid="2"/></p:timing>')).result).toBe(false);
  });
});

describe("backgrounds", () => {
  const stops = [
    { pos: 0, color: "#FF0000" },
    { pos: 1, color: "#0000FF" },
  ];

  it.each([
    ["#112233", { type: "solid", color: "#112233" }],
    [
      { stops, angle: 10.4 },
      { type: "gradient", stops, angle: 10 },
    ],
    [
      { stops, angle: 10, radial: true },
      { type: "gradient", stops, path: "circle" },
    ],
  ])("%j replaces a background image, which is then deleted from the package", async (fill, background) => {
    const { slide, opened, result } = await editSlide("", ({ opened, slide }) => {
      const path = setSlideBackgroundImage(opened, slide, { bytes: TINY_PNG, ext: "png" });
      setSlideBackground(opened, slide, fill);
      return path;
    });
    expect(slideAt(opened).background).toEqual(background);
    expect(slide.background).toMatchObject(background);
    expect(opened.archive.has(result ?? "ppt/presentation.xml")).toBe(false);
  });

  it("uses the existing relationship to an image, and refuses an image that doesn't exist", async () => {
    const { slide, opened, result } = await editSlide("", ({ opened, slide }) => {
      const mediaPath = setSlideBackgroundImage(opened, slide, { bytes: TINY_PNG, ext: "png" }) ?? "";
      const sources = [{ mediaPath }, { mediaPath: "ppt/media/none.png" }, { bytes: TINY_PNG, ext: "exe" }];
      return sources.map((source) => setSlideBackgroundImage(opened, slide, source, true));
    });
    expect(result).toEqual(["ppt/media/image1.png", null, null]);
    expect(slide.background).toMatchObject({ type: "image", mode: "tile", tile: { sx: 1, sy: 1 } });
    expect(opened.archive.readRels(slide.path).size).toBe(2);
  });

  it.each([undefined, "00FF00"])("resets to the master's %s", async (rgb) => {
    const bg = (color: string) => `<p:bg><p:bgPr>${solidFillXml(color)}</p:bgPr></p:bg>`;
    const deck = { masters: [{ background: rgb && bg(rgb) }], slides: [{ background: bg("FF0000") }] };
    const { slide, opened } = await editSlide(deck, ({ opened, slide }) => resetSlideBackground(opened, slide));
    for (const { background, bgOwn } of [slide, slideAt(opened)])
      expect([background, bgOwn]).toEqual([rgb && { type: "solid", color: `#${rgb}` }, undefined]);
  });

  it("hides and shows the master's graphics", async () => {
    const { result, slide } = await editSlide({ masters: [{ shapes: shapeXml() }] }, ({ opened, slide }) =>
      [true, false, true].map((hidden) => {
        setSlideBgGraphicsHidden(opened, slide, hidden);
        return slide.decorations?.length;
      }),
    );
    expect(result).toEqual([undefined, 1, undefined]);
    expect(slide.masterSpHidden).toBe(true);
  });
});

it("saves transition, advance time and visibility", async () => {
  const { slide } = await editSlide("", ({ slide }) => {
    setSlideTransition(slide, "wipe");
    setSlideAdvanceTime(slide, 1500);
    setSlideHidden(slide, true);
  });
  expect([getSlideTransition(slide), getSlideAdvanceTime(slide), getSlideHidden(slide)]).toEqual(["wipe", 1500, true]);
});

describe("headerFooterEdits", () => {
  const WANTED = { footer: "a < b", date: null, slideNum: true };
  const apply = (deck: Parameters<typeof editSlide>[0]) =>
    editSlide(deck, ({ opened, slide }) => {
      const edits = headerFooterEdits(opened, slide, WANTED);
      pasteElements(opened, 0, edits.added, { dx: 0, dy: 0 });
      return edits;
    });

  it("adds missing placeholders where the layout has them, or else at the usual positions", async () => {
    const footer = shapeXml({ placeholder: 'type="ftr" idx="17"', box: [5, 6, 7, 8] });
    const taken = shapeXml({ id: 3, placeholder: 'type="body" idx="12"', box: [1, 1, 1, 1] });
    const { slide, xml } = await apply({ layouts: [{ shapes: footer + taken }] });
    expect(readHeaderFooter(slide)).toEqual(WANTED);
    expect(slide.elements).toMatchObject([
      { transform: { offset: { x: 5, y: 6, cx: 7, cy: 8 } } },
      { transform: { offset: { x: 8607552, y: 6357366 } }, text: { paragraphs: [{ align: "right" }] } },
    ]);
    expect(xml).toMatch(/type="ftr" sz="quarter" idx="17".*type="sldNum" sz="quarter" idx="15"/);
  });

  it("keeps correct placeholders, changes the text of others, and removes unwanted ones", async () => {
    const shapes = ["ftr", "dt", "sldNum"].map((type, index) =>
      shapeXml({ id: index + 2, placeholder: `type="${type}"`, text: "old" }),
    );
    const { result } = await apply({ slides: [{ shapes }] });
    expect(result).toEqual({ removed: ["e_3"], rewritten: [{ id: "e_2", text: "a < b", srcRun: 0 }], added: [] });
  });

  it("changes between a date that updates itself and a fixed one", async () => {
    const dated = (run: string) =>
      shapeXml({ placeholder: 'type="dt"', box: [5, 6, 7, 8], paragraphs: `<a:p><a:pPr algn="r"/>${run}</a:p>` });
    const updating = dated('<a:fld id="{1}" type="datetime1"><a:t>April 30</a:t></a:fld>');
    const fixed = dated('<a:r><a:rPr b="1"/><a:t>May 1</a:t></a:r>');
    const { result } = await editDeck({ slides: [updating, fixed, ""] }, (opened) =>
      [{ dateField: "datetime1" }, {}].map((more) =>
        opened.deck.slides.map((slide) =>
          headerFooterEdits(opened, slide, { footer: null, slideNum: false, date: "May 1", ...more }),
        ),
      ),
    );
    const field = /<a:fld id="[^"]+" type="datetime1">/.source;
    const [untouched, added] = [{ removed: [], rewritten: [], added: [] }, expect.stringMatching(field)];
    const replaced = expect.stringMatching(
      `<a:off x="5".*<a:p><a:pPr algn="r"/>${field}<a:rPr b="1"/><a:t>May 1</a:t></a:fld></a:p>`,
    );
    expect(result).toMatchObject([
      [untouched, { removed: ["e_2"], added: [{ xml: replaced }] }, { added: [{ xml: added }] }],
      [
        { removed: [], rewritten: [{ id: "e_2", text: "May 1", srcRun: -1 }] },
        untouched,
        { added: [{ xml: expect.not.stringContaining("a:fld") }] },
      ],
    ]);
  });
});
