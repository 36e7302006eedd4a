/** Pies, which draw their first series, and doughnuts, a ring for each. The legend lists the categories. */
import { clamp, compact, maxOf } from "../../../../../shared/index.ts";
import type { ChartModel, ChartSeriesModel } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { pointFill } from "../../defaults.ts";
import { placedPlot, plotBetween } from "../../elements/axes.ts";
import { areaBesideLegend, drawLegend, type Legend, measureLegend } from "../../elements/legend.ts";
import { drawSliceLabels, isLabelOutside, roomAround, type SliceLabel, sliceLabels } from "./slice-labels.ts";
import { cutSlices, type Disc, type PieSettings, type Ring, ringWedges, type Slice, sliceColor } from "./slices.ts";
import { drawTiltedSlices, tiltedDisc } from "./tilted-pie.ts";

/** The gap between a flat pie and the edge of its area. */
const RIM_GAP_EMU = 144000;

export function layOutPie(canvas: ChartCanvas): boolean {
  const { model, node } = canvas;
  const [series] = model.series;
  if (!series) return false;
  const pies = [model, ...(model.overPies ?? [])]
    .map((settings, at) => cutPie(model, settings, at - 1))
    .map((pie, at, all) => shrunkBelow(pie, all[at + 1]));
  if (pies.every(({ slices }) => slices.length === 0)) return false;

  const legend = measureLegend(canvas, categoryEntries(canvas, series));
  const labels = pies.map(({ rings }) => rings.flatMap((ring) => sliceLabels(canvas, ring)));
  const outside = pies.flatMap((pie, at) => {
    const widest = discIn(canvas, legend, pie, []);
    return labels[at]?.filter((item) => isLabelOutside(item, widest)) ?? [];
  });
  const tilted = isTilted(canvas);
  node.wedges = [];
  for (const [at, pie] of pies.entries()) {
    const disc = discIn(canvas, legend, pie, outside);
    if (tilted) drawTiltedSlices(canvas, pie.slices, disc);
    else node.wedges.push(...pie.rings.flatMap((ring) => ringWedges(canvas, ring, disc)));
    drawSliceLabels(canvas, labels[at] ?? [], disc);
  }
  drawLegend(canvas, legend);
  return true;
}

/** A pie or a doughnut, with its rings from the hole outward in the order of the series. */
interface Pie {
  rings: readonly Ring[];
  slices: readonly Slice[];
  /** The size of the pie including slices that are pulled out, relative to its own size. */
  spread: number;
}

function cutPie(model: ChartModel, settings: PieSettings, overPie: number): Pie {
  const hole = clamp(settings.holePct ?? 0, 0, 90) / 100;
  const members = [...model.series.entries()].filter(([, series]) => (series.overPie ?? -1) === overPie);
  const shown = hole > 0 ? members : members.slice(0, 1);
  const width = (1 - hole) / shown.length;
  const rings = shown.map(([seriesIndex, series], at): Ring => {
    const inner = hole + at * width;
    return { seriesIndex, series, slices: cutSlices(model, series, settings), inner, outer: inner + width };
  });
  const slices = rings.flatMap((ring) => ring.slices);
  // The explosion of the whole series also makes the pie smaller if its points were moved back one by one.
  const explosions = [...slices.map(({ explosion }) => explosion), (shown[0]?.[1].explosionPct ?? 0) / 100];
  return { rings, slices, spread: 1 + maxOf(explosions, 0) };
}

/** Shrinks a pie below a ring, so that the pie and its labels are visible in the hole. */
function shrunkBelow(pie: Pie, above: Pie | undefined): Pie {
  const hole = above?.rings[0]?.inner ?? 0;
  return hole > 0 && pie.rings[0]?.inner === 0 ? { ...pie, spread: pie.spread / hole } : pie;
}

function isTilted({ model }: ChartCanvas): boolean {
  return model.pseudo3D === true && !model.holePct;
}

/** The disc's bounds: as large as the labels outside it allow, unless the plot has a manual layout. */
function discIn(
  canvas: ChartCanvas,
  legend: Legend | undefined,
  { spread }: Pie,
  outside: readonly SliceLabel[],
): Disc {
  const { model } = canvas;
  const area = areaBesideLegend(canvas, legend, canvas.figureMargin);
  const gap = model.plotLayout ? 0 : canvas.emu(RIM_GAP_EMU) / 2;
  const room = roomAround(outside);
  const [aside, above] = [gap + room.aside, gap + room.above];
  const automatic = plotBetween(area.left + aside, area.top + above, area.right - aside, area.bottom - above);
  const plot = placedPlot(canvas, automatic);
  return isTilted(canvas) ? tiltedDisc(plot, spread, model.rotXDeg) : flatDisc(plot, spread);
}

function flatDisc({ x, y, w, h }: PxRect, spread: number): Disc {
  const radius = Math.max(Math.min(w, h) / 2, 5) / spread;
  return { cx: x + w / 2, cy: y + h / 2, rx: radius, ry: radius };
}

export function categoryEntries({ model }: ChartCanvas, series: ChartSeriesModel) {
  return model.categories.map((text, at) =>
    compact({ text, color: sliceColor(model, series, at), fill: pointFill(series, at) }),
  );
}
