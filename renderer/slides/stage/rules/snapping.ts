/** Snaps a moving rectangle to the lines of its neighbours, or to equal distances from them. */
import type { PxRect } from "../../../../pptx-runtime/render/portable.ts";
import { type Axis, LENGTH_OF } from "../../arrange/index.ts";

export interface Guide {
  readonly axis: "v" | "h";
  readonly pos: number;
}

/** Lines to snap to: the vertical ones by their x, and the horizontal ones by their y. */
export type GuideSet = Readonly<Record<Axis, readonly number[]>>;

/** A distance to point out. It runs along `axis`, at `across` on the other one. */
export interface Spacing {
  readonly axis: Axis;
  readonly from: number;
  readonly to: number;
  readonly across: number;
}

type Position = { [axis in Axis]?: number };

export const AXES = ["x", "y"] as const;
export const OTHER_AXIS = { x: "y", y: "x" } as const;
export const GUIDE_AXIS = { x: "v", y: "h" } as const;
export const SNAP_PX = 6;

/** The nearest item within the tolerance, and the first of several that are equally near. */
export function nearest<Item>(items: Iterable<Item>, distanceOf: (item: Item) => number, tolerance: number) {
  let best: { item: Item; distance: number } | undefined;
  for (const item of items) {
    const distance = Math.abs(distanceOf(item));
    if (distance <= tolerance && distance < (best?.distance ?? Infinity)) best = { item, distance };
  }
  return best?.item;
}

export function guideSetOf({ x, y, w, h }: PxRect): GuideSet {
  return { x: [x + w / 2, x, x + w], y: [y + h / 2, y, y + h] };
}

function snapToAlignment(rect: PxRect, sets: readonly GuideSet[], tolerance = SNAP_PX) {
  const snapped: Position & { guides: Guide[] } = { guides: [] };
  for (const axis of AXES) {
    const lines = sets.flatMap((set) => set[axis]);
    const pairs = guideSetOf(rect)[axis].flatMap((own) => lines.map((line) => ({ line, shift: line - own })));
    const pair = nearest(pairs, ({ shift }) => shift, tolerance);
    if (!pair) continue;
    snapped[axis] = rect[axis] + pair.shift;
    snapped.guides.push({ axis: GUIDE_AXIS[axis], pos: pair.line });
  }
  return snapped;
}

const endOf = (rect: PxRect, axis: Axis) => rect[axis] + rect[LENGTH_OF[axis]];

/**
 * The places with equal gaps: midway between two neighbours in the same row, or beside two of them at their own
 * distance.
 */
function equalPlaces(rect: PxRect, neighbours: readonly PxRect[], axis: Axis) {
  const other = OTHER_AXIS[axis];
  const length = rect[LENGTH_OF[axis]];
  const across = (rect[other] + endOf(rect, other)) / 2;
  const row = neighbours.filter((at) => at[other] < endOf(rect, other) && endOf(at, other) > rect[other]);
  const gap = (from: number, to: number): Spacing => ({ axis, from, to, across });
  row.sort((a, b) => a[axis] - b[axis]);
  return row.flatMap((before) => {
    const from = endOf(before, axis);
    const after = row.find((at) => at[axis] > from);
    if (!after) return [];
    const [to, last, first] = [after[axis], endOf(after, axis), before[axis]];
    const [width, midway] = [to - from, (from + to - length) / 2];
    return [
      { pos: last + width, gaps: [gap(from, to), gap(last, last + width)] },
      { pos: first - width - length, gaps: [gap(from, to), gap(first - width, first)] },
      ...(midway > from ? [{ pos: midway, gaps: [gap(from, midway), gap(midway + length, to)] }] : []),
    ];
  });
}

function snapToEqualSpacing(rect: PxRect, neighbours: readonly PxRect[], tolerance = SNAP_PX) {
  const snapped: Position & { indicators: Spacing[] } = { indicators: [] };
  for (const axis of AXES) {
    const place = nearest(equalPlaces(rect, neighbours, axis), ({ pos }) => pos - rect[axis], tolerance);
    if (!place) continue;
    snapped[axis] = place.pos;
    snapped.indicators.push(...place.gaps);
  }
  return snapped;
}

export interface Surroundings {
  readonly guideSets: readonly GuideSet[];
  readonly neighbours: readonly PxRect[];
  readonly tolerance: number;
}

/**
 * Snaps a rectangle to the lines around it and, on an axis without one, to an equal distance. Only the named axes
 * change.
 */
export function snapMove(rect: PxRect, { guideSets, neighbours, tolerance }: Surroundings, axes: readonly Axis[]) {
  const { guides, ...onLines } = snapToAlignment(rect, guideSets, tolerance);
  const { indicators, ...spaced } = snapToEqualSpacing({ ...rect, ...onLines }, neighbours, tolerance);
  const shift = (axis: Axis) => (axes.includes(axis) ? (onLines[axis] ?? spaced[axis] ?? rect[axis]) - rect[axis] : 0);
  return {
    dx: shift("x"),
    dy: shift("y"),
    alignments: guides.filter((guide) => axes.some((axis) => GUIDE_AXIS[axis] === guide.axis)),
    spacings: indicators.filter(({ axis }) => axes.includes(axis) && onLines[axis] === undefined),
  };
}
