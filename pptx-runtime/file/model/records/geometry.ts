/** A rectangle in EMU: its top-left corner, width and height. */
export interface EmuRect {
  x: number;
  y: number;
  cx: number;
  cy: number;
}

/** One number for each edge of a box: left, top, right, bottom. */
export interface Sides {
  l: number;
  t: number;
  r: number;
  b: number;
}

export const SIDE_NAMES = ["l", "t", "r", "b"] as const;

/** An element's position in the coordinates of its parent. Sizes can be negative or zero. */
export interface ElementTransform {
  offset: EmuRect;
  /** The clockwise rotation in 60000ths of a degree, which can exceed a full turn. */
  rot: number;
  flipH: boolean;
  flipV: boolean;
}

/** The adjust values of a preset geometry by guide name. */
export type AdjustValues = Record<string, number>;

/**
 * The paths of a custom geometry. They have absolute M, L, Q, C and Z commands, separated by spaces, and coordinates
 * from 0 to 1 within the element's box. At least one field is present.
 */
export interface CustomGeometryModel {
  /** A path that is both filled and stroked. */
  path?: string;
  /** A path that is only filled. */
  fillPath?: string;
  /** A path that is only stroked. */
  strokePath?: string;
  /** The parts of the filled area that look lit or shaded, such as the sides of a cube. Edits can't change these. */
  litPath?: string;
  shadedPath?: string;
}
