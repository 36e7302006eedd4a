/** Fills, outlines and effects as they are drawn: lengths in pixels, angles in degrees, images as data URLs. */
import type { Sides } from "../../../ooxml/drawing/portable.ts";
import type {
  ColorChange,
  Duotone,
  GradientPath,
  GradientStop,
  LineCompound,
  LineJoin,
  Luminance,
} from "../../file/index.ts";

/**
 * Returns the data URL of a media part. Undefined if the part is missing or can't be shown. Each resolver is for a
 * single slide.
 */
export type MediaResolver = (mediaRef: string) => string | undefined;

export type RenderFill =
  { kind: "none" } | { kind: "solid"; color: string } | RenderGradientFill | RenderImageFill | RenderPatternFill;

export interface RenderGradient {
  stops: GradientStop[];
  angleDeg: number;
}

export interface RenderGradientFill extends RenderGradient {
  kind: "gradient";
  radial?: true;
  path?: GradientPath;
  /** The focus, in fractions of the box. */
  center?: { x: number; y: number };
}

/** Recolourings of an image. */
export interface RenderImageEffects {
  duotone?: Duotone;
  lum?: Luminance;
  clrChange?: ColorChange;
}

export interface RenderImageFill extends RenderImageEffects {
  kind: "image";
  dataUrl?: string;
  mode: "stretch" | "tile";
  alpha?: number;
  srcRect?: Sides;
  fillRect?: Sides;
  tile?: RenderTile;
  pile?: RenderPile;
  /** The fill's rotation against the shape, clockwise. It then fills the box around the shape as seen from there. */
  rotationDeg?: number;
}

/**
 * Copies of a picture in this size, beginning in a corner. A side that is left out follows from the picture's
 * proportions.
 */
export interface RenderPile {
  w?: number;
  h?: number;
  algn: string;
}

export interface RenderTile {
  /** Rendered pixels for each pixel of the image. */
  scaleX: number;
  scaleY: number;
  txPx: number;
  tyPx: number;
  algn: string;
}

export interface RenderPatternFill {
  kind: "pattern";
  preset: string;
  fg: string;
  bg: string;
  cellPx: number;
}

export interface RenderStroke {
  color: string;
  /** The width, which is at least half a pixel. */
  widthPx: number;
  /** The original width, for editors. */
  widthPt: number;
  /** The lengths of dashes and gaps in turn. */
  dash?: number[];
  /** Absent for a solid line, and for one with a custom `dash`. */
  dashPreset?: string;
  cap?: "butt" | "round" | "square";
  join?: LineJoin;
  compound?: LineCompound;
  gradient?: RenderGradient;
}

export interface RenderShadow {
  color: string;
  blurPx: number;
  offsetX: number;
  offsetY: number;
  distPx: number;
  dirDeg: number;
  inner?: true;
  scaleX?: number;
  scaleY?: number;
  skewXDeg?: number;
  skewYDeg?: number;
  algn?: string;
}

export interface RenderGlow {
  color: string;
  blurPx: number;
}

export interface RenderReflection {
  blurPx: number;
  startAlpha: number;
  /** The end of the reflection, as a fraction of the height. */
  endPos: number;
  distPx: number;
}
