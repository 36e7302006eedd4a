/**
 * The oblique view of a 3D chart, from above and from the right. In its space x runs along the categories, y down from
 * the axis maximum and z from the front to the back.
 */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../../shared/index.ts";
import type { ChartArea3D, ChartBar3D } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";

export type Corner = readonly [x: number, y: number, z: number];

/** The proportions of the solid, and its position in its area. */
export interface Proportions {
  /** Depth for each unit of width. */
  depthRatio: number;
  widthShare: number;
  heightShare: number;
  /** The parts of the remaining space that are to its left and above it. */
  spareLeft: number;
  spareAbove: number;
}

/** The box that floor and walls span. */
export interface Solid {
  width: number;
  height: number;
  depth: number;
  project(corner: Corner): Point;
}

export const MIN_SIZE = 20;
/** The largest share of the height that the floor takes. Seen from high above, a wide one would leave none for the values. */
const MAX_FLOOR = 0.6;

export function fitSolid(room: PxRect, view: ChartArea3D | ChartBar3D, fit: Proportions): Solid {
  const { across, down, shorten, aside, up } = slopesOf(view);
  const floorSlope = down + fit.depthRatio * up;
  const widestFloor = floorSlope > 0 ? (room.h * fit.heightShare * MAX_FLOOR) / floorSlope : Infinity;
  const width = Math.min((room.w * fit.widthShare) / (across + fit.depthRatio * aside), widestFloor);
  const depth = fit.depthRatio * width;
  const [frontDrop, backRise] = [width * down, depth * up];
  const height = Math.max((room.h * fit.heightShare - frontDrop - backRise) / shorten, MIN_SIZE);
  const originX = room.x + (room.w - width * across - depth * aside) * fit.spareLeft;
  const originY = room.y + (room.h - height * shorten - frontDrop - backRise) * fit.spareAbove + backRise;
  return {
    width,
    height,
    depth,
    project: ([x, y, z]) => [originX + x * across + z * aside, originY + y * shorten + x * down - z * up],
  };
}

/** The distances on the page for a step along each axis: x leads across and down, y down, and z sideways and up. */
function slopesOf(view: ChartArea3D | ChartBar3D) {
  const [sinTilt, cosTilt] = acuteSinCos(view.rotX);
  const [sinTurn, cosTurn] = acuteSinCos(view.rotY);
  // With right-angled axes, the front isn't distorted, and only the depth is drawn at an angle.
  if ("rAngAx" in view && view.rAngAx) return { across: 1, down: 0, shorten: 1, aside: sinTurn, up: sinTilt };
  return { across: cosTurn, down: sinTilt * sinTurn, shorten: cosTilt, aside: sinTurn, up: sinTilt * cosTurn };
}

/**
 * The sine and cosine of the view's angle. Only front, top and right faces are painted, so a view from below, behind or
 * the left is mirrored into that one.
 */
function acuteSinCos(deg: number): [sin: number, cos: number] {
  return [Math.abs(Math.sin(deg * RADIANS_PER_DEGREE)), Math.abs(Math.cos(deg * RADIANS_PER_DEGREE))];
}
