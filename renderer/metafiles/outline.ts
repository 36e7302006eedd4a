/** Paths as plain data, so that they can be mapped, joined and kept as clips. */
import type { Context2D } from "../../pptx-runtime/paint/index.ts";
import { type Matrix, mapPoints } from "./matrix.ts";

/** A "line" or a "curve" can have several segments. */
interface Command {
  readonly op: "move" | "line" | "curve" | "close";
  readonly points: readonly number[];
}

export type Outline = readonly Command[];

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export const CLOSE: Command = { op: "close", points: [] };
export const FULL_TURN = 2 * Math.PI;

export function rectBetween([left = 0, top = 0, right = 0, bottom = 0]: readonly number[]): Rect {
  return { x: Math.min(left, right), y: Math.min(top, bottom), w: Math.abs(right - left), h: Math.abs(bottom - top) };
}

export function polyline(points: readonly number[], op: "line" | "curve" = "line"): Outline {
  return [
    { op: "move", points: points.slice(0, 2) },
    { op, points: points.slice(2) },
  ];
}

export function polygon(points: readonly number[]): Outline {
  return [...polyline(points), CLOSE];
}

export function rectangle({ x, y, w, h }: Rect): Outline {
  return polygon([x, y, x + w, y, x + w, y + h, x, y + h]);
}

/** The start and the cubic segments of an arc of the box's ellipse. Angles turn from the x axis towards the y axis. */
export function arcPoints({ x, y, w, h }: Rect, start: number, sweep: number): number[] {
  const turn = Math.max(-FULL_TURN, Math.min(sweep, FULL_TURN));
  const segments = Math.ceil(Math.abs(turn) / (Math.PI / 2)) || 1;
  const step = turn / segments;
  const handle = (4 / 3) * Math.tan(step / 4);
  const at = (angle: number, along = 0) => [
    x + (w / 2) * (1 + Math.cos(angle) - along * Math.sin(angle)),
    y + (h / 2) * (1 + Math.sin(angle) + along * Math.cos(angle)),
  ];
  const points = at(start);
  for (let index = 0; index < segments; index++) {
    const from = start + index * step;
    points.push(...at(from, handle), ...at(from + step, -handle), ...at(from + step));
  }
  return points;
}

export function ellipse(box: Rect): Outline {
  return [...polyline(arcPoints(box, 0, FULL_TURN), "curve"), CLOSE];
}

/** A line from the current point to the start of an arc, and the arc. */
export function joinedArc(arc: readonly number[]): Outline {
  return [
    { op: "line", points: arc.slice(0, 2) },
    { op: "curve", points: arc.slice(2) },
  ];
}

export function pie(box: Rect, arc: readonly number[]): Outline {
  return [{ op: "move", points: [box.x + box.w / 2, box.y + box.h / 2] }, ...joinedArc(arc), CLOSE];
}

export function roundedRectangle(box: Rect, cornerW: number, cornerH: number): Outline {
  const [w, h] = [Math.min(Math.abs(cornerW), box.w), Math.min(Math.abs(cornerH), box.h)];
  const [right, bottom] = [box.x + box.w - w, box.y + box.h - h];
  const corner = (x: number, y: number, quarter: number) =>
    joinedArc(arcPoints({ x, y, w, h }, (quarter * Math.PI) / 2, Math.PI / 2));
  return [
    { op: "move", points: [box.x + w / 2, box.y] },
    ...corner(right, box.y, 3),
    ...corner(right, bottom, 0),
    ...corner(box.x, bottom, 1),
    ...corner(box.x, box.y, 2),
    CLOSE,
  ];
}

export function mapOutline(matrix: Matrix, outline: Outline): Outline {
  return outline.map(({ op, points }) => ({ op, points: mapPoints(matrix, points) }));
}

/** Makes the outline the context's current path. */
export function trace(ctx: Context2D, outline: Outline): void {
  ctx.beginPath();
  for (const { op, points } of outline) {
    const value = (at: number) => points[at] ?? 0;
    if (op === "close") ctx.closePath();
    else if (op === "move") ctx.moveTo(value(0), value(1));
    else if (op === "line") for (let at = 0; at + 1 < points.length; at += 2) ctx.lineTo(value(at), value(at + 1));
    else {
      for (let at = 0; at + 5 < points.length; at += 6) {
        ctx.bezierCurveTo(value(at), value(at + 1), value(at + 2), value(at + 3), value(at + 4), value(at + 5));
      }
    }
  }
}
