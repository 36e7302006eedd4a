/**
 * The oblique view of a 3D chart, from above and from the right. In its space x runs along the categories, y down from
 * the axis maximum and z from the front to the back.
 */
import type { ChartArea3D } from "../../../../file/index.ts";
import { D2R, type Point } from "../../../geometry/index.ts";
import type { PxRect } from "../../../tree/index.ts";

export type Corner = readonly [x: number, y: number, z: number];

/** How the solid is proportioned and where it stands in its room. */
export interface Proportions {
  /** Depth for each unit of width. */
  depthRatio: number;
  widthShare: number;
  heightShare: number;
  /** The shares of the spare room that lie to its left and above it. */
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

export function fitSolid(room: PxRect, view: ChartArea3D, fit: Proportions): Solid {
  const [sinTilt, cosTilt] = acuteSinCos(view.rotX);
  const [sinTurn, cosTurn] = acuteSinCos(view.rotY);
  // Seen steeply, the floor alone would be taller than the room.
  const floorSlope = sinTilt * (sinTurn + fit.depthRatio * cosTurn);
  const widestFloor = Math.max(room.h - MIN_SIZE * cosTilt, 1) / floorSlope;
  const width = Math.min((room.w * fit.widthShare) / (cosTurn + fit.depthRatio * sinTurn), widestFloor);
  const depth = fit.depthRatio * width;
  const frontDrop = width * sinTilt * sinTurn;
  const backRise = depth * sinTilt * cosTurn;
  const height = Math.max((room.h * fit.heightShare - frontDrop - backRise) / cosTilt, MIN_SIZE);
  const originX = room.x + (room.w - width * cosTurn - depth * sinTurn) * fit.spareLeft;
  const originY = room.y + (room.h - height * cosTilt - frontDrop - backRise) * fit.spareAbove + backRise;
  return {
    width,
    height,
    depth,
    project: ([x, y, z]) => [
      originX + x * cosTurn + z * sinTurn,
      originY + y * cosTilt + x * sinTilt * sinTurn - z * sinTilt * cosTurn,
    ],
  };
}

/** Only front, top and right faces are painted, so a view from below, behind or the left is mirrored into that one. */
function acuteSinCos(deg: number): [sin: number, cos: number] {
  return [Math.abs(Math.sin(deg * D2R)), Math.abs(Math.cos(deg * D2R))];
}
