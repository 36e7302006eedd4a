/** What the charts of the file show since their cells changed. The file's own copies are renewed by whoever opens it next. */
import type { ChartSeries, VisualObject } from "../../../shared/workbook/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

export type SeriesData = Partial<Pick<ChartSeries, "name" | "values" | "categories">>;

/** By the path of the chart's part, which stays the same when the workbook is saved. */
const live = new WeakMap<LazyWorkbook, Map<string, ReadonlyMap<number, SeriesData>>>();

/** By the series' place in the chart. */
export function setLiveSeries(lazy: LazyWorkbook, chartPath: string, series: ReadonlyMap<number, SeriesData>): void {
  const charts = live.get(lazy) ?? new Map<string, ReadonlyMap<number, SeriesData>>();
  const known = charts.get(chartPath);
  const renewed = Array.from(series, ([at, data]) => [at, { ...known?.get(at), ...data }] as const);
  charts.set(chartPath, new Map([...(known ?? []), ...renewed]));
  live.set(lazy, charts);
}

/** Its series are to be drawn from other cells. */
export function forgetLiveSeries(lazy: LazyWorkbook, chartPath: string): void {
  live.get(lazy)?.delete(chartPath);
}

export function withSeriesData(visual: VisualObject, data: ReadonlyMap<number, SeriesData> | undefined): VisualObject {
  if (!visual.chart || !data) return visual;
  const series = visual.chart.series.map((one, at) => ({ ...one, ...data.get(at) }));
  return { ...visual, chart: { ...visual.chart, series } };
}

export function withLiveSeries(lazy: LazyWorkbook, visual: VisualObject): VisualObject {
  return visual.chartPath === undefined ? visual : withSeriesData(visual, live.get(lazy)?.get(visual.chartPath));
}
