/**
 * The model of a chart part, classic or extended. It is for drawing and reporting: saving never writes a chart part
 * from it. Colours are "#RRGGBB" or "#RRGGBBAA"; per-point lists are indexed by point and may have gaps.
 */
import type { ThemeFonts } from "../../../../ooxml/drawing/portable.ts";
import type { AXIS_TEXTS, CHART_TEXTS, ChartTextLook, DefaultTextFields, LookFields } from "./chart-text.ts";
import type { FillModel, GradientFill, ImageFill, PatternFill } from "./paint.ts";

export type CartesianPlotKind = "bar" | "area" | "line";
export type ChartKind = CartesianPlotKind | "pie" | "scatter" | "radar" | "surface" | "funnel" | "sunburst";
/** A fill that isn't a single colour. */
export type ChartMarkFill = GradientFill | PatternFill | ChartPictureFill;

export interface ChartPictureFill extends ImageFill {
  /**
   * Set if copies of the picture are stacked along a bar. Each is as high as a number of units on the value axis, or
   * has the picture's proportions.
   */
  piles?: { units?: number };
}
export type ChartLegendPos = "b" | "t" | "l" | "r" | "tr";

type ChartTexts = typeof CHART_TEXTS;
type AxisTexts = typeof AXIS_TEXTS;

export interface ChartModel
  extends DefaultTextFields,
    LookFields<ChartTexts["title"]>,
    LookFields<ChartTexts["legend"]>,
    LookFields<ChartTexts["dataLabels"]> {
  /** The kind of chart. For a combined one, that of its first plot in the order bar, area, line. */
  kind: ChartKind;
  categories: string[];
  /** The day numbers of categories that are dates. A date axis sorts and places the categories by them. */
  categoryDates?: (number | undefined)[];
  /** The date format of the axis. Undefined if the `categoryDates` are plain numbers. */
  categoryDateFormat?: string;
  /** The series, at least one. */
  series: ChartSeriesModel[];
  /** The outer labels of multi-level categories by level, beginning with the innermost one, and sorted by `start`. */
  categoryGroups?: ChartCategoryGroup[][];

  /** Whether the plot area has a 3D plot. */
  pseudo3D?: true;
  rotXDeg?: number;
  bar3D?: ChartBar3D;
  area3D?: ChartArea3D;
  line3D?: ChartArea3D;
  surface?: ChartSurface;

  /** The grouping as written: "clustered", "stacked", "percentStacked" or "standard". */
  grouping?: string;
  barDir?: "col" | "bar";
  gapWidthPct?: number;
  overlapPct?: number;
  /** The lines between stacked bars of the same series in adjacent categories. */
  seriesLines?: ChartStroke;
  /** The arrangement of the bars that are `inSecondGroup`. */
  secondBarGroup?: Pick<ChartModel, "grouping" | "gapWidthPct" | "overlapPct" | "seriesLines">;
  /** The size of the hole: zero for a pie, more for a doughnut. */
  holePct?: number;
  firstSliceAngDeg?: number;
  varyColors?: false;
  /** The pies and rings above the first one, from back to front. */
  overPies?: Pick<ChartModel, "holePct" | "firstSliceAngDeg" | "varyColors">[];
  secondPlot?: ChartSecondPlot;
  scatterStyle?: string;
  bubbleScale?: number;
  /** Whether bubble sizes are widths instead of areas. */
  bubbleSizeIsWidth?: true;
  radarStyle?: "standard" | "filled" | "marker";
  stock?: ChartStock;
  /** The course of a line where a value is missing; by default it is interrupted. */
  gaps?: "zero" | "span";
  sunburst?: ChartSunburst;

  /** The position of the legend. Undefined if there is none. */
  legendPos?: ChartLegendPos;
  legendOverlay?: true;
  legendLayout?: ChartLegendLayout;
  /** The looks of single legend entries by position, if they differ. */
  legendEntryLooks?: (ChartTextLook | undefined)[];
  /** The positions of the entries that are left out. */
  legendOmits?: number[];
  legendBox?: ChartTextBox;

  /** The table with the numbers below the plot. */
  dataTable?: ChartDataTable;

  /** The manual inner plot rectangle, in fractions of the chart area. */
  plotLayout?: { x: number; y: number; w: number; h: number };
  plotFill?: FillModel;
  plotBorder?: ChartBorder;
  bgFill?: FillModel;
  border?: ChartBorder;
  /** The chart area has rounded corners. */
  roundedCorners?: true;
  /** The colours that series or slices without one take in turn: the theme's accents, unless the style has others. */
  themePalette?: string[];
  /** The line width of series that name none. */
  seriesLinePt?: number;
  seriesMarkerPt?: number;

  /** The text colour where the chart names none. */
  themeTextColor?: string;
  themeFonts?: ThemeFonts;

  title?: string;
  /** The lines of a title with several, which `title` joins. */
  titleLines?: string[];
  titleOverlay?: true;
  titlePlace?: ChartPlace;
  titleBox?: ChartTextBox;

  /** Whether any point has a label. */
  dataLabels?: true;
  dataLabelPoints?: ChartLabelPoint[];

  /** The category axis, or the X axis of a scatter chart. */
  catAxis?: ChartAxisModel;
  valAxis?: ChartAxisModel;
  /** The secondary value axis of a combination chart. */
  valAxis2?: ChartAxisModel;
  /** The axes of scatter points drawn over bars, lines or areas; absent if they use the axes of these. */
  scatterAxes?: { x?: ChartAxisModel; y?: ChartAxisModel };

  /** Whether the chart part has a chart style part. */
  hasStylePart?: true;
  /** Whether the chart has a theme beside the slide's, as charts have that were pasted with their original format. */
  hasOwnTheme?: true;
}

export interface ChartMarkerLook {
  marker?: boolean;
  markerSymbol?: ChartMarkerSymbol;
  markerSizePt?: number;
  markerColor?: string;
  /** The outline of the marker, if it has one. */
  markerOutline?: ChartBorder;
}

export interface ChartSeriesModel extends ChartMarkerLook {
  /** The values, at least one; the Y values in a scatter or bubble plot. */
  values: (number | undefined)[];
  /** The kind of plot, if the chart has several plots with axes. A stock plot counts as "line". */
  plotKind?: CartesianPlotKind | "scatter";
  paletteIdx?: number;
  /** The index of its pie in the chart's `overPies`. */
  overPie?: number;
  /** The series' own categories, if they aren't the chart's. */
  categories?: string[];
  secondaryAxis?: true;
  /** The shape of 3D columns, unless they are boxes. */
  bodyShape?: ChartBodyShape;
  /** Whether the bars belong to the secondary axes. They are arranged separately, in front of the others. */
  inSecondGroup?: true;
  fromStock?: true;
  /** Whether missing values are errors, such as #N/A. A line isn't interrupted at these. */
  spansGaps?: true;
  xValues?: (number | undefined)[];
  bubbleSizes?: (number | undefined)[];
  name?: string;
  color?: string;
  /** The fill of bars or of an area; `color` replaces it where only a single colour is possible. */
  fill?: ChartMarkFill;
  smooth?: true;
  /** Label texts taken from a cell range; empty for a point without one. */
  pointLabels?: string[];
  /** A preset dash other than "solid". */
  dash?: string;
  lineWidthPt?: number;
  /** A line, scatter or radar series whose line is switched off. */
  noLine?: true;
  /** Whether the bars or the area have no fill. Without an outline, they only serve as a base for other series. */
  invisible?: true;
  /** The colour of bars below zero, if it differs. */
  negativeColor?: string;
  /** Whether points are labelled. Absent only in extended charts. */
  dataLabels?: boolean;
  /** The number format of the cells behind the values. */
  numFmt?: string;
  /** The content and looks of labels, as far as the chart doesn't define them for all; a point can have its own. */
  labelLook?: ChartLabelLook;
  /** The markers of single points, as far as they differ. */
  pointMarkers?: (ChartMarkerLook | undefined)[];
  /** The strokes of the line's segments that lead to single points. */
  pointStrokes?: (ChartStroke | undefined)[];
  /** The outline of the bars, the slices or the area. */
  outline?: ChartBorder;
  pointOutlines?: (ChartBorder | undefined)[];
  explosionPct?: number;
  pointColors?: (string | undefined)[];
  /** Points without a fill, such as the lower half of a gauge. */
  invisiblePoints?: number[];
  /** Whether the points have the theme's colours in turn. */
  variesPoints?: true;
  pointFills?: (ChartMarkFill | undefined)[];
  pointExplosionPct?: (number | undefined)[];
  /** Whether the points are connected by the lines of the chart's `stock`. */
  joined?: true;
  trendlines?: ChartTrendline[];
  errorBars?: ChartErrorBars[];
}

/** A line. Missing properties depend on the chart. */
export interface ChartStroke {
  color?: string;
  widthPt?: number;
  /** A preset dash other than "solid". */
  dash?: string;
}

export interface ChartTrendline extends ChartStroke {
  fit: "exp" | "linear" | "log" | "movingAvg" | "poly" | "power";
  name?: string;
  /** The degree of a polynomial. */
  order: number;
  /** The number of points of a moving average. */
  period: number;
  /** How far the line continues beyond its first and last point, on a category axis in categories. */
  backward?: number;
  forward?: number;
  intercept?: number;
  label?: ChartTrendLabel;
}

export interface ChartTrendLabel extends ChartTextLook {
  equation?: true;
  rSquared?: true;
  /** A text that replaces both, if it was edited by hand. */
  text?: string;
  numFmt?: string;
  /** The distance from its usual position, as fractions of the chart. */
  movedBy?: { x: number; y: number };
}

export interface ChartErrorBars extends ChartStroke {
  /** The bars run along the x axis of a scatter chart, and not along the value axis. */
  isAcross?: true;
  /** The lengths of the bars on each side of the points. Undefined for a side without bars. */
  plus?: (number | undefined)[];
  minus?: (number | undefined)[];
  noEndCap?: true;
}

export type ChartTimeUnit = "days" | "months" | "years";

export interface ChartAxisModel extends LookFields<AxisTexts["labels"]>, LookFields<AxisTexts["title"]> {
  hidden?: true;
  min?: number;
  max?: number;
  reversed?: true;
  /** The base of a logarithmic scale. */
  logBase?: number;
  isDate?: true;
  /** The unit of a date axis's slots, and the unit of its `majorUnit`. */
  baseTimeUnit?: ChartTimeUnit;
  majorTimeUnit?: ChartTimeUnit;
  /** Whether the first and the last category are at the edges of the plot, instead of in the middle of their slots. */
  edgeToEdge?: true;

  /**
   * The position of this axis on the other one: at an end, or at a value. By default it is zero, or the end closer to
   * it.
   */
  crossing?: "min" | "max" | number;

  tickLblHidden?: true;
  /** Whether the tick labels are at the edge of the plot where the other axis begins, wherever the axes cross. */
  tickLblLow?: true;
  /** Whether the tick labels are at the end of the other axis. */
  tickLblHigh?: true;
  /** Whether the tick labels have the baseline that marks hidden text in charts. */
  tickLblGarbage?: true;
  labelRotDeg?: number;
  /** Whether the letters of the tick labels are below one another. */
  labelStacked?: true;
  numFmt?: string;
  /** The value of one unit in the tick labels and in the labels of values. */
  displayUnit?: number;
  /** The name of that unit, which is displayed beside the axis. */
  unitLabel?: ChartCaption;

  lineColor?: string;
  lineHidden?: true;
  lineWidthEmu?: number;
  /** The side of the axis with the major ticks. Undefined if there are none. */
  majorTickMark?: "in" | "out" | "cross";
  /** The colour of the major gridlines. Undefined if there are none. */
  gridColor?: string;
  /** Whether the major gridlines have no colour of their own. */
  gridColorAuto?: true;
  gridDash?: true;
  gridDashVal?: string;
  gridWidthEmu?: number;
  minorGridColor?: string;
  minorGridWidthEmu?: number;
  /** Whether there are minor gridlines without a colour of their own. */
  minorGridAuto?: true;

  majorUnit?: number;
  minorUnit?: number;
  tickLblSkip?: number;
  tickMarkSkip?: number;

  title?: string;
  titleOverlay?: true;
  titleTurn?: ChartTextTurn;
  titlePlace?: ChartPlace;
}

/** The rotation of a text in degrees, or "stacked" if its letters stand upright below each other. */
export type ChartTextTurn = number | "stacked";

/** The text beside an axis. */
export interface ChartCaption extends ChartTextLook {
  text: string;
  turn?: ChartTextTurn;
  place?: ChartPlace;
}

/** A field in a label's own text: `CELLRANGE` is the text of the point's cell. */
export type ChartLabelField =
  "BUBBLESIZE" | "CATEGORYNAME" | "CELLRANGE" | "PERCENTAGE" | "SERIESNAME" | "VALUE" | "XVALUE" | "YVALUE";

/** The content and looks of a data label. */
export interface ChartLabelLook extends ChartTextLook {
  /** Whether the label shows the text of the point's cell. */
  cell?: true;
  /** Whether the label shows the point's percentage of a pie. */
  pct: boolean;
  ser: boolean;
  cat: boolean;
  val: boolean;
  /** The format of the value, or of the percentage if there is no value. */
  fmt?: string;
  /** The separator between the parts of a label. A line break puts them below one another. */
  separator?: string;
  place?: ChartLabelPlace;
  /** The fill of the box behind the label. */
  fill?: string;
  border?: ChartBorder;
  /** The line from a slice to its label, if that was moved away. */
  leaderLine?: ChartStroke;
}

/** The data label of a single point, as far as it differs from that of its series or plot. */
export interface ChartLabelPoint extends ChartLabelLook {
  idx: number;
  on: boolean;
  /** A text that was edited by hand, and replaces everything else in the label. */
  text?: (string | { field: ChartLabelField })[];
  /** The distance from its usual position, as fractions of the chart. */
  movedBy?: { x: number; y: number };
  /** The `paletteIdx` of the series. Undefined for a label of the plot. */
  serIdx?: number;
}

export type ChartMarkerSymbol = "circle" | "dash" | "diamond" | "dot" | "plus" | "square" | "star" | "triangle" | "x";

/** The shapes of 3D bars. For those with "ToMax", the tip is at the end of the axis, so lower ones are cut off. */
export type ChartBodyShape = "cone" | "coneToMax" | "cylinder" | "pyramid" | "pyramidToMax";

/** The position of a label: within a bar or slice, beyond its end, or on a side of a point. */
export type ChartLabelPlace = "bestFit" | "ctr" | "inBase" | "inEnd" | "outEnd" | "l" | "r" | "t" | "b";

export interface ChartDataTable extends ChartTextLook {
  rowLines?: true;
  columnLines?: true;
  outline?: true;
  /** Whether the series' names have their legend keys beside them. */
  keys?: true;
  lineColor?: string;
}

export interface ChartCategoryGroup {
  label: string;
  /** The position of the group's first category. */
  start: number;
}

export interface ChartArea3D {
  rotX: number;
  rotY: number;
  gapDepthPct: number;
  /** Whether the series axis shows the names of the series. */
  serAxLabels: boolean;
  /** Whether the axes are at right angles. */
  rAngAx: boolean;
}

export interface ChartBar3D extends ChartArea3D {
  depthPct: number;
}

/** A surface through the values of all series. It has a colour for each step of the value axis. */
export interface ChartSurface extends ChartArea3D {
  depthPct: number;
  wireframe?: true;
  /** The colours of steps that have one of their own. */
  bandColors?: (string | undefined)[];
}

/**
 * The lines and boxes that connect the points of a category with one another or with the axis, in stock charts and
 * between plain lines.
 */
export interface ChartStock {
  hiLowLines: boolean;
  hiLowStroke?: ChartStroke;
  upDownBars: boolean;
  gapWidthPct?: number;
  upBar?: ChartBoxLook;
  downBar?: ChartBoxLook;
  /** The lines from the highest point down to the axis. */
  dropLines?: ChartStroke;
}

/** A second plot beside a pie, which shows the parts of one of its slices. */
export interface ChartSecondPlot {
  kind: "pie" | "bar";
  points: number[];
  /** The size in percent of the pie. */
  sizePct: number;
  /** The gap between the two, in percent of the second plot's radius. */
  gapWidthPct: number;
  /** The lines from the slice to its parts. */
  lines?: ChartStroke;
}

export interface ChartBoxLook {
  /** The colour. Transparent if the fill is switched off. */
  fill?: string;
  outline?: ChartBorder;
}

export interface ChartSunburst {
  /** The levels in document order. Each has a text for every point. */
  levels: string[][];
  sizes: (number | undefined)[];
  pointColors?: (string | undefined)[];
}

/**
 * A position as a fraction of the chart area: "edge" is measured from the area's edge, and "factor" from the default
 * position.
 */
export interface ChartPlace {
  x?: number;
  xMode?: "edge" | "factor";
  y?: number;
  yMode?: "edge" | "factor";
}

export interface ChartLegendLayout extends ChartPlace {
  w?: number;
  h?: number;
}

/** The box behind a text. Undefined if it is invisible. */
export interface ChartTextBox {
  color?: string;
  /** A fill that replaces the colour. */
  fill?: ChartMarkFill;
  border?: ChartBorder;
}

export interface ChartBorder {
  color: string;
  widthEmu: number;
  /** A preset dash other than "solid". */
  dash?: string;
}
