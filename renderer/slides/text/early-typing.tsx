/**
 * Keeps what is typed while the text editor is opening. It needs a text field, since input methods can only compose in
 * one. The field is independent of the single editors, so that nothing is lost while the person tabs from cell to cell.
 */
import { isComposing } from "../../ui-kit/index.ts";
import { frameStyle, shownSlide, useEditor } from "../editor/index.ts";
import type { TextTarget } from "./begin.ts";
import { textFrameOf } from "./frame-look.ts";
import styles from "./text.module.css";
import { t } from "./texts.ts";
import { typing } from "./typing.ts";

/**
 * An input that waits for the editor: text, the event of a key, a paste or an undo, or a function to run after the
 * inputs before it.
 */
export type EarlyInput = string | Event | (() => void);

const held: EarlyInput[] = [];
let field: HTMLTextAreaElement | null = null;
let isComposition = false;

export function holdTyping(): void {
  field?.focus({ preventScroll: true });
}

export function isHoldingTyping(): boolean {
  return field !== null && field === document.activeElement;
}

export function nextHeld(): EarlyInput | undefined {
  return held.shift();
}

export function isComposingEarly(): boolean {
  return isComposition;
}

/** Waits until the input method has finished its word. The field must keep the focus until then. */
export async function endOfComposition(): Promise<void> {
  while (isComposition) {
    // After `compositionend`, the browser still places the caret in the focused element.
    await new Promise<void>((done) =>
      field?.addEventListener("compositionend", () => void setTimeout(done), { once: true }),
    );
  }
}

/** Ends a composition at once, and keeps its text as it is. */
export function cutComposition(): void {
  if (!isComposition) return;
  field?.blur();
  holdTyping();
}

function onKeyDown(event: KeyboardEvent): void {
  const isCommand = event.ctrlKey || event.metaKey;
  if (isComposing(event) || event.altKey || (event.key.length === 1 && !isCommand)) return;
  event.preventDefault();
  event.stopPropagation();
  held.push(event);
}

function onBeforeInput(event: InputEvent): void {
  if (!event.inputType.startsWith("history")) return;
  event.preventDefault();
  held.push(new InputEvent(event.type, { inputType: event.inputType, bubbles: true, cancelable: true }));
}

function onPaste(event: ClipboardEvent): void {
  event.preventDefault();
  const clipboardData = new DataTransfer();
  for (const format of ["text/plain", "text/html"]) {
    const text = event.clipboardData?.getData(format);
    if (text) clipboardData.setData(format, text);
  }
  for (const file of event.clipboardData?.files ?? []) clipboardData.items.add(file);
  held.push(new ClipboardEvent(event.type, { clipboardData, bubbles: true, cancelable: true }));
}

/** The events of a mouse press, in the order in which browsers send them. */
const PRESS_EVENTS = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick", "contextmenu"] as const;

let press: MouseEvent[] | undefined;

/** Delays a mouse press while there is earlier input, since it may end the editing. */
function holdPress(event: MouseEvent): void {
  if (!event.isTrusted) return;
  if (event.type === "pointerdown" && !press && held.length > 0) {
    const events: MouseEvent[] = [];
    press = events;
    held.push(() => {
      press = undefined;
      for (const each of events) pressAgain(each);
    });
  }
  if (!press) return;
  press.push(event);
  event.stopImmediatePropagation();
  // Cancelling `pointerdown` would suppress `mousedown`.
  if (event.type !== "pointerdown") event.preventDefault();
}

function pressAgain(event: MouseEvent): void {
  const target = document.elementFromPoint(event.clientX, event.clientY);
  const again = event instanceof PointerEvent ? new PointerEvent(event.type, event) : new MouseEvent(event.type, event);
  const isFree = target?.dispatchEvent(again);
  // Browsers only move the focus for trusted events.
  if (event.type === "mousedown" && isFree)
    target?.closest<HTMLElement>("[tabindex], a, button, input, select, textarea")?.focus({ preventScroll: true });
}

function takeText(element: HTMLTextAreaElement): void {
  if (element.value) held.push(element.value);
  element.value = "";
}

function join(element: HTMLTextAreaElement): () => void {
  field = element;
  // A dialog returns the focus to this field when it closes, even if the editor has opened meanwhile.
  element.addEventListener("focus", () => typing.getState().open?.focus());
  element.addEventListener("keydown", onKeyDown);
  element.addEventListener("beforeinput", onBeforeInput);
  element.addEventListener("paste", onPaste);
  element.addEventListener("input", (event) => (event as InputEvent).isComposing || takeText(element));
  element.addEventListener("compositionstart", () => {
    isComposition = true;
  });
  element.addEventListener("compositionend", () => {
    isComposition = false;
    takeText(element);
  });
  for (const type of PRESS_EVENTS) window.addEventListener(type, holdPress, { capture: true });
  return () => {
    for (const type of PRESS_EVENTS) window.removeEventListener(type, holdPress, { capture: true });
    element.blur();
    field = null;
    press = undefined;
    held.length = 0;
  };
}

export function EarlyTyping({ target }: { readonly target: TextTarget }) {
  const found = textFrameOf(useEditor(shownSlide), target);
  return (
    <div className={styles.slide}>
      <div style={found && frameStyle(found.frame)}>
        <textarea
          ref={join}
          className={styles.early}
          aria-label={t.opening()}
          placeholder=" "
          rows={1}
          tabIndex={-1}
          spellCheck={false}
        />
      </div>
    </div>
  );
}
