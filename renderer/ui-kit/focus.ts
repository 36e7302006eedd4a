import { type MouseEvent, useRef } from "react";

/**
 * The elements that only take the focus temporarily: the ribbon, the status bar and pop-ups. They have the attribute
 * `data-ui-chrome`.
 */
const BORROWER = "[data-ui-chrome], [data-base-ui-focus-guard]";

let lender: (() => void) | undefined;

function isWithin(target: EventTarget | null, selector: string): boolean {
  return target instanceof Element && target.closest(selector) !== null;
}

/** Whether an element only takes the focus temporarily. This includes dialogs. */
export function isChrome(target: EventTarget | null): boolean {
  return isWithin(target, `${BORROWER}, [data-ui-dialog]`);
}

export function isTextField(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return !/^(checkbox|radio|range|button|submit|file|color)$/.test(target.type);
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable);
}

const CONTROL = "a[href], button:enabled, input:enabled, [tabindex='0']";

/**
 * Finds the element that gets the focus if a row of a list is deleted: the same one in the next row, in the previous
 * row, or an element around them.
 */
function captureNeighbour(element: HTMLElement): () => HTMLElement | null | undefined {
  const row = element.closest("li, tr");
  const places = [row?.nextElementSibling, row?.previousElementSibling, row?.parentElement?.parentElement];
  return () => places.find((place) => place?.isConnected)?.querySelector<HTMLElement>(CONTROL);
}

const lengthOf = (node: Node) => (node instanceof CharacterData ? node.length : node.childNodes.length);

/**
 * Returns a function that restores the focus of an element with its current text selection. A `Range` can't be used,
 * since it collapses when an editor marks the selected text, as some do while they don't have the focus.
 */
function captureFocus(element: EventTarget | null): () => void {
  if (!(element instanceof HTMLElement)) return () => {};
  const selection = getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = (element.isContentEditable && selection) || {};
  const isThere = (node: Node, offset: number) => element.contains(node) && offset <= lengthOf(node);
  const findNeighbour = captureNeighbour(element);
  return () => {
    if (!element.isConnected) return findNeighbour()?.focus();
    element.focus({ preventScroll: true });
    if (!anchorNode || !focusNode || !isThere(anchorNode, anchorOffset) || !isThere(focusNode, focusOffset)) return;
    selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  };
}

const waysBack = new WeakMap<Element, () => void>();

/** Stores the function that restores the focus after an open dialog is closed. */
export function restoreFocusAfter(dialog: Element, restoreFocus: () => void): void {
  waysBack.set(dialog, restoreFocus);
}

/**
 * Returns a function that restores the focus after a new dialog is closed. If a pop-up has the focus now, it will be
 * gone by then, and so may be the dialog before. In these cases, the element before them gets the focus.
 */
export function captureOrigin(): () => void {
  const active = document.activeElement;
  if (isWithin(active, "[data-ui-popup]") && lender) return lender;
  const dialog = active?.closest("[data-ui-dialog]");
  const restoreFocus = captureFocus(active);
  return () => (dialog?.isConnected === false ? waysBack.get(dialog)?.() : restoreFocus());
}

export function watchFocus(): () => void {
  // This listener runs before that of the text's editor, which marks the selection.
  const onBlur = (event: FocusEvent) => {
    if (isWithin(event.target, BORROWER)) return;
    lender = isWithin(event.relatedTarget, BORROWER) ? captureFocus(event.target) : undefined;
  };
  document.addEventListener("blur", onBlur, true);
  return () => document.removeEventListener("blur", onBlur, true);
}

/** Returns the focus to the document, if the ribbon or a pop-up has it. */
export function returnFocus(): void {
  const active = document.activeElement;
  if (active === document.body || isWithin(active, BORROWER)) lender?.();
}

/** A handler for mouse-down events that prevents clicks from moving the focus. */
export function keepFocus(event: MouseEvent): void {
  if (isTextField(event.target)) return;
  event.preventDefault();
  // If this page is inside another one that has the focus, it would not receive any keys.
  if (!document.hasFocus()) window.focus();
}

/**
 * Determines the focus after a pop-up is closed: its button if that had the focus, or else the document, unless the
 * focus has already moved.
 */
export function usePopupFocus() {
  const opener = useRef<Element | null>(null);
  return {
    noteOpener(open: boolean) {
      if (open) opener.current = isWithin(document.activeElement, BORROWER) ? document.activeElement : null;
    },
    finalFocus() {
      // The focus isn't moved if the person has changed to another view or window.
      if (!document.hasFocus()) return false;
      const active = document.activeElement;
      if (active !== document.body && !isWithin(active, "[data-closed]")) return false;
      if (opener.current instanceof HTMLElement && opener.current.isConnected) return opener.current;
      returnFocus();
      return false;
    },
  };
}
