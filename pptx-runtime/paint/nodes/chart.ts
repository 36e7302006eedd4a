import { splineBezier } from "../../../ooxml/drawing/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type {
  ChartLabel,
  ChartPlotRect,
  ChartPolyline,
  ChartRenderNode,
  ChartWedge,
  PxRect,
  RenderFill,
} from "../../render/portable.ts";
import { boundsOfPoints } from "../bounds.ts";
import { toCanvasColor } from "../colors.ts";
import {
  buildClipPath,
  ellipseFigure,
  type Figure,
  lineFigure,
  polygonFigure,
  rectFigure,
  svgFigure,
} from "../figures.ts";
import { paintFill, solid } from "../fills/fill.ts";
import { type Pen, paintStroke } from "../stroke.ts";
import { type CanvasPlatform, type Context2D, isolated, type Surface } from "../surface.ts";
import { canvasFont } from "../text/font.ts";

/** Separates neighbours with the same colour, such as the siblings in a sunburst. */
const WEDGE_OUTLINE = { color: "#FFFFFF", widthPx: 1 };

const ARC_SAMPLES = 72;

export function paintChart(surface: Surface, chart: ChartRenderNode): void {
  const { ctx, platform } = surface;
  const { box } = chart;
  const fill = (figure: Figure, color: string) => paintFill(surface, figure, solid(color), box);
  const fillMark = (figure: Figure, color: string, mark: RenderFill | undefined) =>
    mark ? fillWithin(surface, figure, mark) : fill(figure, color);
  const stroke = (figure: Figure, pen: Pen | undefined) => paintStroke(surface, figure, pen, box);

  const area = buildClipPath(platform, chart, box);
  paintFill(surface, area, chart.bgFill, box);
  if (chart.plotRect) paintPlotRect(surface, chart.plotRect);
  for (const { x1, y1, x2, y2, widthPx = 1, ...line } of chart.gridLines) {
    stroke(lineFigure(platform, [x1, y1, x2, y2]), { ...line, widthPx });
  }
  const paintPolyline = (polyline: ChartPolyline) => {
    const figure = seriesFigure(platform, polyline);
    if (polyline.fill) fillMark(figure, polyline.fill, polyline.areaFill);
    stroke(figure, polyline);
  };
  for (const polyline of chart.polylines) if (polyline.behind) paintPolyline(polyline);
  for (const { d, dy = 0, fill: color, stroke: edge } of chart.paths ?? []) {
    const face = svgFigure(platform, d, box);
    isolated(ctx, () => {
      ctx.translate(0, dy);
      fill(face, color);
      if (edge) stroke(face, { color: edge, widthPx: 1 });
    });
  }
  for (const wedge of chart.wedges ?? []) {
    const figure = wedgeFigure(platform, wedge);
    fillMark(figure, wedge.color, wedge.fill);
    if (Math.abs(wedge.sweepDeg) < 360) stroke(figure, wedge.outline ?? WEDGE_OUTLINE);
  }
  for (const bar of [...chart.bars, ...chart.swatches]) {
    if (bar.fill) fillBox(surface, bar, bar.fill);
    else fill(rectFigure(platform, bar, bar.x, bar.y), bar.color);
    // The outline is painted with its bar, since bars of the secondary axis cover the others together with their
    // outlines.
    stroke(rectFigure(platform, bar, bar.x, bar.y), bar.outline);
  }
  // These include the high-low lines, which are behind the up and down boxes.
  for (const line of chart.axisLines) stroke(lineFigure(platform, [line.x1, line.y1, line.x2, line.y2]), line);
  for (const polyline of chart.polylines) if (!polyline.behind) paintPolyline(polyline);
  for (const { x, y, r, color, fill: own, outline } of chart.markers) {
    const disc = ellipseFigure(platform, { w: 2 * r, h: 2 * r }, x, y);
    fillMark(disc, color, own);
    stroke(disc, outline);
  }
  for (const label of chart.labels) paintLabel(ctx, label);
  stroke(area, chart.border);
}

/** Fills a figure with a gradient or a pattern, whose size depends on the figure and not on the chart. */
function fillWithin(surface: Surface, figure: Figure, fill: RenderFill): void {
  const { ctx } = surface;
  const { x, y, w, h } = figure.bounds();
  isolated(ctx, () => {
    ctx.clip(figure.path);
    fillBox(surface, { x, y, w, h }, fill);
  });
}

function fillBox(surface: Surface, { x, y, w, h }: PxRect, fill: RenderFill): void {
  isolated(surface.ctx, () => {
    surface.ctx.translate(x, y);
    paintFill(surface, rectFigure(surface.platform, { w, h }), fill, { w, h });
  });
}

function paintPlotRect(surface: Surface, plot: ChartPlotRect): void {
  const { ctx, platform } = surface;
  const { borderColor: color, borderWidthPx: widthPx = 1 } = plot;
  const frame = rectFigure(platform, plot);
  isolated(ctx, () => {
    ctx.translate(plot.x, plot.y);
    paintFill(surface, frame, plot.fill, { w: plot.w, h: plot.h });
    if (color) paintStroke(surface, frame, { color, widthPx }, { w: plot.w, h: plot.h });
  });
}

function seriesFigure(platform: CanvasPlatform, { points, smooth, closed }: ChartPolyline): Figure {
  if (closed) return polygonFigure(platform, points);
  return lineFigure(platform, points, smooth ? splineBezier(points) : undefined);
}

function wedgeFigure(platform: CanvasPlatform, { cx, cy, outerR, innerR, startDeg, sweepDeg }: ChartWedge): Figure {
  const [start, end] = [startDeg * RADIANS_PER_DEGREE, (startDeg + sweepDeg) * RADIANS_PER_DEGREE];
  const path = platform.createPath();
  path.arc(cx, cy, Math.max(outerR, 0), start, end);
  path.arc(cx, cy, Math.max(innerR, 0), end, start, true);
  path.closePath();
  const reach = (radius: number) =>
    Array.from({ length: ARC_SAMPLES + 1 }, (_, at) => start + ((end - start) * at) / ARC_SAMPLES).flatMap((angle) => [
      cx + radius * Math.cos(angle),
      cy + radius * Math.sin(angle),
    ]);
  return { path, bounds: () => boundsOfPoints([...reach(outerR), ...reach(innerR)]) };
}

function paintLabel(ctx: Context2D, label: ChartLabel): void {
  isolated(ctx, () => {
    ctx.translate(label.x, label.y);
    ctx.rotate((label.rotationDeg ?? 0) * RADIANS_PER_DEGREE);
    ctx.font = canvasFont(label);
    ctx.fillStyle = toCanvasColor(label.color);
    ctx.textAlign = "left";
    ctx.textBaseline = "middle";
    ctx.textRendering = "geometricPrecision";
    ctx.fillText(label.text, 0, 0.55 * label.fontSizePx);
  });
}
