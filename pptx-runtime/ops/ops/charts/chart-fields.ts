/** The forms of a chart's data and options, for a new chart and for a change to one. */
import { z } from "zod";
import type { NewChartKind } from "../../../file/index.ts";
import { LEGEND_POSITIONS, nullAsAbsent } from "../../fields.ts";

/** Years and other numbers are often sent as numbers instead of texts. */
const LABEL = z.union([z.string(), z.number().transform(String)]);

export const CATEGORIES = z.array(LABEL);

const ONE_SERIES = z.object({
  name: LABEL.optional(),
  values: z.array(z.number().nullish()),
  gaps: nullAsAbsent(z.array(z.number())),
});

/** The series of a chart. If the sender lists gaps, or sends null for them, zeros are real values. */
export const SERIES = z.array(
  ONE_SERIES.transform(({ gaps, values, ...series }) => {
    const missing = new Set(gaps);
    const hasExactZeros = gaps !== undefined || values.some((value) => value === null);
    return { ...series, values: values.map((value, at) => (missing.has(at) ? null : value)), hasExactZeros };
  }),
);
export const BAR_DIRECTION = z.enum(["bar", "col"]);

/** The colours of points. Null stands for the default colour. */
export const COLOR_LIST = z.array(nullAsAbsent(z.string()));
export const POINT_COLOR_LISTS = z.array(nullAsAbsent(COLOR_LIST));

/** A record by series or point index. "01" names the same one as "1". */
function indexed<T>(value: z.ZodType<T>) {
  return z
    .record(z.string().regex(/^\d+$/), value)
    .transform((record) => Object.fromEntries(Object.entries(record).map(([key, item]) => [Number(key), item])));
}

export const CHART_PATCH = z
  .object({
    // The kind isn't checked here. The chart writer refuses unknown ones with a list of the valid ones.
    kind: z.custom<NewChartKind>((kind) => typeof kind === "string"),
    barDir: BAR_DIRECTION,
    categories: CATEGORIES,
    series: SERIES,
    title: z.string(),
    colorScheme: COLOR_LIST,
    legendPos: z.enum(LEGEND_POSITIONS),
    dataLabels: z.boolean(),
    gridlines: z.boolean(),
    catAxisTitle: z.string(),
    valAxisTitle: z.string(),
    gapWidthPct: z.number(),
    switchRowCol: z.boolean(),
    pointColors: indexed(indexed(z.string().nullable())),
    labelColors: COLOR_LIST,
    textColor: z.string().nullable(),
    textFont: z.string().nullable(),
    textEaFont: z.string().nullable(),
  })
  .partial();

/** The fields that a change to a chart, and each series in it, may have. */
export const CHART_PATCH_KEYS = Object.keys(CHART_PATCH.shape);
export const SERIES_KEYS = Object.keys(ONE_SERIES.shape);

export type ChartPatch = z.output<typeof CHART_PATCH>;
