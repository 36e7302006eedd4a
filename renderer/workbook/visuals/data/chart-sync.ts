/** Redraws charts when the cells that they are drawn from change. */
import { pause } from "../../../../shared/index.ts";
import {
  areaAround,
  areasTouch,
  type CellArea,
  type ChartSeries,
  type ChartSummary,
  cellCountOf,
  chartValue,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import {
  dateLabel,
  findVisual,
  formatsOf,
  nameOfSeries,
  type SeriesData,
  setRenewal,
  setSeriesData,
} from "../../drawings/index.ts";
import { contentsOf } from "../../grid/index.ts";
import { isSheetLoading, isSheetWhole } from "../../reading/index.ts";
import {
  isWorkbookBusy,
  type LazyWorkbook,
  rememberShownWorkbook,
  runWorkbookTask,
  storedVisuals,
  type ViewContext,
} from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { chartKeyOf } from "../shown-visuals.ts";
import { levelsOf, readPoints } from "./chart-points.ts";
import { locateSources, readSource, type SourceCells } from "./source-cells.ts";

/** The pause after a change before the charts are updated, in which further changes can join it. */
const QUIET_MS = 100;

interface Run {
  canceled: boolean;
}

/** The smallest area of each sheet that holds all its changes since the last run. */
const dirty = new Map<string, CellArea>();
let pending: Run | undefined;

/** Schedules an update of the charts. Changes that follow each other quickly share one. */
export function scheduleChartSync(view: ViewContext, sheetId: string, changed: CellArea): void {
  if (isWorkbookBusy(view)) return;
  dirty.set(sheetId, areaAround(dirty.get(sheetId) ?? changed, changed));
  if (pending) pending.canceled = true;
  const run: Run = { canceled: false };
  pending = run;
  const shown = rememberShownWorkbook(view);
  const renewal = runWorkbookTask(view, async ({ state }) => {
    await pause(QUIET_MS);
    const isWanted = () => !run.canceled && shown.isCurrent();
    if (!state || !isWanted()) return;
    await updateCharts(view, state, dirty, isWanted);
    // If the update was overtaken, the next one covers these cells too.
    if (isWanted()) dirty.clear();
  })
    .catch((error: unknown) => console.warn("[xlsx] chart synchronization failed", error))
    .finally(() => {
      if (pending === run) pending = undefined;
    });
  if (view.lazyWorkbookRef.current) setRenewal(view.lazyWorkbookRef.current, renewal);
}

const chartsOf = (lazy: LazyWorkbook) => {
  const { visualEdits, visualAdds } = lazy.editJournal;
  const stored = storedVisuals(lazy).filter(({ id }) => !visualEdits.get(id)?.remove);
  return [...stored, ...visualAdds].filter(({ chart }) => chart !== undefined);
};

const isOfFile = ({ drawingPath }: VisualObject) => drawingPath !== undefined;

/** A chart's series as they are now: with ranges chosen since the file was opened, and adjusted to moved cells. */
const seriesOf = (lazy: LazyWorkbook, { id }: VisualObject) => findVisual(lazy, id)?.chart?.series ?? [];

/** The interval at which it is checked whether a sheet has been loaded. */
const CHECK_MS = 50;

/**
 * Reads the data of charts again after the file was opened. The values that are stored with a chart may be outdated,
 * missing, or include hidden rows.
 */
export async function renewCharts(view: ViewContext): Promise<void> {
  const lazy = await runWorkbookTask(view, ({ state }) => state);
  const isIncomplete = ({ chart }: VisualObject) =>
    chart?.series.some(({ values, categories }) => values.length === 0 || categories.length === 0);
  const renew = async (visual: VisualObject) => {
    if (!lazy) return;
    const sources = () => sourcesOf(view, lazy, visual);
    while (sources().some(({ sheetId }) => isSheetLoading(lazy, sheetId))) await pause(CHECK_MS);
    // If a sheet is too large to be loaded completely, its hidden rows aren't known.
    const isKnown = sources().every(({ sheetId }) => isSheetWhole(lazy, sheetId));
    if (!lazy.disposed && (isKnown || isIncomplete(visual))) scheduleChartSyncForChart(view, lazy, visual.id);
  };
  await Promise.all((lazy?.file.visuals ?? []).filter(({ chart }) => chart).map(renew));
}

const sourcesOf = (view: ViewContext, lazy: LazyWorkbook, visual: VisualObject): SourceCells[] =>
  seriesOf(lazy, visual)
    .flatMap(({ valuesRef, categoriesRef, furtherRefs = [] }) => [valuesRef, categoriesRef, ...furtherRefs])
    .flatMap((reference) => locateSources(view, reference));

export function scheduleChartSyncForChart(view: ViewContext, lazy: LazyWorkbook, chartKey: string): void {
  const visual = chartsOf(lazy).find((one) => chartKeyOf(one) === chartKey || one.id === chartKey);
  for (const { sheetId, area } of visual ? sourcesOf(view, lazy, visual) : []) scheduleChartSync(view, sheetId, area);
}

async function updateCharts(
  view: ViewContext,
  lazy: LazyWorkbook,
  areas: ReadonlyMap<string, CellArea>,
  isWanted: () => boolean,
): Promise<void> {
  let hasChanged = false;
  for (const visual of chartsOf(lazy)) {
    try {
      const series = await readChanged(view, lazy, visual, areas);
      if (!isWanted()) return;
      if (series.size === 0) continue;
      hasChanged = true;
      setSeriesData(lazy, visual, series);
    } catch (error) {
      // The chart may have too many cells to read. It stays as it is, and the other charts are updated.
      console.warn("[xlsx] chart synchronization failed", error);
    }
  }
  if (hasChanged) refreshVisuals();
}

/** The current data of the series whose cells have changed, by the index of the series. */
async function readChanged(
  view: ViewContext,
  lazy: LazyWorkbook,
  visual: VisualObject,
  areas: ReadonlyMap<string, CellArea>,
): Promise<Map<number, SeriesData>> {
  const hasChanged = ({ sheetId, area }: SourceCells) => {
    const changed = areas.get(sheetId);
    return changed !== undefined && areasTouch(changed, area);
  };
  const series = new Map<number, SeriesData>();
  for (const [at, one] of seriesOf(lazy, visual).entries()) {
    const toRead = (reference: string | undefined, known: readonly unknown[] | string) => {
      const sources = locateSources(view, reference);
      const hasOtherSize = ({ area, isGrowing }: SourceCells) =>
        isGrowing && typeof known !== "string" && cellCountOf(area) !== known.length;
      const isLacking = isOfFile(visual) && known.length === 0;
      return sources.some((source) => isLacking || hasChanged(source) || hasOtherSize(source)) ? sources : undefined;
    };
    const values = toRead(one.valuesRef, one.values);
    const names = toRead(one.categoriesRef, one.categories);
    // If all levels of a pivot table are in a single column, the groups can't be read from the cells.
    const hasGroups =
      visual.chart?.isPivotChart &&
      one.outerCategories &&
      names?.every(({ area }) => area.startColumn === area.endColumn);
    const categories = hasGroups ? undefined : names;
    const name = toRead(one.nameRef, one.name);
    const { furtherRefs = [], furtherValues = [], bubbleSizes, errorBars = [] } = one;
    const drawn = new Set([bubbleSizes, ...errorBars.flatMap(({ plus, minus }) => [plus, minus])]);
    const further = furtherRefs.map((reference, index) =>
      drawn.has(index) ? toRead(reference, furtherValues[index] ?? []) : undefined,
    );
    if (![values, categories, name, ...further].some(Boolean)) continue;
    const readNumbers = async (sources: readonly SourceCells[]) =>
      (await readPoints(view, lazy, sources, visual.chart)).map(chartValue);
    // Axes and labels show numbers as their cells do.
    const numberFormat = values && formatOf(view, values);
    series.set(at, {
      ...(values && { values: await readNumbers(values) }),
      ...(numberFormat && { numberFormat }),
      ...(categories && (await readCategories(view, lazy, categories, one, visual.chart))),
      ...(name && { name: (await readLabel(view, lazy, name)) || nameOfSeries(at) }),
      ...(further.some(Boolean) && {
        furtherValues: await Promise.all(
          further.map((sources, index) => (sources ? readNumbers(sources) : (furtherValues[index] ?? []))),
        ),
      }),
    });
  }
  return series;
}

/** Reads a series' categories with all their levels. */
async function readCategories(
  view: ViewContext,
  lazy: LazyWorkbook,
  sources: readonly SourceCells[],
  { valuesRef }: ChartSeries,
  chart: ChartSummary | undefined,
): Promise<SeriesData> {
  const [names = sources, ...further] = levelsOf(sources, locateSources(view, valuesRef));
  const categories = textsOf(await readPoints(view, lazy, names, chart));
  const outer: string[][] = [];
  for (const level of further) {
    const format = formatOf(view, level);
    const points = await readPoints(view, lazy, level, chart);
    outer.push(textsOf(points.map((value = null) => dateLabel(value, format, lazy.file.date1904))));
  }
  const categoryFormat = formatOf(view, names);
  return {
    categories,
    outerCategories: outer.length > 0 ? outer : undefined,
    ...(categoryFormat && { categoryFormat }),
  };
}

/** The number format of the first cell with a number, which may be a date. */
function formatOf({ gridRef }: ViewContext, [source]: readonly SourceCells[]): string | undefined {
  if (!source) return undefined;
  const { sheetId, area } = source;
  const sheet = gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(sheetId);
  const contentAt = sheet && contentsOf(sheet);
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++)
      if (sheet && typeof contentAt?.(row, column)?.v === "number") return formatsOf(sheet)(row, column) ?? "General";
  return undefined;
}

/** A series' name as its cells show it. */
async function readLabel(view: ViewContext, lazy: LazyWorkbook, sources: readonly SourceCells[]): Promise<string> {
  const read = sources.map(async (source) => {
    const sheet = view.gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(source.sheetId);
    const formatAt = sheet && formatsOf(sheet);
    const { startRow, startColumn } = source.area;
    return (await readSource(view, lazy, source)).map((row, down) =>
      row.map((value = null, right) =>
        dateLabel(value, formatAt?.(startRow + down, startColumn + right), lazy.file.date1904),
      ),
    );
  });
  return textsOf((await Promise.all(read)).flat(2))
    .join(" ")
    .trim();
}

/** The longest text that a chart's file can hold. */
const MAX_CHARACTERS = 255;

const textsOf = (values: Awaited<ReturnType<typeof readPoints>>) =>
  values.map((value) => String(value ?? "").slice(0, MAX_CHARACTERS));
