/**
 * The elements of a slide. They are plain data without references to the archive or to each other, so that they can be
 * copied.
 */
import type { AdjustValues, CustomGeometryModel, Sides } from "../../../../ooxml/drawing/portable.ts";
import type { ChartModel } from "./chart.ts";
import type { GlowModel, ReflectionModel, Scene3DModel, ShadowModel } from "./effects.ts";
import type { ElementTransform, EmuRect } from "./geometry.ts";
import type { ColorChange, Duotone, FillModel, Luminance, StrokeModel } from "./paint.ts";
import type { TextBodyModel } from "./text.ts";

export type SlideElement =
  ShapeElement | PictureElement | GroupElement | TableElement | ChartElement | PassthroughElement;

export type ElementType = SlideElement["type"];

/** An element's position in the XML of its slide. Slides are written only from `originalXml` and `gapAfter`. */
export interface ElementAnchor {
  /**
   * The position in the shape tree when it was read. It is -1 for children of groups and previews, and negative for
   * decorations.
   */
  spIndex: number;
  /** The element's exact XML. Empty for all but top-level elements. */
  originalXml: string;
  /** The range in the slide's XML when it was read. */
  range: [start: number, end: number];
  /** The text between this element and the next. */
  gapAfter?: string;
}

/** The paragraph properties that have to be written from the model. */
export interface PPrDirtyFlags {
  align?: boolean;
  rtl?: boolean;
  level?: boolean;
  /** Includes `marL` and `indent`. */
  indents?: boolean;
  lnSpc?: boolean;
  spcBef?: boolean;
  spcAft?: boolean;
  bullet?: boolean;
  /** The indexes of the paragraphs. All of them if it is undefined. */
  paraIndices?: number[];
}

/** Marks changes in the model that aren't in the element's XML yet. Reading never sets one. */
export interface DirtyFlags {
  /** The text has changed. */
  dirty?: boolean;
  dirtyTransform?: boolean;
  dirtyFill?: boolean;
  dirtyStroke?: boolean;
  dirtySrcRect?: boolean;
  dirtyPPr?: PPrDirtyFlags;
}

export interface ElementBase extends DirtyFlags {
  /** The element's id. It is unique in the running program, and new at every parse. */
  id: string;
  anchor: ElementAnchor;
  transform: ElementTransform;
  name?: string;
  /** The `id` of a group's child in its `p:cNvPr`, by which it is found in the group's XML. */
  nvId?: string;
}

/** The shape at a connector's end, by its `p:cNvPr` id, and the connection site there. */
export interface ConnectionEnd {
  id: number;
  idx: number;
}

export interface Connection {
  start?: ConnectionEnd;
  end?: ConnectionEnd;
}

/** A text box, a shape or a connector. */
export interface ShapeElement extends ElementBase {
  type: "text" | "shape";
  /** The placeholder's type. If it has none, this is "body". */
  placeholder?: string;
  txBox?: boolean;
  /** The preset's name. Never set on a "text" element. */
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: CustomGeometryModel;
  fill?: FillModel;
  /** Whether the shape is filled with the slide's background. */
  useBgFill?: boolean;
  fillOverlay?: FillModel;
  stroke?: StrokeModel;
  shadow?: ShadowModel;
  glow?: GlowModel;
  reflection?: ReflectionModel;
  /** The radius in EMU. */
  softEdge?: number;
  scene3d?: Scene3DModel;
  text?: TextBodyModel;
  connection?: Connection;
}

/** The video or sound for which a picture is the poster frame. */
export interface PictureMedia {
  kind: "video" | "audio";
  /** A package path, or the address if it is `external`. */
  target?: string;
  external?: boolean;
}

export interface PictureElement extends ElementBase {
  type: "picture";
  /** The alternative text. */
  descr?: string;
  /** The package path of the image part. Empty if the image isn't found. */
  mediaRef: string;
  /** An inline image that takes precedence over `mediaRef`. */
  dataUrl?: string;
  /**
   * The parts that are cropped from each side, as fractions, which are never all 0. A negative one extends beyond the
   * image.
   */
  srcRect?: Sides;
  /** The preset's name, which is never "rect". */
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: CustomGeometryModel;
  scene3d?: Scene3DModel;
  /** The opacity, if it is below 1. */
  opacity?: number;
  /** The radius in EMU. */
  softEdge?: number;
  media?: PictureMedia;
  fill?: FillModel;
  duotone?: Duotone;
  clrChange?: ColorChange;
  lum?: Luminance;
  stroke?: StrokeModel;
  shadow?: ShadowModel;
  glow?: GlowModel;
  reflection?: ReflectionModel;
}

export interface GroupElement extends ElementBase {
  type: "group";
  /** The visible children. Their positions are in the group's own coordinates. */
  children: SlideElement[];
  /** The rectangle in the group's own coordinates that corresponds to its box. */
  childOffset?: EmuRect;
}

export type CellBorders = Partial<Record<keyof Sides, StrokeModel>>;

/** The diagonal lines of a cell, which start at its left edge. */
export interface CellDiagonals {
  down?: StrokeModel;
  up?: StrokeModel;
}

export interface TableCellModel {
  text?: TextBodyModel;
  /** The fill, which is never of type "none". */
  fill?: FillModel;
  borders?: CellBorders;
  diagonals?: CellDiagonals;
  /** The number of columns, if it is above 1. */
  gridSpan?: number;
  rowSpan?: number;
  /** Whether the cell is covered by the span of another one. */
  merged?: boolean;
}

export interface TableElement extends ElementBase {
  type: "table";
  /** The widths in EMU as written. Their sum can differ from the frame's width. */
  colWidths: number[];
  rowHeights: number[];
  /** The rows, with a cell for each `a:tc`, including covered ones. */
  rows: TableCellModel[][];
  styleId?: string;
  /** Whether the deck itself defines the style. Undefined without `styleId`. */
  styleIsCustom?: boolean;
  styleFlags: { firstRow: boolean; bandRow: boolean };
  rtl?: boolean;
  bgFill?: FillModel;
}

export interface ChartElement extends ElementBase {
  type: "chart";
  descr?: string;
  chart: ChartModel;
  /**
   * The shapes that people have drawn in the chart. Their positions are relative to its top-left corner, and they are
   * never written.
   */
  drawnOver?: SlideElement[];
}

export type PassthroughKind = "table" | "chart" | "smartart" | "ole" | "unknown";

/** Content that isn't supported, and is kept unchanged. Without a preview, it is shown as a labelled placeholder. */
export interface PassthroughElement extends ElementBase {
  type: "passthrough";
  kind: PassthroughKind;
  /** Whether nothing is drawn for the element, not even a placeholder. */
  noChip?: boolean;
  /** Whether the element has a position on the slide, but no visible content. */
  blank?: true;
  /**
   * The shapes of a diagram. Their positions are relative to the frame's top-left corner, and they are never written.
   */
  previewShapes?: ShapeElement[];
  /** The image of an embedded object, which is drawn over the frame and never written. */
  previewPicture?: PictureElement;
  /** The visible version of a group with several alternatives. */
  previewGroup?: GroupElement;
}
