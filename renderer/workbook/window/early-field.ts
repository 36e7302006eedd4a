/**
 * An invisible field that takes what people type while a workbook is being loaded. A real field is needed for input
 * methods. It records the text for each cell, and `typed-ahead.ts` enters it later.
 */
import { isComposing } from "../../ui-kit/index.ts";
import { t } from "./texts.ts";
import styles from "./window.module.css";

/** The text for a cell, and what ended it: Enter, an arrow key, a command such as Ctrl+S, or a click. */
export interface TypedCell {
  readonly text: string;
  readonly end: KeyboardEvent | MouseEvent;
}

const MODIFIERS = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock", "AltGraph"]);

let field: HTMLTextAreaElement | undefined;
const typed: TypedCell[] = [];
let wordEnds: Promise<unknown> | undefined;
let held: Promise<void> | undefined;
let release: (() => void) | undefined;

export function isEarlyField(element: EventTarget | null): boolean {
  return element !== null && element === field;
}

/** Opens the field. It has to be called before the grid is created, which would otherwise handle the keys first. */
export function openEarlyField(): void {
  if (field) return;
  const opened = document.createElement("textarea");
  opened.ariaLabel = t.opening();
  opened.className = styles.earlyField ?? "";
  document.body.append(opened);
  field = opened;
  takeFocus();
  window.addEventListener("focus", takeFocus);
  document.addEventListener("focusout", followFocus);
  window.addEventListener("keydown", noteKey, { capture: true });
  // Pasting is ignored here, since it may concern many cells, which don't exist yet.
  opened.addEventListener("paste", (event) => event.preventDefault());
  opened.addEventListener("compositionstart", () => {
    wordEnds = new Promise((resolve) => opened.addEventListener("compositionend", resolve, { once: true }));
    void wordEnds.then(() => (wordEnds = undefined));
  });
}

function takeFocus(): void {
  const { activeElement } = document;
  // The focus isn't taken if people are in another page, such as that of a dialog.
  if (!document.hasFocus()) return;
  // An element that has become inert loses the focus only in the next frame, and people may type before that.
  if (activeElement === document.body || activeElement?.closest("[inert]")) field?.focus({ preventScroll: true });
}

/**
 * Takes the focus back when nothing else has it, as after a menu was closed. An input method would otherwise start
 * without a field.
 */
function followFocus({ relatedTarget }: FocusEvent): void {
  if (relatedTarget === null) setTimeout(takeFocus);
}

function noteKey(event: KeyboardEvent): void {
  if (!field || !event.isTrusted) return;
  takeFocus();
  // Escape closes a dialog, even if that doesn't have the focus.
  const isForDialog = event.key === "Escape" && document.querySelector("[data-ui-dialog]");
  if (document.activeElement !== field || isForDialog) return;
  event.stopImmediatePropagation();
  const isCommand = event.ctrlKey || event.metaKey || event.altKey;
  // Shift+Space selects the row, unless people have already typed something.
  const isSpaceForRow = event.key === " " && event.shiftKey && field.value === "";
  const isLetter = event.key.length === 1 && !isSpaceForRow;
  const isText = !isCommand && (isLetter || (event.key === "Backspace" && field.value !== ""));
  if (isText || isComposing(event) || MODIFIERS.has(event.key)) return;
  event.preventDefault();
  endCell(event);
}

function endCell(end: TypedCell["end"]): void {
  typed.push({ text: field?.value ?? "", end });
  if (field) field.value = "";
}

/** Selects elements that can be used while the sheet can't. */
const ANSWERS = "[data-ui-dialog], [data-answers-always]";

/** Records clicks while the window is visible but can't react yet. */
export function notePresses(): void {
  window.addEventListener("pointerdown", notePress, { capture: true });
}

/** The largest movement of a click in pixels. Beyond that, it is a drag. */
const SLACK = 5;

let following = new AbortController();

function notePress(press: PointerEvent): void {
  if (!press.isTrusted || (press.target as Element).closest(ANSWERS)) return;
  press.stopImmediatePropagation();
  endCell(press);
  // Events that belong to the click may arrive when the window reacts again. This ends with the next click.
  following.abort();
  following = new AbortController();
  const { signal } = following;
  const follow = (event: MouseEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    const isDrag = event.type === "pointerup" && Math.hypot(event.x - press.x, event.y - press.y) > SLACK;
    if (field && (isDrag || event.type === "dblclick")) endCell(event);
  };
  for (const type of ["mousedown", "pointerup", "mouseup", "click", "dblclick", "auxclick", "contextmenu"] as const)
    window.addEventListener(type, follow, { capture: true, signal });
  window.addEventListener("pointerdown", () => following.abort(), { capture: true, signal });
}

/** Drops the recorded input, because the work that it should follow wasn't done. */
export function forgetTyped(): void {
  typed.length = 0;
  if (field) field.value = "";
}

/** Holds back further input until its target cell is known. */
export function holdTyped(): void {
  held ??= new Promise((resolve) => {
    release = resolve;
  });
}

export function releaseTyped(): void {
  held = undefined;
  release?.();
}

/** The text for the next cell, in the order of typing. Undefined if there is none, and if no input method is active. */
export async function nextTypedText(): Promise<TypedCell | undefined> {
  while (held || (typed.length === 0 && wordEnds)) await (held ?? wordEnds);
  return typed.shift();
}

/** Closes the field. Returns the unfinished text, and whether the field still had the focus. */
export function closeEarlyField(): { readonly text: string; readonly hadFocus: boolean } {
  window.removeEventListener("focus", takeFocus);
  document.removeEventListener("focusout", followFocus);
  window.removeEventListener("keydown", noteKey, { capture: true });
  window.removeEventListener("pointerdown", notePress, { capture: true });
  const rest = { text: field?.value ?? "", hadFocus: isEarlyField(document.activeElement) };
  field?.remove();
  field = undefined;
  typed.length = 0;
  return rest;
}
