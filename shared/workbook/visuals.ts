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

/** Offsets are EMU within their cell. */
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
  /** The largest value stands where the smallest does otherwise. */
  reversed: optionalFlag,
  /** Of a logarithmic axis. */
  logBase: optionalNumber,
  numFmt: optionalText,
  majorGridlines: z.boolean(),
  hidden: z.boolean().default(false),
});
export type ChartAxisInfo = z.infer<typeof chartAxisInfoSchema>;

/** Null leaves a gap, and a line runs past "#N/A" to its next point. */
export const chartValueSchema = z.union([z.number(), z.null(), z.literal("#N/A")]);
export type ChartValue = z.infer<typeof chartValueSchema>;

const ERROR = /^#(?:N\/A|DIV\/0!|GETTING_DATA|[A-Z]+[!?])$/;

/** What a chart draws for a cell. A text counts as 0, as in other programs. */
export function chartValue(cell: CellScalar | undefined): ChartValue {
  if (cell === null || cell === undefined) return null;
  if (typeof cell === "string" && ERROR.test(cell)) return "#N/A";
  const number = Number(cell);
  return Number.isFinite(number) ? number : 0;
}

const trendSchema = z
  .strictObject({
    /** Of a polynomial. */
    order: z.number(),
    /** Of a moving average. */
    period: z.number(),
    /** How far it runs on beyond the points. */
    forward: z.number(),
    backward: z.number(),
    intercept: z.number(),
    color: z.string(),
  })
  .partial();
export type ChartTrend = z.infer<typeof trendSchema>;

const errorBarsSchema = z.strictObject({
  /** Those of a scatter chart may lie. */
  direction: z.enum(["x", "y"]),
  sides: z.enum(["both", "plus", "minus"]),
  kind: z.enum(["fixedVal", "percentage", "stdDev", "stdErr", "cust"]),
  amount: optionalNumber,
  /** Where the further values of the series have the amounts for each point. */
  plus: count.optional(),
  minus: count.optional(),
  hasCaps: z.boolean(),
  color: optionalText,
});
export type ChartErrorBars = z.infer<typeof errorBarsSchema>;

/** The figures at what a chart draws. */
const chartLabelsSchema = z.strictObject({
  dataLabels: z.enum([...dataLabelsSchema.options, "category-value-percent"]).optional(),
  dataLabelPosition: dataLabelPositionSchema.optional(),
  dataLabelFormat: optionalText,
});
export type ChartLabels = z.infer<typeof chartLabelsSchema>;

const chartSeriesSchema = z.strictObject({
  name: z.string(),
  /** What it is drawn in, as `chartTypes` name it. */
  plot: optionalText,
  nameRef: optionalText,
  categories: z.array(z.string()),
  /** Of categories with names in several columns, those further out, the nearest first. */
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
  /** All else that it takes from cells, in the file's order, such as the sizes of bubbles. Empty for numbers without cells. */
  furtherRefs: z.array(z.string()).optional(),
  /** What those hold that are numbers. */
  furtherValues: z.array(z.array(chartValueSchema)).optional(),
  /** Where those have the sizes of its bubbles. */
  bubbleSizes: count.optional(),
  pointColors: z.array(z.strictObject({ index: count, color: z.string() })).optional(),
  explosionPct: optionalNumber,
  pointExplosions: z.array(z.strictObject({ index: count, pct: z.number() })).optional(),
  lineColor: optionalText,
  smooth: optionalFlag,
  marker: optionalText,
  /** Its figures, where they are others than the chart's. */
  labels: chartLabelsSchema.optional(),
  /** Measured by the second value axis, where the chart has one. */
  onSecondaryAxis: optionalFlag,
});
export type ChartSeries = z.infer<typeof chartSeriesSchema>;

type DrawnSeries = Pick<Partial<ChartSeries>, "name" | "valuesRef">;

const plainRef = (reference: string | undefined) => reference?.replace(/[$']/g, "").toLowerCase();

/** Where its values begin, and whether they run across. */
function beginningOf({ valuesRef }: DrawnSeries): string | undefined {
  const [, sheet = "", first, last = first] =
    /^(.*!)?([a-z]+\d+)(?::([a-z]+\d+))?$/.exec(plainRef(valuesRef) ?? "") ?? [];
  const rowOf = (cell = "") => cell.replace(/^[a-z]+/, "");
  return first && `${sheet}${first}${first !== last && rowOf(first) === rowOf(last) ? " across" : ""}`;
}

/** What a series is known by when a chart gets others, the surest first. */
const SERIES_MARKS: readonly ((series: DrawnSeries) => string | undefined)[] = [
  ({ valuesRef }) => plainRef(valuesRef),
  beginningOf,
  ({ name, valuesRef }) => (valuesRef ? undefined : name),
];

/** For each of the series that a chart gets: the place of that which goes on in it, and so keeps its looks. */
export function goingOn(before: readonly DrawnSeries[], after: readonly DrawnSeries[]): (number | undefined)[] {
  const found: (number | undefined)[] = after.map(() => undefined);
  for (const markOf of SERIES_MARKS)
    for (const [at, one] of after.entries()) {
      const mark = found[at] === undefined ? markOf(one) : undefined;
      const place = before.findIndex((other, index) => mark && !found.includes(index) && markOf(other) === mark);
      if (place >= 0) found[at] = place;
    }
  return found;
}

/** A series that is new in its place becomes one of the same kind, on the same axes, as this. */
export function likenessOf<Series>(before: readonly Series[], place: number): Series | undefined {
  return before[place] ?? before.at(-1);
}

const chartSummarySchema = z.strictObject({
  chartTypes: z.array(z.string()),
  barDirection: optionalText,
  title: z.string(),
  /** The cell that holds the title. */
  titleRef: optionalText,
  /** The title is the name of the only series, and follows it. */
  autoTitle: optionalFlag,
  series: z.array(chartSeriesSchema),
  /** What else it takes from cells than its title and its series, in the file's order. */
  furtherRefs: z.array(z.string()).optional(),
  legend: legendSchema.optional(),
  axisTitles: z.strictObject({ category: z.string().nullish(), value: z.string().nullish() }).optional(),
  ...chartLabelsSchema.shape,
  grouping: groupingSchema.optional(),
  gridlines: optionalFlag,
  valueAxis: axisBoundsSchema.optional(),
  categoryAxisFormat: optionalText,
  /** Rankings have their first category at the top of lying bars. */
  categoriesReversed: optionalFlag,
  gapWidthPct: optionalNumber,
  holeSizePct: optionalNumber,
  xAxis: chartAxisInfoSchema.optional(),
  yAxis: chartAxisInfoSchema.optional(),
  secondaryYAxis: chartAxisInfoSchema.optional(),
  scatterStyle: optionalText,
  radarStyle: optionalText,
  /** Percent of the usual size. */
  bubbleScale: optionalNumber,
  /** The figures stand below the plot, with or without the colours of their series. */
  dataTable: z.strictObject({ hasKeys: z.boolean() }).optional(),
  /** Joins what lines have at a category, as in charts of stock prices: the lowest to the highest, the first to the last. */
  ranges: z.strictObject({ hasLines: z.boolean(), hasBoxes: z.boolean() }).optional(),
  /** What stands for empty cells, instead of a gap. */
  blanks: z.enum(["zero", "span"]).optional(),
  /** Hidden rows and columns are drawn, too. */
  drawsHidden: optionalFlag,
  /** It belongs to a pivot table, whose totals it leaves out. */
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
  /** EMU. Absent for one that grows and shrinks with its cells. */
  ownSize: z.strictObject({ width: length, height: length }).optional(),
  chart: chartSummarySchema.optional(),
  chartPath: optionalText,
  mediaPath: optionalText,
  mediaType: optionalText,
  /** Only within the view, for a picture that is not saved yet. */
  mediaDataUrl: optionalText,
  /** Only within the view, for a copy that is not saved yet: the id of the file's shape or chart whose looks it takes. */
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
  /** The heads of an arrow, by the names of their forms. */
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
  /** Degrees, clockwise. */
  rotation: optionalNumber,
  frameWidth: length.optional(),
  frameHeight: length.optional(),
  /** It may be changed although its sheet is protected. */
  unlocked: optionalFlag,
  drawingPath: drawingPathSchema.optional(),
  drawingIndex: integer(0, MAX_DRAWING_INDEX).optional(),
});
export type VisualObject = z.infer<typeof visualObjectSchema>;
