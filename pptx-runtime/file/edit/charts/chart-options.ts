/** Merges a chart's model with its changes. The result is the description from which its part is written anew. */
import { compact, sumOf, unlessEmpty } from "../../../../shared/index.ts";
import {
  type NewChartContent,
  type NewChartKind,
  type NewChartSeries,
  PIE_KINDS,
  writtenKind,
} from "../../charts/index.ts";
import type { ChartAxisModel, ChartKind, ChartModel, ChartTextLook } from "../../model/index.ts";
import { AXIS_TEXTS, CHART_TEXTS, lookFields, lookIn } from "../../model/portable.ts";

export interface ChartSeriesData {
  readonly name: string;
  readonly values: readonly number[];
  /** The positions without a value. Undefined if all have one. */
  readonly gaps?: readonly number[];
}

export interface ChartSeriesEdit extends NewChartSeries {
  /** Whether zeros are real values. Otherwise, a zero can stand for a gap in the chart, which then stays a gap. */
  readonly hasExactZeros?: boolean;
}

type PointColors = (string | undefined)[];

/** A chart's data as displayed in a grid: a missing name is empty, and a missing value is 0. */
export interface ChartElementData {
  kind: ChartKind;
  title: string;
  categories: string[];
  series: ChartSeriesData[];
  seriesColors: (string | undefined)[];
  /** The colours of points by series. */
  pointColors: (PointColors | undefined)[];
  /** The number formats of the cells behind each series, except for the general one. */
  numberFormats: (string | undefined)[];
}

/** The changes to a chart. Missing fields stay as they are, and null removes one. */
export interface ChartEditPatch {
  readonly kind?: NewChartKind;
  readonly barDir?: "bar" | "col";
  readonly categories?: readonly string[];
  readonly series?: readonly ChartSeriesEdit[];
  /** The title. An empty one removes it. */
  readonly title?: string;
  /** A colour for each series, or for each point of a pie. Undefined ones get the default. */
  readonly colorScheme?: readonly (string | undefined)[];
  readonly legendPos?: "b" | "t" | "r" | "l" | "none";
  readonly dataLabels?: boolean;
  readonly labelsBelow?: readonly (readonly number[] | undefined)[];
  readonly labelsAtFoot?: boolean;
  readonly labelsOnColumns?: boolean;
  readonly gridlines?: boolean;
  readonly catAxisTitle?: string;
  readonly valAxisTitle?: string;
  readonly gapWidthPct?: number;
  /** Exchanges series and categories. */
  readonly switchRowCol?: boolean;
  /** The colours of points, by series index and point index. */
  readonly pointColors?: Readonly<Record<number, Readonly<Record<number, string | null>>>>;
  /** The colours of labels by series, or by point of a pie. A chart that is written anew chooses them itself. */
  readonly labelColors?: readonly (string | undefined)[];
  readonly textColor?: string | null;
  /** The text font. It also replaces the East Asian font, unless the patch names one. */
  readonly textFont?: string | null;
  readonly textEaFont?: string | null;
}

interface Grid {
  readonly categories: readonly string[];
  readonly series: readonly NewChartSeries[];
  readonly pointColors: readonly (PointColors | undefined)[];
}

export function chartData(chart: ChartModel): ChartElementData {
  const { kind, title = "", series } = chart;
  return {
    kind,
    title,
    categories: [...(kind === "scatter" ? currentCategories(chart) : chart.categories)],
    series: series.map(({ name = "", values }) => {
      const gaps = Array.from(values.keys()).filter((at) => values[at] === undefined);
      return { name, values: Array.from(values, (value) => value ?? 0), ...(gaps.length > 0 && { gaps }) };
    }),
    seriesColors: series.map(({ color }) => color),
    pointColors: series.map(({ pointColors }) => pointColors && [...pointColors]),
    numberFormats: series.map(({ numFmt }) => numFmt),
  };
}

/** Merges the changes. Undefined for a kind of chart that can't be written. */
export function mergeChartOptions(before: ChartModel, patch: ChartEditPatch): NewChartContent | undefined {
  const currentKind = writtenKind(before);
  const kind = patch.kind ?? currentKind;
  if (!kind) return undefined;
  const chart = isPie(currentKind) && !isPie(kind) ? withSharesAsPercentages(before, patch) : before;
  const data = chartData(chart);
  const grid = mergedGrid(data, chart, patch);
  const pointColors = mergedPointColors(
    keepsPointColors(chart, kind, patch) ? grid : { ...grid, pointColors: [] },
    kind,
    patch,
  );
  const ownColors = isPie(currentKind) && !isPie(kind) ? colorsOfSlices(data) : data.seriesColors;
  const seriesColors =
    patch.colorScheme ?? (ownColors.some(Boolean) ? besideAutomatic(ownColors, chart, grid.series.length) : []);
  const staysHorizontal =
    !patch.kind && chart.kind === "bar" && chart.barDir === "bar" && currentKind !== "comboBarLine";
  const barDir = patch.barDir ?? (staysHorizontal ? "bar" : undefined);
  return compact<NewChartContent>({
    kind,
    barDir,
    categories: grid.categories,
    series: grid.series,
    seriesColors: seriesColors.length > 0 ? seriesColors : undefined,
    pointColors: pointColors.some((colors) => colors?.some(Boolean)) ? pointColors : undefined,
    ...mergedLabelling(chart, kind, patch),
    ...mergedTextStyle(chart, patch),
    ...keptLooks({ ...chart, ...keptAxes(chart, kind, barDir) }, kind, patch),
  });
}

/**
 * The colours of the series. Those that name none get theirs from the chart's theme, and so do added ones, if possible a
 * colour that no other series has.
 */
function besideAutomatic(
  own: readonly (string | undefined)[],
  { series, themePalette = [] }: ChartModel,
  count: number,
) {
  const colors = own.map(
    (color, index) => color ?? themePalette[(series[index]?.paletteIdx ?? index) % themePalette.length],
  );
  const unused = themePalette.filter((color) => !colors.includes(color));
  const added = Array.from({ length: Math.max(0, count - own.length) }, (_, index) => unused[index % unused.length]);
  return [...colors, ...added];
}

const STACKED_KINDS: readonly string[] = ["barStacked", "barPercentStacked"];

/** The maximum rounding error of a sum of shares. */
const ROUNDED = 0.02;

const isPie = (kind: NewChartKind | undefined) => kind !== undefined && PIE_KINDS.includes(kind);

/**
 * Gives the cells behind a pie the format of its labels, if they hold shares of 1 or of 100. The labels wrote these as
 * percentages, and bars show the cells themselves.
 */
function withSharesAsPercentages(chart: ChartModel, patch: ChartEditPatch): ChartModel {
  const format = sharedLabelFormat(chart) ?? (showsShares(chart) ? "0%" : "");
  if (!format.includes("%")) return chart;
  const formatFor = (values: NewChartSeries["values"]) => {
    const total = sumOf(values.map((value) => value ?? 0));
    if (Math.abs(total - 1) < ROUNDED) return format;
    // Without the quotation marks, the format would multiply the numbers by 100.
    return showsShares(chart) && Math.abs(total / 100 - 1) < ROUNDED ? format.replace("%", '"%"') : undefined;
  };
  const series = chart.series.map((one, index) =>
    compact({ ...one, numFmt: one.numFmt ?? formatFor(patch.series?.[index]?.values ?? one.values) }),
  );
  return { ...chart, series };
}

/**
 * Whether the colours of single points are kept in another kind of chart. Lines and areas have a single colour. The
 * rings of a doughnut chart have the same colours, so they couldn't be told apart in other charts.
 */
function keepsPointColors(chart: ChartModel, kind: NewChartKind, patch: ChartEditPatch): boolean {
  const before = writtenKind(chart);
  if (kind === before || isPie(kind)) return true;
  return kind.startsWith("bar") && (!isPie(before) || (chart.series.length === 1 && !patch.colorScheme));
}

/**
 * The colours of the series if a pie becomes another kind of chart. They are those of the slices, so that the legend
 * shows colours of the chart.
 */
function colorsOfSlices({ seriesColors, pointColors }: ChartElementData): (string | undefined)[] {
  return seriesColors.map((color, index) => pointColors[0]?.[index] ?? color);
}

/**
 * The categories for writing. They are the X values of a scatter chart, and a value without a category wouldn't be
 * written.
 */
function currentCategories({ categories, series }: ChartModel): readonly string[] {
  const xValues = series[0]?.xValues;
  if (xValues ? categories.some(Boolean) : categories.length > 0) return categories;
  const length = Math.max(...series.map(({ values }) => values.length));
  return Array.from({ length }, (_, index) => String(xValues?.[index] ?? index + 1));
}

/** Merges the data. A gap in the chart's own values stays a gap. Written as 0, it would be displayed as a value. */
function mergedGrid(data: ChartElementData, chart: ChartModel, patch: ChartEditPatch): Grid {
  const categories = patch.categories ?? currentCategories(chart);
  const formats = chart.series.map(({ numFmt }) => numFmt);
  const formatOf = (index: number) => (index < formats.length ? formats[index] : sharedBy(formats));
  const series = (patch.series ?? chart.series).map(
    ({ name = "", values }, index): NewChartSeries => compact({ name, values, numFmt: formatOf(index) }),
  );
  if (!patch.switchRowCol) return { categories, series, pointColors: data.pointColors };
  return {
    categories: series.map(({ name = "" }) => name),
    series: categories.map((name, index) =>
      compact({ name, values: series.map(({ values }) => values[index]), numFmt: sharedBy(formats) }),
    ),
    pointColors: categories.map((_, index) => {
      const colors = series.map((_, seriesIndex) => data.pointColors[seriesIndex]?.[index]);
      return colors.some(Boolean) ? colors : undefined;
    }),
  };
}

function mergedPointColors(
  { categories, series, pointColors }: Grid,
  kind: NewChartKind,
  { colorScheme, pointColors: changes }: ChartEditPatch,
): (PointColors | undefined)[] {
  return series.map(({ values }, seriesIndex) => {
    const points = values.slice(0, categories.length);
    const base =
      colorScheme && PIE_KINDS.includes(kind)
        ? points.map((_, index) => colorScheme[index % colorScheme.length])
        : pointColors[seriesIndex];
    const changed = changes?.[seriesIndex];
    if (!changed) return base;
    return categories.map((_, index) => (changed[index] === null ? undefined : (changed[index] ?? base?.[index])));
  });
}

function mergedLabelling(chart: ChartModel, kind: NewChartKind, patch: ChartEditPatch): Partial<NewChartContent> {
  const labelsShowShares = isPie(kind) && showsShares(chart);
  return {
    title: patch.title ?? chart.titleLines?.join(" ") ?? chart.title,
    legendPos: patch.legendPos ?? keptLegend(chart, kind),
    dataLabels: patch.dataLabels ?? Boolean(chart.dataLabels),
    dataLabelFmt: showsShares(chart) && !labelsShowShares ? undefined : sharedLabelFormat(chart),
    labelsShowShares,
    labelsBelow: patch.labelsBelow,
    labelsAtFoot: patch.labelsAtFoot,
    labelsOnColumns: patch.labelsOnColumns,
    gridlines: patch.gridlines ?? Boolean(chart.valAxis?.gridColor),
    catAxisTitle: (patch.catAxisTitle ?? chart.catAxis?.title) || undefined,
    valAxisTitle: (patch.valAxisTitle ?? chart.valAxis?.title) || undefined,
    gapWidthPct: patch.gapWidthPct ?? chart.gapWidthPct,
  };
}

/**
 * The side of the legend. A pie needs one if its slices were named by an axis or by labels, which it doesn't have any
 * more. The legend of a single pie named its slices, which an axis does now: it would only have a single colour.
 */
function keptLegend(chart: ChartModel, kind: NewChartKind): string {
  const wasPie = isPie(writtenKind(chart));
  if (wasPie && !isPie(kind) && chart.series.length === 1) return "none";
  if (chart.legendPos) return chart.legendPos === "tr" ? "r" : chart.legendPos;
  const hadNames = !wasPie || labelLooks(chart).some(({ cat }) => cat);
  return isPie(kind) && hadNames ? "b" : "none";
}

function labelLooks({ series }: ChartModel) {
  return series.flatMap(({ dataLabels, labelLook }) => (dataLabels && labelLook ? [labelLook] : []));
}

/** Whether labels show percentages of a pie. Their format can't be used for values. */
function showsShares(chart: ChartModel): boolean {
  return labelLooks(chart).some(({ pct, val }) => pct && !val);
}

/** The number format that all labels share. Without it, a label "80" would become "79.62639010371107". */
function sharedLabelFormat(chart: ChartModel): string | undefined {
  return sharedBy(labelLooks(chart).map(({ fmt }) => fmt));
}

function sharedBy<Item>([first, ...others]: readonly Item[]): Item | undefined {
  return others.every((other) => other === first) ? first : undefined;
}

/** The looks of the axes and of single texts. Texts that the chart didn't have look like those that it had. */
function keptLooks(chart: ChartModel, kind: NewChartKind, patch: ChartEditPatch): Partial<NewChartContent> {
  const isRecolored = patch.textColor !== undefined;
  const hasNewFont = patch.textFont !== undefined || patch.textEaFont !== undefined;
  const restyled = (look: ChartTextLook): ChartTextLook =>
    compact({
      ...look,
      ...(isRecolored && { color: undefined }),
      ...(hasNewFont && { font: undefined, eaFont: undefined }),
    });
  const [legend, labels] = [lookIn(CHART_TEXTS.legend, chart), lookIn(CHART_TEXTS.dataLabels, chart)];
  const onAxis = lookIn(AXIS_TEXTS.labels, chart.catAxis ?? chart.valAxis);
  const usual: ChartTextLook = unlessEmpty(onAxis) ?? unlessEmpty(legend) ?? compact({ sizePt: labels.sizePt });
  const newTitle = compact({ color: usual.color });
  const axis = (before: ChartAxisModel | undefined, isNew = !before): ChartAxisModel => ({
    ...before,
    ...lookFields(AXIS_TEXTS.labels, restyled(isNew ? usual : lookIn(AXIS_TEXTS.labels, before ?? {}))),
    ...lookFields(AXIS_TEXTS.title, restyled(before?.title ? lookIn(AXIS_TEXTS.title, before) : newTitle)),
  });
  // Labels on dark marks can be white, which wouldn't be readable elsewhere.
  const before = writtenKind(chart);
  const stayOnMarks = [PIE_KINDS, STACKED_KINDS].some((kinds) => kinds.includes(kind) && kinds.includes(before ?? ""));
  return {
    titleLook: restyled(chart.title ? lookIn(CHART_TEXTS.title, chart) : newTitle),
    legendLook: restyled(chart.legendPos ? legend : usual),
    labelLook: restyled({ ...usual, ...(stayOnMarks ? labels : compact({ sizePt: labels.sizePt })) }),
    catAxis: axis(chart.catAxis),
    valAxis: axis(chart.valAxis, !chart.valAxis || isPie(before)),
    valAxis2: chart.valAxis2 && axis(chart.valAxis2),
  };
}

const hasBars = (kind = "") => /^(?:bar|combo)/.test(kind);

/** The axes without the settings that only fit the old kind of chart. */
function keptAxes(
  chart: ChartModel,
  kind: NewChartKind,
  barDir: "bar" | "col" | undefined,
): Pick<ChartModel, "catAxis" | "valAxis" | "valAxis2"> {
  const before = writtenKind(chart);
  const isTurned = (barDir === "bar") !== (chart.kind === "bar" && chart.barDir === "bar");
  const isRescaled = (kind === "scatter") !== (before === "scatter");
  // On an axis from 0 to 100%, the numbers are shares.
  const hasOtherNumbers = (kind === "barPercentStacked") !== (chart.grouping === "percentStacked");
  // The length of a bar is only its value if the axis begins at zero.
  const isGrounded = hasBars(kind) && !hasBars(before) && Boolean(chart.valAxis?.min);
  const kept = (axis: ChartAxisModel | undefined, isScaleLost: boolean): ChartAxisModel | undefined =>
    axis && {
      ...axis,
      ...((isTurned || isScaleLost) && { reversed: undefined, crossing: undefined }),
      ...(isScaleLost && SCALE),
      ...(isGrounded && { min: undefined, crossing: undefined, majorUnit: undefined, minorUnit: undefined }),
    };
  return {
    catAxis: kept(chart.catAxis, isRescaled),
    // A pie has no axis, so the new one writes its numbers like the cells.
    valAxis:
      isPie(before) && !hasOtherNumbers
        ? compact({ numFmt: sharedBy(chart.series.map(({ numFmt }) => numFmt)) })
        : kept(chart.valAxis, hasOtherNumbers),
    valAxis2: kind === before ? chart.valAxis2 : undefined,
  };
}

const SCALE = {
  min: undefined,
  max: undefined,
  logBase: undefined,
  majorUnit: undefined,
  minorUnit: undefined,
  displayUnit: undefined,
  numFmt: undefined,
};

function mergedTextStyle(chart: ChartModel, patch: ChartEditPatch): Partial<NewChartContent> {
  const {
    textColor = chart.defaultTextColor,
    textFont = chart.defaultTextFont,
    textEaFont = patch.textFont === undefined ? chart.defaultTextEaFont : undefined,
  } = patch;
  return {
    textSize: chart.defaultTextPt,
    textColor: textColor ?? undefined,
    textFont: textFont ?? undefined,
    textEaFont: textEaFont ?? undefined,
  };
}
