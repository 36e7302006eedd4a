/** The charts, pictures, shapes and sparklines of a sheet as they are now. */
import type { ChartSummary, DrawingAnchor, VisualObject } from "../../../shared/workbook/index.ts";
import { renameSheets, sheetNameMatches, shiftFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { editedChart } from "../agents/index.ts";
import { shiftAnchor } from "../formulas/moving/anchors.ts";
import { shiftsOf } from "../formulas/moving/coordinates.ts";
import type { LazyWorkbook } from "../loader/index.ts";
import type { ViewContext } from "../window/index.ts";
import { engine } from "../window/untitled-workbook.ts";
import { withLiveSeries } from "./data/live-series.ts";

/** How a chart is named to the journal: by its part in the file, or by its id while it is in none. */
export function chartKeyOf({ id, chartPath }: VisualObject): string {
  return chartPath ?? id;
}

function currentAnchor({ editJournal }: LazyWorkbook, { id, sheetId, anchor }: VisualObject): DrawingAnchor {
  // An edit's anchor goes with its cells by itself.
  const moved = editJournal.visualEdits.get(id)?.anchor;
  return moved ?? shiftsOf(editJournal.structuralOps.get(sheetId) ?? []).reduce(shiftAnchor, anchor);
}

/** A reference of the file by today's cells and sheet names. */
function currentReference({ file, editJournal }: LazyWorkbook, reference: string): string {
  const { structuralOps, sheets } = editJournal;
  const moved = shiftFormula(reference, (qualifier) => {
    const sheet = file.sheets.find(({ name }) => qualifier !== undefined && sheetNameMatches(qualifier, name));
    return shiftsOf((sheet && structuralOps.get(sheet.id)) ?? []);
  });
  return renameSheets(
    moved,
    file.sheets.map(({ id, name }) => ({ from: name, to: sheets.renamed.get(id) ?? name })),
  );
}

function withCurrentReferences(lazy: LazyWorkbook, chart: ChartSummary): ChartSummary {
  const { structuralOps, sheets } = lazy.editJournal;
  if (structuralOps.size === 0 && sheets.renamed.size === 0) return chart;
  const series = chart.series.map(({ valuesRef, categoriesRef, ...one }) => ({
    ...one,
    ...(valuesRef && { valuesRef: currentReference(lazy, valuesRef) }),
    ...(categoriesRef && { categoriesRef: currentReference(lazy, categoriesRef) }),
  }));
  return { ...chart, series };
}

/** Absent when it was deleted. */
function currentVisual(lazy: LazyWorkbook, visual: VisualObject): VisualObject | undefined {
  const { visualEdits, chartEdits } = lazy.editJournal;
  if (visualEdits.get(visual.id)?.remove) return undefined;
  const edit = visual.chartPath === undefined ? undefined : chartEdits.get(visual.chartPath);
  const live = withLiveSeries(lazy, visual).chart;
  const chart = live && withCurrentReferences(lazy, live);
  return {
    ...visual,
    anchor: currentAnchor(lazy, visual),
    ...(chart && { chart: edit ? editedChart(chart, edit) : chart }),
  };
}

export function shownVisuals(lazy: LazyWorkbook, sheetId: string): VisualObject[] {
  const stored = lazy.file.visuals.filter((visual) => visual.sheetId === sheetId);
  return [
    ...stored.flatMap((visual) => currentVisual(lazy, visual) ?? []),
    ...lazy.editJournal.visualAdds.filter((visual) => visual.sheetId === sheetId),
  ];
}

function findVisual(lazy: LazyWorkbook, id: string): VisualObject | undefined {
  const added = lazy.editJournal.visualAdds.find((visual) => visual.id === id);
  const stored = added ? undefined : lazy.file.visuals.find((visual) => visual.id === id);
  return added ?? (stored && currentVisual(lazy, stored));
}

/** Of a file, or of the workbook that the page has of its own. */
export function sheetVisuals({ lazyWorkbookRef }: ViewContext, sheetId: string): readonly VisualObject[] {
  const lazy = lazyWorkbookRef.current;
  if (lazy) return shownVisuals(lazy, sheetId);
  return engine.getSnapshot().sheets.find(({ id }) => id === sheetId)?.visuals ?? [];
}

export function findShownVisual({ lazyWorkbookRef }: ViewContext, id: string): VisualObject | undefined {
  const lazy = lazyWorkbookRef.current;
  return lazy ? findVisual(lazy, id) : engine.findVisual(id);
}
