/** The charts, pictures and shapes of an opened file with unsaved changes applied. */
import {
  type ChartSummary,
  type DrawingAnchor,
  retypedText,
  type VisualObject,
} from "../../../shared/workbook/index.ts";
import { currentReference, followedChart, shiftAnchor, shiftsOf, type VisualEdit } from "../journal/index.ts";
import { type LazyWorkbook, storedVisuals } from "../view/index.ts";
import { editedChart } from "./edited-chart.ts";
import { withLiveSeries } from "./live-series.ts";

function currentAnchor({ editJournal }: LazyWorkbook, { id, sheetId, anchor, editAs }: VisualObject): DrawingAnchor {
  // The anchor of an edit was already adjusted to moved cells.
  const moved = editJournal.visualEdits.get(id)?.anchor;
  const shifts = shiftsOf(editJournal.structuralOps.get(sheetId) ?? []);
  return moved ?? shifts.reduce((place, shift) => shiftAnchor(place, shift, editAs), anchor);
}

function withCurrentReferences(lazy: LazyWorkbook, chart: ChartSummary, sheetId: string): ChartSummary {
  return followedChart(chart, (reference) => currentReference(lazy, reference, sheetId));
}

export function withShapeEdit(
  visual: VisualObject,
  { text, fillColor }: NonNullable<VisualEdit["shape"]>,
): VisualObject {
  const { fillGradient, ...plain } = visual;
  return {
    ...(fillColor ? { ...plain, fillColor } : visual),
    ...(text !== undefined && { text, paragraphs: retypedText(visual.paragraphs ?? [], text) }),
  };
}

/** The present state of an object of the file. Undefined if it was deleted. */
function currentVisual(lazy: LazyWorkbook, visual: VisualObject): VisualObject | undefined {
  const { visualEdits, chartEdits } = lazy.editJournal;
  const change = visualEdits.get(visual.id);
  if (change?.remove) return undefined;
  const edit = visual.chartPath === undefined ? undefined : chartEdits.get(visual.chartPath);
  const live = withLiveSeries(lazy, visual).chart;
  const chart = live && withCurrentReferences(lazy, live, visual.sheetId);
  const { ownSize, ...looks } = change?.shape ? withShapeEdit(visual, change.shape) : visual;
  return {
    ...looks,
    // After a move, the size follows from the anchor, since the file then stores the cell where the object ends.
    ...(ownSize && !change?.anchor && { ownSize }),
    anchor: currentAnchor(lazy, visual),
    ...(chart && { chart: edit ? editedChart(chart, edit) : chart }),
  };
}

export function shownVisuals(lazy: LazyWorkbook, sheetId: string): VisualObject[] {
  const stored = storedVisuals(lazy).filter((visual) => visual.sheetId === sheetId);
  return [
    ...stored.flatMap((visual) => currentVisual(lazy, visual) ?? []),
    ...lazy.editJournal.visualAdds.filter((visual) => visual.sheetId === sheetId),
  ];
}

export function findVisual(lazy: LazyWorkbook, id: string): VisualObject | undefined {
  const added = lazy.editJournal.visualAdds.find((visual) => visual.id === id);
  const stored = added ? undefined : storedVisuals(lazy).find((visual) => visual.id === id);
  return added ?? (stored && currentVisual(lazy, stored));
}
