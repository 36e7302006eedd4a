/** A pie with a second pie or a bar beside it, which shows the parts of one of its slices. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { compact, RADIANS_PER_DEGREE, sumOf } from "../../../../../shared/index.ts";
import type { ChartModel, ChartSecondPlot } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { pointFill } from "../../defaults.ts";
import { placedPlot, plotBetween } from "../../elements/axes.ts";
import { drawDataLabel, labelHeight } from "../../elements/data-labels.ts";
import { areaBesideLegend, drawLegend, type Legend, measureLegend } from "../../elements/legend.ts";
import { categoryEntries } from "./pie-chart.ts";
import { drawSliceLabels, isLabelOutside, roomAround, type SliceLabel, sliceLabels } from "./slice-labels.ts";
import { cutSlices, type Disc, discPoint, type Ring, ringWedges, type Slice } from "./slices.ts";

/** The name of the slice that represents the parts in the second plot. */
const OTHERS = "其他";

interface Plots<T> {
  main: T;
  /** The second plot. A bar has the discs and slices that it would have as a pie. */
  second: T;
}

/** Draws a pie with a second plot. Returns false if the chart has none, or nothing in it. */
export function layOutSplitPie(frame: ChartCanvas): boolean {
  const { secondPlot, series } = frame.model;
  const [first] = series;
  if (!secondPlot || !first) return false;
  const canvas = frame.withModel(withOthers(frame.model, secondPlot));
  const rings = splitSlices(canvas.model, secondPlot);
  const others = rings.main.slices.find(({ at }) => at === first.values.length);
  if (!others) return false;

  const legend = measureLegend(frame, categoryEntries(frame, first));
  const labels = { main: sliceLabels(canvas, rings.main), second: sliceLabels(canvas, rings.second) };
  const isBar = secondPlot.kind === "bar";
  const widest = placeDiscs(canvas, legend, secondPlot, []);
  const discs = placeDiscs(canvas, legend, secondPlot, [
    ...labels.main.filter((item) => isLabelOutside(item, widest.main)),
    ...labels.second.filter((item) => (isBar ? overflows : isLabelOutside)(item, widest.second)),
  ]);
  canvas.node.wedges = [];
  drawPie(canvas, rings.main, discs.main, labels.main);
  (isBar ? drawBar : drawPie)(canvas, rings.second, discs.second, labels.second);
  if (secondPlot.lines) {
    const { cx, cy, rx, ry } = discs.second;
    for (const side of [-1, 1] as const) {
      const corner = discPoint(discs.main, (side * others.sweepDeg) / 2);
      const end: Point = isBar ? [cx - rx / 2, cy + side * ry] : touchingPoint(discs.second, corner, side);
      canvas.stroke([corner, end], secondPlot.lines);
    }
  }
  drawLegend(frame, legend);
  return true;
}

/** Adds a point with the sum of those that the second plot shows. */
function withOthers(model: ChartModel, { points }: ChartSecondPlot): ChartModel {
  const [first, ...rest] = model.series;
  if (!first) return model;
  const { values } = first;
  const sum = sumOf(points.map((at) => Math.max(values[at] ?? 0, 0)));
  const categories = [...values.map((_, at) => model.categories[at] ?? ""), OTHERS];
  return { ...model, categories, series: [{ ...first, values: [...values, sum] }, ...rest] };
}

/**
 * Divides the main pie into slices. It is rotated so that the slice of the others is on the right, beside the second
 * plot.
 */
function splitSlices(model: ChartModel, { points }: ChartSecondPlot): Plots<Ring> {
  const [series = { values: [] }] = model.series;
  const only = (isShown: (at: number) => boolean) => {
    return { ...series, values: series.values.map((value, at) => (isShown(at) ? value : undefined)) };
  };
  const ringOf = (firstSliceAngDeg: number, shown: typeof series, whole = 1): Ring => {
    const slices = cutSlices({ ...model, firstSliceAngDeg }, shown);
    return {
      seriesIndex: 0,
      series,
      slices: slices.map((slice) => ({ ...slice, share: slice.share * whole })),
      inner: 0,
      outer: 1,
    };
  };
  const main = only((at) => !points.includes(at));
  const share = cutSlices(model, main).find(({ at }) => at === series.values.length - 1)?.share ?? 0;
  return {
    main: ringOf(90 + 180 * share, main),
    second: ringOf(
      0,
      only((at) => points.includes(at)),
      share,
    ),
  };
}

/** Places the two plots side by side, as large as the room and their outer labels allow. */
function placeDiscs(
  canvas: ChartCanvas,
  legend: Legend | undefined,
  { kind, sizePct, gapWidthPct }: ChartSecondPlot,
  outside: readonly SliceLabel[],
): Plots<Disc> {
  const area = areaBesideLegend(canvas, legend, canvas.figureMargin);
  const { aside, above } = roomAround(outside);
  const automatic = plotBetween(area.left + aside, area.top + above, area.right - aside, area.bottom - above);
  const { x, y, w, h } = placedPlot(canvas, automatic);
  // The size relative to the main pie.
  const size = sizePct / 100;
  const [gap, width] = [(size * gapWidthPct) / 100, kind === "bar" ? size : 2 * size];
  const total = 2 + gap + width;
  const radius = Math.max(Math.min(w / total, h / 2 / Math.max(size, 1)), 5);
  const discAt = (across: number, share: number): Disc => ({
    cx: x + w / 2 + (across - total / 2) * radius,
    cy: y + h / 2,
    rx: share * radius,
    ry: share * radius,
  });
  return { main: discAt(1, 1), second: discAt(2 + gap + width / 2, size) };
}

/** The point where a line from a point left of a circle touches it above or below. */
function touchingPoint(circle: Disc, [x, y]: Point, side: -1 | 1): Point {
  const [across, down] = [x - circle.cx, y - circle.cy];
  const opening = Math.acos(Math.min(circle.rx / Math.hypot(across, down), 1));
  return discPoint(circle, (Math.atan2(down, across) - side * opening) / RADIANS_PER_DEGREE);
}

function drawPie(canvas: ChartCanvas, ring: Ring, disc: Disc, labels: readonly SliceLabel[]): void {
  canvas.node.wedges?.push(...ringWedges(canvas, ring, disc));
  drawSliceLabels(canvas, labels, disc);
}

function drawBar(canvas: ChartCanvas, { series, slices }: Ring, disc: Disc, labels: readonly SliceLabel[]): void {
  for (const slice of slices) {
    const fill = canvas.markFill(pointFill(series, slice.at));
    canvas.node.bars.push(compact({ ...segmentOf(slice, disc), color: slice.color, fill }));
  }
  for (const item of labels) {
    const { x, y, w, h } = segmentOf(item.slice, disc);
    if (overflows(item, disc)) drawDataLabel(canvas, item.label, [x + w, y + h / 2], "right");
    else drawDataLabel(canvas, item.label, [x + w / 2, y + h / 2], "on");
  }
}

/** The segment of a bar, which is drawn from the top down and is half as wide as the disc. */
function segmentOf({ startDeg, sweepDeg }: Slice, { cx, cy, rx, ry }: Disc): PxRect {
  return { x: cx - rx / 2, y: cy - ry + (2 * ry * (startDeg + 90)) / 360, w: rx, h: (2 * ry * sweepDeg) / 360 };
}

function overflows({ slice, label, width }: SliceLabel, disc: Disc): boolean {
  const { w, h } = segmentOf(slice, disc);
  return label.place === "outEnd" || width > w || labelHeight(label) > h;
}
