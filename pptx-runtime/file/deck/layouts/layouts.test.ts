import { expect, test } from "vitest";
import { buildDeck, comparePackages, editDeck, NO_DIFFERENCE, shapeXml, slideAt } from "../../../testing/index.ts";
import { listSlideLayouts, openPptx, prepareInsertSlideWithLayout, readSlideEntries } from "../../index.ts";
import { captures } from "../deck.fixture.ts";

const LAYOUT = "ppt/slideLayouts/slideLayout1.xml";
const box = [1, 2, 30, 40] as const;
const shapes = [
  shapeXml({ placeholder: 'type="title"', box }),
  shapeXml({ placeholder: 'idx="1"', box }),
  shapeXml({ placeholder: 'type="obj" idx="2"', box }),
  shapeXml({ placeholder: 'type="body" idx="3"' }),
  shapeXml({ placeholder: 'type="ftr" idx="4"', box }),
  shapeXml({ box }),
];

test("layouts are listed by number, with the placeholders that take text, also those placed by the master", async () => {
  const layouts = [{ name: "R&amp;D", shapes }, ...Array(9).fill({ name: "" })];
  const ofMaster = [shapes[0] ?? "", shapeXml({ placeholder: 'type="body" idx="1"', box: [5, 6, 70, 80] })];
  const listed = listSlideLayouts((await openPptx(buildDeck({ layouts, masters: [{ shapes: ofMaster }] }))).archive);
  expect(listed.slice(-2).map(({ name }) => name)).toEqual(["slideLayout9", "slideLayout10"]);
  const frame = { x: 1, y: 2, cx: 30, cy: 40 };
  expect(listed[0]).toEqual({
    path: LAYOUT,
    name: "R&D",
    layoutType: "custom",
    placeholders: [
      { type: "title", idx: "", ...frame, hint: "Click to add title" },
      { type: "", idx: "1", ...frame, hint: "Click to add text" },
      { type: "obj", idx: "2", ...frame, hint: "Click to add content" },
      { type: "body", idx: "3", x: 5, y: 6, cx: 70, cy: 80, hint: "Click to add text" },
    ],
  });
});

test("a new slide has an empty shape for each slot and follows its source", async () => {
  const { reopened } = await editDeck({ layouts: [{ shapes }], slides: ["", ""] }, ({ archive, deck }) =>
    prepareInsertSlideWithLayout(archive, deck, 0, LAYOUT),
  );
  expect(readSlideEntries(reopened.archive).map(({ sldId }) => sldId)).toEqual(["256", "258", "257"]);
  const slide = slideAt(reopened, 1);
  expect(slide).toMatchObject({ path: "ppt/slides/slide3.xml", layoutPath: LAYOUT });
  expect(slide.elements.map(({ name }) => name)).toEqual(["ph0", "ph1", "ph2", "ph3"]);
  expect(captures(slide.originalXml, /cNvPr id="(\d+)"/g)).toEqual(["1", "2", "3", "4", "5"]);
});

test.each([
  [1, LAYOUT],
  [0, "ppt/slideLayouts/slideLayout7.xml"],
  [0, "ppt/theme/theme1.xml"],
])("after slide %i on %s nothing is written", async (index, layout) => {
  const { result, original, saved } = await editDeck({}, ({ archive, deck }) =>
    prepareInsertSlideWithLayout(archive, deck, index, layout),
  );
  expect(result).toBeNull();
  expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
});
