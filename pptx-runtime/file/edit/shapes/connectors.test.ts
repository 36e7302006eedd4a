import { expect, it } from "vitest";
import { editSlide, shapeXml, slideAt } from "../../../testing/index.ts";
import { setElementConnection, updateConnectorsForMoved } from "../index.ts";

const TARGET = shapeXml({ box: [100, 100, 200, 50] });
const connector = (glue: string, orientation = "") =>
  `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="3" name="c"/><p:cNvCxnSpPr>${glue}</p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr>` +
  `<p:spPr><a:xfrm${orientation}><a:off x="500" y="500"/><a:ext cx="200" cy="100"/></a:xfrm></p:spPr></p:cxnSp>`;

it.each([
  ['<a:stCxn id="2" idx="3"/>', "", { offset: { x: 300, y: 125, cx: 400, cy: 475 }, flipH: false, flipV: false }],
  [
    '<a:stCxn id="9" idx="0"/><a:endCxn id="2" idx="7"/>',
    "",
    { offset: { x: 200, y: 125, cx: 300, cy: 375 }, flipH: true, flipV: true },
  ],
  ['<a:endCxn id="2" idx="0"/>', ' rot="5400000"', { offset: { x: 200, y: 100, cx: 450, cy: 350 }, rot: 0 }],
])("follows its target with %s%s", async (glue, orientation, transform) => {
  const { result, slide } = await editSlide(TARGET + connector(glue, orientation), ({ slide, id }) =>
    [["none", id(1)], [id()]].map((moved) => updateConnectorsForMoved(slide, moved)),
  );
  expect(result).toEqual([0, 1]);
  expect(slide.elements[1]?.transform).toMatchObject(transform);
});

it("keeps its curve between shapes whose connection sites are unknown", async () => {
  const curve =
    '<a:prstGeom prst="curvedConnector3"><a:avLst><a:gd name="adj1" fmla="val 25012"/></a:avLst></a:prstGeom>';
  const glue = '<a:stCxn id="2" idx="4294967295"/><a:endCxn id="4" idx="-1"/>';
  const shapes = [
    shapeXml({ box: [0, 0, 1_000_000, 1_000_000] }),
    connector(glue).replace("</a:xfrm>", `</a:xfrm>${curve}`),
    shapeXml({ id: 4, box: [4_000_000, 2_000_000, 1_000_000, 1_000_000] }),
  ];
  const { xml } = await editSlide(shapes.join(""), ({ slide, id }) => updateConnectorsForMoved(slide, [id(2)]));
  expect(xml).toContain(curve);
});

it("sets, keeps and removes each end's glue in schema order", async () => {
  const glued = TARGET + connector('<a:cxnSpLocks/><a:endCxn id="2" idx="1"/><a:extLst/>');
  const set = await editSlide(glued, ({ slide, id }) =>
    [0, 1].map((i) => setElementConnection(slide, id(i), { start: { id: 2, idx: 3 } })),
  );
  expect(set.result).toEqual([false, true]);
  expect(set.xml).toContain('<a:cxnSpLocks/><a:stCxn id="2" idx="3"/><a:endCxn id="2" idx="1"/><a:extLst/>');
  expect(slideAt(set.opened).elements[1]).toMatchObject({ connection: { start: { idx: 3 }, end: { idx: 1 } } });

  const cleared = await editSlide(glued, ({ slide, id }) => setElementConnection(slide, id(1), { end: null }));
  for (const { elements } of [cleared.slide, slideAt(cleared.opened)])
    expect(elements[1]).not.toHaveProperty("connection");
});
