import { expect, test } from "vitest";
import {
  connectorBezier,
  connectorPoints,
  isConnectorPreset,
  PathB,
  PRESET_SHAPE_NAMES,
  presetPath,
  presetPolygon,
  splineBezier,
} from "../portable.ts";

const text = (numbers: number[] | undefined) => numbers?.map((n) => Number(n.toFixed(2)) + 0).join(" ");

/** All that is drawn of a preset, as text. */
function outline(name: string, w: number, h: number, adjust?: Record<string, number>): string {
  return text(presetPolygon(name, w, h, adjust)) ?? Object.values(presetPath(name, w, h, adjust) ?? {}).join(" ");
}

test("every shape of the standard has an outline, or is drawn from its box", () => {
  expect(new Set(PRESET_SHAPE_NAMES).size).toBe(187);
  const others = PRESET_SHAPE_NAMES.filter((name) => !isConnectorPreset(name) && name !== "flowChartAlternateProcess");
  expect(others.filter((name) => !outline(name, 200, 100))).toEqual(["rect", "roundRect", "ellipse"]);
});

test.each([-1e7, 0, 50000, 1e8])("all presets have finite points in any box with adjust values of %d", (value) => {
  const adjust = Object.fromEntries(["", 1, 2, 3, 4, 5, 6, 7, 8].map((n) => [`adj${n}`, value]));
  const finite = (name: string) =>
    /^[MLQCZ\d .-]*$/.test(outline(name, 200, 100, adjust) + outline(name, 0.01, 300, adjust));
  expect(PRESET_SHAPE_NAMES.filter((name) => !finite(name))).toEqual([]);
});

test.each([
  ["rect", 10],
  ["constructor", 10],
  ["", 10],
  ["triangle", 0],
  ["donut", -1],
])("%j at width %d has no outline", (name, w) => {
  expect([presetPolygon(name, w, 10), presetPath(name, w, 10)]).toEqual([undefined, undefined]);
});

test.each([
  ["triangle", { adj: 150000 }, "200 0 200 100 0 100"],
  ["rightArrow", {}, "0 25 150 25 150 0 200 50 150 100 150 75 0 75"],
  ["upArrow", {}, "50 100 50 50 0 50 100 0 200 50 150 50 150 100"],
  ["upDownArrow", { adj2: 20000 }, "100 0 200 20 150 20 150 80 200 80 100 100 0 80 50 80 50 20 0 20"],
  [
    "upArrowCallout",
    { adj3: 200000 },
    "0 100 87.5 100 87.5 100 75 100 100 0 125 100 112.5 100 112.5 100 200 100 200 100 0 100",
  ],
  ["downArrowCallout", { adj4: 50000 }, "0 50 87.5 50 87.5 75 75 75 100 100 125 75 112.5 75 112.5 50 200 50 200 0 0 0"],
  ["wedgeRectCallout", {}, "0 0 200 0 200 100 83.33 100 58.33 112.5 33.33 100 0 100"],
  ["wedgeRectCallout", { adj1: -75000, adj2: -45000 }, "0 0 200 0 200 100 0 100 0 41.67 -50 5 0 16.67"],
  ["bentUpArrow", { adj1: 10000, adj3: 90000 }, "0 90 170 90 170 50 150 50 175 0 200 50 180 50 180 100 0 100"],
  ["nonIsoscelesTrapezoid", { adj1: 10000, adj2: 500000 }, "10 0 100 0 200 100 0 100"],
  [
    "accentCallout1",
    { adj1: 50000, adj2: 110000, adj3: -300000, adj4: 400000 },
    "M 0 0 L 200 0 L 200 100 L 0 100 Z M 220 50 L 800 -300 M 220 0 L 220 100",
  ],
  [
    "actionButtonForwardNext",
    {},
    "M 0 0 L 200 0 L 200 100 L 0 100 Z M 137.5 50 L 62.5 87.5 L 62.5 12.5 Z M 137.5 50 L 62.5 87.5 L 62.5 12.5 Z",
  ],
])("%s with %j", (name, adjust, drawn) => {
  expect(outline(name, 200, 100, adjust)).toBe(drawn);
});

test("the teeth of a gear begin at its disc, and become narrower towards their tips", () => {
  const [left = 0, base, tipLeft = 0, tip] = presetPolygon("gear6", 100, 100) ?? [];
  expect([50 - left, base, 50 - tipLeft, tip].map((at) => Math.round(at!))).toEqual([9, 16, 5, 1]);
});

test.each([
  ["arc", { adj1: 0, adj2: 2700000 }, "M 200 50", "L 144.72 94.72"],
  ["pie", { adj1: 2700000, adj2: 0 }, "L 144.72 94.72", "L 200 50"],
])("the angles of %s are those of rays from the middle of its box", (name, adjust, start, end) => {
  const drawn = outline(name, 200, 100, adjust);
  expect(drawn).toContain(start);
  expect(drawn).toContain(end.slice(2));
});

test("a circular arrow's head begins at its end angle, and its tip is beyond that", () => {
  const corners = outline("circularArrow", 100, 100, { adj3: 0, adj2: 5400000, adj4: 10800000 }).match(/L [\d. ]+/g);
  expect(corners?.slice(0, 3).map((corner) => corner.trim())).toEqual(["L 100 50", "L 50 87.5", "L 75 50"]);
});

test("arcs are written as quarter turns, with two decimals and halves rounded up", () => {
  expect(presetPath("flowChartConnector", 100, 100)).toStrictEqual({
    path: "M 100 50 C 100 77.61 77.61 100 50 100 C 22.39 100 0 77.61 0 50 C 0 22.39 22.39 0 50 0 C 77.61 0 100 22.39 100 50 Z",
  });
  expect(presetPath("arc", 100, 100, { adj1: 0, adj2: 0 })?.strokePath).toBe("M 100 50 C 100 77.61 77.61 100 50 100");
  expect(new PathB().Q(-0.004, 1.005, 0.125, -0.125).d()).toBe("Q 0 1 0.13 -0.12");
});

test.each([
  ["line", true, {}, "200 0 0 100"],
  ["bentConnector0", false, {}, "0 0 200 0 200 100"],
  ["bentConnector3", false, { adj1: -50000 }, "0 0 -100 0 -100 100 200 100"],
  ["bentConnector4", true, { adj1: Number.NaN }, "200 0 100 0 100 50 0 50 0 100"],
  ["curvedConnector9", false, { adj3: 75000 }, "0 0 100 0 100 50 150 50 150 100 200 100"],
])("%s has the right points within its box", (name, flipH, adjust, route) => {
  expect(isConnectorPreset(name)).toBe(true);
  expect(text(connectorPoints(name, 200, 100, flipH, false, adjust))).toBe(route);
});

test("a spline passes through every point", () => {
  const spline = splineBezier([0, 0, 100, 0, 100, 100, 200, 100]);
  expect(text(spline.filter((_, at) => at % 6 > 3))).toBe("100 0 100 100 200 100");
});

test("a curved connector stays within its elbows, and a straight line has none", () => {
  expect(text(connectorBezier(connectorPoints("curvedConnector3", 200, 100, false, false)))).toBe(
    "50 0 100 25 100 50 100 75 150 100 200 100",
  );
  expect(connectorBezier([0, 0, 1, 1])).toEqual([]);
  expect(["bentConnector", "straightConnector12", "lineInv"].some(isConnectorPreset)).toBe(false);
});

test.each([
  ["noSmoking", [1, -1, -1]],
  ["curvedUpArrow", [-1, -1]],
])("the parts of %s have winding directions with which only holes stay unfilled", (name, windings) => {
  const winding = (subPath: string) => {
    const n = subPath.match(/-?[\d.]+/g)!.map(Number);
    let area = 0;
    for (let i = 0; i < n.length; i += 2) area += n[i]! * n[(i + 3) % n.length]! - n[i + 1]! * n[(i + 2) % n.length]!;
    return Math.sign(area);
  };
  const { path, fillPath } = presetPath(name, 200, 100)!;
  expect((path ?? fillPath)!.split("M").slice(1).map(winding)).toEqual(windings);
});
