/** Creates charts, whose colours match the slide unless the op specifies them. */
import { compact, isOneOf } from "../../../../shared/index.ts";
import {
  addChart,
  NEW_CHART_KINDS,
  type NewChartKind,
  type NewChartSpec,
  type OpenedPptx,
} from "../../../file/index.ts";
import { emuRect, isFiniteNumber, optionalText, readField } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { resolveSlide } from "../../targets.ts";
import { BAR_DIRECTION, CATEGORIES, COLOR_LIST, POINT_COLOR_LISTS, SERIES } from "./chart-fields.ts";
import { labelPlaces } from "./line-labels.ts";
import { chartMarksFor } from "./marks.ts";
import { numberFormatsFor } from "./number-formats.ts";
import { chartTextColorFor, validateChartText } from "./text-options.ts";
import { chartTextSizeFor } from "./text-size.ts";

export const addChartOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate: (op, ctx) => ({ index: resolveSlide(ctx, op).index, spec: readChart(op) }),
  apply({ index, spec }, { opened }, op) {
    const added = addChart(opened, index, fittedToSlide(spec, opened, index));
    // A chart without any values can't be read as a chart, and so could never be edited.
    if (added?.slide.elements.at(-1)?.type !== "chart") throw refusal(op, "the chart could not be inserted");
    return { created: [added.elementId] };
  },
});

function fittedToSlide(spec: NewChartSpec, opened: OpenedPptx, index: number): NewChartSpec {
  const textColor = chartTextColorFor(opened, index, spec.textColor);
  return compact({
    ...chartMarksFor(opened, index, spec),
    ...spec,
    ...numberFormatsFor(opened, spec),
    ...labelPlaces(spec),
    textSize: spec.textSize ?? chartTextSizeFor(spec.offset),
    textColor,
  });
}

function readChart(op: OpRecord): NewChartSpec {
  const offset = emuRect(op, "offset");
  const kind = readKind(op);
  if (!Array.isArray(op.categories) || !Array.isArray(op.series)) throw needs(op, '"categories" and "series" arrays');
  const colors = readColors(op);
  const { dataLabels = true, gridlines, gapWidthPct, fontSize } = op;
  if (typeof dataLabels !== "boolean")
    throw new GuidedError('op "addChart" dataLabels is a boolean: true writes c:dLbls, false omits it.');
  validateChartText(op, 'op "addChart"');
  return compact({
    kind,
    offset,
    categories: readField(op, "categories", CATEGORIES),
    series: readField(op, "series", SERIES),
    barDir: op.barDir ? readField(op, "barDir", BAR_DIRECTION) : undefined,
    title: optionalText(op.title),
    dataLabels,
    gridlines: typeof gridlines === "boolean" ? gridlines : undefined,
    legendPos: optionalText(op.legendPos),
    gapWidthPct: isFiniteNumber(gapWidthPct) ? gapWidthPct : undefined,
    textSize: isFiniteNumber(fontSize) && fontSize > 0 ? fontSize : undefined,
    ...colors,
    textColor: optionalText(op.textColor),
    textFont: optionalText(op.textFont)?.trim(),
    textEaFont: optionalText(op.textEaFont)?.trim(),
  });
}

function readKind(op: OpRecord): NewChartKind {
  const { kind } = op;
  if (typeof kind !== "string") throw needs(op, '"kind"');
  if (isOneOf(kind, NEW_CHART_KINDS)) return kind;
  throw new GuidedError(`op "addChart" kind "${kind}" is not supported; use one of: ${NEW_CHART_KINDS.join(" | ")}.`);
}

function readColors(op: OpRecord): Pick<NewChartSpec, "seriesColors" | "pointColors"> {
  const series = COLOR_LIST.optional().safeParse(op.seriesColors);
  if (!series.success)
    throw new GuidedError('op "addChart" seriesColors is flat, one colour per series: ["#C00000","#7F7F7F"].');
  const points = POINT_COLOR_LISTS.optional().safeParse(op.pointColors);
  if (!points.success)
    throw new GuidedError(
      'op "addChart" pointColors is nested per series, then per point: [["#C00000","#7F7F7F"]] for one series.',
    );
  return { seriesColors: series.data, pointColors: points.data };
}
