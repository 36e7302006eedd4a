/**
 * The render tree: a slide in pixels, as plain records that share nothing with the document model. It is sent to the
 * editing page with these field names, and the page refuses unknown ones.
 */
import type { AdjustValues, Sides } from "../../../ooxml/drawing/portable.ts";
import type { ChartRenderNode } from "./chart-node.ts";
import type { RenderNodeBase } from "./node-base.ts";
import type {
  RenderFill,
  RenderGlow,
  RenderImageEffects,
  RenderReflection,
  RenderShadow,
  RenderStroke,
} from "./styles.ts";
import type { TextLayout } from "./text-layout.ts";
import type { PxRect, Viewport } from "./viewport.ts";

export interface RenderSlide extends Viewport {
  background: RenderFill;
  /** Whether the slide has a background of its own. */
  bgOwn?: true;
  /** Whether the slide hides the master's shapes. */
  bgGraphicsHidden?: true;
  /** The nodes in painting order. */
  nodes: RenderNode[];
  /** Whether the slide is left out of the slide show. */
  hidden?: true;
  /** The part of the layout that the slide follows. */
  layoutPath?: string;
  /** The slide's durable id, which the editing workspace adds. */
  slideId?: string;
}

export type RenderNode =
  ShapeRenderNode | PictureRenderNode | GroupRenderNode | TableRenderNode | ChartRenderNode | PlaceholderChipNode;

/** The outline and effects that shapes and pictures share. */
export interface RenderEffects {
  stroke?: RenderStroke;
  shadow?: RenderShadow;
  glow?: RenderGlow;
  reflection?: RenderReflection;
}

/**
 * A shape's geometry in box pixels. At most one form is set: path data, a corner radius, a polygon or a line. Without
 * any, the node is drawn from its preset's name and its box.
 */
export interface ShapeGeometry {
  /** The path that is filled and stroked. */
  pathData?: string;
  fillPathData?: string;
  strokePathData?: string;
  /** The faces that look lit or shaded. */
  litPathData?: string;
  shadedPathData?: string;
  cornerRadiusPx?: number;
  /** The points x0, y0, x1, y1, … of a closed polygon. */
  polygonPoints?: number[];
  line?: RenderLine;
  /** The arrowheads at the ends of an open path, such as an arc. */
  headEnd?: RenderArrowEnd;
  tailEnd?: RenderArrowEnd;
}

export interface ShapeRenderNode extends RenderNodeBase, ShapeGeometry, RenderEffects {
  type: "shape" | "text";
  fill: RenderFill;
  fillOverlay?: RenderFill;
  softEdgePx?: number;
  /** The placeholder type, such as "title". */
  placeholder?: string;
  txBox?: true;
  presetGeometry?: string;
  adjust?: AdjustValues;
  extrusion?: RenderExtrusion;
  text?: TextLayout;
}

/** A connector. */
export interface RenderLine {
  /** The points x0, y0, x1, y1, … from start to end, with all flips applied. */
  points: number[];
  /** The curve from the first point on: two control points and an end point for each segment. */
  bezier?: number[];
  headEnd?: RenderArrowEnd;
  tailEnd?: RenderArrowEnd;
}

export interface RenderArrowEnd {
  type: "triangle" | "stealth" | "diamond" | "oval" | "arrow";
  widthPx: number;
  lengthPx: number;
}

export interface RenderExtrusion {
  /** The faces in painting order. */
  faces: ExtrusionFace[];
  wireframe?: true;
}

export interface ExtrusionFace {
  /** SVG path data in box pixels. */
  path: string;
  color: string;
  /** A front cap that is painted with the node's own fill. */
  front?: true;
  stroke?: string;
  strokeWidthPx?: number;
}

export type RenderClip = { cornerRadiusPx: number } | { pathData: string } | { polygonPoints: number[] };

export interface PictureRenderNode extends RenderNodeBase, RenderImageEffects, RenderEffects {
  type: "picture";
  dataUrl?: string;
  clip?: RenderClip;
  /** The fraction of the image cropped from each side. */
  srcRect?: Sides;
  /** The opacity. Only present if it is below 1. */
  opacity?: number;
  softEdgePx?: number;
  /** The type of media, if the picture is the poster frame of a video or a sound. */
  media?: "video" | "audio";
  name?: string;
  descr?: string;
  /** The fill behind the image, which is never of kind "none". */
  fill?: RenderFill;
}

export interface GroupRenderNode extends RenderNodeBase {
  type: "group";
  /**
   * The children, which are already scaled into the group's box. The painter applies the group's position, rotation and
   * flips.
   */
  children: RenderNode[];
  childScaleX?: number;
  childScaleY?: number;
  /**
   * The node is a SmartArt diagram, or a group with alternatives. It is a single element: its children are only drawn,
   * and edits can't reach them.
   */
  diagram?: boolean;
}

export interface TableRenderNode extends RenderNodeBase {
  type: "table";
  /** The cells, row by row, without those that a merge covers. */
  cells: RenderTableCell[];
  styleId?: string;
  styleIsCustom?: boolean;
  bgFill?: RenderFill;
  /** The column edges from 0. */
  gridX: number[];
  /** The row edges from 0, after rows grew to fit their text. */
  gridY: number[];
  rtl?: true;
  styleFlags?: { firstRow: boolean; bandRow: boolean };
}

/** A cell, whose position is relative to the table's box. */
export interface RenderTableCell extends PxRect {
  row: number;
  /** The index among the cells of its row, which is not always its grid column. */
  col: number;
  gridSpan?: number;
  rowSpan?: number;
  fill: RenderFill;
  borders?: RenderCellBorders;
  diagonals?: { down?: RenderStroke; up?: RenderStroke };
  text?: TextLayout;
}

/** A cell's borders by the side on which they are visible, even in a right-to-left table. */
export type RenderCellBorders = Partial<Record<keyof Sides, RenderStroke>>;

/** A labelled box in place of content that can't be drawn. */
export interface PlaceholderChipNode extends RenderNodeBase {
  type: "placeholder-chip";
  /** The node isn't painted, but can be selected. */
  blank?: true;
  kind: string;
  label: string;
}
