/** The kinds of handle by which a preset shape's adjust values are dragged. */
import { ADJUST_UNITS } from "../../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, clamp, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { Point } from "../../editor/index.ts";

export type Adjust = Readonly<Record<string, number>>;

/** A shape's box under the names of the format's own guides, with its adjust values as fractions. */
export interface Measures {
  readonly w: number;
  readonly h: number;
  /** The shorter side of the box. */
  readonly ss: number;
  share(name: string): number;
}

export interface AdjustHandle {
  readonly defaults: Adjust;
  /** The handle's place in the box's own pixels. */
  position(measures: Measures): Point;
  valuesAt(point: Point, measures: Measures): Adjust;
}

export type Track = (share: number, measures: Measures) => readonly [x: number, y: number];

export function measuresOf({ w, h }: { w: number; h: number }, adjust: Adjust): Measures {
  return { w, h, ss: Math.min(w, h), share: (name) => (adjust[name] ?? 0) / ADJUST_UNITS };
}

const PROBE = 0.01;

/** A handle on a straight track. The track gives its place for every share from 0 to `max`. */
export function slider(name: string, fallback: number, max: number, track: Track): AdjustHandle {
  return {
    defaults: { [name]: fallback },
    position(measures) {
      const [x, y] = track(clamp(measures.share(name), 0, max), measures);
      return { x, y };
    },
    valuesAt({ x, y }, measures) {
      const [[x0, y0], [x1, y1]] = [track(0, measures), track(PROBE, measures)];
      const [dx, dy] = [(x1 - x0) / PROBE, (y1 - y0) / PROBE];
      const share = ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy || 1);
      return { [name]: Math.round(clamp(share, 0, max) * ADJUST_UNITS) };
    },
  };
}

/**
 * A handle that can be dragged anywhere. Its place is in shares of the box, counted from `origin`: 0 for its corner,
 * 0.5 for its centre.
 */
export function tip(origin: number, [xName, x]: [string, number], [yName, y]: [string, number]): AdjustHandle {
  const units = (at: number, length: number) => Math.round(clamp(at / (length || 1) - origin, -2, 2) * ADJUST_UNITS);
  return {
    defaults: { [xName]: x, [yName]: y },
    position: ({ w, h, share }) => ({ x: w * (origin + share(xName)), y: h * (origin + share(yName)) }),
    valuesAt: (point, { w, h }) => ({ [xName]: units(point.x, w), [yName]: units(point.y, h) }),
  };
}

/** A handle that runs around the box's ellipse. */
export function dial(name: string, fallbackDeg: number): AdjustHandle {
  return {
    defaults: { [name]: fallbackDeg * ANGLE_UNITS_PER_DEGREE },
    position({ w, h, share }) {
      const angle = ((share(name) * ADJUST_UNITS) / ANGLE_UNITS_PER_DEGREE) * RADIANS_PER_DEGREE;
      return { x: (w / 2) * (1 + Math.cos(angle)), y: (h / 2) * (1 + Math.sin(angle)) };
    },
    valuesAt({ x, y }, { w, h }) {
      const degrees = Math.round(Math.atan2((y - h / 2) * w, (x - w / 2) * h) / RADIANS_PER_DEGREE);
      return { [name]: ((degrees + 360) % 360) * ANGLE_UNITS_PER_DEGREE };
    },
  };
}

/** Adds the values that no handle sets, since a shape's list of values is written as a whole. */
export function withFixed(handle: AdjustHandle, fixed: Adjust): AdjustHandle {
  return { ...handle, defaults: { ...handle.defaults, ...fixed } };
}
