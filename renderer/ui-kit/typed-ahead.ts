/**
 * Collects text that people type before the text field for it has opened. They begin right after pressing the button,
 * and their text would otherwise replace the selection in the document. It goes into an invisible text field, since
 * input methods only work in one. The next text field that gets the focus receives the text.
 */
import { isComposing } from "./commands/keys.ts";
import { isTextField, returnFocus } from "./focus.ts";
import { POPUP_MARKS } from "./overlays/popover.tsx";
import { t } from "./texts.ts";
import styles from "./typed-ahead.module.css";

const OPENS_WITHIN_MS = 1000;

let field: HTMLTextAreaElement | undefined;
let wordEnds: Promise<void> | undefined;

/** Begins to collect the typed text. */
export function holdKeys(): void {
  if (field && field === document.activeElement) return;
  end();
  const opened = document.createElement("textarea");
  opened.ariaLabel = t.opening();
  opened.className = styles.field ?? "";
  // These attributes mark the field as a pop-up, so that closing the dialog returns the focus to the element before it.
  for (const [name, value] of Object.entries(POPUP_MARKS)) opened.setAttribute(name, value);
  opened.addEventListener("keydown", keepFromPage);
  opened.addEventListener("compositionstart", () => {
    wordEnds = new Promise((resolve) =>
      // After this event, the browser still sets the caret, in the element that has the focus at that time.
      opened.addEventListener("compositionend", () => setTimeout(resolve), { once: true }),
    );
    void wordEnds.then(() => (wordEnds = undefined));
  });
  opened.addEventListener("blur", ({ relatedTarget }) => {
    // If no other element gets the focus, it may have moved to another view. The text is then returned by
    // `releaseKeys`.
    if (relatedTarget) queueMicrotask(() => handOver(relatedTarget));
  });
  document.body.append(opened);
  field = opened;
  opened.focus({ preventScroll: true });
}

/**
 * Keeps keys from the page. Enter and Tab have no effect, because the field that they are meant for isn't there yet.
 */
function keepFromPage(event: KeyboardEvent): void {
  event.stopPropagation();
  if (!isComposing(event) && ["Enter", "Tab"].includes(event.key)) event.preventDefault();
}

function end(): string {
  const typed = field?.value ?? "";
  field?.remove();
  field = undefined;
  return typed;
}

function handOver(next: EventTarget | null): void {
  const typed = end();
  // This command also notifies the listeners of the field, and adds a step to its undo history.
  if (typed && isTextField(next) && next === document.activeElement) document.execCommand("insertText", false, typed);
}

/**
 * Stops collecting text, because no field will open. The focus returns to the element before. Returns the typed text.
 */
export function releaseKeys(): string {
  if (field && field === document.activeElement) returnFocus();
  return end();
}

/** Collects typed text until a dialog has loaded. The dialog opens after the input method has finished its word. */
export async function keysAwaiting<Opened>(opening: Promise<Opened>): Promise<Opened> {
  holdKeys();
  const holder = field;
  try {
    const opened = await opening;
    while (wordEnds) await wordEnds;
    // Stops after a while if no dialog has opened.
    setTimeout(() => holder === field && !document.querySelector("[data-ui-dialog]") && releaseKeys(), OPENS_WITHIN_MS);
    return opened;
  } catch (error) {
    releaseKeys();
    throw error;
  }
}

/**
 * Like `keysAwaiting`, for a loading time of several seconds, which Escape or a click can cancel. Undefined in this
 * case.
 */
export async function keysUntil<Opened>(opening: Promise<Opened>, onGiveUp: () => void): Promise<Opened | undefined> {
  const awaited = keysAwaiting(opening);
  const holder = field;
  let giveUp = (_: Event) => {};
  const givenUp = new Promise<undefined>((resolve) => {
    giveUp = (event) => {
      // Another dialog, such as a question, has already received the text.
      if (holder !== field) return;
      if (event instanceof KeyboardEvent) {
        if (event.key !== "Escape" || isComposing(event)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      }
      releaseKeys();
      onGiveUp();
      resolve(undefined);
    };
  });
  const presses = ["keydown", "pointerdown"];
  for (const type of presses) window.addEventListener(type, giveUp, { capture: true });
  try {
    return await Promise.race([awaited, givenUp]);
  } finally {
    for (const type of presses) window.removeEventListener(type, giveUp, { capture: true });
  }
}

/** Focuses a field that has just appeared. An input method first finishes its word. */
export async function takeKeys(element: HTMLElement | null): Promise<void> {
  const holder = field;
  while (wordEnds) await wordEnds;
  const hasGoneOn = holder !== undefined && holder !== document.activeElement;
  if (hasGoneOn) end();
  if (!element || element === document.activeElement || hasGoneOn) return;
  element.focus();
  if (element instanceof HTMLTextAreaElement) element.selectionStart = element.value.length;
}
