/**
 * What is read from a chart part, classic or extended. The model is for drawing and reporting: saving never writes a
 * chart part from it. Colours are "#RRGGBB" or "#RRGGBBAA"; per-point lists are indexed by point and may have gaps.
 */
import type { AXIS_TEXTS, CHART_TEXTS, ChartTextLook, DefaultTextFields, LookFields } from "./chart-text.ts";
import type { FillModel, GradientFill, ImageFill, PatternFill } from "./paint.ts";
import type { ThemeFonts } from "./theme.ts";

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
  /** Of a combination chart, the kind of its first plot in the order bar, area, line. */
  kind: ChartKind;
  categories: string[];
  /** The day numbers of categories that are dates, by which a date axis orders and spaces them. */
  categoryDates?: (number | undefined)[];
  /** Only beside `categoryDates`: how their axis writes a date. Absent where they are plain numbers. */
  categoryDateFormat?: string;
  /** At least one. */
  series: ChartSeriesModel[];
  /** The outer labels of multi-level categories, level by level outward, each by ascending `start`. */
  categoryGroups?: ChartCategoryGroup[][];

  /** The plot area holds a 3D plot of any kind. */
  pseudo3D?: true;
  rotXDeg?: number;
  bar3D?: ChartBar3D;
  area3D?: ChartArea3D;

  /** As written: "clustered", "stacked", "percentStacked" or "standard". */
  grouping?: string;
  barDir?: "col" | "bar";
  gapWidthPct?: number;
  overlapPct?: number;
  /** The lines that lead from stacked bars to those of the same series in the next category. */
  seriesLines?: ChartStroke;
  /** How the bars of series that are set `apart` are arranged. */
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
  /** What a line does where a value is missing; absent, it breaks off. */
  gaps?: "zero" | "span";
  sunburst?: ChartSunburst;

  /** Absent: the chart has no legend. */
  legendPos?: ChartLegendPos;
  legendOverlay?: true;
  legendLayout?: ChartLegendLayout;
  /** Of single entries, by their positions, as far as they differ. */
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
  /** Of the chart area. */
  roundedCorners?: true;
  /** The colours that series or slices without one take in turn: the theme's accents, unless the style has others. */
  themePalette?: string[];
  /** Of the series that state none. */
  seriesLinePt?: number;
  seriesMarkerPt?: number;

  /** What text is written in where the chart names no colour. */
  themeTextColor?: string;
  themeFonts?: ThemeFonts;

  title?: string;
  /** Of a title that is written on several lines, which `title` runs together. */
  titleLines?: string[];
  titleOverlay?: true;
  titlePlace?: ChartPlace;
  titleBox?: ChartTextBox;

  /** Some point is labelled. */
  dataLabels?: true;
  dataLabelPoints?: ChartLabelPoint[];

  /** Of a scatter chart, the X axis. */
  catAxis?: ChartAxisModel;
  valAxis?: ChartAxisModel;
  /** The secondary value axis of a combination chart. */
  valAxis2?: ChartAxisModel;
  /** Of scatter points that lie over bars, lines or areas; absent where they go by the axes of these. */
  scatterAxes?: { x?: ChartAxisModel; y?: ChartAxisModel };

  /** The chart part has a chart style part beside it. */
  hasStylePart?: true;
}

export interface ChartMarkerLook {
  marker?: boolean;
  markerSymbol?: ChartMarkerSymbol;
  markerSizePt?: number;
  markerColor?: string;
  /** Around the mark, where it states one. */
  markerOutline?: ChartBorder;
}

export interface ChartSeriesModel extends ChartMarkerLook {
  /** At least one entry; of a scatter or bubble plot, the Y values. */
  values: (number | undefined)[];
  /** Only in a chart of several plots with axes; a stock plot counts as "line". */
  plotKind?: CartesianPlotKind | "scatter";
  paletteIdx?: number;
  /** Which of the chart's `overPies` it belongs to. */
  overPie?: number;
  /** Only where they aren't the chart's. */
  categories?: string[];
  secondaryAxis?: true;
  /** Of 3D columns that are no boxes. */
  bodyShape?: ChartBodyShape;
  /** Its bars belong to the secondary axes: they are arranged by themselves, in front of the others. */
  apart?: true;
  fromStock?: true;
  /** Its missing values are errors, such as #N/A, which a line passes over. */
  spansGaps?: true;
  xValues?: (number | undefined)[];
  bubbleSizes?: (number | undefined)[];
  name?: string;
  color?: string;
  /** Of its bars or its area; `color` then stands for it where only one colour will do. */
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
  /** Of its bars below zero, where that differs. */
  negativeColor?: string;
  /** Its points are labelled. Absent only in extended charts. */
  dataLabels?: boolean;
  /** Of the cells from which its values come. */
  numFmt?: string;
  /** What the labels of its points show, and how as far as the chart doesn't say it for all; a point can have its own. */
  labelLook?: ChartLabelLook;
  /** Of single points, as far as they differ. */
  pointMarkers?: (ChartMarkerLook | undefined)[];
  /** Of the stretches of a line that lead to single points. */
  pointStrokes?: (ChartStroke | undefined)[];
  /** Around its bars, its slices or its area. */
  outline?: ChartBorder;
  pointOutlines?: (ChartBorder | undefined)[];
  explosionPct?: number;
  pointColors?: (string | undefined)[];
  /** Points without a fill, such as the lower half of a gauge. */
  invisiblePoints?: number[];
  /** Its points take the theme's colours in turn. */
  variesPoints?: true;
  pointFills?: (ChartMarkFill | undefined)[];
  pointExplosionPct?: (number | undefined)[];
  /** Its points are among those that the chart's `stock` joins. */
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
  /** How many points a moving average takes in. */
  period: number;
  /** How far it runs on beyond its first and last point, on a category axis in categories. */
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
  /** They run along the x axis of a scatter chart, not along the value axis. */
  isAcross?: true;
  /** How far they reach from each point; absent on a side without bars. */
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

  /** Where on the other axis this one stands: at an end, or at a value. Absent: at zero, or the end nearer to it. */
  crossing?: "min" | "max" | number;

  tickLblHidden?: true;
  /** The tick labels stand at the edge of the plot where the other axis begins, wherever the axes cross. */
  tickLblLow?: true;
  /** They stand where it ends. */
  tickLblHigh?: true;
  /** The tick labels carry the baseline that marks chart text as hidden. */
  tickLblGarbage?: true;
  labelRotDeg?: number;
  /** The tick labels are written downward, letter below letter. */
  labelStacked?: true;
  numFmt?: string;
  /** What one stands for in the tick labels and in the labels of values. */
  displayUnit?: number;
  /** Names that unit beside the axis. */
  unitLabel?: ChartCaption;

  lineColor?: string;
  lineHidden?: true;
  lineWidthEmu?: number;
  /** On which side of the axis its major marks stand; absent for none. */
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
  /** There are minor gridlines without a colour of their own. */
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

/** How far a text is turned, in degrees, unless its letters stand upright below each other. */
export type ChartTextTurn = number | "stacked";

/** A text of its own beside an axis. */
export interface ChartCaption extends ChartTextLook {
  text: string;
  turn?: ChartTextTurn;
  place?: ChartPlace;
}

/** What stands in a label's own text in place of words: `CELLRANGE` is the text of the point's cell. */
export type ChartLabelField =
  "BUBBLESIZE" | "CATEGORYNAME" | "CELLRANGE" | "PERCENTAGE" | "SERIESNAME" | "VALUE" | "XVALUE" | "YVALUE";

/** What a data label shows, and how. */
export interface ChartLabelLook extends ChartTextLook {
  /** The text of a cell that belongs to the point. */
  cell?: true;
  /** The point's share of a pie. */
  pct: boolean;
  ser: boolean;
  cat: boolean;
  val: boolean;
  /** Of the value, or of a percentage that stands without one. */
  fmt?: string;
  /** Between the parts of a label; a line break stacks them. */
  separator?: string;
  place?: ChartLabelPlace;
  /** Of the box behind it. */
  fill?: string;
  border?: ChartBorder;
  /** From a slice to its label, where that was moved away. */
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

/** Those that go "to max" would come to a point only at the end of the axis. */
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

/** What joins the points of a category with one another or with the axis, in stock charts and between plain lines. */
export interface ChartStock {
  hiLowLines: boolean;
  hiLowStroke?: ChartStroke;
  upDownBars: boolean;
  gapWidthPct?: number;
  upBar?: ChartBoxLook;
  downBar?: ChartBoxLook;
  /** From the highest point down to the axis. */
  dropLines?: ChartStroke;
}

/** Beside a pie, it shows the parts of what is one slice there. */
export interface ChartSecondPlot {
  kind: "pie" | "bar";
  points: number[];
  /** Of the pie. */
  sizePct: number;
  /** Between the two, of the second plot's radius. */
  gapWidthPct: number;
  /** From the slice to its parts. */
  lines?: ChartStroke;
}

export interface ChartBoxLook {
  /** Transparent where the fill is switched off. */
  fill?: string;
  outline?: ChartBorder;
}

export interface ChartSunburst {
  /** One text per point in each level, in document order. */
  levels: string[][];
  sizes: (number | undefined)[];
  pointColors?: (string | undefined)[];
}

/** In fractions of the chart area: "edge" from its edge, "factor" from where the item would stand anyway. */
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

/** What lies behind a text; present only where there is something to see. */
export interface ChartTextBox {
  color?: string;
  /** In place of the colour. */
  fill?: ChartMarkFill;
  border?: ChartBorder;
}

export interface ChartBorder {
  color: string;
  widthEmu: number;
  /** A preset dash other than "solid". */
  dash?: string;
}
