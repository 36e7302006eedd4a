/** The outlines of shapes as SVG path data. */
import { presetPath, presetPolygon } from "../../ooxml/drawing/portable.ts";

const HEAD = 0.35;
const CORNER = 0.16667;

export function roundPathCoord(value: number): number {
  return Math.round(value * 100) / 100;
}

function pathOf(...tokens: readonly (string | number)[]): string {
  return tokens.map((token) => (typeof token === "number" ? roundPathCoord(token) : token)).join(" ");
}

function polygonPath(points: readonly number[]): string {
  const pairs = Array.from({ length: points.length / 2 }, (_, at) => [
    at === 0 ? "M" : "L",
    points[2 * at] ?? 0,
    points[2 * at + 1] ?? 0,
  ]);
  return pathOf(...pairs.flat(), "Z");
}

function roundedRectPath(w: number, h: number, r: number): string {
  const arc = (x: number, y: number) => ["A", r, r, 0, 0, 1, x, y];
  // biome-ignore format: one side a line
  return pathOf(
    "M", r, 0,
    "L", w - r, 0, ...arc(w, r),
    "L", w, h - r, ...arc(w - r, h),
    "L", r, h, ...arc(0, h - r),
    "L", 0, r, ...arc(r, 0), "Z",
  );
}

/** An open arrowhead at the end of a line segment. */
export function arrowHeadPath(x1: number, y1: number, x2: number, y2: number, size: number): string {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length];
  const [x, y, half] = [x2 - ux * size, y2 - uy * size, 0.6 * size];
  return pathOf("M", x - uy * half, y + ux * half, "L", x2, y2, "L", x + uy * half, y - ux * half);
}

/** The outline within a box that begins at 0, 0. Null if this kind of shape has none. */
export function shapeOutlinePath(kind: string, w: number, h: number): string | null {
  const head = HEAD * Math.min(w, h);
  const line = pathOf("M", 0, h, "L", w, 0);
  switch (kind) {
    case "line":
      return line;
    case "lineArrow":
      return `${line} ${arrowHeadPath(0, h, w, 0, head)}`;
    case "lineArrowDouble":
      return `${line} ${arrowHeadPath(0, h, w, 0, head)} ${arrowHeadPath(w, 0, 0, h, head)}`;
    case "lineBent":
      return pathOf("M", 0, h, "L", w / 2, h, "L", w / 2, 0, "L", w, 0);
    case "lineCurved":
      return pathOf("M", 0, h, "C", 0.6 * w, h, 0.4 * w, 0, w, 0);
  }
  const polygon = presetPolygon(kind, w, h);
  if (polygon) return polygonPath(polygon);
  const paths = presetPath(kind, w, h);
  if (paths) return [paths.path, paths.fillPath, paths.strokePath].filter(Boolean).join(" ");
  switch (kind) {
    case "roundRect":
    case "flowChartAlternateProcess":
      return roundedRectPath(w, h, CORNER * Math.min(w, h));
    case "ellipse":
    case "flowChartConnector":
      return pathOf("M", 0, h / 2, "A", w / 2, h / 2, 0, 1, 1, w, h / 2, "A", w / 2, h / 2, 0, 1, 1, 0, h / 2, "Z");
    case "rect":
    case "flowChartProcess":
      return pathOf("M", 0, 0, "L", w, 0, "L", w, h, "L", 0, h, "Z");
    default:
      return null;
  }
}
