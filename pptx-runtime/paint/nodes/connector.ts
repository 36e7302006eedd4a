import type { RenderArrowEnd, RenderLine, RenderStroke } from "../../render/portable.ts";
import { ellipseFigure, type Figure, lineFigure, polygonFigure, svgFigure } from "../figures.ts";
import { paintFill, solid } from "../fills/fill.ts";
import { paintStroke } from "../stroke.ts";
import { isolated, type Size, type Surface } from "../surface.ts";

type Point = readonly [x: number, y: number];
type Ends = Pick<RenderLine, "headEnd" | "tailEnd">;

interface Tip {
  readonly x: number;
  readonly y: number;
  /** The direction of the head in radians. */
  readonly angle: number;
  /** The length of the line's last segment. */
  readonly legPx: number;
}

/**
 * The distance between the end of a line and the tip of its head, in head lengths. Otherwise the line's blunt end would
 * be visible beside the tip.
 */
const LINE_SETBACK: Record<RenderArrowEnd["type"], number> = {
  triangle: 0.9,
  stealth: 0.6,
  diamond: 0,
  arrow: 0.1,
  oval: 0,
};

export function paintConnector(surface: Surface, line: RenderLine, stroke: RenderStroke, size: Size): void {
  const { points, bezier, headEnd, tailEnd } = line;
  if (points.length < 4) return;
  const route = bezier ? [...points.slice(0, 2), ...bezier] : points;
  paintBetweenHeads(surface, route, { headEnd, tailEnd }, stroke, size, ([startX, startY], [endX, endY]) => {
    const shortened = [startX, startY, ...route.slice(2, -2), endX, endY];
    return bezier
      ? lineFigure(surface.platform, [startX, startY, endX, endY], shortened.slice(2))
      : lineFigure(surface.platform, shortened);
  });
}

/** Paints an open outline of absolute commands, such as an arc, with heads at its ends. */
export function paintArrowedPath(surface: Surface, data: string, ends: Ends, stroke: RenderStroke, size: Size): void {
  const tokens = data.split(" ");
  const route = tokens.filter((token) => token < "A").map(Number);
  if (route.length < 4) return;
  paintBetweenHeads(surface, route, ends, stroke, size, (start, end) => {
    const shortened = [tokens[0], ...start, ...tokens.slice(3, -2), ...end];
    return svgFigure(surface.platform, shortened.join(" "), size);
  });
}

/** Paints a line between its heads. `route` has the coordinates of its points in order, including control points. */
function paintBetweenHeads(
  surface: Surface,
  route: readonly number[],
  { headEnd, tailEnd }: Ends,
  stroke: RenderStroke,
  size: Size,
  figureBetween: (start: Point, end: Point) => Figure,
): void {
  const [head, tail] = [tipOf(route, 0, 2), tipOf(route, route.length - 2, -2)];
  paintStroke(surface, figureBetween(setBack(head, headEnd), setBack(tail, tailEnd)), stroke, size);
  if (headEnd) drawArrowHead(surface, headEnd, head, stroke);
  if (tailEnd) drawArrowHead(surface, tailEnd, tail, stroke);
}

/** The end of a line and its direction. Segments without length are skipped, which an elbow connector can have. */
function tipOf(route: readonly number[], end: number, step: number): Tip {
  const [x = 0, y = 0] = [route[end], route[end + 1]];
  for (let at = end + step; at >= 0 && at < route.length; at += step) {
    const [dx, dy] = [x - (route[at] ?? 0), y - (route[at + 1] ?? 0)];
    const legPx = Math.hypot(dx, dy);
    if (legPx > 0.01) return { x, y, angle: Math.atan2(dy, dx), legPx };
  }
  return { x, y, angle: 0, legPx: 0 };
}

function setBack({ x, y, angle, legPx }: Tip, end: RenderArrowEnd | undefined): Point {
  if (!end) return [x, y];
  const distance = Math.min(LINE_SETBACK[end.type] * end.lengthPx, legPx);
  return [x - distance * Math.cos(angle), y - distance * Math.sin(angle)];
}

function drawArrowHead(surface: Surface, end: RenderArrowEnd, tip: Tip, { color, widthPx }: RenderStroke): void {
  const { ctx, platform } = surface;
  const [length, half] = [end.lengthPx, end.widthPx / 2];
  const size = { w: length, h: end.widthPx };
  const barbs = [-length, -half, 0, 0, -length, half];
  const outlines = {
    triangle: barbs,
    stealth: [...barbs, -0.65 * length, 0],
    // The middle of a diamond is at the end of the line, as with an oval.
    diamond: [length / 2, 0, 0, -half, -length / 2, 0, 0, half],
  };
  isolated(ctx, () => {
    ctx.translate(tip.x, tip.y);
    ctx.rotate(tip.angle);
    if (end.type === "arrow") {
      paintStroke(surface, lineFigure(platform, barbs), { color, widthPx: Math.max(1, widthPx), cap: "round" }, size);
    } else {
      const head =
        end.type === "oval" ? ellipseFigure(platform, size, 0, 0) : polygonFigure(platform, outlines[end.type]);
      paintFill(surface, head, solid(color), size);
    }
  });
}
