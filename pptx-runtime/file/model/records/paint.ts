/** Fills and outlines. Colours are "#RRGGBB" in upper case, or "#RRGGBBAA" when not opaque. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import type { EmuRect } from "./geometry.ts";

/** "none" says that an area is not painted; an absent fill leaves it to a style, a placeholder or a default. */
export type FillModel = NoFill | SolidFill | GradientFill | ImageFill | PatternFill;

/** The fill that shapes inherit from their group. */
export interface GroupFill {
  readonly fill: FillModel;
  /** The group, in the coordinates of those shapes. */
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
  /** A fraction, neither sorted nor clamped. */
  pos: number;
  color: string;
}

export type GradientPath = "circle" | "rect" | "shape";

export interface GradientFill {
  type: "gradient";
  /** The stops, at least one, in document order. */
  stops: GradientStop[];
  /** Direction of a linear gradient, in 60000ths of a degree. */
  angle?: number;
  path?: GradientPath;
  /** The focus of a path gradient, as fractional insets. */
  fillTo?: Sides;
  /** The angle is relative to the slide, even if the shape is rotated. */
  staysLevel?: true;
}

/** The colours of an image's dark and light end. */
export type Duotone = [dark: string, light: string];

/** Pixels of one colour are drawn in another. */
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
  /** Offset in EMU. */
  tx: number;
  ty: number;
  /** Scale; 1 is natural size. */
  sx: number;
  sy: number;
  /** The rectangle alignment that anchors the tiles, such as "tl" or "ctr". */
  algn: string;
}

export interface ImageFill {
  type: "image";
  /** Package path of the image part. */
  mediaRef: string;
  mode: "stretch" | "tile";
  /** Opacity, present only below 1. */
  alpha?: number;
  /** The parts that are cropped from the image before it is stretched, in fractions of it. */
  srcRect?: Sides;
  /** Fractional insets of the stretched image from the filled box. */
  fillRect?: Sides;
  duotone?: Duotone;
  clrChange?: ColorChange;
  lum?: Luminance;
  tile?: ImageTile;
  /** Doesn't turn with the shape, and fills the upright box around it. */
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
  /** "triangle", "stealth", "diamond", "oval", "arrow", …; never "none". */
  type: string;
  w?: ArrowEndSize;
  len?: ArrowEndSize;
}

export interface StrokeModel {
  /** The fill, which is never of type "none": an invisible line has no stroke at all. */
  fill: FillModel;
  /** EMU. */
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
