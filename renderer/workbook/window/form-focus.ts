/**
 * Keeps the focus in one of the grid's forms until people click elsewhere. The grid would take it back after every
 * click on a button, and text typed for the form would overwrite a cell.
 */
import { FOCUSING_UNIVER_EDITOR, IContextService } from "@univerjs/core";
import { ILayoutService, ISidebarService } from "@univerjs/ui";
import { isComposing, isTextField } from "../../ui-kit/index.ts";
import {
  type Disposer,
  formAround,
  type GridRuntime,
  inReverse,
  isInPopup,
  panelAround,
  wrapMethod,
} from "../grid/index.ts";

const FIELDS = "input:not([type=checkbox], [type=radio]), textarea";
/** Selects the dialog for choosing a range, for which people click into the sheet. */
const PICKS_CELLS = '[role=dialog]:has([data-u-comp="input"]):not(:has([data-u-comp="find-replace-dialog"]))';

/**
 * Selects the close button of a panel. The grid focuses it when the panel opens, so that Enter would close the
 * panel.
 */
const CROSS = '[data-u-comp="sidebar"] header > button';
/** Selects the last button at the end of a form, which confirms it. */
const BUTTONS = '[data-u-comp="sidebar"] .univer-justify-end:last-child > button:last-child';

const fieldsIn = (form: Element) =>
  [...form.querySelectorAll<HTMLElement>(FIELDS)].filter((field) => field.offsetParent !== null);

/** The form and the element with the focus. */
let place: { readonly form: HTMLElement; readonly element: HTMLElement } | undefined;
/** Watches for fields that appear after the latest click. */
let newFields: MutationObserver | undefined;

/** Whether a panel was opened that isn't visible yet. */
let isOpening = false;

const isPicking = () => place?.form.matches(PICKS_CELLS) === true;

function formInUse(): HTMLElement | null {
  if (place?.form.isConnected) return formAround(place.form);
  return isPicking() ? formAround(document.querySelector('[data-u-comp="sidebar"]')) : null;
}

/** Returns the focus to the form that people are using. Returns false if there is none. */
export function returnToForm(): boolean {
  const form = formInUse();
  if (!form || !place) return false;
  if (!form.contains(document.activeElement))
    (form.contains(place.element) ? place.element : form).focus({ preventScroll: true });
  return true;
}

function follow({ type, target }: Event): void {
  if (type === "pointerdown") newFields?.disconnect();
  if (isInPopup(target)) return;
  const panel = panelAround(target);
  // The panel is made focusable, or a click between its fields would move the focus outside.
  if (panel) panel.tabIndex = -1;
  const form = formAround(panel);
  if (form) place = { form, element: type === "focusin" && target instanceof HTMLElement ? target : form };
  else if (!(target instanceof HTMLCanvasElement && place?.form.isConnected && isPicking())) place = undefined;
}

/** Focuses a field and selects its default value, so that typing replaces it. */
function enterField(field: HTMLElement): void {
  field.focus({ preventScroll: true });
  if (field instanceof HTMLInputElement) field.select();
}

function begin({ target }: FocusEvent): void {
  if (!isOpening || !(target instanceof HTMLElement) || !target.matches(CROSS)) return;
  isOpening = false;
  requestAnimationFrame(() => {
    const form = formAround(target);
    if (form && document.activeElement === target) enterField(fieldsIn(form)[0] ?? form);
  });
}

/** Moves to the field that appears after a click, or to the next one after a choice from a list. */
function moveToNextField({ target }: Event): void {
  newFields?.disconnect();
  if (!(target instanceof Element)) return;
  const list = target.closest("[role^=menuitem]")?.closest("[role=menu]");
  const opener = document.getElementById(list?.getAttribute("aria-labelledby") ?? "");
  const panel = panelAround(opener ?? target);
  if (!panel) return;
  const wasForm = formAround(panel) !== null;
  const before = new Set(fieldsIn(panel));
  const goTo = (isNext: (field: HTMLElement) => boolean) => {
    const { activeElement } = document;
    if (panel.contains(activeElement) && isTextField(activeElement)) return;
    const next = fieldsIn(panel).find(isNext);
    if (next) enterField(next);
    else if (!wasForm && formAround(panel)) panel.focus({ preventScroll: true });
  };
  newFields = new MutationObserver(() => goTo((field) => !before.has(field)));
  newFields.observe(panel, { childList: true, subtree: true });
  const isBehind = (field: Element) =>
    opener !== null && (opener.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  requestAnimationFrame(() => goTo(isBehind));
}

/** Keeps the focus in the form after a list was closed with Esc. */
function endEscape(event: KeyboardEvent): void {
  if (event.key === "Escape" && event.defaultPrevented) event.stopPropagation();
}

/** Confirms a form with Enter, as in a dialog. */
function confirm(event: KeyboardEvent): void {
  const { target } = event;
  if (event.key !== "Enter" || event.defaultPrevented || isComposing(event)) return;
  const form = formAround(target);
  if (!form || (target !== form && !(target instanceof HTMLInputElement))) return;
  const button = [...form.querySelectorAll<HTMLElement>(BUTTONS)].at(-1);
  if (!button) return;
  event.preventDefault();
  // The button is focused first, since some fields only accept their number when they lose the focus.
  button.focus({ preventScroll: true });
  button.click();
}

export function keepKeysInForms({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const root = document.documentElement;
  for (const type of ["pointerdown", "focusin"]) document.addEventListener(type, follow, { capture: true });
  document.addEventListener("focusin", begin, { capture: true });
  document.addEventListener("click", moveToNextField, { capture: true });
  for (const answer of [endEscape, confirm]) root.addEventListener("keydown", answer);
  let isOpen = false;
  const panels = injector.get(ISidebarService).sidebarOptions$.subscribe(({ visible = false }) => {
    isOpening = visible && (isOpening || !isOpen);
    isOpen = visible;
  });
  return inReverse([
    () => panels.unsubscribe(),
    wrapMethod(injector.get(ILayoutService), "focus", (focus) => () => {
      const { activeElement } = document;
      // Fields for ranges are canvases, which also receive their keys from the grid.
      if ((activeElement instanceof HTMLCanvasElement && formAround(activeElement)) || !returnToForm()) focus();
      // The grid assumes that its cells have the focus now, and would clear them on Delete.
      else injector.get(IContextService).setContextValue(FOCUSING_UNIVER_EDITOR, false);
    }),
    () => {
      for (const type of ["pointerdown", "focusin"]) document.removeEventListener(type, follow, { capture: true });
      document.removeEventListener("focusin", begin, { capture: true });
      document.removeEventListener("click", moveToNextField, { capture: true });
      for (const answer of [endEscape, confirm]) root.removeEventListener("keydown", answer);
      newFields?.disconnect();
    },
  ]);
}
