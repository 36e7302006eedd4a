/** When the grid has the keyboard. Whoever is nowhere else on the page is in the grid. */
import { DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY, DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { DocSelectionRenderService, IEditorService } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { isComposing, isTextField } from "../../ui-kit/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";
import { isEarlyField } from "./early-field.ts";

const CELL_EDITOR = `[contenteditable="true"][id$="${DOCS_NORMAL_EDITOR_UNIT_ID_KEY}"]`;
const DIALOG = "[data-ui-dialog], [role=dialog][aria-modal=true]";

/**
 * Around the grid, only these do something with keys: a chart, for one, which is reached by Tab. A click on a sheet's tab
 * leaves the focus on none of them.
 */
const TAKES_KEYS =
  "button, a, input, textarea, select, [contenteditable=true], [role=menu], [role=listbox], [role=dialog], [tabindex='0']:not(canvas)";

export const cellEditorIn = (host: HTMLElement) => host.querySelector<HTMLElement>(CELL_EDITOR);

/** Gives the grid the keyboard, unless it is in use elsewhere on the page. */
export function focusGrid(host: HTMLElement): void {
  const { activeElement } = document;
  const isFree = !activeElement || activeElement === document.body || !activeElement.isConnected;
  // The formula bar has an editor too, which drops what is typed before someone clicks it.
  if (isFree || host.contains(activeElement)) cellEditorIn(host)?.focus({ preventScroll: true });
}

/**
 * The cell editor may be drawn only after it was told of its cell. Then it has no caret, drops the first letter, and puts
 * the others in front of the old content. It is told again.
 */
export function canType({ univer, api }: GridRuntime): boolean {
  const injector = univer.__getInjector();
  const cells = injector.get(IEditorBridgeService);
  const render = injector.get(IRenderManagerService).getRenderById(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  const workbook = api.getActiveWorkbook();
  const [edited, cell] = [cells.getEditLocation(), workbook?.getActiveCell()];
  const isCellKnown =
    edited?.unitId === workbook?.getId() && edited?.row === cell?.getRow() && edited?.column === cell?.getColumn();
  const hasCaret = () => !!render?.with(DocSelectionRenderService).getActiveTextRange();
  if (isCellKnown && !hasCaret()) cells.refreshEditCellState();
  return !!edited && isCellKnown && hasCaret();
}

/** A field of the page's own, such as the name box, or one of the grid's panels. */
function isOtherField(element: Element | null): element is HTMLElement {
  const isEditor =
    element?.id.endsWith(DOCS_NORMAL_EDITOR_UNIT_ID_KEY) || element?.id.endsWith(DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY);
  return element instanceof HTMLElement && isTextField(element) && !isEditor && !isEarlyField(element);
}

export function followKeyboard(runtime: GridRuntime, host: HTMLElement): Disposer {
  const injector = runtime.univer.__getInjector();
  const isInFormulaBar = () =>
    injector.get(IEditorService).getFocusId() === DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY &&
    injector.get(IEditorBridgeService).isVisible().visible;
  // The grid gives its cell editor the keyboard whenever it looks at a cell anew: once a workbook has opened, after an
  // agent's change, or a few frames after a click into the formula bar. Whoever is writing elsewhere goes on there.
  const created = injector.get(IRenderManagerService).created$.subscribe((render) => {
    if (render.unitId !== DOCS_NORMAL_EDITOR_UNIT_ID_KEY) return;
    wrapMethod(render.with(DocSelectionRenderService), "focus", (focus) => () => {
      if (!isInFormulaBar() && !isOtherField(document.activeElement)) focus();
    });
  });
  // The grid asks for the keyboard before the browser has taken it from the field.
  const leaveField = () => {
    const { activeElement } = document;
    if (isOtherField(activeElement) && !host.contains(activeElement)) activeElement.blur();
  };
  const isNowhere = () => {
    const { activeElement } = document;
    const isLoose =
      !activeElement ||
      activeElement === document.body ||
      (host.contains(activeElement) && !activeElement.closest(TAKES_KEYS));
    return isLoose && document.querySelector(DIALOG) === null;
  };
  const returnToGrid = () => {
    if (document.hasFocus() && !host.inert && isNowhere() && runtime.api.getActiveWorkbook()) focusGrid(host);
  };
  // An input method begins its word where the focus is, so a key alone would come too late.
  const leave = ({ relatedTarget }: FocusEvent) => relatedTarget === null && setTimeout(returnToGrid);
  // The page may get the keyboard when nothing in it has asked for it yet.
  const arrive = () => setTimeout(returnToGrid);
  const press = (event: KeyboardEvent) => {
    const isLoose = isNowhere();
    returnToGrid();
    const editor = cellEditorIn(host);
    if (!editor || document.activeElement !== editor) return;
    canType(runtime);
    // The grid only takes keys that were pressed in it. The browser itself types where the focus is by now.
    if (!isLoose || !event.isTrusted || isComposing(event)) return;
    event.stopImmediatePropagation();
    if (!editor.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
  };
  host.addEventListener("pointerdown", leaveField, { capture: true });
  document.addEventListener("focusout", leave);
  window.addEventListener("focus", arrive);
  window.addEventListener("keydown", press, { capture: true });
  return inReverse([
    () => created.unsubscribe(),
    () => host.removeEventListener("pointerdown", leaveField, { capture: true }),
    () => document.removeEventListener("focusout", leave),
    () => window.removeEventListener("focus", arrive),
    () => window.removeEventListener("keydown", press, { capture: true }),
  ]);
}
