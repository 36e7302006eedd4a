/** The labels of slices: on them, or around the rim. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { maxOf, RADIANS_PER_DEGREE } from "../../../../../shared/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { type DataLabel, dataLabel, drawDataLabel, labelHeight } from "../../elements/data-labels.ts";
import { wrapToWidth } from "../../elements/wrap.ts";
import { type Disc, discOf, discPoint, holds, middleDeg, type Ring, type Slice } from "./slices.ts";

export interface SliceLabel {
  slice: Slice;
  ring: Ring;
  label: DataLabel;
  width: number;
}

/** The distance from the centre, in radii, of labels in the middle of a slice and at its outer end. */
const CENTER_REACH = 0.55;
const END_REACH = 0.72;
/** The maximum width of a label, relative to the chart's width. */
const MAX_WIDTH = 0.25;
/** The gap between the rim and a label outside of it, in font sizes. */
const OUTER_GAP = 0.4;
/** The distance by which a label must have moved to get a leader line, in font sizes. */
const LEADER_REACH = 1.5;

export function sliceLabels(canvas: ChartCanvas, ring: Ring): SliceLabel[] {
  return ring.slices.flatMap((slice) => {
    const label = dataLabel(canvas, ring.seriesIndex, slice.at, slice.share);
    return label ? [{ slice, ring, ...wrapped(canvas, label) }] : [];
  });
}

/** Wraps a label, since a long name on one line would leave the pie no room. */
function wrapped(canvas: ChartCanvas, label: DataLabel): Pick<SliceLabel, "label" | "width"> {
  const measure = (text: string) => canvas.measure(text, label.style);
  const widest = MAX_WIDTH * canvas.w;
  const lines = label.lines.flatMap((line) => wrapToWidth(line, widest, measure));
  return { label: { ...label, lines }, width: canvas.widest(lines, label.style) };
}

/** How far outer labels reach from the rim: to its sides, and above and below it. */
export function roomAround(outside: readonly SliceLabel[]): { aside: number; above: number } {
  const widths = outside.map(({ width, label }) => width + OUTER_GAP * label.style.fontSizePx);
  const heights = outside.map(({ label }) => labelHeight(label) + OUTER_GAP * label.style.fontSizePx);
  return { aside: maxOf(widths, 0), above: maxOf(heights, 0) };
}

/**
 * Tells whether a label is outside the disc. Those of a ring never are. A label that may be where it fits best stays on
 * its slice if that holds it.
 */
export function isLabelOutside({ slice, ring, label, width }: SliceLabel, disc: Disc): boolean {
  if (ring.inner > 0) return false;
  const { place = "bestFit" } = label;
  if (place !== "bestFit") return place === "outEnd";
  const [x, y] = discPoint(disc, middleDeg(slice), END_REACH);
  const [dx, dy] = [width / 2, labelHeight(label) / 2];
  const corners: Point[] = [
    [x - dx, y - dy],
    [x + dx, y - dy],
    [x + dx, y + dy],
    [x - dx, y + dy],
  ];
  return !corners.every((corner) => holds(slice, disc, corner));
}

export function drawSliceLabels(canvas: ChartCanvas, labels: readonly SliceLabel[], disc: Disc): void {
  const outside = labels.filter((item) => isLabelOutside(item, disc));
  for (const item of labels) if (!outside.includes(item)) drawInnerLabel(canvas, item, disc);
  drawOuterLabels(canvas, outside, disc);
}

/** The distance from the centre at which a label of this size touches the rim from within. */
function endReach(width: number, height: number, deg: number, { rx, ry }: Disc): number {
  const [across, down] = [Math.abs(Math.cos(deg * RADIANS_PER_DEGREE)), Math.abs(Math.sin(deg * RADIANS_PER_DEGREE))];
  return 1 - (across * width) / 2 / rx - (down * height) / 2 / ry;
}

function drawInnerLabel(canvas: ChartCanvas, { slice, ring, label, width }: SliceLabel, disc: Disc): void {
  const own = discOf(slice, disc);
  const deg = middleDeg(slice);
  const reach = () => {
    if (ring.inner > 0) return (ring.inner + ring.outer) / 2;
    if (label.place === "ctr") return CENTER_REACH;
    return label.place === "inEnd" ? Math.max(endReach(width, labelHeight(label), deg, disc), CENTER_REACH) : END_REACH;
  };
  drawDataLabel(canvas, label, discPoint(own, deg, reach()), "on");
}

/**
 * Draws the labels beside the rim, each half of the pie from the top down. A label that would overlap the one above it
 * moves down.
 */
function drawOuterLabels(canvas: ChartCanvas, items: readonly SliceLabel[], disc: Disc): void {
  const automatic = items.filter(({ label }) => !label.movedBy).map((item) => ({ ...item, ...besideRim(item, disc) }));
  const placed = automatic.map((item) => onItsHalf(item, automatic, disc));
  for (const item of items.filter(({ label }) => label.movedBy)) drawMovedLabel(canvas, item, disc);
  for (const half of [placed.filter(({ x }) => x < disc.cx), placed.filter(({ x }) => x >= disc.cx)]) {
    let free = Number.NEGATIVE_INFINITY;
    for (const { label, width, x, y } of half.sort((a, b) => a.y - b.y)) {
      const height = labelHeight(label);
      const middle = Math.max(y, free + height / 2);
      free = middle + height / 2;
      // A label that was moved down stays beside the rim, which is elsewhere at its new height.
      const down = Math.min(Math.max(Math.abs(middle - disc.cy) - height / 2, 0) / disc.ry, 1);
      const rim = Math.sqrt(1 - down * down) * disc.rx + width / 2 + OUTER_GAP * label.style.fontSizePx;
      const moved = disc.cx + (x < disc.cx ? -rim : rim);
      drawDataLabel(canvas, label, [middle > y ? moved : x, middle], "on");
    }
  }
}

type PlacedLabel = SliceLabel & { x: number; y: number };

/** Moves a label aside if it would overlap one of the other half of the pie, as at the top between small slices. */
function onItsHalf(item: PlacedLabel, all: readonly PlacedLabel[], { cx }: Disc): PlacedLabel {
  const overlaps = ({ x, y, width, label }: PlacedLabel) =>
    x < cx !== item.x < cx &&
    Math.abs(x - item.x) < (width + item.width) / 2 &&
    Math.abs(y - item.y) < (labelHeight(label) + labelHeight(item.label)) / 2;
  if (!all.some(overlaps)) return item;
  const aside = Math.max(Math.abs(item.x - cx), (item.width + OUTER_GAP * item.label.style.fontSizePx) / 2);
  return { ...item, x: item.x < cx ? cx - aside : cx + aside };
}

/**
 * Draws a label that was moved from its automatic position, with a leader line. The line ends at the side of the label
 * that is closer to the slice.
 */
function drawMovedLabel(canvas: ChartCanvas, item: SliceLabel, disc: Disc): void {
  const { slice, label, width } = item;
  const { x, y } = besideRim(item, disc);
  drawDataLabel(canvas, label, [x, y], "on");
  const { movedBy: [across, down] = [0, 0], leaderLine } = label;
  const gap = OUTER_GAP * label.style.fontSizePx;
  if (!leaderLine || Math.hypot(across, down) < LEADER_REACH * label.style.fontSizePx) return;
  const rim = discPoint(discOf(slice, disc), middleDeg(slice));
  const [left, right] = [x + across - width / 2 - gap / 2, x + across + width / 2 + gap / 2];
  if (rim[0] < left || rim[0] > right) canvas.stroke([rim, [rim[0] < left ? left : right, y + down]], leaderLine);
  else
    canvas.stroke([rim, [x + across, y + down - (Math.sign(y + down - rim[1]) * labelHeight(label)) / 2]], leaderLine);
}

/** The middle of a label beside the rim, which it touches with its nearest corner or side. */
function besideRim({ slice, label, width }: SliceLabel, disc: Disc): { x: number; y: number } {
  const own = discOf(slice, disc);
  const [rimX, rimY] = discPoint(own, middleDeg(slice));
  const gap = OUTER_GAP * label.style.fontSizePx;
  const [halfWidth, halfHeight] = [(width + gap) / 2, (labelHeight(label) + gap) / 2];
  const [across, down] = [(rimX - own.cx) / own.rx, (rimY - own.cy) / own.ry];
  const x = rimX + across * (halfWidth + gap / 2);
  const y = rimY + down * (halfHeight + gap / 2);
  // Long names can extend over the pie. They are moved away from it in the shorter direction.
  const reachAt = (offset: number, half: number) =>
    Math.sqrt(Math.max(1 - Math.max(Math.abs(offset) - half, 0) ** 2, 0));
  const left = own.rx * reachAt((y - own.cy) / own.ry, halfHeight / own.ry) + halfWidth - Math.abs(x - own.cx);
  const up = own.ry * reachAt((x - own.cx) / own.rx, halfWidth / own.rx) + halfHeight - Math.abs(y - own.cy);
  if (left <= 0 || up <= 0) return { x, y };
  return left < up ? { x: x + Math.sign(across) * left, y } : { x, y: y + Math.sign(down) * up };
}
