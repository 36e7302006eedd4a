/**
 * Keeps what is typed until there is a place for it: while the text editor is opening, and while a command is deciding
 * what is selected. This needs a text field, since input methods can only compose in one.
 */
import { isComposing } from "../../ui-kit/index.ts";
import {
  awaitedCommands,
  editor,
  focusStage,
  frameStyle,
  isCommandAwaited,
  isTyping,
  shownSlide,
  stageElement,
  useEditor,
} from "../editor/index.ts";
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
  if (isCommandAwaited() || isTyping(editor.getState())) field?.focus({ preventScroll: true });
}

export function hold(input: EarlyInput): void {
  held.push(input);
}

const endsText = (input: EarlyInput) => input instanceof KeyboardEvent && ["Escape", "F2"].includes(input.key);

/** Delays a command of the clipboard or the history if it is meant for the next selection on the slide. */
export function holdCommand(run: () => void): boolean {
  const leadsToSlide = awaitedCommands.getState().some(({ next }) => next === "slide") || held.some(endsText);
  const isMeantForSlide = isHoldingTyping() && leadsToSlide;
  if (isMeantForSlide) hold(run);
  return isMeantForSlide;
}

/** Gives the focus back to the stage. */
export function stopHolding(): void {
  if (!isHoldingTyping()) return;
  field?.blur();
  focusStage();
}

/** Drops the input for a text that can't be opened, so that it isn't typed into another one. */
export function forgetHeldTyping(): void {
  held.length = 0;
}

export function isAnythingHeld(): boolean {
  return held.length > 0;
}

export function isHoldingTyping(): boolean {
  return field !== null && field === document.activeElement;
}

export function nextHeldTyping(): EarlyInput | undefined {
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
export function endComposition(): void {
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

/**
 * Delays a mouse press until the earlier input has been processed, since that may end the editing. If there is none,
 * the next keys are meant for the place of the press, even if a command such as inserting a long video is still
 * running.
 */
function holdPress(event: MouseEvent): void {
  if (!event.isTrusted) return;
  const begins = event.type === "pointerdown" && !press;
  const isOnStage = event.target instanceof Element && event.target.closest("[data-stage-area]") !== null;
  if (begins && held.length === 0 && isOnStage && isCommandAwaited()) awaitedCommands.setState([], true);
  if (begins && held.length > 0) {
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

/** A closing dialog returns the focus to the stage, although its command may still be running. */
function holdOn({ target, relatedTarget }: FocusEvent): void {
  if (isCommandAwaited() && !relatedTarget && target === stageElement()) holdTyping();
}

function takeText(element: HTMLTextAreaElement): void {
  if (element.value) held.push(element.value);
  element.value = "";
}

function join(element: HTMLTextAreaElement): () => void {
  field = element;
  // A dialog returns the focus to this field when it closes, even if there is nothing to wait for any more.
  element.addEventListener("focus", () => {
    if (isCommandAwaited()) return;
    if (isTyping(editor.getState())) typing.getState().open?.focus();
    else stopHolding();
  });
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
  window.addEventListener("focusin", holdOn);
  return () => {
    window.removeEventListener("focusin", holdOn);
    for (const type of PRESS_EVENTS) window.removeEventListener(type, holdPress, { capture: true });
    element.blur();
    field = null;
    press = undefined;
    held.length = 0;
  };
}

export function EarlyTyping({ target }: { readonly target: TextTarget | null }) {
  const slide = useEditor(shownSlide);
  const selectedId = useEditor(({ selectedIds }) => selectedIds[0] ?? "");
  const found = textFrameOf(slide, target ?? { sourceId: selectedId });
  return (
    <div className={styles.slide}>
      <div style={found && frameStyle(found.frame)}>
        <textarea
          ref={join}
          className={styles.early}
          data-keeps-keys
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
