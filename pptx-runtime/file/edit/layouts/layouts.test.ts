import { expect, it } from "vitest";
import { editSlide, shapeXml, slideAt, tableXml } from "../../../testing/index.ts";
import { parseMasterPart } from "../../slides/index.ts";
import {
  builtinLayoutInfos,
  resetSlideLayout,
  setSlideLayout,
  setSlideSize,
  shouldOfferBuiltinLayouts,
} from "../index.ts";

const SECOND_LAYOUT = "ppt/slideLayouts/slideLayout2.xml";
const box = [1, 2, 3, 4] as const;
const placeholders = (...names: string[]) =>
  names.map((placeholder, i) => shapeXml({ id: i + 2, placeholder, box, text: "a" })).join("");

it("built-in layouts are offered if the deck has none of that name, or none with placeholders", () => {
  const builtins = builtinLayoutInfos({ cx: 6096000, cy: 3429000 }, new Set(["Blank", "Title Slide"]));
  expect(builtins.map(({ path }) => path)).toEqual(
    ["titleContent", "sectionHeader", "twoContent", "titleOnly"].map((key) => `builtin:${key}`),
  );
  expect(builtins[3]?.placeholders).toEqual([
    { type: "title", idx: "", x: 419100, y: 182563, cx: 5257800, cy: 662782, hint: "Click to add title" },
  ]);
  const renamed = builtins.map((layout) => ({ ...layout, name: layout.name.toLowerCase() }));
  const empty = renamed.map((layout) => ({ ...layout, placeholders: [] }));
  expect([builtins, renamed, empty].map(shouldOfferBuiltinLayouts)).toEqual([true, false, true]);
});

it("another layout adds only the placeholders that the slide doesn't have yet", async () => {
  const deck = {
    layouts: [{}, { shapes: placeholders('type="ctrTitle"', 'type="body" idx="1"', 'type="body" idx="2"') }],
    slides: [placeholders('type="title"', 'idx="1"', 'type="ftr" idx="2"')],
  };
  const { slide, result } = await editSlide(deck, ({ opened }) =>
    ["builtin:blank", "ppt/presentation.xml", SECOND_LAYOUT].map((path) => setSlideLayout(opened, 0, path)?.layoutPath),
  );
  expect(result).toEqual([undefined, undefined, SECOND_LAYOUT]);
  expect(slide.elements.slice(3)).toMatchObject([
    { anchor: { originalXml: expect.stringMatching(/id="5".*idx="2"/) } },
  ]);
});

it("texts move to the positions of the new layout, and don't overlap if it has fewer columns", async () => {
  const column = (idx: number, x: number) =>
    shapeXml({ id: idx + 1, placeholder: `type="body" idx="${idx}"`, box: [x, 2, 3, 4], text: "a" });
  const layouts = [{ shapes: column(1, 10) }, { shapes: column(1, 20) + column(2, 30) }];
  const { reopened, result } = await editSlide({ layouts, slides: [column(1, 10)] }, ({ opened }) =>
    [
      () => setSlideLayout(opened, 0, SECOND_LAYOUT),
      () => resetSlideLayout(opened, 0),
      () => setSlideLayout(opened, 0, "ppt/slideLayouts/slideLayout1.xml"),
      () => resetSlideLayout(opened, 0),
    ].map((step) => step()?.elements.map(({ transform }) => transform.offset.x)),
  );
  expect(result).toEqual([
    [20, 30],
    [20, 30],
    [10, 30],
    [10, 30],
  ]);
  expect(slideAt(reopened).elements.map(({ transform }) => transform.offset.x)).toEqual([10, 30]);
});

it("columns without an index are assigned to the new layout's by their positions", async () => {
  const column = (id: number, x: number) => shapeXml({ id, placeholder: "", box: [x, 2, 3, 4], text: "a" });
  const columns = (...places: number[]) => ({ shapes: places.map((x, i) => column(i + 2, x)).join("") });
  const layouts = [columns(10), columns(10, 20), columns(30, 40, 50)];
  const { reopened, result } = await editSlide({ layouts, slides: [column(2, 10)] }, ({ opened }) =>
    [2, 3, 3].map((number) =>
      setSlideLayout(opened, 0, `ppt/slideLayouts/slideLayout${number}.xml`)?.elements.map(
        ({ transform }) => transform.offset.x,
      ),
    ),
  );
  expect(result).toEqual([
    [10, 20],
    [30, 40, 50],
    [30, 40, 50],
  ]);
  expect(slideAt(reopened).elements.map(({ transform }) => transform.offset.x)).toEqual([30, 40, 50]);
});

it("a text stays where it is on layouts without its placeholder, and moves when a layout has it again", async () => {
  const body = (x: number) => shapeXml({ id: 2, placeholder: 'type="body" idx="1"', box: [x, 2, 3, 4], text: "a" });
  const title = shapeXml({ id: 3, placeholder: 'type="title"', box: [7, 2, 3, 4] });
  const layouts = [{ shapes: body(10) }, { shapes: title }, { shapes: " " }, { shapes: body(20) }];
  const { reopened, result } = await editSlide({ layouts, slides: [body(10)] }, ({ opened }) =>
    [2, 3, 4].map((number) => {
      const slide = setSlideLayout(opened, 0, `ppt/slideLayouts/slideLayout${number}.xml`);
      return slide?.elements[0]?.transform.offset.x;
    }),
  );
  expect(result).toEqual([10, 10, 20]);
  expect(slideAt(reopened).elements[0]?.transform.offset.x).toBe(20);
});

it("resetting moves the placeholders that have a position in the layout", async () => {
  const shapes = placeholders('type="title"', 'type="sldNum" idx="9"') + shapeXml({ id: 5, box });
  const { slide, result } = await editSlide(shapes, ({ opened }) => [1, 2].map(() => resetSlideLayout(opened, 0)));
  expect(result[1]).toBe(result[0]);
  expect(slide.elements.map(({ transform }) => transform.offset.x)).toEqual([838200, 1, 1]);
});

it("scales the columns and rows of tables", async () => {
  const table = tableXml(
    [
      ["Region", "Sales"],
      ["North", "12"],
    ],
    { box: [100, 100, 600, 80] },
  );
  const { slide } = await editSlide(table, ({ opened }) =>
    setSlideSize(opened, 2 * opened.deck.size.cx, opened.deck.size.cy / 2),
  );
  expect(slide.elements).toMatchObject([
    { colWidths: [600, 600], rowHeights: [20, 20], transform: { offset: { x: 200, y: 50, cx: 1200, cy: 40 } } },
  ]);
});

it("scales slides, layouts and masters once each", async () => {
  const shapes =
    shapeXml({ box: [-10, 8, 0, 100] }) +
    shapeXml({ id: 3, box: [8, 8, 0, 0] }) +
    shapeXml({ id: 4, placeholder: 'type="title"' });
  const { reopened, opened, result } = await editSlide(shapes, ({ opened }) =>
    [3048000.2, 3048000].map((cx) => setSlideSize(opened, cx, 6858000)),
  );
  expect(result).toEqual([true, false]);
  expect(reopened.deck.size).toEqual({ cx: 3048000, cy: 6858000 });
  for (const deck of [opened, reopened])
    expect(slideAt(deck).elements.map(({ transform }) => transform.offset.x)).toEqual([-2, 8, 209550]);
  for (const path of ["ppt/slideLayouts/slideLayout1.xml", "ppt/slideMasters/slideMaster1.xml"])
    expect(parseMasterPart(reopened.archive, path)?.elements[0]?.transform.offset.x).toBe(209550);
});
