/** Fills and outlines. Colours are "#RRGGBB" in upper case, or "#RRGGBBAA" if they are transparent. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import type { EmuRect } from "./geometry.ts";

/**
 * A fill. "none" means that an area isn't painted. Without any fill, it depends on a style, a placeholder or a default.
 */
export type FillModel = NoFill | SolidFill | GradientFill | ImageFill | PatternFill;

/** The fill that shapes inherit from their group. */
export interface GroupFill {
  readonly fill: FillModel;
  /** The box of the group in the coordinates of those shapes. */
  readonly box: EmuRect;
}

export interface NoFill {
  type: "none";
}

export interface SolidFill {
  type: "solid";
  color: string;
}

export interface GradientStop {
  /** The position as a fraction. Positions aren't sorted, and may be outside of 0 to 1. */
  pos: number;
  color: string;
}

export type GradientPath = "circle" | "rect" | "shape";

export interface GradientFill {
  type: "gradient";
  /** The stops, at least one, in document order. */
  stops: GradientStop[];
  /** The direction of a linear gradient in 60000ths of a degree. */
  angle?: number;
  path?: GradientPath;
  /** The focus of a path gradient, as distances from each side. */
  fillTo?: Sides;
  /** Whether the angle is relative to the slide, even if the shape is rotated. */
  staysLevel?: true;
}

/** The colours that replace the dark and the light parts of an image. */
export type Duotone = [dark: string, light: string];

/** A colour of an image that is replaced by another one. */
export interface ColorChange {
  from: string;
  to: string;
}

/** The changes of luminance, each from -1 to 1, and never both 0. */
export interface Luminance {
  bright: number;
  contrast: number;
}

export interface ImageTile {
  /** The offset in EMU. */
  tx: number;
  ty: number;
  /** The scale, where 1 is the natural size. */
  sx: number;
  sy: number;
  /** The rectangle alignment that anchors the tiles, such as "tl" or "ctr". */
  algn: string;
}

export interface ImageFill {
  type: "image";
  /** The package path of the image part. */
  mediaRef: string;
  mode: "stretch" | "tile";
  /** The opacity, if it is below 1. */
  alpha?: number;
  /** The parts that are cropped from the image before it is stretched, in fractions of it. */
  srcRect?: Sides;
  /** The distances of the stretched image from the sides of the filled box, as fractions. */
  fillRect?: Sides;
  duotone?: Duotone;
  clrChange?: ColorChange;
  lum?: Luminance;
  tile?: ImageTile;
  /** Whether the image isn't rotated with the shape. It then fills the unrotated box around it. */
  staysLevel?: boolean;
}

export interface PatternFill {
  type: "pattern";
  fg: string;
  bg: string;
  preset: string;
}

export type LineCap = "flat" | "round" | "square";
export type LineJoin = "round" | "bevel" | "miter";
export type LineCompound = "dbl" | "thickThin" | "thinThick" | "tri";
export type ArrowEndSize = "sm" | "med" | "lg";

export interface ArrowEndModel {
  /** The type, such as "triangle", "stealth", "diamond", "oval" or "arrow". It is never "none". */
  type: string;
  w?: ArrowEndSize;
  len?: ArrowEndSize;
}

export interface StrokeModel {
  /** The fill, which is never of type "none": an invisible line has no stroke at all. */
  fill: FillModel;
  /** The width in EMU. */
  width: number;
  /** A preset dash name such as "sysDot". */
  dash?: string;
  /** A custom pattern that replaces the preset: the lengths of dashes and gaps in line widths. */
  customDash?: number[];
  cap?: LineCap;
  join?: LineJoin;
  compound?: LineCompound;
  headEnd?: ArrowEndModel;
  tailEnd?: ArrowEndModel;
}
