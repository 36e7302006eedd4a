/** Records changes of charts, pictures and shapes in the journal and the grid's history, and redraws them. */
import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import {
  combinedChart,
  editedChart,
  editOneChart,
  kindOfChart,
  ownVisual,
  removeVisual,
  replaceAdded,
  visualChange,
} from "../../drawings/index.ts";
import {
  type ChartEdit,
  countPendingEdits,
  type JournalChange,
  mergeVisualEdit,
  pushUndoHook,
  type VisualEdit,
} from "../../journal/index.ts";
import { keepsObjects, protectionTexts } from "../../protection/index.ts";
import { engine } from "../../untitled/index.ts";
import { type LazyWorkbook, setMessage, setPendingEdits, type ViewContext } from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { t } from "../texts.ts";

function published(lazy: LazyWorkbook, act: () => void): () => void {
  return () => {
    act();
    setPendingEdits(countPendingEdits(lazy.editJournal));
    refreshVisuals();
  };
}

/** Makes the change, and lets the grid's undo and redo take it back and repeat it. */
export function commitChange(
  { gridRef }: ViewContext,
  lazy: LazyWorkbook,
  { redo, undo, ...told }: JournalChange,
): void {
  const change = { ...told, redo: published(lazy, redo), undo: published(lazy, undo) };
  change.redo();
  if (gridRef.current) pushUndoHook(gridRef.current, change);
}

/** Whether the sheet's protection forbids to change the object. Shows a message in that case. */
export function refusesChange(
  { lazyWorkbookRef }: ViewContext,
  { sheetId, unlocked }: Pick<VisualObject, "sheetId" | "unlocked">,
): boolean {
  if (unlocked || !keepsObjects(lazyWorkbookRef.current, sheetId)) return false;
  setMessage(protectionTexts.objectsAreProtected());
  return true;
}

/** Changes a visual by `write`, which may only touch the journal's entries of this one. */
function changeVisual(view: ViewContext, visual: VisualObject, write: (lazy: LazyWorkbook) => void): void {
  const lazy = view.lazyWorkbookRef.current;
  if (!lazy || refusesChange(view, visual)) return;
  commitChange(
    view,
    lazy,
    visualChange(lazy, visual, () => write(lazy)),
  );
}

/**
 * Changes an object in the page's own workbook. `key` is the path of a chart or the id of another object. Returns
 * whether there is such an object.
 */
function replaceVisualWithUndo(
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
      replaceAdded(lazy, visual, { anchor });
  });
}

export function deleteVisual(view: ViewContext, visual: VisualObject): void {
  changeVisual(view, visual, (lazy) => removeVisual(lazy, visual));
}

/** Restores a visual of the file that was removed since the last save. */
export function restoreVisual(view: ViewContext, visual: VisualObject, anchor: DrawingAnchor): void {
  changeVisual(view, visual, ({ editJournal }) => mergeVisualEdit(editJournal, visual, { remove: false, anchor }));
}

export function addVisual(view: ViewContext, visual: VisualObject): void {
  changeVisual(view, visual, ({ editJournal }) => editJournal.visualAdds.push(visual));
}

/** Changes the given properties of a shape and keeps all others, also in a shape from the file. */
export function editShape(view: ViewContext, visual: VisualObject, shape: NonNullable<VisualEdit["shape"]>): void {
  changeVisual(view, visual, (lazy) => {
    if (!replaceAdded(lazy, visual, shape)) mergeVisualEdit(lazy.editJournal, visual, { shape });
  });
}

export function editChart(view: ViewContext, visual: VisualObject, edit: ChartEdit): void {
  const { chart } = visual;
  if (!chart) return;
  if (!view.lazyWorkbookRef.current) {
    replaceVisualWithUndo(view, visual.id, (one) => ({ ...one, chart: editedChart(chart, edit) }));
    return;
  }
  changeVisual(view, visual, (state) => editOneChart({ state }, visual, edit));
}

/**
 * A chart of the file can't be changed into a combined chart when it is saved. A copy of it has more settings than a
 * new chart, too.
 */
export function canCombine({ lazyWorkbookRef }: ViewContext, visual: VisualObject): boolean {
  const lazy = lazyWorkbookRef.current;
  const own = lazy && ownVisual(lazy, visual);
  return !lazy || (own !== undefined && own.copyOf === undefined);
}

/** The chart is replaced, since only new charts can be combined charts. */
export function combineChart(view: ViewContext, visual: VisualObject): void {
  const { chart, id } = visual;
  const lazy = view.lazyWorkbookRef.current;
  if (!chart || kindOfChart(chart) === "combo" || !canCombine(view, visual)) return;
  if (chart.series.length < 2) {
    setMessage(t.needsTwoSeries());
    return;
  }
  const after = { chart: combinedChart(chart) };
  if (lazy) changeVisual(view, visual, () => replaceAdded(lazy, visual, after));
  else replaceVisualWithUndo(view, id, (one) => ({ ...one, ...after }));
}
