/** The pixel space of a rendered slide, and conversions to it from the units of the file. Nothing is rounded here. */
import { ANGLE_UNITS_PER_DEGREE, EMU_PER_PX, ownGrowth } from "../../../shared/index.ts";
import type { ElementTransform, EmuRect, SlideSize } from "../../file/index.ts";

export interface Viewport {
  widthPx: number;
  heightPx: number;
  /** Rendered pixels for each 96-dpi pixel of the slide. */
  scale: number;
}

export interface PxRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A node's box on the slide, or relative to the top-left corner of its group and scaled into it. */
export interface RenderBox extends PxRect {
  /** The node's own rotation, clockwise. Those of its groups aren't included. */
  rotationDeg: number;
  flipH: boolean;
  flipV: boolean;
  centerX: number;
  centerY: number;
}

/** Maps a group's child coordinates into the group's box. */
export interface ParentPlacement {
  x: number;
  y: number;
  scaleX?: number;
  scaleY?: number;
}

export function makeViewport(size: SlideSize, fitWidthPx: number): Viewport {
  const scale = fitWidthPx / emuToPx(size.cx);
  return { widthPx: fitWidthPx, heightPx: emuToPx(size.cy, scale), scale };
}

export function emuToPx(emu: number, scale = 1): number {
  return (emu / EMU_PER_PX) * scale;
}

export function ptToPx(pt: number, scale = 1): number {
  return ((pt * 96) / 72) * scale;
}

export function rotToDeg(rot: number): number {
  return rot / ANGLE_UNITS_PER_DEGREE;
}

export function rectToPx({ x, y, cx, cy }: EmuRect, { scale }: Viewport): PxRect {
  return { x: emuToPx(x, scale), y: emuToPx(y, scale), w: emuToPx(cx, scale), h: emuToPx(cy, scale) };
}

export function placeTransform(
  { offset, rot, flipH, flipV }: ElementTransform,
  viewport: Viewport,
  parent: ParentPlacement = { x: 0, y: 0 },
): RenderBox {
  const { scaleX = 1, scaleY = 1 } = parent;
  const rect = rectToPx(offset, viewport);
  // Some programs write a full turn for an element that isn't rotated.
  const rotationDeg = rotToDeg(rot) % 360;
  const [growthW, growthH] = ownGrowth(rotationDeg, scaleX, scaleY);
  const [w, h] = [rect.w * growthW, rect.h * growthH];
  const x = rect.x * scaleX + (rect.w * scaleX - w) / 2 + parent.x;
  const y = rect.y * scaleY + (rect.h * scaleY - h) / 2 + parent.y;
  return { x, y, w, h, rotationDeg, flipH, flipV, centerX: x + w / 2, centerY: y + h / 2 };
}
