/**
 * Returns the focus to a document after a menu or dialog of the page had taken it. This is left out if the person has
 * used the page itself since.
 */
import type { MouseEvent } from "react";
import { ended } from "../../../shared/index.ts";
import { isTextField } from "../../ui-kit/index.ts";
import { invokeDesktopChannel } from "./bridge.ts";

const POPUPS = "[data-ui-popup], [data-ui-dialog]";

let usedAt = 0;

function noteUse({ target, type, isTrusted }: Event): void {
  const isUse = type === "keydown" || isTextField(target);
  if (isTrusted && isUse && !(target instanceof Element && target.closest(POPUPS))) usedAt = Date.now();
}

export function followOwnUse(): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  for (const type of ["keydown", "pointerdown"]) window.addEventListener(type, noteUse, options);
  return () => listening.abort();
}

/**
 * Returns the focus to the document. Buttons that only change the page's layout call this, so that people can continue
 * in the document after the click.
 */
export async function returnFocusToDocument(): Promise<void> {
  await ended(invokeDesktopChannel("window.returnKeys", { usedAt }));
}

/**
 * Keeps the focus in the open document when a click changes nothing, because it hits no button, or the tab that is in
 * front already.
 */
export function keepDocumentFocus(event: MouseEvent<HTMLElement>): void {
  const pressed = event.target instanceof Element ? event.target.closest("a, button, input, [tabindex]") : null;
  if (!pressed || pressed.ariaCurrent === "true") event.preventDefault();
}

/** Watches whether a pop-up takes the focus. Returns the function to call when the pop-up is gone. */
export function followBorrowedKeys(overlay: HTMLElement): () => Promise<void> {
  // The pop-up was opened on behalf of a document, for instance because the document's assistant needs a model.
  const isForDocument = !document.hasFocus();
  // The sidebar starts to float when its own button is clicked, and so has the focus already.
  let hadKeys = overlay.contains(document.activeElement);
  overlay.addEventListener("focusin", () => {
    hadKeys = true;
  });
  return async () => {
    const isWriting = !isForDocument && isTextField(document.activeElement);
    if (!hadKeys || isWriting || document.querySelector(POPUPS)) return;
    await returnFocusToDocument();
  };
}
