/** Adds the frame and the summary for the chart editor to a laid-out chart. */
import { compact } from "../../../shared/index.ts";
import { type ChartElement, type ChartModel, EDITABLE_CHART_MARKER, writtenKind } from "../../file/index.ts";
import { buildChartNode } from "../charts/index.ts";
import {
  type ChartRenderNode,
  type ChartStyleInfo,
  type ChartStyleKind,
  emuToPx,
  ptToPx,
  type RenderBox,
} from "../tree/index.ts";
import { type NodeContext, nodeBase, visibleFill } from "./node-context.ts";

const CORNER_RADIUS_PT = 8;

/** Builds a chart's node. Undefined if the chart can't be drawn. */
export function buildChart(element: ChartElement, box: RenderBox, context: NodeContext): ChartRenderNode | undefined {
  const { viewport, metrics, media } = context;
  const { chart } = element;
  const { id, sourceId } = nodeBase(element.id, box);
  const node = buildChartNode(id, sourceId, chart, box, viewport, metrics, media);
  if (!node) return undefined;
  return compact<ChartRenderNode>({
    ...node,
    appCreated: element.descr === EDITABLE_CHART_MARKER || undefined,
    styleInfo: chartStyleInfo(chart),
    bgFill: visibleFill(chart.bgFill, context),
    border: chart.border && { color: chart.border.color, widthPx: emuToPx(chart.border.widthEmu, viewport.scale) },
    cornerRadiusPx: chart.roundedCorners && ptToPx(CORNER_RADIUS_PT, viewport.scale),
    plotRect: node.plotRect && compact({ ...node.plotRect, fill: visibleFill(chart.plotFill, context) }),
  });
}

function chartStyleInfo(chart: ChartModel): ChartStyleInfo {
  return compact<ChartStyleInfo>({
    kind: styleKind(chart),
    legendPos: chart.legendPos === "tr" ? "r" : (chart.legendPos ?? "none"),
    dataLabels: chart.dataLabels ?? false,
    gridlines: Boolean(chart.valAxis?.gridColor),
    title: chart.title || undefined,
    catAxisTitle: chart.catAxis?.title || undefined,
    valAxisTitle: chart.valAxis?.title || undefined,
    gapWidthPct: chart.gapWidthPct,
  });
}

/** The chart's kind in the chart editor, where horizontal bars are a kind of their own. */
function styleKind(chart: ChartModel): ChartStyleKind {
  const kind = writtenKind(chart) ?? "unknown";
  return kind === "bar" && chart.barDir === "bar" ? "barH" : kind;
}
