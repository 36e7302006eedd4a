import { expect, test } from "vitest";
import { connectorPoints } from "../../../ooxml/drawing/portable.ts";
import { connectionSitesOf, openPptx } from "../../file/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { runTxn } from "../index.ts";

const SIDES = [
  { idx: 0, facing: [0, -1] },
  { idx: 1, facing: [-1, 0] },
  { idx: 2, facing: [0, 1] },
  { idx: 3, facing: [1, 0] },
] as const;
const PT = 12_700;
const BOX = { cx: 120 * PT, cy: 60 * PT };
const FROM = { x: 300 * PT, y: 200 * PT };
const ELBOW = `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="4" name="c"/><p:cNvCxnSpPr/><p:nvPr/></p:nvCxnSpPr><p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></a:xfrm><a:prstGeom prst="bentConnector3"><a:avLst/></a:prstGeom></p:spPr></p:cxnSp>`;

test.each([
  ["below, to the right", { x: 600 * PT, y: 400 * PT }],
  ["above, to the left", { x: 20 * PT, y: 10 * PT }],
  ["straight below", { x: 300 * PT, y: 420 * PT }],
  ["on one line", { x: 640 * PT, y: 200 * PT }],
])("an elbow connector to a shape %s is perpendicular to both connected sides", async (_, to) => {
  const shapes = [FROM, to].map(({ x, y }, at) => shapeXml({ id: at + 2, box: [x, y, BOX.cx, BOX.cy] }));
  for (const start of SIDES) {
    for (const end of SIDES) {
      const opened = await openPptx(buildDeck({ slides: [shapes.join("") + ELBOW] }));
      const siteAt = (corner: typeof FROM, idx: number) => {
        const site = connectionSitesOf().find((candidate) => candidate.idx === idx);
        return { x: corner.x + (site?.x ?? 0) * BOX.cx, y: corner.y + (site?.y ?? 0) * BOX.cy };
      };
      const [p1, p2] = [siteAt(FROM, start.idx), siteAt(to, end.idx)];
      const glue = { start: { targetId: "e_2", idx: start.idx }, end: { targetId: "e_3", idx: end.idx } };
      const op = { op: "setConnectorEndpoints", target: { slide: 0, el: "e_4" }, p1, p2, ...glue };
      expect(runTxn(opened, { ops: [op] }).applied).toBe(true);
      const way = wayOf(opened.deck.slides[0]?.elements[2]);
      const heading = (a = [0, 0], b = [0, 0]) =>
        [0, 1].map((axis) => Math.sign(Math.round((b[axis]! - a[axis]!) / PT)) || 0);
      const label = `from ${start.facing} to ${end.facing}`;
      const missedBy = (point = [0, 0], { x, y }: typeof p1) => Math.hypot(point[0]! - x, point[1]! - y);
      expect(Math.max(missedBy(way[0], p1), missedBy(way.at(-1), p2)), label).toBeLessThan(PT);
      expect(heading(way[0], way[1]), label).toEqual([...start.facing]);
      expect(heading(way.at(-1), way.at(-2)), label).toEqual([...end.facing]);
    }
  }
});

/** The corners of a connector's line, on the slide. */
function wayOf(element: unknown): number[][] {
  const { presetGeometry, adjust, transform } = element as {
    presetGeometry: string;
    adjust?: Record<string, number>;
    transform: {
      offset: { x: number; y: number; cx: number; cy: number };
      rot: number;
      flipH: boolean;
      flipV: boolean;
    };
  };
  const { offset, rot, flipH, flipV } = transform;
  const { x, y, cx, cy } = offset;
  const flat = connectorPoints(presetGeometry, cx, cy, flipH, flipV, adjust);
  const angle = (rot / 60_000 / 180) * Math.PI;
  return Array.from({ length: flat.length / 2 }, (_, at) => {
    const [dx, dy] = [flat[2 * at]! - cx / 2, flat[2 * at + 1]! - cy / 2];
    return [
      x + cx / 2 + dx * Math.cos(angle) - dy * Math.sin(angle),
      y + cy / 2 + dx * Math.sin(angle) + dy * Math.cos(angle),
    ];
  });
}
