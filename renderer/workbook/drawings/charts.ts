import { compact } from "../../../shared/index.ts";
import {
  type CellArea,
  type CellScalar,
  type ChartSummary,
  cellCountOf,
  chartValue,
  continuedSeries,
  type VisualObject,
  type WorkbookOperationOf,
} from "../../../shared/workbook/index.ts";
import { type ChartEdit, mergeChartEdit } from "../journal/index.ts";
import { areaOf, cellAt, type Executors, type PlanTarget, sheetOf, sizeOf } from "../plans/index.ts";
import { storedVisuals } from "../view/index.ts";
import { addedId } from "./added-ids.ts";
import { changeVisual } from "./change-visual.ts";
import { absoluteReference } from "./chart-series.ts";
import { buildChartVisual } from "./chart-visual.ts";
import { dateCategories, formatsOf } from "./date-labels.ts";
import { editedChart } from "./edited-chart.ts";
import { findVisual, shownVisuals } from "./file-visuals.ts";
import { hiddenIn, pointsInSight } from "./points-in-sight.ts";
import { replaceAdded } from "./visual-change.ts";

const MAX_CHART_CELLS = 2_000;
const MAX_SERIES_CELLS = 1_000;

async function readValues(target: PlanTarget, sheetId: string, area: CellArea): Promise<CellScalar[][]> {
  await target.settle();
  // The cells have to be in the grid, which knows from their formats which numbers are dates.
  await target.load(sheetId, area);
  const cells = await target.readCells(sheetId, area);
  target.assertCurrent();
  const { rows, columns } = sizeOf(area);
  return Array.from({ length: rows }, (_, down) =>
    Array.from({ length: columns }, (__, right) => cells.at(area.startRow + down, area.startColumn + right).value),
  );
}

type SeriesPlan = NonNullable<WorkbookOperationOf<"edit_chart">["seriesData"]>[number];
type SeriesEdit = NonNullable<ChartEdit["series"]>[number];

/** Reads a single row or column of cells. */
async function readVector(target: PlanTarget, sheetId: string, range: string, drawsHidden: boolean) {
  const area = areaOf(range);
  const { rows, columns } = sizeOf(area);
  if (rows > 1 && columns > 1) throw new Error(`${range} must be one row or one column.`);
  if (cellCountOf(area) > MAX_SERIES_CELLS) throw new Error(`${range} covers more than ${MAX_SERIES_CELLS} cells.`);
  const values = (await readValues(target, sheetId, area)).flat();
  const sheet = sheetOf(target, sheetId);
  return {
    values: pointsInSight(values, [area], drawsHidden ? undefined : hiddenIn(sheet)),
    format: formatsOf(sheet)(area.startRow, area.startColumn),
    dates: dateCategories(values, [area], formatsOf(sheet)),
    ref: absoluteReference(sheet.getSheetName(), area),
  };
}

async function seriesEdit(target: PlanTarget, plan: SeriesPlan, visual: VisualObject): Promise<SeriesEdit> {
  const { index, name, valuesRange, categoriesRange, sheetId = visual.sheetId } = plan;
  const read = async (range: string | undefined) =>
    range === undefined ? undefined : readVector(target, sheetId, range, visual.chart?.drawsHidden === true);
  const [values, categories] = [await read(valuesRange), await read(categoriesRange)];
  if (name === undefined && !values && !categories)
    throw new Error(`seriesData for series ${index} needs a name, valuesRange or categoriesRange.`);
  return compact({
    index,
    name,
    values: values?.values.map(chartValue),
    valuesRef: values?.ref,
    numberFormat: values && (values.format ?? "General"),
    categories: categories?.values.map((value) => String(value ?? "").slice(0, 255)),
    // The format is always set, or numbers would be displayed as dates if the previous categories were.
    categoryFormat: categories && (categories.dates?.categoryFormat ?? "General"),
    categoriesRef: categories?.ref,
  });
}

/** Adds the points of the present series to a complete set of series, which may lack them. */
function withPoints(known: ChartEdit | undefined, chart: ChartSummary | undefined, edit: ChartEdit): ChartEdit {
  if (!known || !chart || !edit.seriesSet) return edit;
  const places = continuedSeries(chart.series, edit.seriesSet);
  const pointColors = Object.fromEntries(
    places.flatMap((place, at) => {
      const colors = place === undefined ? undefined : known.pointColors?.[place];
      return colors ? [[at, colors]] : [];
    }),
  );
  return {
    ...(Object.keys(pointColors).length > 0 && { pointColors }),
    ...(places[0] === 0 && known.pointExplosions && { pointExplosions: known.pointExplosions }),
    ...edit,
  };
}

export function editOneChart({ state }: Pick<PlanTarget, "state">, visual: VisualObject, edit: ChartEdit): void {
  const { chart, chartPath, id } = visual;
  const { editJournal } = state;
  if (chartPath !== undefined)
    mergeChartEdit(editJournal, chartPath, withPoints(editJournal.chartEdits.get(chartPath), chart, edit));
  else if (chart) replaceAdded(state, visual, { chart: editedChart(chart, edit) });
  else throw new Error(`${id} is no chart.`);
}

export const CHART_EXECUTORS = {
  async add_chart(target, { sheetId, chartType, dataRange, title, anchorCell }) {
    const sheet = sheetOf(target, sheetId);
    const area = areaOf(dataRange);
    if (cellCountOf(area) > MAX_CHART_CELLS)
      throw new Error(`${dataRange} covers more than ${MAX_CHART_CELLS} cells — chart a smaller range.`);
    const values = await readValues(target, sheetId, area);
    const { visualAdds } = target.state.editJournal;
    const id = addedId("added-chart-", visualAdds.length);
    const visual = buildChartVisual({
      id,
      sheetId,
      sheetName: sheet.getSheetName(),
      chartType,
      area,
      values,
      formatAt: formatsOf(sheet),
      isHidden: hiddenIn(sheet),
      date1904: target.state.file.date1904,
      others: shownVisuals(target.state, sheetId),
      ...(title !== undefined && { title }),
      ...(anchorCell !== undefined && { anchorCell: cellAt(anchorCell) }),
    });
    if (!visual) throw new Error(`${dataRange} holds no numbers to chart.`);
    changeVisual(target, visual, () => visualAdds.push(visual));
    target.created.push({ op: "add_chart", id });
  },

  async edit_chart(target, { op: _, chartPath, seriesData, ...changes }) {
    const { editJournal } = target.state;
    // A chart that was created since the file was opened keeps its id after a save.
    const isMeant = (one: VisualObject) => one.id === chartPath || one.chartPath === chartPath;
    const known = [...editJournal.visualAdds, ...storedVisuals(target.state)].find(isMeant);
    const visual = known && findVisual(target.state, known.id);
    if (!visual) throw new Error(`Unknown chart: ${chartPath}`);
    const series: SeriesEdit[] = [];
    for (const plan of seriesData ?? []) series.push(await seriesEdit(target, plan, visual));
    const count = visual.chart?.series.length ?? 0;
    const missing = [...series.map(({ index }) => index), ...Object.keys(changes.seriesColors ?? {}).map(Number)].find(
      (index) => index >= count,
    );
    if (missing !== undefined) throw new Error(`Chart ${chartPath} has no series ${missing}.`);
    const edit: ChartEdit = compact({ ...changes, ...(series.length > 0 && { series }) });
    if (Object.keys(edit).length === 0) throw new Error("edit_chart needs at least one change.");
    changeVisual(target, visual, () => editOneChart(target, visual, edit));
  },
} satisfies Partial<Executors>;
