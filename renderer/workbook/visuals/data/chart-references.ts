/** Charts follow the cells that they are drawn from, where the grid's own change says nothing of them. */
import { chartDifference, chartPalette, editOneChart, shownVisuals, visualChange } from "../../drawings/index.ts";
import { followMovedCells } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { followRecords } from "../../grid-extensions/index.ts";
import { followedChart, hooksFor, type JournalChange } from "../../journal/index.ts";
import type { LazyWorkbook, ViewContext } from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { scheduleChartSyncForChart } from "./chart-sync.ts";

type Follow = (reference: string) => string;

/** The charts of which something changes, with what they show from then on. */
function followingCharts({ api }: GridRuntime, state: LazyWorkbook, follow: Follow) {
  const { sheets = {} } = api.getActiveWorkbook()?.getWorkbook().getSnapshot() ?? {};
  return Object.keys(sheets)
    .flatMap((sheetId) => shownVisuals(state, sheetId))
    .flatMap((visual) => {
      const { chart } = visual;
      const after = chart && followedChart(chart, follow);
      return after && after !== chart ? { visual, chart, after } : [];
    });
}

function changeReferences(runtime: GridRuntime, view: ViewContext, state: LazyWorkbook, follow: Follow): JournalChange {
  const palette = chartPalette(state.file);
  const changes = followingCharts(runtime, state, follow).flatMap(({ visual, chart, after }) => {
    const edit = chartDifference(chart, after, palette);
    return edit ? { id: visual.id, ...visualChange(state, visual, () => editOneChart({ state }, visual, edit)) } : [];
  });
  const show = () => {
    refreshVisuals();
    for (const { id } of changes) scheduleChartSyncForChart(view, state, id);
  };
  show();
  return {
    undo() {
      for (const { undo } of changes) undo();
      show();
    },
    redo() {
      for (const { redo } of changes) redo();
      show();
    },
    outlivesSaves: true,
  };
}

/** Charts of all records of a table take in those that join it: the new month, for one. */
export function growCharts(runtime: GridRuntime, view: ViewContext): Disposer {
  return followRecords(runtime, (step, state, grow) => {
    if (followingCharts(runtime, state, grow).length === 0) return;
    const { undo, redo } = hooksFor(runtime, changeReferences(runtime, view, state, grow));
    step.redoMutations.push(redo);
    step.undoMutations.unshift(undo);
  });
}

/** Cells that are cut and pasted, dragged or shifted take the charts' ranges along. */
export function moveCharts(runtime: GridRuntime, view: ViewContext): Disposer {
  return followMovedCells(runtime, (follow) => {
    const state = view.lazyWorkbookRef.current;
    if (!state || followingCharts(runtime, state, follow).length === 0) return { redos: [], undos: [] };
    let change: JournalChange | undefined;
    const { undo, redo } = hooksFor(runtime, {
      // The grid may still refuse to move the cells.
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
