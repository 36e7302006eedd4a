/** Computes the route of an elbow connector, which is perpendicular to the sides of both shapes. */
import type { AdjustValues } from "../../../../ooxml/drawing/portable.ts";
import { EMU_PER_PT } from "../../../../shared/index.ts";
import type { ElementTransform } from "../../model/index.ts";

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The direction of a side in quarter turns to the right: 0 to the right, 1 down, 2 to the left, 3 up. */
export type Side = 0 | 1 | 2 | 3;

interface ConnectorRoute {
  readonly transform: ElementTransform;
  readonly legs: 2 | 3 | 4 | 5;
  /** The adjust values. Undefined if they are the preset's defaults. */
  readonly adjust?: AdjustValues;
}

/** The distance of a line from a shape that it passes. */
const CLEARANCE = 18 * EMU_PER_PT;
const QUARTER_TURN = 90 * 60_000;
const ADJUST_UNITS = 100_000;

/** Computes the route. An end without a shape faces the other end. */
export function connectorRoute(start: Point, end: Point, startSide?: Side, endSide?: Side): ConnectorRoute {
  const ahead = end.x >= start.x ? 0 : 2;
  const turn = startSide ?? ahead;
  const reached = endSide ?? (ahead === 0 ? 2 : 0);
  // The distances in coordinates in which the connector starts to the right.
  const [dx, dy] = turned(end.x - start.x, end.y - start.y, turn);
  const { legs, x1, y, x2 } = waypoints(dx, dy, (reached - turn + 4) % 4);
  // Adjust values are relative to the width and height, so these can't be zero.
  const across = x1 === undefined ? dx : atLeast(dx);
  const down = y === undefined ? dy : atLeast(dy);
  const shares = { adj1: share(x1, across), adj2: share(y, down), adj3: share(x2, across) };
  const adjust = Object.fromEntries(Object.entries(shares).filter(([, value]) => value !== undefined)) as AdjustValues;

  const [cx, cy] = [Math.round(Math.abs(across)), Math.round(Math.abs(down))];
  const offset = {
    x: Math.round((start.x + end.x - cx) / 2),
    y: Math.round((start.y + end.y - cy) / 2),
    cx,
    cy,
  };
  // Half a turn is the same as flipping in both directions.
  const isBackward = turn === 2;
  const transform = {
    offset,
    rot: isBackward ? 0 : turn * QUARTER_TURN,
    flipH: across < 0 !== isBackward,
    flipV: down < 0 !== isBackward,
  };
  return Object.keys(adjust).length > 0 ? { transform, legs, adjust } : { transform, legs };
}

function turned(x: number, y: number, turn: Side): [x: number, y: number] {
  if (turn === 0) return [x, y];
  if (turn === 1) return [y, -x];
  return turn === 2 ? [-x, -y] : [-y, x];
}

interface Waypoints {
  readonly legs: ConnectorRoute["legs"];
  /** The positions where the line turns. It may change between horizontal and vertical up to three times. */
  readonly x1?: number;
  readonly y?: number;
  readonly x2?: number;
}

function waypoints(dx: number, dy: number, reached: number): Waypoints {
  if (reached === 0) return { legs: 3, x1: Math.max(0, dx) + CLEARANCE };
  if (reached === 2) {
    return dx > 0 ? { legs: 3 } : { legs: 5, x1: CLEARANCE, y: dy / 2, x2: dx - CLEARANCE };
  }
  const toward = reached === 3 ? 1 : -1;
  const isBeyond = dy * toward > 0;
  if (dx > 0 && isBeyond) return { legs: 2 };
  const hasRoom = dy * toward > 2 * CLEARANCE;
  return { legs: 4, x1: dx > 0 ? dx / 2 : CLEARANCE, y: hasRoom ? dy / 2 : dy - toward * CLEARANCE };
}

function atLeast(length: number): number {
  return Math.abs(length) >= EMU_PER_PT ? length : length < 0 ? -EMU_PER_PT : EMU_PER_PT;
}

function share(at: number | undefined, length: number): number | undefined {
  return at === undefined ? undefined : Math.round((at / length) * ADJUST_UNITS);
}
