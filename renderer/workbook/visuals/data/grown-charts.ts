import { editOneChart, shownVisuals, visualChange } from "../../drawings/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { followRecords } from "../../grid-extensions/index.ts";
import { hooksFor, type JournalChange, withReferences } from "../../journal/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { scheduleChartSyncForChart } from "./chart-sync.ts";

/** Charts of all records of a table take in those that join it: the new month, for one. */
export function growCharts(runtime: GridRuntime, view: ViewContext): Disposer {
  return followRecords(runtime, (step, state, grow) => {
    const { sheets } = runtime.api.getActiveWorkbook()?.getWorkbook().getSnapshot() ?? {};
    for (const visual of Object.keys(sheets ?? {}).flatMap((sheetId) => shownVisuals(state, sheetId))) {
      const series = (visual.chart?.series ?? []).flatMap((one, index) => {
        const { valuesRef, categoriesRef } = withReferences(one, grow);
        const isSame = valuesRef === one.valuesRef && categoriesRef === one.categoriesRef;
        return isSame ? [] : { index, ...(valuesRef && { valuesRef }), ...(categoriesRef && { categoriesRef }) };
      });
      if (series.length === 0) continue;
      const change = visualChange(state, visual, () => editOneChart({ state }, visual, { series }));
      const shown = (act: () => void) => () => {
        act();
        refreshVisuals();
        scheduleChartSyncForChart(view, state, visual.id);
      };
      const shownChange: JournalChange = { ...change, undo: shown(change.undo), redo: shown(change.redo) };
      const { undo, redo } = hooksFor(runtime, shownChange);
      shown(() => {})();
      step.redoMutations.push(redo);
      step.undoMutations.unshift(undo);
    }
  });
}
