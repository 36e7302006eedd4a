/** Changing what a chart shows without touching how it looks. */
import { ChartError, type ChartNumberEdit, type ChartTextEdit } from "../../charts/index.ts";
import type { ChartElement, ChartModel, OpenedPptx, SlideModel } from "../../model/index.ts";
import { type ChartEditPatch, chartData } from "./chart-options.ts";
import { editChartText } from "./chart-text.ts";

const VALUE_FIELDS: ReadonlySet<string> = new Set(["categories", "series", "title"]);

/**
 * Sets the numbers and names that differ, in the chart and in its workbook. False, with nothing changed, when the patch
 * asks for more than that, or when the chart keeps them where they can't be set.
 */
export function editChartValues(
  opened: OpenedPptx,
  slide: SlideModel,
  element: ChartElement,
  patch: ChartEditPatch,
): boolean {
  const changes = changedValues(element.chart, patch);
  if (!changes) return false;
  try {
    editChartText(opened, slide, element, changes.texts, changes.numbers);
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
  const { categories = current.categories, series = current.series, title = current.title } = patch;
  const fields = Object.keys(patch);
  const isReshaped =
    fields.length === 0 ||
    fields.some((field) => !VALUE_FIELDS.has(field)) ||
    categories.length !== current.categories.length ||
    series.length !== current.series.length ||
    series.some(({ values }) => values.length > categories.length);
  if (isReshaped) return undefined;

  const texts: ChartTextEdit[] = title === current.title ? [] : [{ field: "title", replace: title }];
  const numbers: ChartNumberEdit[] = [];
  for (const [position, { name = "", values }] of series.entries()) {
    const [before, seriesIndex] = [chart.series[position], chart.series[position]?.paletteIdx];
    if (!before || seriesIndex === undefined) return undefined;
    if (name !== (before.name ?? "")) texts.push({ field: "seriesName", seriesIndex, replace: name });
    for (let pointIndex = 0; pointIndex < categories.length; pointIndex++) {
      const [old, value] = [before.values[pointIndex] ?? null, values[pointIndex] ?? null];
      // In a grid of numbers a gap reads as 0, and comes back as that.
      if (value !== old && !(old === null && value === 0)) numbers.push({ seriesIndex, pointIndex, value });
    }
    // The series share their categories, and most often also the cells of them.
    for (const [pointIndex, replace] of position === 0 ? categories.entries() : []) {
      if (replace !== current.categories[pointIndex])
        texts.push({ field: "category", seriesIndex, pointIndex, replace });
    }
  }
  return { texts, numbers };
}
