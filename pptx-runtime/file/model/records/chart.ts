/**
 * The model of a chart part, classic or extended. It is for drawing and reporting: saving never writes a chart part
 * from it. Colours are "#RRGGBB" or "#RRGGBBAA"; per-point lists are indexed by point and may have gaps.
 */
import type { ThemeFonts } from "../../../../ooxml/drawing/portable.ts";
import type { AXIS_TEXTS, CHART_TEXTS, ChartTextLook, DefaultTextFields, LookFields } from "./chart-text.ts";
import type { FillModel, GradientFill, ImageFill, PatternFill } from "./paint.ts";

export type CartesianPlotKind = "bar" | "area" | "line";
export type ChartKind = CartesianPlotKind | "pie" | "scatter" | "radar" | "funnel" | "sunburst";
/** A fill beyond one colour. */
export type ChartMarkFill = GradientFill | PatternFill | ChartPictureFill;

export interface ChartPictureFill extends ImageFill {
  /** Copies pile up along a bar: each as tall as so many units of the value axis, or in the picture's proportions. */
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
  /** The day numbers of categories that are dates, by which a date axis orders and spaces them. */
  categoryDates?: (number | undefined)[];
  /** The date format of the axis of `categoryDates`. Absent if they are plain numbers. */
  categoryDateFormat?: string;
  /** The series, at least one. */
  series: ChartSeriesModel[];
  /** The outer labels of multi-level categories, level by level outward, each by ascending `start`. */
  categoryGroups?: ChartCategoryGroup[][];

  /** The plot area holds a 3D plot of any kind. */
  pseudo3D?: true;
  rotXDeg?: number;
  bar3D?: ChartBar3D;
  area3D?: ChartArea3D;

  /** The grouping as written: "clustered", "stacked", "percentStacked" or "standard". */
  grouping?: string;
  barDir?: "col" | "bar";
  gapWidthPct?: number;
  overlapPct?: number;
  /** The lines that lead from stacked bars to those of the same series in the next category. */
  seriesLines?: ChartStroke;
  /** The arrangement of bars whose series are set `apart`. */
  barsApart?: Pick<ChartModel, "grouping" | "gapWidthPct" | "overlapPct" | "seriesLines">;
  /** Zero for a pie, more for a doughnut. */
  holePct?: number;
  firstSliceAngDeg?: number;
  varyColors?: false;
  /** Pies and rings that lie over the first one, from the lowest up. */
  overPies?: Pick<ChartModel, "holePct" | "firstSliceAngDeg" | "varyColors">[];
  secondPlot?: ChartSecondPlot;
  scatterStyle?: string;
  bubbleScale?: number;
  /** Bubble sizes stand for widths rather than areas. */
  bubbleSizeIsWidth?: true;
  radarStyle?: "standard" | "filled" | "marker";
  stock?: ChartStock;
  /** The course of a line where a value is missing; by default it is interrupted. */
  gaps?: "zero" | "span";
  sunburst?: ChartSunburst;

  /** Absent: the chart has no legend. */
  legendPos?: ChartLegendPos;
  legendOverlay?: true;
  legendLayout?: ChartLegendLayout;
  /** The looks of single entries by position, as far as they differ. */
  legendEntryLooks?: (ChartTextLook | undefined)[];
  /** The positions of the entries that are left out. */
  legendOmits?: number[];
  legendBox?: ChartTextBox;

  /** The numbers are written out below the plot. */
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

  /** The chart part has a chart style part beside it. */
  hasStylePart?: true;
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
  /** The kind of plot, in a chart of several plots with axes; a stock plot counts as "line". */
  plotKind?: CartesianPlotKind | "scatter";
  paletteIdx?: number;
  /** Which of the chart's `overPies` it belongs to. */
  overPie?: number;
  /** The series' own categories, if they aren't the chart's. */
  categories?: string[];
  secondaryAxis?: true;
  /** The shape of 3D columns that are no boxes. */
  bodyShape?: ChartBodyShape;
  /** The series' bars belong to the secondary axes: they are arranged separately, in front of the others. */
  apart?: true;
  fromStock?: true;
  /** The series' missing values are errors, such as #N/A, which a line passes over. */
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
  /** Bars or an area without a fill. Without an outline too, they only carry what is stacked on them. */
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
  /** The points take the theme's colours in turn. */
  variesPoints?: true;
  pointFills?: (ChartMarkFill | undefined)[];
  pointExplosionPct?: (number | undefined)[];
  /** The points are among those that the chart's `stock` connects. */
  joined?: true;
  trendlines?: ChartTrendline[];
  errorBars?: ChartErrorBars[];
}

/** A line whose look may be left open, in part or whole. */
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
  /** Written by hand, in place of both. */
  text?: string;
  numFmt?: string;
  /** How far it was moved from its usual place, in fractions of the chart. */
  movedBy?: { x: number; y: number };
}

export interface ChartErrorBars extends ChartStroke {
  /** The bars run along the x axis of a scatter chart, and not along the value axis. */
  isAcross?: true;
  /** The lengths of the bars from each point; absent on a side without bars. */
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
  /** The scale is logarithmic, to this base. */
  logBase?: number;
  isDate?: true;
  /** The width of a date axis's slots, and the unit in which `majorUnit` counts there. */
  baseTimeUnit?: ChartTimeUnit;
  majorTimeUnit?: ChartTimeUnit;
  /** The first and last category stand on the plot's edges, rather than each in the middle of its slot. */
  edgeToEdge?: true;

  /**
   * The position of this axis on the other one: at an end, or at a value. By default it is zero, or the end closer to
   * it.
   */
  crossing?: "min" | "max" | number;

  tickLblHidden?: true;
  /** The tick labels stand at the edge of the plot where the other axis begins, wherever the axes cross. */
  tickLblLow?: true;
  /** The tick labels are at the end of the other axis. */
  tickLblHigh?: true;
  /** The tick labels carry the baseline that marks chart text as hidden. */
  tickLblGarbage?: true;
  labelRotDeg?: number;
  /** The tick labels are written downward, letter below letter. */
  labelStacked?: true;
  numFmt?: string;
  /** The value of one unit in the tick labels and in the labels of values. */
  displayUnit?: number;
  /** Names that unit beside the axis. */
  unitLabel?: ChartCaption;

  lineColor?: string;
  lineHidden?: true;
  lineWidthEmu?: number;
  /** The side of the axis with its major marks; absent for none. */
  majorTickMark?: "in" | "out" | "cross";
  /** Present whenever the axis shows major gridlines. */
  gridColor?: string;
  /** The major gridlines have no colour of their own. */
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

/** A text of its own beside an axis. */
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
  /** The text of a cell that belongs to the point. */
  cell?: true;
  /** The point's share of a pie. */
  pct: boolean;
  ser: boolean;
  cat: boolean;
  val: boolean;
  /** The format of the value, or of a percentage without one. */
  fmt?: string;
  /** The separator between the parts of a label; a line break stacks them. */
  separator?: string;
  place?: ChartLabelPlace;
  /** The fill of the box behind the label. */
  fill?: string;
  border?: ChartBorder;
  /** The line from a slice to its label, if that was moved away. */
  leaderLine?: ChartStroke;
}

/** The data label of one point, where it differs from its series' or plot's. */
export interface ChartLabelPoint extends ChartLabelLook {
  idx: number;
  on: boolean;
  /** Written by hand, in place of all that it would show. */
  text?: (string | { field: ChartLabelField })[];
  /** How far it was moved from its usual place, in fractions of the chart. */
  movedBy?: { x: number; y: number };
  /** The `paletteIdx` of the owning series; absent for a label of the plot. */
  serIdx?: number;
}

export type ChartMarkerSymbol = "circle" | "dash" | "diamond" | "dot" | "plus" | "square" | "star" | "triangle" | "x";

/** The shapes of 3D bars. Those "to max" would come to a point only at the end of the axis. */
export type ChartBodyShape = "cone" | "coneToMax" | "cylinder" | "pyramid" | "pyramidToMax";

/** Within a bar or slice, beyond its end, or on a side of a point. */
export type ChartLabelPlace = "bestFit" | "ctr" | "inBase" | "inEnd" | "outEnd" | "l" | "r" | "t" | "b";

export interface ChartDataTable extends ChartTextLook {
  rowLines?: true;
  columnLines?: true;
  outline?: true;
  /** The names of the series stand beside their legend keys. */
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
  /** The series axis shows the series' names. */
  serAxLabels: boolean;
}

export interface ChartBar3D extends ChartArea3D {
  depthPct: number;
  /** Right-angled axes. */
  rAngAx: boolean;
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
  /** Transparent where the fill is switched off. */
  fill?: string;
  outline?: ChartBorder;
}

export interface ChartSunburst {
  /** The levels, each with one text per point, in document order. */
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

/** The box behind a text; present only if it is visible. */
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
