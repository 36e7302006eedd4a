import { DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { DocSelectionManagerService } from "@univerjs/docs";
import { DocSelectionRenderService } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { view } from "./view.ts";

const RETRIES = 10;

/** Gives the grid the keyboard, unless it is in use elsewhere on the page. */
export function focusGrid(host: HTMLElement, retries = RETRIES): void {
  const workbook = view.gridRef.current?.api.getActiveWorkbook();
  if (!workbook) return;
  if (!document.hasFocus()) {
    window.addEventListener("focus", () => focusGrid(host), { once: true });
    return;
  }
  const { activeElement } = document;
  const isFree = !activeElement || activeElement === document.body || !activeElement.isConnected;
  if (!isFree && !host.contains(activeElement)) return;
  // The formula bar has an editor too, which drops what is typed before someone clicks it.
  const editor = host.querySelector<HTMLElement>(`[contenteditable="true"][id$="${DOCS_NORMAL_EDITOR_UNIT_ID_KEY}"]`);
  if (editor?.closest("[inert]") && retries > 0) {
    requestAnimationFrame(() => focusGrid(host, retries - 1));
    return;
  }
  editor?.focus({ preventScroll: true });
}

function cellEditor(): DocSelectionRenderService | undefined {
  const renders = view.gridRef.current?.univer.__getInjector().get(IRenderManagerService);
  return renders?.getRenderById(DOCS_NORMAL_EDITOR_UNIT_ID_KEY)?.with(DocSelectionRenderService);
}

/** Before it knows its cell, it would put what is typed in front of the old content. */
export function isCellEditorReady(): boolean {
  const cell = view.gridRef.current?.univer.__getInjector().get(IEditorBridgeService).getEditLocation();
  return !!cell && !!cellEditor()?.getActiveTextRange();
}

/** Right after a workbook opens the cell editor has no caret yet, and would drop the first letter. */
function placeCaret(): void {
  const injector = view.gridRef.current?.univer.__getInjector();
  const unitId = DOCS_NORMAL_EDITOR_UNIT_ID_KEY;
  const editor = cellEditor();
  if (!editor || editor.getActiveTextRange()) return;
  const caret = { startOffset: 0, endOffset: 0 };
  injector?.get(DocSelectionManagerService).replaceDocRanges([caret], { unitId, subUnitId: unitId });
}

/** Around the grid, only these do something with keys. A click on a sheet's tab leaves the focus on none of them. */
const TAKES_KEYS =
  "button, a, input, textarea, select, [contenteditable=true], [role=menu], [role=listbox], [role=dialog]";

/** A key that is pressed while nothing has use for it is meant for the grid, which gets the focus in time to take it. */
export function catchLooseKeys(host: HTMLElement): void {
  const isOverlaid = () => document.querySelector("[data-ui-dialog], [role=dialog][aria-modal=true]") !== null;
  window.addEventListener(
    "keydown",
    () => {
      const { activeElement } = document;
      const isLoose =
        !activeElement ||
        activeElement === document.body ||
        (host.contains(activeElement) && !activeElement.closest(TAKES_KEYS));
      if (!isLoose || isOverlaid()) return;
      focusGrid(host, 0);
      placeCaret();
    },
    { capture: true },
  );
}
