/** A rectangle in EMU: its top-left corner, width and height. */
export interface EmuRect {
  x: number;
  y: number;
  cx: number;
  cy: number;
}

/** An element's position in the coordinates of its parent. Sizes can be negative or zero. */
export interface ElementTransform {
  offset: EmuRect;
  /** The clockwise rotation in 60000ths of a degree, which can exceed a full turn. */
  rot: number;
  flipH: boolean;
  flipV: boolean;
}
