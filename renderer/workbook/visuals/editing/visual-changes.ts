/** Changes of what lies over the grid: into the journal, into the grid's history, and onto the screen. */
import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import { editedChart } from "../../agents/index.ts";
import {
  type ChartEdit,
  countPendingEdits,
  type JournalChange,
  mergeChartEdit,
  mergeVisualEdit,
  pushUndoHook,
  setVisualJournalEntries,
  type VisualEdit,
} from "../../journal/index.ts";
import type { LazyWorkbook } from "../../loader/index.ts";
import { setPendingEdits, type ViewContext } from "../../window/index.ts";
import { engine } from "../../window/untitled-workbook.ts";
import { forgetLiveSeries } from "../data/live-series.ts";
import { refreshVisuals } from "../layer/visual-store.ts";

/** What the journal says of one visual. */
interface Entries {
  readonly add?: VisualObject;
  readonly edit?: VisualEdit;
  readonly chartEdit?: ChartEdit;
}

function entriesOf({ editJournal }: LazyWorkbook, { id, chartPath }: VisualObject): Entries {
  const add = editJournal.visualAdds.find((visual) => visual.id === id);
  const edit = editJournal.visualEdits.get(id);
  const chartEdit = chartPath === undefined ? undefined : editJournal.chartEdits.get(chartPath);
  return { ...(add && { add }), ...(edit && { edit }), ...(chartEdit && { chartEdit }) };
}

function published(lazy: LazyWorkbook, act: () => void): () => void {
  return () => {
    act();
    setPendingEdits(countPendingEdits(lazy.editJournal));
    refreshVisuals();
  };
}

/** Makes the change, and lets the grid's undo and redo take it back and repeat it. */
export function commitChange({ gridRef }: ViewContext, lazy: LazyWorkbook, { redo, undo }: JournalChange): void {
  const change = { redo: published(lazy, redo), undo: published(lazy, undo) };
  change.redo();
  if (gridRef.current) pushUndoHook(gridRef.current, change);
}

/** `write` changes the journal's entries of this visual alone. */
function changeVisual(view: ViewContext, visual: VisualObject, write: (lazy: LazyWorkbook) => void): void {
  const lazy = view.lazyWorkbookRef.current;
  if (!lazy) return;
  const before = entriesOf(lazy, visual);
  write(lazy);
  const after = entriesOf(lazy, visual);
  const put = (entries: Entries) => () => setVisualJournalEntries(lazy, visual.id, visual.chartPath, entries);
  commitChange(view, lazy, { redo: put(after), undo: put(before) });
}

/**
 * In the workbook that the page has of its own. `key` is the chart's path or the visual's id. True when there is such a
 * visual.
 */
export function replaceVisualWithUndo(
  { gridRef }: ViewContext,
  key: string,
  change: (visual: VisualObject) => VisualObject,
): boolean {
  const before = engine.findVisual(key);
  if (!gridRef.current || !before) return false;
  const after = change(before);
  const put = (visual: VisualObject) => () => {
    engine.replaceVisual(key, visual);
    refreshVisuals();
  };
  put(after)();
  pushUndoHook(gridRef.current, { redo: put(after), undo: put(before) });
  return true;
}

function replaceAdded({ editJournal }: LazyWorkbook, id: string, after: VisualObject | undefined): void {
  const at = editJournal.visualAdds.findIndex((visual) => visual.id === id);
  if (at >= 0) editJournal.visualAdds.splice(at, 1, ...(after ? [after] : []));
}

export function moveVisual(
  view: ViewContext,
  visual: VisualObject,
  anchor: DrawingAnchor,
  frameSize?: VisualEdit["frameSize"],
): void {
  if (!view.lazyWorkbookRef.current) {
    replaceVisualWithUndo(view, visual.id, (one) => ({ ...one, anchor }));
    return;
  }
  changeVisual(view, visual, (lazy) => {
    if (!mergeVisualEdit(lazy.editJournal, visual, { anchor, ...(frameSize && { frameSize }) }))
      replaceAdded(lazy, visual.id, { ...visual, anchor });
  });
}

export function deleteVisual(view: ViewContext, visual: VisualObject): void {
  changeVisual(view, visual, (lazy) => {
    if (!mergeVisualEdit(lazy.editJournal, visual, { remove: true })) replaceAdded(lazy, visual.id, undefined);
  });
}

export function addVisual(view: ViewContext, visual: VisualObject): void {
  changeVisual(view, visual, ({ editJournal }) => editJournal.visualAdds.push(visual));
}

/** Only for what was added since the file was opened; the file's own shapes keep their text and fill. */
export function editAddedVisual(view: ViewContext, visual: VisualObject, changes: Partial<VisualObject>): void {
  changeVisual(view, visual, (lazy) => replaceAdded(lazy, visual.id, { ...visual, ...changes }));
}

export function editChart(view: ViewContext, visual: VisualObject, edit: ChartEdit): void {
  const { chart, chartPath } = visual;
  if (!chart) return;
  if (!view.lazyWorkbookRef.current) {
    replaceVisualWithUndo(view, visual.id, (one) => ({ ...one, chart: editedChart(chart, edit) }));
    return;
  }
  changeVisual(view, visual, (lazy) => {
    if (chartPath !== undefined) {
      mergeChartEdit(lazy.editJournal, chartPath, edit);
      if (edit.seriesSet || edit.series) forgetLiveSeries(lazy, chartPath);
    } else replaceAdded(lazy, visual.id, { ...visual, chart: editedChart(chart, edit) });
  });
}
