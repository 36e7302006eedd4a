/** A laid-out chart: flat lists of things to paint, in pixels from the top-left corner of the node's box. */
import type { RenderNodeBase } from "./node-base.ts";
import type { RenderNode } from "./nodes.ts";
import type { RenderFill } from "./styles.ts";
import type { PxRect } from "./viewport.ts";

export interface ChartRenderNode extends RenderNodeBase {
  type: "chart";
  gridLines: ChartGridLine[];
  /** The lines of axes, the separators of groups, and high-low lines. */
  axisLines: ChartAxisLine[];
  /** All texts of the chart. */
  labels: ChartLabel[];
  bars: ChartRect[];
  /** Series lines, areas, up and down boxes, radar polygons. */
  polylines: ChartPolyline[];
  /** Markers and bubbles. */
  markers: ChartMarker[];
  /** The colour keys of the legend. */
  swatches: ChartRect[];
  /** The faces of bars, areas and pies with depth. */
  paths?: ChartPath[];
  /** Pie, doughnut and sunburst slices. */
  wedges?: ChartWedge[];
  /** Present when the plot area has a fill or a border. */
  plotRect?: ChartPlotRect;
  /** Whether this program has created the chart. */
  appCreated?: boolean;
  styleInfo?: ChartStyleInfo;
  bgFill?: RenderFill;
  border?: { color: string; widthPx: number };
  /** The corner radius of the border and the background. */
  cornerRadiusPx?: number;
  /** The shapes that people have drawn on the chart, which edits can't reach. */
  over?: RenderNode[];
}

interface ChartSegment {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  color: string;
}

export interface ChartGridLine extends ChartSegment {
  dash?: number[];
  widthPx?: number;
}

export interface ChartAxisLine extends ChartSegment {
  widthPx: number;
}

export interface ChartLabel {
  text: string;
  /** The top-left corner of the unrotated line box. */
  x: number;
  y: number;
  fontSizePx: number;
  color: string;
  fontFamily?: string;
  bold?: boolean;
  italic?: boolean;
  /** The clockwise rotation about (x, y). */
  rotationDeg?: number;
}

export interface ChartRect extends PxRect {
  color: string;
  /** A fill that replaces the colour. */
  fill?: RenderFill;
  outline?: { color: string; widthPx: number; dash?: number[] };
}

export interface ChartPolyline {
  /** x0, y0, x1, y1, … */
  points: number[];
  color: string;
  widthPx: number;
  smooth?: boolean;
  closed?: boolean;
  fill?: string;
  /** A fill that replaces this colour. */
  areaFill?: RenderFill;
  dash?: number[];
  /** Whether the area is painted before the bars. */
  behind?: boolean;
}

export interface ChartMarker {
  /** The centre. */
  x: number;
  y: number;
  r: number;
  color: string;
  /** A fill that replaces the colour. */
  fill?: RenderFill;
  outline?: { color: string; widthPx: number };
}

export interface ChartPath {
  /** SVG path data. */
  d: string;
  fill: string;
  stroke?: string;
  /** An offset for every y of `d`. */
  dy?: number;
}

export interface ChartWedge {
  cx: number;
  cy: number;
  outerR: number;
  /** The inner radius. 0 for a full slice. */
  innerR: number;
  /** The start angle, clockwise from three o'clock. */
  startDeg: number;
  sweepDeg: number;
  color: string;
  /** A fill that replaces the colour. */
  fill?: RenderFill;
  /** The outline. If absent, it is a thin white line. */
  outline?: { color: string; widthPx: number };
}

export interface ChartPlotRect extends PxRect {
  fill?: RenderFill;
  borderColor?: string;
  borderWidthPx?: number;
}

export type ChartStyleKind =
  | "bar"
  | "bar3D"
  | "barStacked"
  | "barPercentStacked"
  | "barH"
  | "line"
  | "area"
  | "pie"
  | "pie3D"
  | "doughnut"
  | "scatter"
  | "radar"
  | "comboBarLine"
  | "unknown";

/** The chart's properties for the chart editor. */
export interface ChartStyleInfo {
  kind: ChartStyleKind;
  legendPos: "b" | "t" | "l" | "r" | "none";
  dataLabels: boolean;
  gridlines: boolean;
  title?: string;
  catAxisTitle?: string;
  valAxisTitle?: string;
  gapWidthPct?: number;
}
