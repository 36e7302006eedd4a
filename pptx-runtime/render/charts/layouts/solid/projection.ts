/**
 * The oblique view of a 3D chart, from above and from the right. In its space x runs along the categories, y down from
 * the axis maximum and z from the front to the back.
 */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../../shared/index.ts";
import type { ChartArea3D } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";

export type Corner = readonly [x: number, y: number, z: number];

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
/** If the height is foreshortened to less than this share, only the floor is drawn, and it fills the room. */
const STRAIGHT_DOWN = 0.05;

/** Fits the solid into its room, with a depth for each unit of its width. */
export function fitSolid(room: PxRect, view: ChartArea3D, depthRatio: number): Solid {
  const { across, down, shorten, aside, up } = slopesOf(view);
  if (shorten < STRAIGHT_DOWN) {
    const project = ([x, , z]: Corner): Point => [room.x + x, room.y + room.h - z];
    return { width: room.w, height: 0, depth: room.h, project };
  }
  const floorSlope = down + depthRatio * up;
  const widestFloor = floorSlope > 0 ? (room.h * MAX_FLOOR) / floorSlope : Infinity;
  const width = Math.min(room.w / (across + depthRatio * aside), widestFloor);
  const depth = depthRatio * width;
  const backRise = depth * up;
  const height = Math.max((room.h - width * down - backRise) / shorten, MIN_SIZE);
  const originX = room.x + (room.w - width * across - depth * aside) / 2;
  const originY = room.y + backRise;
  return {
    width,
    height,
    depth,
    project: ([x, y, z]) => [originX + x * across + z * aside, originY + y * shorten + x * down - z * up],
  };
}

/** The distances on the page for a step along each axis: x leads across and down, y down, and z sideways and up. */
function slopesOf(view: ChartArea3D) {
  const [sinTilt, cosTilt] = acuteSinCos(view.rotX);
  const [sinTurn, cosTurn] = acuteSinCos(view.rotY);
  // With right-angled axes, the front isn't distorted, and only the depth is drawn at an angle.
  if (view.rAngAx) return { across: 1, down: 0, shorten: 1, aside: sinTurn, up: sinTilt };
  return { across: cosTurn, down: sinTilt * sinTurn, shorten: cosTilt, aside: sinTurn, up: sinTilt * cosTurn };
}

/**
 * The sine and cosine of the view's angle. Only front, top and right faces are painted, so a view from below, behind or
 * the left is mirrored into that one.
 */
function acuteSinCos(deg: number): [sin: number, cos: number] {
  return [Math.abs(Math.sin(deg * RADIANS_PER_DEGREE)), Math.abs(Math.cos(deg * RADIANS_PER_DEGREE))];
}
