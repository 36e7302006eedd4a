import { expect, it } from "vitest";
import { editSlide, groupXml, shapeXml, slideAt, solidFillXml, tableXml } from "../../../testing/index.ts";
import {
  editGroupChildStroke,
  editGroupChildTransform,
  groupElements,
  setGroupChildShapeAdjustValues,
  setGroupChildShapePresetGeometry,
  ungroupElement,
} from "../index.ts";

it("a new group has its members in the given order, and is in front of all other elements", async () => {
  const shapes =
    shapeXml({ box: [0, 0, 100, 100] }) + shapeXml({ id: 3, box: [200, 50, 100, 100] }) + tableXml([["a"]], { id: 4 });
  const { slide, result, opened } = await editSlide(shapes, ({ opened, id }) =>
    [
      [id(0), id(2)],
      [id(0), id(0)],
      [id(1), "none", id(0)],
    ].map((ids) => groupElements(opened, 0, ids)?.groupId),
  );
  expect(result).toEqual([undefined, undefined, slideAt(opened).elements[1]?.id]);
  const box = { x: 0, y: 0, cx: 300, cy: 150 };
  expect(slide.elements).toMatchObject([
    { type: "table" },
    { name: "Group 5", transform: { offset: box }, childOffset: box, children: [{ nvId: "3" }, { nvId: "2" }] },
  ]);
});

it("ungrouped elements keep their visible position and size, and get the group's fill if they used it", async () => {
  const box = [10, 20, 30, 40] as const;
  const hidden = shapeXml({ id: 3, box }).replace('id="3"', 'id="3" hidden="1"');
  const equation = `<mc:AlternateContent xmlns:mc="mc"><mc:Choice>${shapeXml({ id: 6, box })}</mc:Choice><mc:Fallback>${shapeXml({ id: 6, box })}</mc:Fallback></mc:AlternateContent>`;
  const children = [
    hidden,
    shapeXml({ id: 4, box, properties: "<a:grpFill/>" }),
    equation,
    groupXml([shapeXml({ id: 7 })], { id: 5, box }),
  ];
  const group = groupXml(children, { box: [1000, 1000, 200, 200] }).replace(
    '<a:chOff x="1000" y="1000"/><a:chExt cx="200" cy="200"/></a:xfrm>',
    `<a:chOff x="0" y="0"/><a:chExt cx="100" cy="100"/></a:xfrm>${solidFillXml("FF0000")}`,
  );
  const { slide } = await editSlide(group, ({ opened, id }) => ungroupElement(opened, 0, id()));
  const transform = { offset: { x: 1020, y: 1040, cx: 60, cy: 80 } };
  expect(slide.elements).toMatchObject([
    { anchor: { originalXml: hidden } },
    { transform, fill: { color: "#FF0000" } },
    { transform },
    { transform, childOffset: { x: 10, y: 20, cx: 30, cy: 40 } },
  ]);
});

it("after ungrouping, each shape still shows its part of the group's picture", async () => {
  const halves = [0, 50].map((x) => shapeXml({ id: 3 + x, box: [x, 0, 50, 40], properties: "<a:grpFill/>" }));
  const picture = '<a:blipFill><a:blip r:embed="img"/><a:stretch><a:fillRect/></a:stretch></a:blipFill>';
  const shapes = groupXml(halves, { box: [0, 0, 100, 40] }).replace("</a:xfrm>", `</a:xfrm>${picture}`);
  const rels = [{ id: "img", type: "image", target: "../media/a.png" }];
  const { slide } = await editSlide({ slides: [{ shapes, rels }] }, ({ opened, id }) =>
    ungroupElement(opened, 0, id()),
  );
  expect(slide.elements).toMatchObject([
    { fill: { fillRect: { l: 0, r: -1 } } },
    { fill: { fillRect: { l: -1, r: 0 } } },
  ]);
});

it.each([
  // A quarter turn to the right moves the left side to the top.
  ["turned", 'rot="5400000"', { x: 150, y: -250, cx: 100, cy: 200 }, { rot: 7200000, flipH: true, flipV: false }],
  ["flipped", 'flipH="1"', { x: 700, y: 300, cx: 100, cy: 200 }, { rot: -1800000, flipH: false, flipV: false }],
  [
    "upside down",
    'flipH="1" flipV="1"',
    { x: 700, y: -100, cx: 100, cy: 200 },
    { rot: 1800000, flipH: false, flipV: true },
  ],
])(
  "the children of a %s group keep their visible position and rotation after ungrouping",
  async (_, attributes, offset, orientation) => {
    const child = shapeXml({ id: 3, box: [0, 300, 100, 200] }).replace("<a:xfrm>", '<a:xfrm rot="1800000" flipH="1">');
    const group = groupXml([child], { box: [0, 0, 800, 400] }).replace("<a:xfrm>", `<a:xfrm ${attributes}>`);
    const { slide } = await editSlide(group, ({ opened, id }) => ungroupElement(opened, 0, id()));
    expect(slide.elements).toMatchObject([{ transform: { offset, ...orientation } }]);
  },
);

it("a rotated child of a stretched group keeps its visible size after ungrouping", async () => {
  const child = shapeXml({ id: 3, box: [20, 30, 40, 20] }).replace("<a:xfrm>", '<a:xfrm rot="5400000">');
  const group = groupXml([child], { box: [0, 0, 100, 100] }).replace('<a:ext cx="100"', '<a:ext cx="300"');
  const { slide } = await editSlide(group, ({ opened, id }) => ungroupElement(opened, 0, id()));
  expect(slide.elements).toMatchObject([{ transform: { offset: { x: 100, y: 10, cx: 40, cy: 60 } } }]);
});

it("an empty group can be ungrouped", async () => {
  expect((await editSlide(groupXml([]), ({ opened, id }) => ungroupElement(opened, 0, id()))).slide.elements).toEqual(
    [],
  );
});

it("only one child is edited, even if two have the same id", async () => {
  const offset = { x: 1, y: 2, cx: 3, cy: 4 };
  const { slide, opened, result } = await editSlide(
    groupXml([shapeXml({ id: 3 }), shapeXml({ id: 3 })]),
    ({ slide, id }) => [
      editGroupChildTransform(slide, id(), id(0, 1), offset, 45),
      editGroupChildStroke(slide, id(), id(0, 1), { color: "#00FF00", widthEmu: 9 }),
      setGroupChildShapePresetGeometry(slide, id(), id(0, 1), "roundRect"),
      setGroupChildShapeAdjustValues(slide, id(), id(0, 1), { adj: 5 }),
      editGroupChildStroke(slide, id(), "none", null),
    ],
  );
  expect(result).toEqual([true, true, true, true, false]);
  const edited = {
    transform: { offset, rot: 2700000 },
    stroke: { width: 9 },
    presetGeometry: "roundRect",
    adjust: { adj: 5 },
  };
  for (const { elements } of [slide, slideAt(opened)])
    expect(elements).toMatchObject([{ children: [{ presetGeometry: "rect" }, edited] }]);
});

it("ungrouping removes the relationship of the group's own link", async () => {
  const shapes = groupXml([shapeXml({ id: 3 })]).replace(
    '"Group 2"/>',
    '"Group 2"><a:hlinkClick r:id="rId2"/></p:cNvPr>',
  );
  const rels = [{ id: "rId2", type: "hyperlink", target: "https://example.com/", external: true }];
  const { slide, reopened } = await editSlide({ slides: [{ shapes, rels }] }, ({ opened, id }) =>
    ungroupElement(opened, 0, id()),
  );
  expect([...reopened.archive.readRels(slide.path).keys()]).toEqual(["rId1"]);
});
