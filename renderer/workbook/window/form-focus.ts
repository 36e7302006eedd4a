/**
 * Whoever works in one of the grid's forms has the keys there, whatever is pressed in it, until something elsewhere is
 * pressed. The grid would take them back at every button, and what people type for the form would be written over a cell.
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
/** A field beside the sheet opens this dialog for its cells, which are pressed in the sheet. */
const PICKS_CELLS = '[role=dialog]:has([data-u-comp="input"]):not(:has([data-u-comp="find-replace-dialog"]))';

/** The cross beside a panel's title, which the framework gives the keys when it opens: Enter would close it again. */
const CROSS = '[data-u-comp="sidebar"] header > button';
/** At the end of a form, with the one that confirms it last. */
const BUTTONS = '[data-u-comp="sidebar"] .univer-justify-end:last-child > button:last-child';

const fieldsIn = (form: Element) =>
  [...form.querySelectorAll<HTMLElement>(FIELDS)].filter((field) => field.offsetParent !== null);

/** Where in a form people are. */
let place: { readonly form: HTMLElement; readonly element: HTMLElement } | undefined;
/** Looks for the fields that the latest press brings. */
let newFields: MutationObserver | undefined;

/** A panel beside the sheet has been opened, and not been shown yet. */
let isOpening = false;

const isPicking = () => place?.form.matches(PICKS_CELLS) === true;

function formInUse(): HTMLElement | null {
  if (place?.form.isConnected) return formAround(place.form);
  return isPicking() ? formAround(document.querySelector('[data-u-comp="sidebar"]')) : null;
}

/** Gives the keys back to the form that people are in. False if they are in none. */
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
  // Without this, a press between its fields would give the keys to what lies around it.
  if (panel) panel.tabIndex = -1;
  const form = formAround(panel);
  if (form) place = { form, element: type === "focusin" && target instanceof HTMLElement ? target : form };
  else if (!(target instanceof HTMLCanvasElement && place?.form.isConnected && isPicking())) place = undefined;
}

/** What is typed takes the place of the value that is preset. */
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

/** Goes on with the field that a press brings; from a list, otherwise with the one behind it. */
function goOn({ target }: Event): void {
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

/** Whoever has closed a list with Esc is still in its form. */
function endEscape(event: KeyboardEvent): void {
  if (event.key === "Escape" && event.defaultPrevented) event.stopPropagation();
}

/** Enter answers a form, as it does a dialog. */
function confirm(event: KeyboardEvent): void {
  const { target } = event;
  if (event.key !== "Enter" || event.defaultPrevented || isComposing(event)) return;
  const form = formAround(target);
  if (!form || (target !== form && !(target instanceof HTMLInputElement))) return;
  const button = [...form.querySelectorAll<HTMLElement>(BUTTONS)].at(-1);
  if (!button) return;
  event.preventDefault();
  // Some fields take their number only when they are left.
  button.focus({ preventScroll: true });
  button.click();
}

export function keepKeysInForms({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const root = document.documentElement;
  for (const type of ["pointerdown", "focusin"]) document.addEventListener(type, follow, { capture: true });
  document.addEventListener("focusin", begin, { capture: true });
  document.addEventListener("click", goOn, { capture: true });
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
      // A field for cells is a canvas, and gets its keys in this way too.
      if ((activeElement instanceof HTMLCanvasElement && formAround(activeElement)) || !returnToForm()) focus();
      // The grid takes it for certain that it has them now, and would clear its cells at Delete.
      else injector.get(IContextService).setContextValue(FOCUSING_UNIVER_EDITOR, false);
    }),
    () => {
      for (const type of ["pointerdown", "focusin"]) document.removeEventListener(type, follow, { capture: true });
      document.removeEventListener("focusin", begin, { capture: true });
      document.removeEventListener("click", goOn, { capture: true });
      for (const answer of [endEscape, confirm]) root.removeEventListener("keydown", answer);
      newFields?.disconnect();
    },
  ]);
}
