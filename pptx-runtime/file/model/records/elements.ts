/** The elements of a slide: plain data without links to the archive or to each other, so that it can be cloned. */
import type { AdjustValues, CustomGeometryModel, Sides } from "../../../../ooxml/drawing/portable.ts";
import type { ChartModel } from "./chart.ts";
import type { GlowModel, ReflectionModel, Scene3DModel, ShadowModel } from "./effects.ts";
import type { ElementTransform, EmuRect } from "./geometry.ts";
import type { ColorChange, Duotone, FillModel, Luminance, StrokeModel } from "./paint.ts";
import type { TextBodyModel } from "./text.ts";

export type SlideElement =
  ShapeElement | PictureElement | GroupElement | TableElement | ChartElement | PassthroughElement;

export type ElementType = SlideElement["type"];

/** An element's place in its slide's text. A slide is written from `originalXml` and `gapAfter` alone. */
export interface ElementAnchor {
  /** Position in the shape tree when read; -1 for group children and previews, negative for decorations. */
  spIndex: number;
  /** The element's exact XML; empty for all but a slide's top-level elements. */
  originalXml: string;
  /** The span in the slide text when it was read. */
  range: [start: number, end: number];
  /** The text between this element and the next. */
  gapAfter?: string;
}

/** Which paragraph properties to write from the model. */
export interface PPrDirtyFlags {
  align?: boolean;
  rtl?: boolean;
  level?: boolean;
  /** `marL` and `indent`. */
  indents?: boolean;
  lnSpc?: boolean;
  spcBef?: boolean;
  spcAft?: boolean;
  bullet?: boolean;
  /** The paragraphs concerned; absent for all. */
  paraIndices?: number[];
}

/** Marks changes in the model that aren't in the element's XML yet. Reading never sets one. */
export interface DirtyFlags {
  /** The text. */
  dirty?: boolean;
  dirtyTransform?: boolean;
  dirtyFill?: boolean;
  dirtyStroke?: boolean;
  dirtySrcRect?: boolean;
  dirtyPPr?: PPrDirtyFlags;
}

export interface ElementBase extends DirtyFlags {
  /** Unique in the running program, and new at every parse. */
  id: string;
  anchor: ElementAnchor;
  transform: ElementTransform;
  name?: string;
  /** The `id` of a group's child in its `p:cNvPr`, by which it is found in the group's XML. */
  nvId?: string;
}

/** The shape that a connector's end is glued to (its `p:cNvPr` id), and the connection site on it. */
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
  /** The placeholder type; "body" when it names none. */
  placeholder?: string;
  txBox?: boolean;
  /** The preset's name. Never set on a "text" element. */
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: CustomGeometryModel;
  fill?: FillModel;
  /** The shape shows the slide's background. */
  useBgFill?: boolean;
  fillOverlay?: FillModel;
  stroke?: StrokeModel;
  shadow?: ShadowModel;
  glow?: GlowModel;
  reflection?: ReflectionModel;
  /** Radius in EMU. */
  softEdge?: number;
  scene3d?: Scene3DModel;
  text?: TextBodyModel;
  connection?: Connection;
}

/** The video or sound that a picture stands for. */
export interface PictureMedia {
  kind: "video" | "audio";
  /** A package path, or the link text when `external`. */
  target?: string;
  external?: boolean;
}

export interface PictureElement extends ElementBase {
  type: "picture";
  /** The alternative text. */
  descr?: string;
  /** Package path of the image part; empty when the image doesn't resolve. */
  mediaRef: string;
  /** An inline image that takes precedence over `mediaRef`. */
  dataUrl?: string;
  /** The fractions cut from each side, never all 0; a negative one lies outside the image. */
  srcRect?: Sides;
  /** The preset's name, which is never "rect". */
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: CustomGeometryModel;
  scene3d?: Scene3DModel;
  /** Present only below 1. */
  opacity?: number;
  /** Radius in EMU. */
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
  /** The visible children, positioned in the group's child space. */
  children: SlideElement[];
  /** The part of the child space that maps onto the group's own box. */
  childOffset?: EmuRect;
}

export type CellBorders = Partial<Record<keyof Sides, StrokeModel>>;

/** Lines across a cell, which start at its left edge. */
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
  /** Present only above 1. */
  gridSpan?: number;
  rowSpan?: number;
  /** Covered by a neighbour's span. */
  merged?: boolean;
}

export interface TableElement extends ElementBase {
  type: "table";
  /** EMU as written; the sums need not equal the frame's size. */
  colWidths: number[];
  rowHeights: number[];
  /** The rows, with a cell for each `a:tc`, including covered ones. */
  rows: TableCellModel[][];
  styleId?: string;
  /** Present with `styleId`: whether the deck itself defines that style. */
  styleIsCustom?: boolean;
  styleFlags: { firstRow: boolean; bandRow: boolean };
  rtl?: boolean;
  bgFill?: FillModel;
}

export interface ChartElement extends ElementBase {
  type: "chart";
  descr?: string;
  chart: ChartModel;
  /** The shapes that people have drawn in the chart, positioned from its top-left corner. Never written back. */
  drawnOver?: SlideElement[];
}

export type PassthroughKind = "table" | "chart" | "smartart" | "ole" | "unknown";

/** Content that a slide keeps without modelling it. Without a preview it is shown as a labelled chip. */
export interface PassthroughElement extends ElementBase {
  type: "passthrough";
  kind: PassthroughKind;
  /** Whether nothing is drawn for the element, not even a placeholder. */
  noChip?: boolean;
  /** The element has a place on the slide, but shows nothing. */
  blank?: true;
  /** A diagram's shapes, positioned from the frame's top-left corner. Never written back. */
  previewShapes?: ShapeElement[];
  /** An embedded object's image, drawn over the frame. Never written back. */
  previewPicture?: PictureElement;
  /** The visible version of a group with several alternatives. */
  previewGroup?: GroupElement;
}
