import { IRenderManagerService } from "@univerjs/engine-render";
import type { GridRuntime } from "../../grid/index.ts";
import { type CrossHighlightState, crossHighlight, type HighlightTheme, hiddenCross } from "./extension.ts";

export interface CrossHighlightTracker {
  setVisible(visible: boolean): void;
  /** Updates the highlight for the current cell and theme. */
  refresh(): void;
  dispose(): void;
}

const FIELDS = ["visible", "workbookId", "sheetId", "row", "column", "theme"] as const;

/** Moves the highlight with the active cell. */
export function createCrossHighlightTracker(
  { api, univer }: GridRuntime,
  source: { readonly theme: HighlightTheme },
): CrossHighlightTracker {
  let [enabled, disposed] = [false, false];

  function redraw(workbookId: string): void {
    const render = workbookId && univer.__getInjector().get(IRenderManagerService).getRenderById(workbookId);
    if (render) render.mainComponent?.makeDirty();
  }

  function atActiveCell(): CrossHighlightState {
    const { theme } = source;
    try {
      const workbook = api.getActiveWorkbook();
      const cell = workbook?.getActiveSheet().getSelection()?.getCurrentCell();
      if (!workbook || !cell) return hiddenCross(theme);
      const sheetId = workbook.getActiveSheet().getSheetId();
      const { actualRow: row, actualColumn: column } = cell;
      return { visible: true, workbookId: workbook.getId(), sheetId, row, column, theme };
    } catch {
      return hiddenCross(theme);
    }
  }

  function refresh(): void {
    if (disposed) return;
    const before = crossHighlight.state;
    const next = enabled ? atActiveCell() : hiddenCross(source.theme);
    if (FIELDS.every((field) => before[field] === next[field])) return;
    crossHighlight.state = next;
    for (const workbookId of new Set([before.workbookId, next.workbookId])) redraw(workbookId);
  }

  const subscriptions = [
    api.addEvent(api.Event.SelectionChanged, refresh),
    api.addEvent(api.Event.ActiveSheetChanged, refresh),
  ];
  return {
    setVisible(visible) {
      enabled = visible;
      refresh();
    },
    refresh,
    dispose() {
      enabled = false;
      refresh();
      disposed = true;
      for (const subscription of subscriptions) subscription.dispose();
    },
  };
}
