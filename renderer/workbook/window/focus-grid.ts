import { DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { DocSelectionRenderService } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { view } from "../view/index.ts";
import { isEarlyField } from "./early-field.ts";
import { isWordBegun } from "./held-keys.ts";

const RETRIES = 10;
const CELL_EDITOR = `[contenteditable="true"][id$="${DOCS_NORMAL_EDITOR_UNIT_ID_KEY}"]`;

/** Gives the grid the keyboard, unless it is in use elsewhere on the page. */
export function focusGrid(host: HTMLElement, retries = RETRIES): void {
  const workbook = view.gridRef.current?.api.getActiveWorkbook();
  if (!workbook || isWordBegun()) return;
  if (!document.hasFocus()) {
    window.addEventListener("focus", () => focusGrid(host), { once: true });
    return;
  }
  const { activeElement } = document;
  const isFree =
    !activeElement || activeElement === document.body || !activeElement.isConnected || isEarlyField(activeElement);
  if (!isFree && !host.contains(activeElement)) return;
  // The formula bar has an editor too, which drops what is typed before someone clicks it.
  const editor = host.querySelector<HTMLElement>(CELL_EDITOR);
  if (editor?.closest("[inert]") && retries > 0) {
    requestAnimationFrame(() => focusGrid(host, retries - 1));
    return;
  }
  editor?.focus({ preventScroll: true });
}

/** The cell that is selected, and typed into next. */
export function isCellKnown(): boolean {
  const { univer, api } = view.gridRef.current ?? {};
  const edited = univer?.__getInjector().get(IEditorBridgeService).getEditLocation();
  const workbook = api?.getActiveWorkbook();
  const cell = workbook?.getActiveCell();
  return (
    !!edited &&
    edited.unitId === workbook?.getId() &&
    edited.row === cell?.getRow() &&
    edited.column === cell.getColumn()
  );
}

/**
 * The cell editor may be drawn only after it was told of its cell. Then it has no caret, drops the first letter, and puts
 * the others in front of the old content. It is told again.
 */
function prepareCellEditor(): boolean {
  const injector = view.gridRef.current?.univer.__getInjector();
  const render = injector?.get(IRenderManagerService).getRenderById(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  const hasCaret = () => !!render?.with(DocSelectionRenderService).getActiveTextRange();
  if (!hasCaret()) injector?.get(IEditorBridgeService).refreshEditCellState();
  return hasCaret();
}

/** Around the grid, only these do something with keys. A click on a sheet's tab leaves the focus on none of them. */
const TAKES_KEYS =
  "button, a, input, textarea, select, [contenteditable=true], [role=menu], [role=listbox], [role=dialog]";

/**
 * A key that is pressed while nothing has use for it is meant for the grid, which gets the focus in time to take it. False
 * when it can't yet.
 */
export function takesKey(host: HTMLElement): boolean {
  const { activeElement } = document;
  const isLoose =
    !activeElement ||
    activeElement === document.body ||
    isEarlyField(activeElement) ||
    (host.contains(activeElement) && !activeElement.closest(TAKES_KEYS));
  const isOverlaid = document.querySelector("[data-ui-dialog], [role=dialog][aria-modal=true]") !== null;
  if (!isLoose || isOverlaid || !view.gridRef.current?.api.getActiveWorkbook()) return true;
  if (!document.hasFocus()) return false;
  focusGrid(host, 0);
  return document.activeElement?.matches(CELL_EDITOR) === true && prepareCellEditor();
}
