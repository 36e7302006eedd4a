/** The marks at the points of a series. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import type { ChartMarkerSymbol, ChartModel, ChartSeriesModel } from "../../../file/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { seriesColor } from "../defaults.ts";

/** The lines of a marker, in a square from -1 to 1. Closed ones are filled. */
type Shape = readonly { points: readonly Point[]; closed?: true }[];

// biome-ignore format: a table of coordinates
const SHAPES: Readonly<Partial<Record<ChartMarkerSymbol, Shape>>> = {
  diamond: [{ points: [[0, -1], [1, 0], [0, 1], [-1, 0]], closed: true }],
  square: [{ points: [[-0.85, -0.85], [0.85, -0.85], [0.85, 0.85], [-0.85, 0.85]], closed: true }],
  triangle: [{ points: [[0, -0.9], [1, 0.9], [-1, 0.9]], closed: true }],
  dash: [{ points: [[-1, -0.25], [1, -0.25], [1, 0.25], [-1, 0.25]], closed: true }],
  dot: [{ points: [[0, -0.25], [1, -0.25], [1, 0.25], [0, 0.25]], closed: true }],
  plus: [{ points: [[-1, 0], [1, 0]] }, { points: [[0, -1], [0, 1]] }],
  x: [{ points: [[-0.8, -0.8], [0.8, 0.8]] }, { points: [[-0.8, 0.8], [0.8, -0.8]] }],
  star: [{ points: [[-0.8, -0.8], [0.8, 0.8]] }, { points: [[-0.8, 0.8], [0.8, -0.8]] }, { points: [[0, -1], [0, 1]] }],
};
/** With more points, all markers are dots, which are faster to draw. Their shapes could not be distinguished. */
const MAX_SHAPED = 2000;

const STYLES_WITHOUT_MARKERS = new Set(["line", "smooth", "none"]);

export function hasMarkers(model: ChartModel, series: ChartSeriesModel, at = -1): boolean {
  const marker = series.pointMarkers?.[at]?.marker ?? series.marker;
  if (marker !== undefined) return marker;
  if (model.kind === "scatter") return !STYLES_WITHOUT_MARKERS.has(model.scatterStyle ?? "");
  return model.kind === "radar" && model.radarStyle === "marker";
}

/** The radius of a series' or a single point's marker, from which labels keep away. */
export function markerRadius(canvas: ChartCanvas, seriesIndex: number, at = -1): number {
  const series = canvas.model.series[seriesIndex];
  const size = series?.pointMarkers?.[at]?.markerSizePt ?? series?.markerSizePt;
  return size === undefined ? canvas.markerRadius : Math.max(canvas.pt(size) / 2, 1);
}

/** Draws a marker. `at` is the index of its point, and undefined in a legend. */
export function drawMarker(
  canvas: ChartCanvas,
  seriesIndex: number,
  [x, y]: Point,
  { at = -1, maxRadius = Infinity }: { at?: number; maxRadius?: number } = {},
): void {
  const stated = canvas.model.series[seriesIndex];
  const series = stated && { ...stated, ...stated.pointMarkers?.[at] };
  const color = series?.markerColor ?? seriesColor(canvas.model, seriesIndex);
  const r = Math.min(markerRadius(canvas, seriesIndex, at), maxRadius);
  const isShaped = (series?.values.length ?? 0) <= MAX_SHAPED;
  const shape = isShaped && series?.markerSymbol ? SHAPES[series.markerSymbol] : undefined;
  const edge = series?.markerOutline;
  const outline = edge && { color: edge.color, widthPx: Math.max(canvas.emu(edge.widthEmu), 0.5) };
  const stroke = outline ?? { color, widthPx: Math.max(canvas.pt(0.75), 0.75) };
  const fill = series?.markerColor ? undefined : canvas.markFill(series?.fill);
  if (!shape) canvas.marker([x, y], { color, r, fill, outline });
  for (const { points, closed } of shape ?? []) {
    const placed = points.map(([across, down]): Point => [x + across * r, y + down * r]);
    canvas.polyline(placed, { ...stroke, closed, fill: closed && color, areaFill: closed && fill });
  }
}
