import { compact, isSameJson } from "../../../shared/index.ts";
import { type ChartSeries, type ChartSummary, continuedSeries } from "../../../shared/workbook/index.ts";
import type { ChartEdit } from "../journal/index.ts";
import { EDITABLE_KINDS, isRoundKind, kindOfChart } from "./chart-kind.ts";
import { paletteColor, pointColor } from "./palette.ts";

const MAX_CHARACTERS = 255;
const HEX = /^#[0-9a-f]{6}$/i;

const cut = (text: string) => text.slice(0, MAX_CHARACTERS);

/** The data of a series, cut to the lengths that files allow. */
export function dataOf(series: ChartSeries) {
  const { name, nameRef, values, valuesRef, numberFormat, categoryFormat, categoriesRef, furtherRefs, furtherValues } =
    series;
  return compact({
    name: cut(name),
    nameRef,
    values,
    valuesRef,
    numberFormat,
    categories: series.categories.map(cut),
    outerCategories: series.outerCategories?.map((level) => level.map(cut)),
    categoryFormat,
    categoriesRef,
    furtherRefs,
    furtherValues,
  });
}

const colorOf = ({ color }: ChartSeries) => (color && HEX.test(color) ? color : undefined);

function seriesEdit(
  before: readonly ChartSeries[],
  after: readonly ChartSeries[],
  palette: readonly string[],
  isRound: boolean,
): ChartEdit {
  if (before.length !== after.length) {
    const places = continuedSeries(before, after);
    const pointColors = after.flatMap(({ pointColors: points = [] }, at) => {
      const own = points.filter(({ color }) => places[at] === undefined && HEX.test(color));
      return own.length > 0 ? [[at, Object.fromEntries(own.map(({ index, color }) => [index, color]))] as const] : [];
    });
    return {
      seriesSet: after.map((one) => compact({ ...dataOf(one), color: colorOf(one) })),
      ...(pointColors.length > 0 && { pointColors: Object.fromEntries(pointColors) }),
    };
  }
  const edit: Required<Pick<ChartEdit, "series" | "seriesColors" | "pointColors">> = {
    series: [],
    seriesColors: {},
    pointColors: {},
  };
  for (const [index, one] of after.entries()) {
    const former = before[index] ?? one;
    // Values that come from cells aren't compared.
    const sourceOf = ({ valuesRef, ...data }: ReturnType<typeof dataOf>) =>
      valuesRef ? [valuesRef, data.categoriesRef, data.nameRef ?? data.name, data.furtherRefs] : data;
    const data = dataOf(one);
    if (!isSameJson(sourceOf(data), sourceOf(dataOf(former)))) edit.series.push({ index, ...data });
    // An edit can't remove a colour, so the automatic one is set explicitly.
    const color = colorOf(one) ?? paletteColor(palette, index);
    if (one.color !== former.color) edit.seriesColors[index] = color;
    const colors: Record<string, string> = {};
    for (const { index: point } of [...(former.pointColors ?? []), ...(one.pointColors ?? [])]) {
      const own = pointColor(one, point) ?? (isRound ? paletteColor(palette, point) : color);
      if (own !== pointColor(former, point) && HEX.test(own)) colors[point] = own;
    }
    if (Object.keys(colors).length > 0) edit.pointColors[index] = colors;
  }
  return Object.fromEntries(Object.entries(edit).filter(([, part]) => Object.keys(part).length > 0));
}

/** The edit that makes one chart look like the other, as far as possible. Undefined if they are already the same. */
export function chartDifference(
  before: ChartSummary,
  after: ChartSummary,
  palette: readonly string[],
): ChartEdit | undefined {
  /** Adds a property if it differs. `fallback` is the file's value for a missing one. */
  const changed = <Key extends keyof ChartSummary, Value>(key: Key, fallback: Value) =>
    isSameJson(before[key], after[key]) ? undefined : (after[key] ?? fallback);
  const kind = kindOfChart(after);
  const grouping = changed("grouping", "clustered");
  const dataLabels = changed("dataLabels", "none");
  const edit: ChartEdit = compact({
    chartType: kind === kindOfChart(before) ? undefined : EDITABLE_KINDS.find((one) => one === kind),
    title: before.title === after.title || (before.autoTitle && after.autoTitle) ? undefined : cut(after.title),
    titleRef: changed("titleRef", undefined),
    furtherRefs: changed("furtherRefs", undefined),
    legend: changed("legend", "none"),
    dataLabels: dataLabels === "category-value-percent" ? "category-percent" : dataLabels,
    dataLabelPosition: changed("dataLabelPosition", undefined),
    dataLabelFormat: changed("dataLabelFormat", ""),
    gridlines: changed("gridlines", true),
    gapWidthPct: changed("gapWidthPct", 150),
    holeSizePct: changed("holeSizePct", 50),
    grouping: grouping === "standard" ? "clustered" : grouping,
    axisTitles: isSameJson(before.axisTitles, after.axisTitles)
      ? undefined
      : { category: after.axisTitles?.category ?? null, value: after.axisTitles?.value ?? null },
    valueAxis: isSameJson(before.valueAxis, after.valueAxis)
      ? undefined
      : { min: after.valueAxis?.min ?? null, max: after.valueAxis?.max ?? null },
    ...seriesEdit(before.series, after.series, palette, isRoundKind(kind)),
  });
  return Object.keys(edit).length > 0 ? edit : undefined;
}
