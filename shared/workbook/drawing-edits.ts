/** Changes of charts, pictures and shapes in a save. */
import { z } from "zod";
import { MAX_FORMULA_TEXT } from "./edits.ts";
import { ADDABLE_SHAPE_TYPES, LINE_SHAPE_TYPES } from "./shape-types.ts";
import {
  FORMULA_MAX_ROW,
  filledList,
  filledText,
  hexColorSchema,
  integer,
  listUpTo,
  MAX_CELL_TEXT,
  nonEmpty,
  optionalFlag,
  textUpTo,
} from "./values.ts";
import {
  axisBoundsSchema,
  chartValueSchema,
  dataLabelPositionSchema,
  dataLabelsSchema,
  drawingAnchorSchema,
  drawingPathSchema,
  groupingSchema,
  legendSchema,
  MAX_DRAWING_INDEX,
} from "./visuals.ts";

/** The limit of the file format. Charts from files may be saved again with all their series. */
const MAX_SERIES = 255;
const MAX_POINTS = FORMULA_MAX_ROW + 1;
const EDITABLE_CHART_TYPES = ["column", "bar", "line", "area", "pie", "doughnut"] as const;

const byIndex = <Value extends z.ZodType>(value: Value) => z.record(z.string().regex(/^[0-9]{1,7}$/), value);
const caption = textUpTo(255);
const reference = textUpTo(MAX_FORMULA_TEXT).optional();
/** Further references, at the same positions as in the file's chart. */
const furtherRefs = listUpTo(MAX_POINTS, textUpTo(MAX_FORMULA_TEXT)).optional();
const explosion = integer(0, 400);
const explosions = { explosionPct: explosion.optional(), pointExplosions: byIndex(explosion).optional() };

const seriesData = z.strictObject({
  name: caption,
  /** The cell with the name of the series. */
  nameRef: reference,
  values: listUpTo(MAX_POINTS, chartValueSchema),
  valuesRef: reference,
  numberFormat: caption.optional(),
  categories: listUpTo(MAX_POINTS, caption).optional(),
  /** The outer levels of categories, the innermost first. */
  outerCategories: listUpTo(MAX_SERIES, listUpTo(MAX_POINTS, caption)).optional(),
  /** The number format of numeric categories, such as dates. */
  categoryFormat: caption.optional(),
  categoriesRef: reference,
  furtherRefs,
  furtherValues: listUpTo(MAX_POINTS, listUpTo(MAX_POINTS, chartValueSchema)).optional(),
});
const coloredSeries = seriesData.extend({ color: hexColorSchema.optional() });
const seriesRewrite = seriesData
  .partial()
  .extend({ index: integer(0, 255) })
  .refine(
    ({ name, values, categories }) => name !== undefined || values || categories,
    "A series edit needs a name or data.",
  );

const chartOptions = z
  .strictObject({
    legend: legendSchema,
    dataLabels: dataLabelsSchema,
    dataLabelPosition: dataLabelPositionSchema,
    dataLabelFormat: textUpTo(64),
    gridlines: z.boolean(),
    gapWidthPct: integer(0, 500),
    holeSizePct: integer(10, 90),
  })
  .partial();

const COLLECTIONS = new Set(["seriesColors", "pointColors", "pointExplosions", "seriesSet", "series"]);

function changesChart(edit: object): boolean {
  return Object.entries(edit).some(
    ([key, value]) =>
      key !== "chartPath" && value !== undefined && (!COLLECTIONS.has(key) || Object.keys(value).length > 0),
  );
}

const chartPathSchema = z.string().regex(/^xl\/charts\/[A-Za-z0-9._-]+\.xml$/);

export const workbookChartEditSchema = chartOptions
  .extend({
    title: caption,
    /** The current reference of a title that is taken from a cell. `title` has priority over it. */
    titleRef: reference,
    furtherRefs,
    chartType: z.enum(EDITABLE_CHART_TYPES),
    seriesColors: byIndex(hexColorSchema),
    axisTitles: z.strictObject({ category: caption.nullish(), value: caption.nullish() }),
    pointColors: byIndex(byIndex(hexColorSchema)),
    grouping: groupingSchema.exclude(["standard"]),
    valueAxis: z
      .strictObject({ min: z.number().nullish(), max: z.number().nullish() })
      .refine(({ min, max }) => min !== undefined || max !== undefined, "A value-axis edit needs min or max."),
    ...explosions,
    /** Replaces all series, and has priority over `series` and `seriesColors`. */
    seriesSet: filledList(MAX_SERIES, coloredSeries),
    series: listUpTo(MAX_SERIES, seriesRewrite),
  })
  .partial()
  .extend({ chartPath: chartPathSchema })
  .refine(changesChart, "A chart edit needs at least one property.");
export type WorkbookChartEdit = z.infer<typeof workbookChartEditSchema>;

export const workbookVisualEditSchema = z
  .strictObject({
    drawingPath: drawingPathSchema,
    drawingIndex: integer(0, MAX_DRAWING_INDEX),
    remove: z.literal(true).optional(),
    anchor: drawingAnchorSchema.optional(),
    frameSize: z.strictObject({ width: integer(1), height: integer(1) }).optional(),
    /** The changed properties. Missing ones stay as they are in the file. */
    shape: z
      .strictObject({ text: textUpTo(MAX_CELL_TEXT), fillColor: hexColorSchema })
      .partial()
      .optional(),
  })
  .refine(({ remove, anchor, shape }) => remove || anchor || shape, "A visual edit needs a removal or a new anchor.");
export type WorkbookVisualEdit = z.infer<typeof workbookVisualEditSchema>;

/** A copy of a chart in the file, with the changes of `edit`. */
const copiedChart = z.strictObject({ chartPath: chartPathSchema, edit: workbookChartEditSchema.optional() });

const newChart = chartOptions.extend({
  chartType: z.enum([...EDITABLE_CHART_TYPES, "scatter", "radar", "combo"]),
  title: caption,
  autoTitle: z.boolean().optional(),
  series: filledList(
    MAX_SERIES,
    coloredSeries.extend({
      categories: listUpTo(MAX_POINTS, caption),
      pointColors: byIndex(hexColorSchema).optional(),
      ...explosions,
    }),
  ),
  axisTitles: z.strictObject({ category: caption, value: caption }).partial().optional(),
  grouping: groupingSchema.optional(),
  valueAxis: axisBoundsSchema.optional(),
  blanks: z.enum(["zero", "span"]).optional(),
  drawsHidden: optionalFlag,
  /** The line of a combination chart has a secondary value axis. */
  secondaryAxis: optionalFlag,
  copyOf: copiedChart.optional(),
});

const newShape = z.strictObject({
  shapeType: z.enum([...ADDABLE_SHAPE_TYPES, ...LINE_SHAPE_TYPES]),
  fillColor: hexColorSchema.optional(),
  text: textUpTo(MAX_CELL_TEXT).optional(),
  isTextBox: optionalFlag,
  /** The shape is a copy of this one in the file, except for the given properties. */
  copyOf: z.strictObject({ drawingPath: drawingPathSchema, drawingIndex: integer(0, MAX_DRAWING_INDEX) }).optional(),
});
const newImage = z.strictObject({
  mediaType: z.enum(["image/png", "image/jpeg", "image/gif"]),
  base64: filledText(28_000_000),
});

export const workbookVisualAddSchema = z
  .strictObject({
    sheetId: nonEmpty,
    anchor: drawingAnchorSchema,
    chart: newChart.optional(),
    shape: newShape.optional(),
    image: newImage.optional(),
  })
  .refine(
    ({ chart, shape, image }) => [chart, shape, image].filter(Boolean).length === 1,
    "A visual addition carries exactly one of chart, shape, or image.",
  );
export type WorkbookVisualAdd = z.infer<typeof workbookVisualAddSchema>;
