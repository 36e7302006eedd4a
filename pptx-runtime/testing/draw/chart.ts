import { Path2D, type SKRSContext2D } from "@napi-rs/canvas";
import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import { connectorBezier } from "../../pptx-render/geometry/index.ts";
import type { ChartLabel, ChartPlotRect, ChartPolyline, ChartRenderNode, ChartWedge } from "../../pptx-render/index.ts";
import { paintFill, paintStroke } from "./paint.ts";
import { curvePath, ellipsePath, polygonPath, polylinePath, rectPath } from "./paths.ts";
import { isolated, type Surface } from "./surface.ts";
import { canvasFont } from "./text.ts";

/** Parts neighbours of one colour, such as the siblings of a sunburst. */
const WEDGE_OUTLINE = { color: "#FFFFFF", widthPx: 1 };

export function paintChart(surface: Surface, chart: ChartRenderNode): void {
  const { ctx } = surface;
  const { box } = chart;
  const fill = (path: Path2D, color: string) => paintFill(surface, path, { kind: "solid", color }, box);

  paintFill(surface, rectPath(box), chart.bgFill, box);
  if (chart.plotRect) paintPlotRect(surface, chart.plotRect);
  for (const { x1, y1, x2, y2, widthPx = 1, ...line } of chart.gridLines) {
    paintStroke(ctx, polylinePath([x1, y1, x2, y2]), { ...line, widthPx }, box);
  }
  for (const { d, dy = 0, fill: color, stroke } of chart.paths ?? []) {
    const path = new Path2D(d).transform({ a: 1, b: 0, c: 0, d: 1, e: 0, f: dy });
    fill(path, color);
    if (stroke) paintStroke(ctx, path, { color: stroke, widthPx: 1 }, box);
  }
  for (const wedge of chart.wedges ?? []) {
    const path = wedgePath(wedge);
    fill(path, wedge.color);
    paintStroke(ctx, path, WEDGE_OUTLINE, box);
  }
  for (const { x, y, w, h, color } of [...chart.bars, ...chart.swatches]) {
    fill(polygonPath([x, y, x + w, y, x + w, y + h, x, y + h]), color);
  }
  // High-low lines are among these, and pass behind the up and down boxes.
  for (const line of chart.axisLines) paintStroke(ctx, polylinePath([line.x1, line.y1, line.x2, line.y2]), line, box);
  for (const polyline of chart.polylines) {
    if (polyline.fill) fill(seriesPath(polyline), polyline.fill);
    paintStroke(ctx, seriesPath(polyline), polyline, box);
  }
  for (const { x, y, r, color } of chart.markers) fill(ellipsePath({ w: 2 * r, h: 2 * r }, x, y), color);
  for (const label of chart.labels) paintLabel(ctx, label);
  paintStroke(ctx, rectPath(box), chart.border, box);
}

function paintPlotRect(surface: Surface, plot: ChartPlotRect): void {
  const { ctx } = surface;
  const { borderColor: color, borderWidthPx: widthPx = 1 } = plot;
  isolated(ctx, () => {
    ctx.translate(plot.x, plot.y);
    paintFill(surface, rectPath(plot), plot.fill, plot);
    if (color) paintStroke(ctx, rectPath(plot), { color, widthPx }, plot);
  });
}

function seriesPath({ points, smooth, closed }: ChartPolyline): Path2D {
  if (closed) return polygonPath(points);
  const bezier = smooth ? connectorBezier(points) : [];
  return bezier.length > 0 ? curvePath(points, bezier) : polylinePath(points);
}

function wedgePath({ cx, cy, outerR, innerR, startDeg, sweepDeg }: ChartWedge): Path2D {
  const [start, end] = [startDeg * RADIANS_PER_DEGREE, (startDeg + sweepDeg) * RADIANS_PER_DEGREE];
  const path = new Path2D();
  path.arc(cx, cy, outerR, start, end);
  path.arc(cx, cy, innerR, end, start, true);
  path.closePath();
  return path;
}

function paintLabel(ctx: SKRSContext2D, label: ChartLabel): void {
  isolated(ctx, () => {
    ctx.translate(label.x, label.y);
    ctx.rotate((label.rotationDeg ?? 0) * RADIANS_PER_DEGREE);
    ctx.font = canvasFont(label);
    ctx.fillStyle = label.color;
    ctx.textBaseline = "middle";
    ctx.fillText(label.text, 0, 0.55 * label.fontSizePx);
  });
}
