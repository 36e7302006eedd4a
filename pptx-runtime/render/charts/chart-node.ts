/** Builds a chart's node. The title is placed at the top, and the layout for the chart's kind uses the rest. */
import type { CartesianPlotKind, ChartKind, ChartModel } from "../../file/index.ts";
import type { TextMetrics } from "../text/index.ts";
import type { ChartRenderNode, MediaResolver, RenderBox, Viewport } from "../tree/index.ts";
import { ChartCanvas, type ChartLayout } from "./canvas.ts";
import { MIN_PLOT_SIZE } from "./elements/axes.ts";
import { extrudeBars } from "./elements/bar-faces.ts";
import { drawTitle, measureTitle } from "./elements/title.ts";
import { layOutCategoryChart } from "./layouts/category/category-chart.ts";
import { layOutFunnel } from "./layouts/funnel.ts";
import { layOutHorizontalBars } from "./layouts/horizontal-bars.ts";
import { layOutPie } from "./layouts/pie/pie-chart.ts";
import { layOutSplitPie } from "./layouts/pie/split-pie.ts";
import { layOutRadar } from "./layouts/radar.ts";
import { layOutScatter } from "./layouts/scatter.ts";
import { layOutAreas3D } from "./layouts/solid/areas.ts";
import { layOutColumns3D } from "./layouts/solid/columns.ts";
import { layOutLines3D } from "./layouts/solid/lines.ts";
import { layOutSurface } from "./layouts/solid/surface.ts";
import { layOutSunburst } from "./layouts/sunburst.ts";
import { isWithinLimits, thinToLimit } from "./wire-limits.ts";

const LAYOUTS: Record<ChartKind, ChartLayout> = {
  pie: layOutPies,
  scatter: layOutScatter,
  radar: layOutRadar,
  funnel: layOutFunnel,
  sunburst: layOutSunburst,
  surface: layOutSurface,
  line: layOutLines,
  bar: layOutBars,
  area: layOutAreas,
};

/** Builds a chart's node. Undefined if the chart has nothing to draw, or more than can be sent to the page. */
export function buildChartNode(
  id: string,
  sourceId: string,
  model: ChartModel,
  box: RenderBox,
  viewport: Viewport,
  metrics: TextMetrics,
  media?: MediaResolver,
): ChartRenderNode | undefined {
  const node = emptyChartNode(id, sourceId, box);
  const frame = new ChartCanvas(node, model, viewport.scale, metrics, media);
  const title = measureTitle(frame);
  const band = title?.band ?? 0;
  if (!LAYOUTS[model.kind](band > 0 ? frame.withHeight(Math.max(box.h - band, MIN_PLOT_SIZE)) : frame))
    return undefined;
  if (band > 0) shiftChartNode(node, band);
  if (model.pseudo3D) extrudeBars(frame);
  if (title) drawTitle(frame, title);
  node.markers = thinToLimit(node.markers);
  return isWithinLimits(node) ? node : undefined;
}

function emptyChartNode(id: string, sourceId: string, box: RenderBox): ChartRenderNode {
  const lists = { gridLines: [], axisLines: [], labels: [], bars: [], polylines: [], markers: [], swatches: [] };
  return { id, type: "chart", box, sourceId, ...lists };
}

/** Horizontal and combined 3D bars have a flat layout, to which their side faces are added. */
function layOutBars(canvas: ChartCanvas): boolean {
  if (canvas.model.barDir === "bar") return layOutHorizontalBars(canvas);
  return (plotsOnly("bar", canvas.model) && layOutColumns3D(canvas)) || layOutCategoryChart(canvas);
}

function layOutLines(canvas: ChartCanvas): boolean {
  return (plotsOnly("line", canvas.model) && layOutLines3D(canvas)) || layOutCategoryChart(canvas);
}

function layOutPies(canvas: ChartCanvas): boolean {
  return layOutSplitPie(canvas) || layOutPie(canvas);
}

function layOutAreas(canvas: ChartCanvas): boolean {
  return (plotsOnly("area", canvas.model) && layOutAreas3D(canvas)) || layOutCategoryChart(canvas);
}

function plotsOnly(kind: CartesianPlotKind, model: ChartModel): boolean {
  return model.series.every(({ plotKind = kind }) => plotKind === kind);
}

/** Moves the content of a node down. Paths get an offset instead, and keep their data. */
function shiftChartNode(node: ChartRenderNode, dy: number): void {
  for (const line of [...node.gridLines, ...node.axisLines]) {
    line.y1 += dy;
    line.y2 += dy;
  }
  for (const item of [...node.labels, ...node.bars, ...node.markers, ...node.swatches]) item.y += dy;
  for (const line of node.polylines) line.points = line.points.map((value, at) => (at % 2 ? value + dy : value));
  for (const wedge of node.wedges ?? []) wedge.cy += dy;
  for (const path of node.paths ?? []) path.dy = (path.dy ?? 0) + dy;
  if (node.plotRect) node.plotRect.y += dy;
}
