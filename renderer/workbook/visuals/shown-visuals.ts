/** The charts, pictures and shapes that are shown, of a file or of the workbook that the page has of its own. */
import type { VisualObject } from "../../../shared/workbook/index.ts";
import { findVisual, shownVisuals } from "../drawings/index.ts";
import { engine } from "../untitled/index.ts";
import type { ViewContext } from "../view/index.ts";

/** How a chart is named to the journal: by its part in the file, or by its id while it is in none. */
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
