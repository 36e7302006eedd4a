/** Updates the references of charts after changes that the grid doesn't report as moves of cells. */
import { compact } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import {
  chartDifference,
  chartPalette,
  editOneChart,
  findVisual,
  shownVisuals,
  visualChange,
} from "../../drawings/index.ts";
import { followMovedCells } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { followRecords } from "../../grid-extensions/index.ts";
import { followedChart, followedVisual, followInClipboard, hooksFor, type JournalChange } from "../../journal/index.ts";
import type { LazyWorkbook, ViewContext } from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { scheduleChartSyncForChart } from "./chart-sync.ts";

type Follow = (reference: string) => string;

function chartsOf({ api }: GridRuntime, state: LazyWorkbook) {
  const { sheets = {} } = api.getActiveWorkbook()?.getWorkbook().getSnapshot() ?? {};
  return Object.keys(sheets)
    .flatMap((sheetId) => shownVisuals(state, sheetId))
    .flatMap((visual) => (visual.chart ? { visual, chart: visual.chart } : []));
}

/** The charts whose references change, with their new ones. */
function followingCharts(runtime: GridRuntime, state: LazyWorkbook, follow: Follow) {
  return chartsOf(runtime, state).flatMap(({ visual, chart }) => {
    const after = followedChart(chart, follow);
    return after === chart ? [] : { visual, chart, after };
  });
}

function changeReferences(runtime: GridRuntime, view: ViewContext, state: LazyWorkbook, follow: Follow): JournalChange {
  const palette = chartPalette(state.file);
  const changes = followingCharts(runtime, state, follow).flatMap(({ visual, chart, after }) => {
    const edit = chartDifference(chart, after, palette);
    return edit ? { id: visual.id, ...visualChange(state, visual, () => editOneChart({ state }, visual, edit)) } : [];
  });
  const copied = followInClipboard(
    state.editJournal,
    (visual) => followedVisual(visual, follow),
    (visual) => visual,
  );
  const show = () => {
    refreshVisuals();
    for (const { id } of changes) scheduleChartSyncForChart(view, state, id);
  };
  show();
  return {
    undo() {
      for (const { undo } of [copied, ...changes]) undo();
      show();
    },
    redo() {
      for (const { redo } of [copied, ...changes]) redo();
      show();
    },
    outlivesSaves: true,
  };
}

/** Extends charts of a whole table when records are added to it, such as a new month. */
export function growCharts(runtime: GridRuntime, view: ViewContext): Disposer {
  return followRecords(runtime, (step, state, grow) => {
    if (followingCharts(runtime, state, grow).length === 0) return;
    const { undo, redo } = hooksFor(runtime, changeReferences(runtime, view, state, grow));
    step.redoMutations.push(redo);
    step.undoMutations.unshift(undo);
  });
}

type Charts = ReturnType<typeof chartsOf>;

function sourcesOf(chart: ChartSummary): string[] {
  const references: string[] = [];
  followedChart(chart, (reference) => {
    references.push(reference);
    return reference;
  });
  return references;
}

/**
 * Restores charts' references when an undo brings deleted cells back after a save has written the charts without them.
 */
function restoreReferences(view: ViewContext, state: LazyWorkbook, charts: Charts): void {
  const palette = chartPalette(state.file);
  for (const { visual, chart: before } of charts) {
    const now = findVisual(state, visual.id);
    if (!now?.chart || JSON.stringify(sourcesOf(now.chart)) === JSON.stringify(sourcesOf(before))) continue;
    const series = now.chart.series.map((one, at) => {
      const { name, nameRef, values, valuesRef, furtherRefs, furtherValues, ...names } = before.series[at] ?? one;
      const { categories, outerCategories, categoryFormat, categoriesRef } = names;
      const labels = { categories, outerCategories, categoryFormat, categoriesRef };
      return { ...one, name, nameRef, values, valuesRef, furtherRefs, furtherValues, ...labels };
    });
    const edit = chartDifference(
      now.chart,
      compact({ ...now.chart, series, titleRef: before.titleRef, furtherRefs: before.furtherRefs }),
      palette,
    );
    if (edit) editOneChart({ state }, now, edit);
    scheduleChartSyncForChart(view, state, visual.id);
  }
  refreshVisuals();
}

/**
 * Updates the references of charts when cells are moved by cutting, dragging or shifting. If deleted cells are
 * restored, so are the references.
 */
export function moveCharts(runtime: GridRuntime, view: ViewContext): Disposer {
  return followMovedCells(runtime, (follow, losingSheetId) => {
    const state = view.lazyWorkbookRef.current;
    const isLoss = losingSheetId !== undefined;
    const charts = state ? (isLoss ? chartsOf(runtime, state) : followingCharts(runtime, state, follow)) : [];
    const isNoted = charts.length > 0 || (!isLoss && state?.editJournal.clipboard.visual?.chart);
    if (!state || !isNoted) return { redos: [], undos: [] };
    if (isLoss) {
      const undo = () => restoreReferences(view, state, charts);
      const hooks = hooksFor(runtime, { undo, redo() {}, outlivesSaves: true, isUndoneLast: true });
      return { redos: [], undos: [hooks.undo] };
    }
    let change: JournalChange | undefined;
    const { undo, redo } = hooksFor(runtime, {
      // The grid may still refuse to move the cells, so nothing is changed yet.
      redo() {
        if (change) change.redo();
        else change = changeReferences(runtime, view, state, follow);
      },
      undo: () => change?.undo(),
      outlivesSaves: true,
    });
    return { redos: [redo], undos: [undo] };
  });
}
