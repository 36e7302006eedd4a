import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { ended } from "../../../shared/index.ts";
import type { VisualObject } from "../../../shared/workbook/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import type { ViewContext } from "../view/index.ts";
import { growCharts, moveCharts } from "./data/chart-references.ts";
import { renewCharts } from "./data/chart-sync.ts";
import { followCells } from "./data/follow-cells.ts";
import { followSurface } from "./layer/surface.ts";
import { refreshVisuals, selectVisual, visualStore } from "./layer/visual-store.ts";
import { followObjectPaste } from "./object-clipboard.ts";
import { hidePictureNames } from "./pictures/cell-pictures.ts";
import { insertPictureBlob } from "./pictures/insert-picture.ts";
import { findShownVisual } from "./shown-visuals.ts";

/** Handles pasted pictures. The grid's service for the clipboard doesn't exist before a workbook is open. */
function followPaste({ univer }: GridRuntime, view: ViewContext): void {
  univer
    .__getInjector()
    .get(ISheetClipboardService)
    .addClipboardHook({
      id: "workbook.paste-picture",
      onPasteFiles(_, files) {
        const [file] = files;
        if (file) void insertPictureBlob(view, file, file.name);
        return { undos: [], redos: [] };
      },
    });
}

interface VisualsHost {
  /** Gives the grid the keyboard focus. */
  focusGrid(): void;
  /** Called with the object that is selected now. */
  onSelected(visual: VisualObject | null): void;
}

/** Deselects the object when a cell is selected. Otherwise, typed text would not go into the cell. */
function leaveVisual(focusGrid: () => void): void {
  if (visualStore.getState().selectedId === undefined) return;
  // The selection also changes when somebody else moves its cells. Text that is being typed in an object isn't
  // interrupted by that.
  if (document.activeElement?.matches("[data-visual] textarea")) return;
  selectVisual(undefined);
  requestAnimationFrame(() => {
    if (document.activeElement?.closest("[data-visual]")) focusGrid();
  });
}

/** Makes charts, pictures and shapes follow the grid, for as long as the page lives. */
export function connectVisuals(runtime: GridRuntime, view: ViewContext, host: VisualsHost): void {
  let followsPaste = false;
  followSurface(runtime, (surface) => {
    if (surface && !followsPaste) {
      followsPaste = true;
      followPaste(runtime, view);
      followObjectPaste(runtime, view);
    }
    const before = visualStore.getState().surface;
    if (surface?.sheetId !== before?.sheetId) selectVisual(undefined);
    visualStore.setState({ surface });
    // The grid creates another canvas for each workbook.
    if (surface?.canvas === before?.canvas) return;
    refreshVisuals();
    if (surface) void ended(renewCharts(view));
  });
  followCells(runtime, view);
  growCharts(runtime, view);
  moveCharts(runtime, view);
  hidePictureNames(runtime, view);
  const { api } = runtime;
  const leave = () => leaveVisual(host.focusGrid);
  api.addEvent(api.Event.SelectionMoveStart, leave);
  api.addEvent(api.Event.SelectionChanged, leave);
  visualStore.subscribe(({ selectedId, revision }, before) => {
    if (selectedId === before.selectedId && revision === before.revision) return;
    host.onSelected((selectedId !== undefined && findShownVisual(view, selectedId)) || null);
  });
}
