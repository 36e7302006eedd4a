import {
  type ChartLabels,
  type ChartSeries,
  type ChartSummary,
  continuedSeries,
  modelForNewSeries,
} from "../../../shared/workbook/index.ts";
import { type ChartEdit, rewrittenSeries } from "../journal/index.ts";
import { plotsOfKind, withAutoTitle } from "./chart-visual.ts";

/** Replaces the series of a chart as a save does. Those that remain keep their formats. */
function replacedSeries(before: readonly ChartSeries[], wanted: NonNullable<ChartEdit["seriesSet"]>): ChartSeries[] {
  const places = continuedSeries(before, wanted);
  return wanted.map((one, at) => {
    const { nameRef, valuesRef, categoriesRef, categoryFormat, outerCategories, ...looks } =
      before[places[at] ?? -1] ?? {};
    const { plot, onSecondaryAxis } = modelForNewSeries(before, at) ?? {};
    return { plot, onSecondaryAxis, ...looks, categories: [], ...one };
  });
}

/** The data labels after an edit, which applies to all series. */
function editedLabels(labels: ChartLabels, edit: ChartEdit): ChartLabels | undefined {
  const { dataLabels, dataLabelPosition, dataLabelFormat } = edit;
  if (dataLabels) return undefined;
  return {
    ...labels,
    ...(dataLabelPosition && { dataLabelPosition }),
    ...(dataLabelFormat !== undefined && { dataLabelFormat }),
  };
}

function editedSeries(series: readonly ChartSeries[], edit: ChartEdit): ChartSeries[] {
  const { seriesSet, seriesColors, series: edits, pointColors, explosionPct, pointExplosions } = edit;
  const all = seriesSet ? replacedSeries(series, seriesSet) : series;
  return all.map((one, at) => {
    const { index: _, ...data } = edits?.find(({ index }) => index === at) ?? { index: at };
    const color = seriesColors?.[at];
    const colors = Object.entries(pointColors?.[at] ?? {}).map(([index, own]) => ({
      index: Number(index),
      color: own,
    }));
    const changed = new Set(colors.map(({ index }) => index));
    const explosions = Object.entries(pointExplosions ?? {}).map(([index, pct]) => ({ index: Number(index), pct }));
    return {
      ...rewrittenSeries(one, data),
      ...(one.labels && { labels: editedLabels(one.labels, edit) }),
      ...(color && { color }),
      ...(colors.length > 0 && {
        pointColors: [...(one.pointColors ?? []).filter(({ index }) => !changed.has(index)), ...colors],
      }),
      ...(explosionPct !== undefined && { explosionPct }),
      ...(explosions.length > 0 && { pointExplosions: explosions }),
    };
  });
}

function editedBounds({ valueAxis }: ChartSummary, edit: ChartEdit["valueAxis"]): Pick<ChartSummary, "valueAxis"> {
  if (!edit) return {};
  const { min, max } = { ...valueAxis, ...edit };
  // Null removes a bound.
  return { valueAxis: { ...(min != null && { min }), ...(max != null && { max }) } };
}

/** The chart after the edit. */
export function editedChart(chart: ChartSummary, edit: ChartEdit): ChartSummary {
  const { title, legend, dataLabels, dataLabelPosition, dataLabelFormat, gridlines, gapWidthPct, holeSizePct } = edit;
  const { grouping, axisTitles, chartType, titleRef, furtherRefs } = edit;
  const { chartTypes, barDirection, ...kept } = chart;
  return withAutoTitle({
    ...kept,
    // After a change of type, all series use the primary axis.
    ...(chartType
      ? { ...plotsOfKind(chartType), secondaryYAxis: undefined }
      : { chartTypes, ...(barDirection && { barDirection }) }),
    ...(titleRef && { titleRef }),
    ...(furtherRefs && { furtherRefs }),
    ...(title !== undefined && { title, titleRef: undefined, autoTitle: false }),
    ...(legend && { legend }),
    ...(dataLabels && { dataLabels }),
    ...(dataLabelPosition && { dataLabelPosition }),
    ...(dataLabelFormat !== undefined && { dataLabelFormat }),
    ...(gridlines !== undefined && { gridlines }),
    ...(gapWidthPct !== undefined && { gapWidthPct }),
    ...(holeSizePct !== undefined && { holeSizePct }),
    ...(grouping && { grouping }),
    ...(axisTitles && { axisTitles: { ...chart.axisTitles, ...axisTitles } }),
    ...editedBounds(chart, edit.valueAxis),
    series: editedSeries(chart.series, edit),
  });
}
