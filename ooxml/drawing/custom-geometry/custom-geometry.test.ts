import { expect, test } from "vitest";
import { parseXml } from "../../xml/index.ts";
import { parseCustGeom } from "./custom-geometry.ts";

const pt = (x: number | string, y: number | string) => `<a:pt x="${x}" y="${y}"/>`;
const move = (x: number | string, y: number | string) => `<a:moveTo>${pt(x, y)}</a:moveTo>`;
const lineTo = (x: number | string, y: number | string) => `<a:lnTo>${pt(x, y)}</a:lnTo>`;
const arc = (wR: number, hR: number, start: number, swing: number | string) =>
  `<a:arcTo wR="${wR}" hR="${hR}" stAng="${start}" swAng="${swing}"/>`;
const path = (commands: string, attributes = 'w="200" h="200"') => `<a:path ${attributes}>${commands}</a:path>`;
const guide = (name: string, fmla: string) => `<a:gd name="${name}" fmla="${fmla}"/>`;

function read(paths: string, guides = "", width = 1000, height = 500) {
  const [custGeom] = parseXml(`<a:custGeom>${guides}<a:pathLst>${paths}</a:pathLst></a:custGeom>`).children;
  return parseCustGeom(custGeom, width, height);
}

test.each([
  ["lines", path(`${move(0, 0)}${lineTo(200, 100)}<a:close/>`), "M 0 0 L 1 0.5 Z"],
  ["a curve", path(`${move(0, 0)}<a:quadBezTo>${pt(100, 200)}${pt(200, 0)}</a:quadBezTo>`), "M 0 0 Q 0.5 1 1 0"],
  ["five decimals", path(lineTo(1, -2), 'w="3" h="3"'), "L 0.33333 -0.66667"],
  ["no minus zero", path(lineTo(-1, 10), 'w="1000000" h="1000000"'), "L 0 0.00001"],
  ["zeros among the decimals", path(lineTo(1020, 999996), 'w="100000" h="1000000"'), "L 0.0102 1"],
  ["the longest numbers", path(lineTo(-9e20, -9e20), 'w="1" h="1"'), `L ${-9e20} ${-9e20}`],
  ["a line with a point too many", path(`<a:lnTo>${pt(100, 0)}${pt(2, 2)}</a:lnTo>`), "L 0.5 0"],
  ["a quarter circle", path(move(200, 100) + arc(100, 100, 0, "cd4")), "M 1 0.5 C 1 0.77614 0.77614 1 0.5 1"],
  ["an arc backward", path(move(200, 100) + arc(100, 100, 0, -5400000)), "M 1 0.5 C 1 0.22386 0.77614 0 0.5 0"],
  ["an arc without swing", path(move(0, 0) + arc(9, 9, 0, 0) + lineTo(200, 0)), "M 0 0 L 1 0"],
  [
    "an arc from where a close returns to",
    path(`${move(200, 100)}${lineTo(0, 0)}<a:close/>${arc(100, 100, 0, "cd4")}`),
    "M 1 0.5 L 0 0 Z C 1 0.77614 0.77614 1 0.5 1",
  ],
  ["a curve short of points", path(`<a:cubicBezTo>${pt(1, 1)}${pt(2, 2)}</a:cubicBezTo>${lineTo(200, 0)}`), "L 1 0"],
  ["the element's space", path(lineTo(500, "b"), ""), "L 0.5 1"],
])("reads %s", (_, paths, expected) => {
  expect(read(paths)).toEqual({ path: expected });
});

test("the angles of an ellipse's arc are those of rays from its centre, and a full turn is kept", () => {
  expect(read(path(move(0, 0) + arc(200, 100, 2700000, 2700000)))?.path).toMatch(/ -0.44721 0.05279$/);
  expect(read(path(move(200, 100) + arc(100, 50, 0, 21600000)))?.path).toMatch(/^M 1 0.5( C( \S+){6}){4}$/);
});

test("an arc of a billion turns and formulas that overflow give a path that can be drawn", () => {
  const guides = `<a:gdLst>${guide("huge", "*/ 1e300 1e300 1")}</a:gdLst>`;
  const paths = path(move(0, 0) + arc(9, 9, 0, 2.16e16 + 5400000) + arc(9, 9, 0, "huge") + lineTo("huge", 0));
  expect(read(paths, guides)?.path).toMatch(/^[MCL\d .-]{20,600}$/);
});

test("the size of an element without a height is that of its points", () => {
  expect(read(path(lineTo(500, 40), "") + path(lineTo(0, 80), ""), "", 1000, 0)).toEqual({ path: "L 0.5 0.5 L 0 1" });
});

test("paths are sorted by how they are painted", () => {
  const painted = (attributes: string, x: number) => path(lineTo(x, 0), `w="10" h="10" ${attributes}`);
  const unpainted = painted('fill="none" stroke="0"', 4);
  const lit = painted('fill="lightenLess" stroke="0"', 5);
  expect(
    read(painted('fill="none"', 1) + painted('stroke="false"', 2) + painted('fill="darken"', 3) + lit + unpainted),
  ).toEqual({
    strokePath: "L 0.1 0",
    fillPath: "L 0.2 0 L 0.5 0",
    path: "L 0.3 0",
    litPath: "L 0.5 0",
    shadedPath: "L 0.3 0",
  });
  expect(read(unpainted)).toBeUndefined();
});

test.each([
  ["*/ w adj 100000", 250],
  ["*/ 1 1 0", 0],
  ["+- ss hd4 wd10", 525],
  ["+/ 3 5 2", 4],
  ["?: 0 1 2", 2],
  ["abs -3", 3],
  ["min ls 7", 7],
  ["max vc 7", 250],
  ["pin 9 1 5", 5],
  ["mod 2 3 6", 7],
  ["sqrt -4", 0],
  ["at2 0 5", 5400000],
  ["cat2 10 3 4", 6],
  ["sat2 10 3 4", 8],
  ["cos 10 cd2", -10],
  ["sin 10 3cd4", -10],
  ["tan 10 cd8", 10],
  ["val later", 0],
  ["constructor 1", 0],
])("the formula %s gives %d", (fmla, expected) => {
  const guides = `<a:avLst>${guide("adj", "val 25000")}</a:avLst><a:gdLst>${guide("x", fmla)}${guide("later", "val 1")}</a:gdLst>`;
  expect(read(path(lineTo("x", 0), 'w="1" h="1"'), guides)?.path).toBe(`L ${expected} 0`);
});

test.each([
  ["of its own", 'l="inner" t="t" r="r" b="400"', { l: 0.25, t: 0, r: 0, b: 0.2 }],
  ["as large as the box", 'l="0" t="0" r="r" b="b"', undefined],
  ["without a size", 'l="0" t="0" r="0" b="0"', undefined],
])("a text rectangle %s", (_, sides, margins) => {
  const guides = `<a:gdLst>${guide("inner", "*/ w 1 4")}</a:gdLst><a:rect ${sides}/>`;
  const near = margins && Object.fromEntries(Object.entries(margins).map(([side, at]) => [side, expect.closeTo(at)]));
  expect(read(path(lineTo(200, 0)), guides)?.textMargins).toEqual(near);
});

const OUTER = `${move(0, 0)}${lineTo(200, 0)}${lineTo(0, 200)}<a:close/>`;
const INNER = `${move(20, 20)}${lineTo(80, 20)}<a:quadBezTo>${pt(60, 60)}${pt(20, 80)}</a:quadBezTo><a:close/>`;

test.each([
  ["within one path is a hole", path(OUTER + INNER), "M 0.1 0.4 Q 0.3 0.3 0.4 0.1 L 0.1 0.1 Z"],
  ["in a separate path isn't a hole", path(OUTER) + path(INNER), "M 0.1 0.1 L 0.4 0.1 Q 0.3 0.3 0.1 0.4 Z"],
])("a figure inside another %s", (_, paths, inner) => {
  expect(read(paths)).toEqual({ path: `M 0 0 L 1 0 L 0 1 Z ${inner}` });
});
