/** The visible charts, pictures and shapes, both of files and of the page's own workbook. */
import type { VisualObject } from "../../../shared/workbook/index.ts";
import { findVisual, shownVisuals } from "../drawings/index.ts";
import { engine } from "../untitled/index.ts";
import type { ViewContext } from "../view/index.ts";

/** The key of a chart in the journal: its path in the file, or its id if it hasn't been saved yet. */
export function chartKeyOf({ id, chartPath }: VisualObject): string {
  return chartPath ?? id;
}

export function sheetVisuals({ lazyWorkbookRef }: ViewContext, sheetId: string): readonly VisualObject[] {
  const lazy = lazyWorkbookRef.current;
  if (lazy) return shownVisuals(lazy, sheetId);
  return engine.getSnapshot().sheets.find(({ id }) => id === sheetId)?.visuals ?? [];
}

export function findShownVisual({ lazyWorkbookRef }: ViewContext, id: string): VisualObject | undefined {
  const lazy = lazyWorkbookRef.current;
  return lazy ? findVisual(lazy, id) : engine.findVisual(id);
}
