/** Positions the labels of a pie's slices. */
import { maxOf, sumOf } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { textWidth } from "./texts.ts";

interface PieGeometry {
  readonly cx: number;
  readonly cy: number;
  readonly r: number;
  /** The radius of the hole; 0 for a pie. */
  readonly inner: number;
  /** How far each slice is pulled out. */
  readonly offsets: readonly number[];
}

type Point = readonly [x: number, y: number];

interface PieLabel {
  readonly key: number;
  readonly inside: boolean;
  readonly x: number;
  readonly y: number;
  readonly anchor: "middle" | "start" | "end";
  readonly lines: readonly string[];
  readonly leader?: readonly Point[];
}

const MIN_LABELLED_SHARE = 0.005;
const MIN_SHARE_INSIDE = 0.09;
const LINE_HEIGHT = 15;
const CATEGORY_CHARACTERS = 12;

function percentText(fraction: number): string {
  return `${(fraction * 100).toFixed(fraction >= 0.1 ? 0 : 1)}%`;
}

function insideRadius({ r, inner }: PieGeometry, position: ChartSummary["dataLabelPosition"]): number {
  if (inner > 0) return (r + inner) / 2;
  if (position === "inside-end") return r * 0.8;
  return r * (position === "center" ? 0.5 : 0.62);
}

/** Moves labels down until none stands on the one above it. */
function spread(labels: readonly PieLabel[]): PieLabel[] {
  let last = Number.NEGATIVE_INFINITY;
  return [...labels]
    .sort((a, b) => a.y - b.y)
    .map((label) => {
      const y = Math.max(label.y, last + LINE_HEIGHT);
      last = y;
      return { ...label, y };
    });
}

/** How far the longest label outside reaches beyond the chart. */
export function labelOverhang(labels: readonly PieLabel[], width: number): number {
  const overhangs = labels.map(({ inside, x, anchor, lines }) => {
    const text = maxOf(lines.map(textWidth), 0);
    return inside ? 0 : anchor === "end" ? text - x : x + text - width;
  });
  return maxOf(overhangs, 0);
}

export function placePieLabels(
  values: readonly number[],
  categories: readonly string[],
  total: number,
  mode: ChartSummary["dataLabels"],
  position: ChartSummary["dataLabelPosition"],
  geometry: PieGeometry,
  format: (value: number) => string,
): PieLabel[] {
  const { cx, cy, r, offsets } = geometry;
  const fractions = values.map((value) => Math.max(0, value) / (total || 1));
  const labels = fractions.flatMap((fraction, key): PieLabel[] => {
    if (fraction < MIN_LABELLED_SHARE) return [];
    const angle = 2 * Math.PI * (sumOf(fractions.slice(0, key)) + fraction / 2);
    const at = (radius: number): Point => [cx + Math.sin(angle) * radius, cy - Math.cos(angle) * radius];
    const category = (categories[key] ?? "").slice(0, CATEGORY_CHARACTERS);
    const [value, percent] = [format(values[key] ?? 0), percentText(fraction)];
    const lines = {
      "category-value-percent": [category, value, percent],
      "category-percent": [category, percent],
      value: [value],
    }[mode as string] ?? [percent];
    const offset = offsets[key] ?? 0;
    const inside = position === undefined ? fraction >= MIN_SHARE_INSIDE : position !== "outside-end";
    if (inside) {
      const [x, y] = at(insideRadius(geometry, position) + offset);
      return [{ key, inside, x, y, anchor: "middle", lines }];
    }
    const direction = Math.sin(angle) >= 0 ? 1 : -1;
    const elbow = at(r * 1.1 + offset);
    const end: Point = [elbow[0] + 10 * direction, elbow[1]];
    const leader = [at(r + offset), elbow, end];
    return [
      { key, inside, x: end[0] + 3 * direction, y: end[1], anchor: direction > 0 ? "start" : "end", lines, leader },
    ];
  });
  const onSide = (anchor: PieLabel["anchor"]) =>
    spread(labels.filter((label) => label.anchor === anchor && !label.inside));
  return [...labels.filter(({ inside }) => inside), ...onSide("start"), ...onSide("end")];
}
