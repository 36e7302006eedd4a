/**
 * Finds charts by their drawings: bars of different lengths on a common line, lines that go up and down from left to
 * right, and slices of a circle. The labels are part of the page's text, and only the drawing shows that they belong to
 * a chart.
 */
import { getOrCreate } from "../../../shared/index.ts";
import type { Drawing } from "./drawing.ts";
import { type Box, boxAround, holdsPoint, START } from "./geometry.ts";
import { middleOf } from "./letters.ts";
import { type Point, piecesOf, thinBoxes } from "./outlines.ts";

/**
 * In points: the minimum thickness of a bar, the minimum width of a line graph, the minimum size of a slice, and the
 * minimum sides of a chart.
 */
const MIN_BAR = 3;
const MIN_GRAPH = 40;
const MIN_SLICE = 15;
const MIN_CHART = { longer: 60, shorter: 20 };
/** In points: the maximum distance between two positions that count as the same. */
const NEAR = 0.7;
/**
 * The minimum number of different lengths among the bars of a chart. The coloured cells of a table can have two, since
 * some may be merged.
 */
const MIN_LENGTHS = 3;
/**
 * The minimum number of corners in a curve that is drawn as many short lines. Shapes with fewer corners are boxes or
 * arrows.
 */
const MIN_CORNERS = 7;
/**
 * The minimum distance of a point from the centre of a circle at which it counts as on the edge, relative to the
 * radius.
 */
const ON_EDGE = 0.98;
/** In points: the maximum distance between two parts of a chart. */
const GAP = 30;
/** A page with more areas or lines is a drawing of another kind. */
const MAX_PARTS = 5000;

/** Returns the areas of the charts, in the coordinates of the PDF, like the drawing. */
export function chartsOf({ outlines, areas, letters }: Drawing): Box[] {
  if (outlines.length + areas.length > MAX_PARTS) return [];
  const pieces = outlines.flatMap(({ steps, matrix, isStroked }) =>
    steps.length > MAX_PARTS ? [] : [...piecesOf(steps, matrix)].map((piece) => ({ ...piece, isStroked })),
  );
  const graphs = pieces.filter(({ points, isStroked }) => isStroked && isGraph(points));
  const round = pieces.filter(
    ({ points, isStraight, isStroked }) => !isStroked && (!isStraight || points.length >= MIN_CORNERS),
  );
  const isEmpty = (area: Box) => !letters.some((letter) => holdsPoint(area, middleOf(letter)));
  const parts = [
    // A coloured area with text is a table cell or a highlight, and not a bar.
    ...barsAmong(areas)
      .filter((bars) => bars.every(isEmpty))
      .flat(),
    ...graphs.map(({ points }) => boxAround(points)),
    ...slicesAmong(round.map(({ points }) => points)).map(boxAround),
  ];
  if (parts.length === 0) return [];
  // The gridlines behind the bars belong to the chart as well.
  const lines = thinBoxes(outlines, START);
  const whole = parts.map((part) => lines.filter((line) => isNear(line, part, 0)).reduce(around, part));
  return joined(whole).filter(({ left, top, right, bottom }) => {
    const [shorter = 0, longer = 0] = [right - left, bottom - top].sort((one, other) => one - other);
    return shorter >= MIN_CHART.shorter && longer >= MIN_CHART.longer;
  });
}

function barsAmong(areas: readonly Box[]): Box[][] {
  const groups = new Map<string, Box[]>();
  const add = (area: Box, ...places: readonly (string | number)[]) => {
    const key = places.map((place) => (typeof place === "number" ? Math.round(place / NEAR) : place)).join(" ");
    getOrCreate(groups, key, () => []).push(area);
  };
  for (const area of areas) {
    const [width, height] = [area.right - area.left, area.bottom - area.top];
    if (Math.min(width, height) < MIN_BAR) continue;
    add(area, "upright", area.top, width);
    add(area, "level", area.left, height);
  }
  return [...groups].flatMap(([key, bars]) => {
    const isUpright = key.startsWith("upright");
    const lengths = bars.map((bar) => Math.round(isUpright ? bar.bottom - bar.top : bar.right - bar.left));
    const places = bars.map((bar) => Math.round(isUpright ? bar.left : bar.top));
    return Math.min(new Set(lengths).size, new Set(places).size) >= MIN_LENGTHS ? [bars] : [];
  });
}

/** Whether a line goes steadily to one side, and up or down more than once. */
function isGraph(points: readonly Point[]): boolean {
  const steps = points.slice(1).map(([x, y], at) => [x - (points[at]?.[0] ?? x), y - (points[at]?.[1] ?? y)] as const);
  const length = steps.reduce((sum, [x]) => sum + x, 0);
  const isSteady = steps.every(([x]) => x * length > 0);
  return isSteady && Math.abs(length) > MIN_GRAPH && steps.filter(([, y]) => Math.abs(y) > NEAR).length > 1;
}

/** Finds the slices of pies, which have a corner in the middle of a common circle, and extend to its edge. */
function slicesAmong(shapes: readonly (readonly Point[])[]): (readonly Point[])[] {
  const circles = new Map<string, (readonly Point[])[]>();
  for (const points of shapes) {
    const { left, top, right, bottom } = boxAround(points);
    if (Math.max(right - left, bottom - top) < MIN_SLICE) continue;
    for (const [at, middle] of points.entries()) {
      const radius = radiusOf([...points.slice(at + 1), ...points.slice(0, at)], middle);
      const key = radius && [...middle, radius].map((place) => Math.round(place / 2)).join(" ");
      if (key) getOrCreate(circles, key, () => []).push(points);
    }
  }
  const placesOf = (slices: readonly (readonly Point[])[]) =>
    new Set(slices.map((points) => Object.values(boxAround(points)).map(Math.round).join(" ")));
  return [...circles.values()].filter((slices) => placesOf(slices).size > 1).flat();
}

/**
 * The radius of a slice whose tip is at the given point. Undefined if the shape isn't a slice: its other points must
 * lead straight to the edge of a circle, along it, and straight back.
 */
function radiusOf(points: readonly Point[], [x0, y0]: Point): number | undefined {
  const places = points.map(([x, y]) => [x - x0, y - y0] as const);
  const radius = Math.max(...places.map(([x, y]) => Math.hypot(x, y)));
  const isOnEdge = ([x, y]: Point) => Math.hypot(x, y) > ON_EDGE * radius;
  const ends = [places.find(isOnEdge), places.findLast(isOnEdge)];
  const isOnWay = ([x, y]: Point) => ends.some((end) => end && Math.abs(x * end[1] - y * end[0]) < radius);
  return places.every((place) => isOnEdge(place) || isOnWay(place)) ? radius : undefined;
}

/** Joins the parts that are close to each other into charts. */
function joined(parts: readonly Box[]): Box[] {
  const charts: Box[] = [];
  for (const part of parts) {
    let chart = part;
    const next = () => charts.findIndex((one) => isNear(one, chart, GAP));
    for (let near = next(); near >= 0; near = next()) chart = charts.splice(near, 1).reduce(around, chart);
    charts.push(chart);
  }
  return charts;
}

function isNear(one: Box, other: Box, gap: number): boolean {
  return (
    one.left - gap <= other.right &&
    other.left - gap <= one.right &&
    one.top - gap <= other.bottom &&
    other.top - gap <= one.bottom
  );
}

function around(one: Box, other: Box): Box {
  return {
    left: Math.min(one.left, other.left),
    top: Math.min(one.top, other.top),
    right: Math.max(one.right, other.right),
    bottom: Math.max(one.bottom, other.bottom),
  };
}
