/** New charts over the selected cells. */
import type { FRange, FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  boundedArea,
  type CellArea,
  type DrawingAnchor,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import { wordsFor } from "../../../ui-kit/index.ts";
import {
  addedId,
  buildChartVisual,
  type ChartBlock,
  type ChartKind,
  chartVisual,
  formatsOf,
  hiddenIn,
  onlySelected,
  selectedLines,
  withDateLabels,
} from "../../drawings/index.ts";
import { contentsOf, endOf, hasContent } from "../../grid/index.ts";
import { type PivotChart, pivotChartAt, pivotSeries } from "../../pivots/index.ts";
import { readRangeValues } from "../../reading/index.ts";
import { dataAreaOf } from "../../tables/index.ts";
import { engine } from "../../untitled/index.ts";
import { runWorkbookTask, setMessage, type ViewCommandContext, type ViewContext } from "../../view/index.ts";
import { readBlock } from "../data/read-block.ts";
import { addVisual } from "../editing/visual-changes.ts";
import { anchorOfBox, boxOfAnchor, boxOfVisual, lineAt } from "../layer/placement.ts";
import { seenOf } from "../layer/surface.ts";
import { refreshVisuals, selectVisual, visualStore } from "../layer/visual-store.ts";
import { openSheet } from "../new-visual.ts";
import { sheetVisuals } from "../shown-visuals.ts";
import { CHART_NAMES, t } from "../texts.ts";
import { placeForChart } from "./chart-place.ts";
import { type RecommendedCharts, recommendCharts } from "./recommend-charts.ts";

function isChartKind(kind: string): kind is ChartKind {
  return Object.hasOwn(CHART_NAMES, kind);
}

/** Inserts a chart into the page's own workbook, which only plans can change. */
export function insertChartThroughPlan(context: ViewContext, kind: string) {
  const sheet = context.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  const range = sheet?.getActiveRange();
  if (!sheet || !range) return setMessage(t.appSelectDataRangeFirst());
  if (!isChartKind(kind)) return setMessage(t.appUnsupportedChartType({ kind }));
  try {
    const dataRange = range.getA1Notation();
    engine.apply(
      engine.plan({
        dslVersion: 1,
        transactionId: `ribbon-chart-${crypto.randomUUID()}`,
        baseRevision: engine.getSnapshot().revision,
        summary: `Insert ${kind} chart`,
        operations: [{ op: "add_chart", sheetId: sheet.getSheetId(), chartType: kind, dataRange }],
      }),
    );
    refreshVisuals();
    setMessage(t.appChartInsertedDemo());
  } catch (error) {
    setMessage(wordsFor(error, t.appChartNeedsNumericColumn()));
  }
}

interface ChartCells extends ChartBlock {
  readonly pivot?: PivotChart;
}

/**
 * Reads the cells for a new chart. For a single cell, this is the data around it, and in a pivot table all cells except
 * for the totals. Whole columns end with their last value.
 */
async function readSelection(context: ViewCommandContext) {
  const target = openSheet(context);
  const runtime = context.gridRef.current;
  if (!target || !runtime) {
    context.setMessage(t.appSelectDataRangeFirst());
    return undefined;
  }
  const { lazy, sheet, range } = target;
  const readValues = async (area: CellArea) =>
    (await readRangeValues(lazy, runtime, sheet.getSheetId(), areaAddress(area))).map((row) =>
      row.map((value) => value ?? null),
    );
  const found = await pivotChartAt(lazy, sheet.getSheetId(), range.getRange(), readValues);
  if (found) {
    const cells: ChartCells = { area: found.location, values: blockOf(found.chart), pivot: found.chart };
    return { ...target, ...cells };
  }
  const ranges = sheet.getSelection()?.getActiveRangeList() ?? [];
  const areas = ranges.length > 1 ? filledParts(sheet, ranges) : [];
  const selected = selectedLines(areas);
  if (areas.length > 1 && !selected) {
    context.setMessage(t.rangesApart());
    return undefined;
  }
  const read = areas.length > 0 ? areas : [await dataAreaOf(target, context)];
  const cells: ChartCells = await readBlock(read, selected, readValues);
  return { ...target, ...cells };
}

/** The parts of the ranges that lie within the sheet's used range. */
function filledParts(sheet: FWorksheet, ranges: readonly FRange[]): CellArea[] {
  const end = endOf(sheet);
  const [rows, columns] = [end.row + 1, end.column + 1];
  return ranges
    .map((range) => range.getRange())
    .filter(({ startRow, startColumn }) => !(startRow >= rows || startColumn >= columns))
    .map((range) => boundedArea(range, rows, columns));
}

const blockOf = ({ series, categories }: PivotChart) => [
  ["", ...series.map(({ name }) => name)],
  ...categories.map((category, at) => [category, ...series.map(({ values }) => values[at] ?? null)]),
];

/** Where there is room for a chart on the screen. Absent before the sheet is drawn, and where nothing is free. */
function placeInSight(sheet: FWorksheet, data: CellArea, others: readonly VisualObject[]): DrawingAnchor | undefined {
  const { surface } = visualStore.getState();
  const seen = surface && seenOf(surface);
  if (!seen || surface.sheetId !== sheet.getSheetId()) return undefined;
  const { lines } = surface;
  const contentAt = contentsOf(sheet);
  const box = placeForChart({
    lines,
    seen,
    data,
    others: others.map((visual) => boxOfVisual(lines, visual)),
    isFilled: (row, column) => hasContent(contentAt(row, column)),
  });
  return box && anchorOfBox(lines, box);
}

/** Scrolls a new chart into view, but no further than needed, so that most of its data stays visible. */
function bringIntoView(sheet: FWorksheet, anchor: DrawingAnchor): void {
  const { surface } = visualStore.getState();
  const seen = surface && seenOf(surface);
  if (!seen) return;
  const { lines } = surface;
  const { left, top, width, height } = boxOfAnchor(lines, anchor);
  const startFor = (start: number, length: number, from: number, room: number) =>
    Math.min(start, Math.max(from, start + length - room));
  const x = startFor(left, width, seen.left, seen.width);
  const y = startFor(top, height, seen.top, seen.height);
  if (x === seen.left && y === seen.top) return;
  // Scrolls to the row or column before this one, which may then be partly visible.
  const lineFrom = (ends: readonly number[], place: number) => (place > 0 ? lineAt(ends, place - 1) + 1 : 0);
  sheet.scrollToCell(lineFrom(lines.rows, y), lineFrom(lines.columns, x));
}

export async function insertChart(context: ViewCommandContext, kind: string): Promise<void> {
  if (!context.lazyWorkbookRef.current) return insertChartThroughPlan(context, kind);
  if (!isChartKind(kind)) return setMessage(t.appUnsupportedChartType({ kind }));
  try {
    await runWorkbookTask(context, async ({ isCurrent }) => {
      const read = await readSelection(context);
      if (!read || !isCurrent()) return;
      const { lazy, sheet, area, values, selected, pivot } = read;
      const id = addedId("added-chart-", lazy.editJournal.visualAdds.length);
      const sheetId = sheet.getSheetId();
      const others = sheetVisuals(context, sheetId);
      const place = { id, sheetId, chartType: kind, area, others, anchor: placeInSight(sheet, area, others) };
      const sheetName = sheet.getSheetName();
      const visual = pivot
        ? chartVisual(place, pivot.title, pivotSeries(pivot, sheet))
        : buildChartVisual({
            ...place,
            sheetName,
            values,
            selected,
            formatAt: formatsOf(sheet),
            isHidden: hiddenIn(sheet),
            date1904: lazy.file.date1904,
          });
      if (!visual?.chart?.series.length) return setMessage(t.appChartNeedsNumericColumn());
      addVisual(context, visual);
      bringIntoView(sheet, visual.anchor);
      selectVisual(id);
      setMessage(t.appChartInsertedDemo());
    });
  } catch (error) {
    setMessage(wordsFor(error, t.appChartInsertFailed()));
  }
}

/** The charts that suit the selection. Absent when there are none; a message then says why. */
export async function readRecommendedCharts(context: ViewCommandContext): Promise<RecommendedCharts | undefined> {
  try {
    const read = await readSelection(context);
    if (!read) return undefined;
    const { lazy, values, area, selected, sheet, pivot } = read;
    const labelled = pivot
      ? values
      : onlySelected(withDateLabels(values, area, formatsOf(sheet), lazy.file.date1904), selected);
    const recommended = recommendCharts(labelled);
    if (!recommended) context.setMessage(t.appChartNeedsNumericColumn());
    return recommended;
  } catch (error) {
    context.setMessage(wordsFor(error));
    return undefined;
  }
}
