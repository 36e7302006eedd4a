/** Updates the charts of a pivot table when the table changes, so that they still show all of it. */
import { isSameJson } from "../../../shared/index.ts";
import {
  type CellArea,
  type CellScalar,
  type ChartSeries,
  type ChartSummary,
  cellArea,
  type VisualObject,
} from "../../../shared/workbook/index.ts";
import { changeVisual, editOneChart, findVisual, isRoundKind, kindOfChart } from "../drawings/index.ts";
import { type PlanTarget, sheetOf } from "../plans/index.ts";
import { storedVisuals } from "../view/index.ts";
import { pivotChartAt, pivotSeries } from "./pivot-chart.ts";

type SeriesOf = (chart: ChartSummary | undefined) => readonly ChartSeries[];

async function seriesAt(target: PlanTarget, sheetId: string, { startRow, startColumn }: CellArea): Promise<SeriesOf> {
  async function readValues(area: CellArea): Promise<CellScalar[][]> {
    const cells = await target.readCells(sheetId, area);
    target.assertCurrent();
    return Array.from({ length: area.endRow - area.startRow + 1 }, (_, down) =>
      Array.from(
        { length: area.endColumn - area.startColumn + 1 },
        (__, right) => cells.at(area.startRow + down, area.startColumn + right).value,
      ),
    );
  }
  const found = await pivotChartAt(target.state, sheetId, cellArea(startRow, startColumn), readValues);
  return (chart) => (found ? pivotSeries(found.chart, sheetOf(target, sheetId), chart?.isPivotChart) : []);
}

/**
 * Whether a chart shows only the first series on purpose: pies do, and charts from which people have removed the
 * others. If other charts have one series, a slicer may have hidden the rest.
 */
const showsFirstAlone = (chart: ChartSummary | undefined, series: readonly ChartSeries[]) =>
  chart?.series.length === 1 && (series.length > 1 || isRoundKind(kindOfChart(chart)));

function showsAll({ chart }: VisualObject, series: readonly ChartSeries[]): boolean {
  const own = chart?.series ?? [];
  // Pivot charts from other programs may not end where the table does.
  const placeOf = ({ valuesRef }: ChartSeries) =>
    valuesRef?.replaceAll("'", "").replace(chart?.isPivotChart ? /:.*/ : "", "");
  const isOf = (one: ChartSeries, other: ChartSeries | undefined) =>
    other !== undefined &&
    (one.valuesRef ? placeOf(one) === placeOf(other) : isSameJson([one.name, one.values], [other.name, other.values]));
  const isWhole = own.length === series.length || showsFirstAlone(chart, series);
  return own.length > 0 && isWhole && own.every((one, at) => isOf(one, series[at]));
}

/** The series without their values, which charts read from the cells. */
const membersOf = (series: readonly ChartSeries[]) =>
  series.map(({ values, numberFormat, ...members }) => (members.valuesRef ? members : { ...members, values }));

/**
 * Finds the charts of a pivot table before the table changes. The returned function updates them afterwards, and has to
 * be called with the table's new area.
 */
export async function chartsFollowing(
  target: PlanTarget,
  sheetId: string,
  location: CellArea,
): Promise<(after: CellArea) => Promise<void>> {
  const { editJournal } = target.state;
  const charts = [...storedVisuals(target.state), ...editJournal.visualAdds].filter(({ chart }) => chart);
  if (charts.length === 0) return async () => {};
  const before = await seriesAt(target, sheetId, location);
  const following = charts
    .flatMap(({ id }) => findVisual(target.state, id) ?? [])
    .filter((visual) => showsAll(visual, before(visual.chart)));
  return async (after) => {
    if (following.length === 0) return;
    const seriesOf = await seriesAt(target, sheetId, after);
    for (const visual of following) {
      const own = visual.chart?.series ?? [];
      const [former, series] = [before(visual.chart), seriesOf(visual.chart)];
      const readsCells = own.every(({ valuesRef }) => valuesRef);
      if (series.length === 0 || (readsCells && isSameJson(membersOf(former), membersOf(series)))) continue;
      const seriesSet = series
        .slice(0, showsFirstAlone(visual.chart, former) ? 1 : series.length)
        .map((one, at) => ({ ...one, ...(own[at]?.color && { color: own[at].color }) }));
      changeVisual(target, visual, () => editOneChart(target, visual, { seriesSet }));
    }
  };
}
