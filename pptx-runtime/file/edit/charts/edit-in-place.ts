/** Changes a chart in place, so that everything else in it is kept. */
import { compact, mapValues } from "../../../../shared/index.ts";
import {
  ChartError,
  type ChartLooks,
  type ChartNumberEdit,
  type ChartReshape,
  type ChartTextEdit,
  planChartReshape,
  withChartLooks,
} from "../../charts/index.ts";
import type { ChartElement, ChartModel, OpenedPptx, SlideModel } from "../../model/index.ts";
import { type ChartEditPatch, type ChartSeriesEdit, chartData } from "./chart-options.ts";
import { editChartPart, editChartText } from "./chart-text.ts";

const VALUE_FIELDS: ReadonlySet<string> = new Set(["categories", "series", "title"]);
/** The format fields that can be changed in place. For others, such as the kind of chart, it has to be written anew. */
const LOOKS: Readonly<Record<keyof ChartLooks, true>> = {
  title: true,
  catAxisTitle: true,
  valAxisTitle: true,
  legendPos: true,
  dataLabels: true,
  gridlines: true,
  gapWidthPct: true,
  colorScheme: true,
  pointColors: true,
  labelColors: true,
  labelsBelow: true,
  labelsAtFoot: true,
  textColor: true,
  textFont: true,
  textEaFont: true,
};

/**
 * Changes numbers, names, categories, series and formats in the chart and in its workbook. Returns false, without
 * changing anything, for another kind of chart, or if the chart's data can't be edited. The element's model is outdated
 * afterwards, so the slide has to be read again.
 */
export function editChartInPlace(
  opened: OpenedPptx,
  slide: SlideModel,
  element: ChartElement,
  patch: ChartEditPatch,
): boolean {
  if (Object.keys(patch).length === 0) return false;
  const { categories, series, textColor, textFont, textEaFont, ...others } = patch;
  const letters = { textColor, textFont, textEaFont };
  const looks = { ...others, ...compact(mapValues(letters, (value) => value ?? undefined)) };
  const values = changedValues(element.chart, patch);
  const shape = categories || series ? changedShape(element.chart, patch) : undefined;
  const hasOnlyLooks = !Object.values(letters).includes(null) && Object.keys(looks).every((field) => field in LOOKS);
  const ways = [
    values && (() => editChartText(opened, slide, element, values.texts, values.numbers)),
    hasOnlyLooks &&
      (() =>
        editChartPart(opened, slide, element, (archive, path) => {
          const data = shape && planChartReshape(archive, path, shape);
          const chartXml = data?.chartXml ?? archive.readText(path) ?? "";
          const hasLooks = Object.keys(looks).length > 0;
          return { warnings: [], ...data, chartXml: hasLooks ? withChartLooks(chartXml, looks) : chartXml };
        })),
  ];
  return ways.some((change) => change && succeeds(change));
}

function succeeds(change: () => unknown): boolean {
  try {
    change();
    return true;
  } catch (error) {
    if (error instanceof ChartError) return false;
    throw error;
  }
}

function changedValues(
  chart: ChartModel,
  patch: ChartEditPatch,
): { readonly texts: ChartTextEdit[]; readonly numbers: ChartNumberEdit[] } | undefined {
  const current = chartData(chart);
  const { categories = current.categories, title = current.title } = patch;
  const series: readonly ChartSeriesEdit[] = patch.series ?? current.series;
  const fields = Object.keys(patch);
  const isReshaped =
    fields.some((field) => !VALUE_FIELDS.has(field)) ||
    // An empty title removes the whole title.
    patch.title === "" ||
    categories.length !== current.categories.length ||
    series.length !== current.series.length ||
    series.some(({ values }) => values.length > categories.length);
  if (isReshaped) return undefined;

  const texts: ChartTextEdit[] = title === current.title ? [] : [{ field: "title", replace: title }];
  const numbers: ChartNumberEdit[] = [];
  for (const [position, { name = "", values, hasExactZeros }] of series.entries()) {
    const [before, seriesIndex] = [chart.series[position], chart.series[position]?.paletteIdx];
    if (!before || seriesIndex === undefined) return undefined;
    if (name !== (before.name ?? "")) texts.push({ field: "seriesName", seriesIndex, replace: name });
    for (let pointIndex = 0; pointIndex < categories.length; pointIndex++) {
      const [old, value] = [before.values[pointIndex] ?? null, values[pointIndex] ?? null];
      if (!isKept(old, value, hasExactZeros)) numbers.push({ seriesIndex, pointIndex, value });
    }
    // All series have the same categories, and usually also refer to the same cells for them.
    for (const [pointIndex, replace] of position === 0 ? categories.entries() : []) {
      if (replace !== current.categories[pointIndex])
        texts.push({ field: "category", seriesIndex, pointIndex, replace });
    }
  }
  return { texts, numbers };
}

/** Tells whether a value is unchanged. The data grid shows a gap as 0, and returns it like that. */
function isKept(old: number | null, value: number | null, hasExactZeros = false): boolean {
  return value === old || (!hasExactZeros && old === null && value === 0);
}

function changedShape(chart: ChartModel, patch: ChartEditPatch): ChartReshape {
  const current = chartData(chart);
  const { categories = current.categories } = patch;
  const series: readonly ChartSeriesEdit[] = patch.series ?? current.series;
  const oldCategories = matched(current.categories, categories);
  const oldSeries = matched(
    current.series.map(({ name }) => name),
    series.map(({ name = "" }) => name),
  );
  return {
    categories: categories.map((text, at) => line(oldCategories[at], text, current.categories)),
    series: series.map(({ name = "", values, hasExactZeros }, at) => {
      const from = oldSeries[at];
      const before = from === undefined ? undefined : chart.series[from];
      return {
        ...line(
          from,
          name,
          current.series.map((one) => one.name),
        ),
        ...(before && { from: before.paletteIdx ?? from }),
        values: categories.map((_, point) => {
          const oldPoint = oldCategories[point];
          const value = values[point] ?? null;
          if (!before || oldPoint === undefined) return value;
          return isKept(before.values[oldPoint] ?? null, value, hasExactZeros) ? undefined : value;
        }),
      };
    }),
  };
}

function line(from: number | undefined, text: string, old: readonly string[]): { from?: number; text?: string } {
  if (from === undefined) return { text };
  return old[from] === text ? { from } : { from, text };
}

/**
 * The position of the old name that each new one continues. Common names at the beginning and the end are unchanged.
 */
function matched(old: readonly string[], names: readonly string[]): (number | undefined)[] {
  const shorter = Math.min(old.length, names.length);
  let [start, end] = [0, 0];
  while (start < shorter && old[start] === names[start]) start++;
  while (end < shorter - start && old.at(-1 - end) === names.at(-1 - end)) end++;
  return names.map((_, at) => {
    if (at >= names.length - end) return old.length - names.length + at;
    return at < old.length - end ? at : undefined;
  });
}
