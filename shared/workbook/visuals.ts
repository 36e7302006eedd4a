/** Charts, pictures and shapes as they are read. */
import { z } from "zod";
import {
  type CellScalar,
  count,
  integer,
  listUpTo,
  nonEmpty,
  optionalFlag,
  optionalNumber,
  optionalText,
} from "./values.ts";

export const MAX_SHAPE_PARAGRAPHS = 200;
export const MAX_DRAWING_INDEX = 10_000;

/** Anchors of drawings. Offsets within a cell are in EMU. */
export const drawingAnchorSchema = z.strictObject({
  fromRow: count,
  fromColumn: count,
  fromRowOffset: z.int(),
  fromColumnOffset: z.int(),
  toRow: count,
  toColumn: count,
  toRowOffset: z.int(),
  toColumnOffset: z.int(),
});
export type DrawingAnchor = z.infer<typeof drawingAnchorSchema>;

export const drawingPathSchema = z.string().regex(/^xl\/drawings\/[A-Za-z0-9._/-]+\.xml$/);
export const legendSchema = z.enum(["none", "right", "bottom", "top", "left"]);
export const dataLabelsSchema = z.enum(["none", "value", "percent", "category-percent"]);
export const dataLabelPositionSchema = z.enum(["center", "inside-end", "outside-end"]);
export const groupingSchema = z.enum(["clustered", "stacked", "percentStacked", "standard"]);
export const axisBoundsSchema = z.strictObject({ min: optionalNumber, max: optionalNumber });

export const chartAxisInfoSchema = axisBoundsSchema.extend({
  title: optionalText,
  majorUnit: optionalNumber,
  /** The axis is reversed, so that the largest value comes first. */
  reversed: optionalFlag,
  /** The base of a logarithmic axis. */
  logBase: optionalNumber,
  numFmt: optionalText,
  majorGridlines: z.boolean(),
  hidden: z.boolean().default(false),
});
export type ChartAxisInfo = z.infer<typeof chartAxisInfoSchema>;

/** Null leaves a gap. A line continues across "#N/A" to the next point. */
export const chartValueSchema = z.union([z.number(), z.null(), z.literal("#N/A")]);
export type ChartValue = z.infer<typeof chartValueSchema>;

const ERROR = /^#(?:N\/A|DIV\/0!|GETTING_DATA|[A-Z]+[!?])$/;

/** The value that a chart draws for a cell. Texts count as 0, as in other programs. */
export function chartValue(cell: CellScalar | undefined): ChartValue {
  if (cell === null || cell === undefined) return null;
  if (typeof cell === "string" && ERROR.test(cell)) return "#N/A";
  const number = Number(cell);
  return Number.isFinite(number) ? number : 0;
}

const trendSchema = z
  .strictObject({
    /** The order of a polynomial trendline. */
    order: z.number(),
    /** The period of a moving average. */
    period: z.number(),
    /** The length by which the trendline continues beyond the points. */
    forward: z.number(),
    backward: z.number(),
    intercept: z.number(),
    color: z.string(),
  })
  .partial();
export type ChartTrend = z.infer<typeof trendSchema>;

const errorBarsSchema = z.strictObject({
  /** The direction of the error bars. Only scatter charts have horizontal ones. */
  direction: z.enum(["x", "y"]),
  sides: z.enum(["both", "plus", "minus"]),
  kind: z.enum(["fixedVal", "percentage", "stdDev", "stdErr", "cust"]),
  amount: optionalNumber,
  /** The index of the amounts for each point among the further values of the series. */
  plus: count.optional(),
  minus: count.optional(),
  hasCaps: z.boolean(),
  color: optionalText,
});
export type ChartErrorBars = z.infer<typeof errorBarsSchema>;

/** The data labels of a chart. */
const chartLabelsSchema = z.strictObject({
  dataLabels: z.enum([...dataLabelsSchema.options, "category-value-percent"]).optional(),
  dataLabelPosition: dataLabelPositionSchema.optional(),
  dataLabelFormat: optionalText,
});
export type ChartLabels = z.infer<typeof chartLabelsSchema>;

const chartSeriesSchema = z.strictObject({
  name: z.string(),
  /** The type of the series, as in `chartTypes`. */
  plot: optionalText,
  nameRef: optionalText,
  categories: z.array(z.string()),
  /** The outer levels of categories with several columns, the innermost first. */
  outerCategories: z.array(z.array(z.string())).optional(),
  values: z.array(chartValueSchema),
  numberFormat: optionalText,
  categoryFormat: optionalText,
  color: optionalText,
  trendline: optionalText,
  trend: trendSchema.optional(),
  errorBars: z.array(errorBarsSchema).optional(),
  valuesRef: optionalText,
  categoriesRef: optionalText,
  /**
   * Further references of the series in the order of the file, for example for the sizes of bubbles. Empty texts stand
   * for numbers without a reference.
   */
  furtherRefs: z.array(z.string()).optional(),
  /** The numeric values of the further references. */
  furtherValues: z.array(z.array(chartValueSchema)).optional(),
  /** The index of the bubbles' sizes among them. */
  bubbleSizes: count.optional(),
  pointColors: z.array(z.strictObject({ index: count, color: z.string() })).optional(),
  explosionPct: optionalNumber,
  pointExplosions: z.array(z.strictObject({ index: count, pct: z.number() })).optional(),
  lineColor: optionalText,
  smooth: optionalFlag,
  marker: optionalText,
  /** The data labels of the series, if they differ from the chart's. */
  labels: chartLabelsSchema.optional(),
  /** The series uses the secondary value axis. */
  onSecondaryAxis: optionalFlag,
});
export type ChartSeries = z.infer<typeof chartSeriesSchema>;

type DrawnSeries = Pick<Partial<ChartSeries>, "name" | "valuesRef">;

const plainRef = (reference: string | undefined) => reference?.replace(/[$']/g, "").toLowerCase();

/** The first cell of the values, and whether they are in a row. */
function firstCellOf({ valuesRef }: DrawnSeries): string | undefined {
  const [, sheet = "", first, last = first] =
    /^(.*!)?([a-z]+\d+)(?::([a-z]+\d+))?$/.exec(plainRef(valuesRef) ?? "") ?? [];
  const rowOf = (cell = "") => cell.replace(/^[a-z]+/, "");
  return first && `${sheet}${first}${first !== last && rowOf(first) === rowOf(last) ? " across" : ""}`;
}

/** Properties by which a series is recognised after a change of the chart's data, the most reliable first. */
const SERIES_MARKS: readonly ((series: DrawnSeries) => string | undefined)[] = [
  ({ valuesRef }) => plainRef(valuesRef),
  firstCellOf,
  ({ name, valuesRef }) => (valuesRef ? undefined : name),
];

/** For each new series, the index of the earlier series that it continues and whose format it keeps. */
export function continuedSeries(before: readonly DrawnSeries[], after: readonly DrawnSeries[]): (number | undefined)[] {
  const found: (number | undefined)[] = after.map(() => undefined);
  for (const markOf of SERIES_MARKS)
    for (const [at, one] of after.entries()) {
      const mark = found[at] === undefined ? markOf(one) : undefined;
      const place = before.findIndex((other, index) => mark && !found.includes(index) && markOf(other) === mark);
      if (place >= 0) found[at] = place;
    }
  return found;
}

/** The series whose type and axes a new series at this index takes over. */
export function modelForNewSeries<Series>(before: readonly Series[], place: number): Series | undefined {
  return before[place] ?? before.at(-1);
}

const chartSummarySchema = z.strictObject({
  chartTypes: z.array(z.string()),
  barDirection: optionalText,
  title: z.string(),
  /** The cell with the title. */
  titleRef: optionalText,
  /** The title is the name of the only series, and changes with it. */
  autoTitle: optionalFlag,
  series: z.array(chartSeriesSchema),
  /** Further references of the chart, in addition to its title and its series, in the order of the file. */
  furtherRefs: z.array(z.string()).optional(),
  legend: legendSchema.optional(),
  axisTitles: z.strictObject({ category: z.string().nullish(), value: z.string().nullish() }).optional(),
  ...chartLabelsSchema.shape,
  grouping: groupingSchema.optional(),
  gridlines: optionalFlag,
  valueAxis: axisBoundsSchema.optional(),
  categoryAxisFormat: optionalText,
  /** Bar charts have their first category at the top, as in rankings. */
  categoriesReversed: optionalFlag,
  gapWidthPct: optionalNumber,
  holeSizePct: optionalNumber,
  xAxis: chartAxisInfoSchema.optional(),
  yAxis: chartAxisInfoSchema.optional(),
  secondaryYAxis: chartAxisInfoSchema.optional(),
  scatterStyle: optionalText,
  radarStyle: optionalText,
  /** The size of bubbles in percent. */
  bubbleScale: optionalNumber,
  /** The chart has a data table below the plot. `hasKeys` tells whether it shows the colours of the series. */
  dataTable: z.strictObject({ hasKeys: z.boolean() }).optional(),
  /** The high-low lines and the up-down bars of the line series, as in stock charts. */
  ranges: z.strictObject({ hasLines: z.boolean(), hasBoxes: z.boolean() }).optional(),
  /** How empty cells are drawn, if not as gaps. */
  blanks: z.enum(["zero", "span"]).optional(),
  /** Hidden rows and columns are also drawn. */
  drawsHidden: optionalFlag,
  /** The chart belongs to a pivot table, and leaves out its totals. */
  isPivotChart: optionalFlag,
  titleStyle: z.strictObject({ size: optionalNumber, bold: optionalFlag, color: optionalText }).optional(),
});
export type ChartSummary = z.infer<typeof chartSummarySchema>;

const length = z.number().positive();
const textRun = z.strictObject({
  text: z.string(),
  color: optionalText,
  bold: optionalFlag,
  italic: optionalFlag,
  underline: optionalFlag,
  size: optionalNumber,
});
const gradientStop = z.strictObject({ position: z.number().min(0).max(1), color: z.string() });

export const visualObjectSchema = z.strictObject({
  id: nonEmpty,
  sheetId: nonEmpty,
  kind: z.enum(["chart", "image", "shape"]),
  anchor: drawingAnchorSchema,
  /** The size in EMU. Undefined if the object's end is attached to a cell. */
  ownSize: z.strictObject({ width: length, height: length }).optional(),
  /**
   * What happens when rows or columns are inserted or removed: "oneCell" objects move but keep their size, and
   * "absolute" ones stay. Others also change their size.
   */
  editAs: z.enum(["oneCell", "absolute"]).optional(),
  chart: chartSummarySchema.optional(),
  chartPath: optionalText,
  mediaPath: optionalText,
  mediaType: optionalText,
  /** The data of a picture that is not saved yet. Only used within the view. */
  mediaDataUrl: optionalText,
  /**
   * For a copy that is not saved yet: the id of the shape or chart in the file from which it was copied. Only used
   * within the view.
   */
  copyOf: optionalText,
  name: optionalText,
  shapeType: optionalText,
  customPath: z
    .strictObject({ width: length, height: length, d: z.string(), strokeOnly: optionalFlag, fillD: optionalText })
    .optional(),
  fillColor: optionalText,
  fillGradient: z.strictObject({ angle: z.number(), stops: z.array(gradientStop).min(2) }).optional(),
  lineColor: optionalText,
  lineWidth: optionalNumber,
  lineDash: optionalText,
  lineCap: optionalText,
  /** The types of the arrowheads. */
  lineStart: optionalText,
  lineEnd: optionalText,
  flipH: optionalFlag,
  flipV: optionalFlag,
  textColor: optionalText,
  textAnchor: optionalText,
  paragraphs: listUpTo(
    MAX_SHAPE_PARAGRAPHS,
    z.strictObject({ align: optionalText, runs: z.array(textRun) }),
  ).optional(),
  text: optionalText,
  /** The rotation in degrees, clockwise. */
  rotation: optionalNumber,
  frameWidth: length.optional(),
  frameHeight: length.optional(),
  /** The drawing can be changed even if its sheet is protected. */
  unlocked: optionalFlag,
  drawingPath: drawingPathSchema.optional(),
  drawingIndex: integer(0, MAX_DRAWING_INDEX).optional(),
});
export type VisualObject = z.infer<typeof visualObjectSchema>;
