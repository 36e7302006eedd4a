import { expect, test } from "vitest";
import { visibleRects } from "../index.ts";
import { pageOf, panel } from "../testing/pages.ts";

test("the visible rectangles of a template's triangle cover only what it paints", async () => {
  const path =
    '<a:path w="2" h="1"><a:moveTo><a:pt x="0" y="1"/></a:moveTo><a:lnTo><a:pt x="2" y="1"/></a:lnTo><a:lnTo><a:pt x="2" y="0"/></a:lnTo><a:close/></a:path>';
  const wedge = panel(3, [80, 320, 1200, 400]).replace(
    /<a:prstGeom.*<\/a:prstGeom>/,
    `<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/><a:pathLst>${path}</a:pathLst></a:custGeom>`,
  );
  const rects = visibleRects(await pageOf([], { layout: [wedge] }));
  const isTaken = (atX: number, atY: number) =>
    rects.some(({ x, y, w, h }) => atX >= x && atX <= x + w && atY >= y && atY <= y + h);
  expect([isTaken(200, 400), isTaken(1200, 400), isTaken(200, 715)]).toEqual([false, true, true]);
});

test("the visible rectangle of a rotated bar is where the bar is drawn", async () => {
  const bar = panel(3, [610, 50, 60, 620], "C00000").replace("<a:xfrm>", '<a:xfrm rot="5400000">');
  expect(visibleRects(await pageOf([], { layout: [bar] }))).toMatchObject([
    { x: 330, y: 330, w: 620, h: expect.closeTo(60) },
  ]);
});
