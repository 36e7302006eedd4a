/**
 * What people type while the grid can't take it: the workbook is still on its way, or the cell that they have just left is
 * being checked. Keys wait here, and are pressed anew afterwards. So do the words of an input method, and the clicks that
 * follow: else what was typed before them would end up in the cell that they choose.
 */
import { pause } from "../../../shared/index.ts";
import { isChrome, isComposing, isTextField } from "../../ui-kit/index.ts";
import { isEarlyField } from "./early-field.ts";

const MODIFIERS = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock", "AltGraph"]);
const PAUSE_MS = 20;
const LOOKS = { forDialog: 250, forKeyboard: 100, forWorkbook: 3000 };

/** Of an input method, the event that ends a word. */
const waiting: (KeyboardEvent | CompositionEvent | MouseEvent)[] = [];
/** False while a key is the grid's, and would be lost there. */
let canPress = () => true;
/** How much there is that the grid has to finish first. */
let holds = 0;
let isPressing = false;
/** A word that was begun here is held to its end, also when the grid is ready before that. */
let isWordHeld = false;
let isWordDropped = false;

/** What people type into a field of the page's own is not held up. */
const hasOtherUse = (element: Element | null) =>
  isChrome(element) || (isTextField(element) && !element?.closest("main") && !isEarlyField(element));

const isHolding = () => holds > 0 || isPressing;

function holdKey(event: KeyboardEvent): void {
  if (!event.isTrusted || isComposing(event) || MODIFIERS.has(event.key)) return;
  if (hasOtherUse(document.activeElement) || (!isHolding() && canPress())) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  waiting.push(event);
  void pressHeldKeys();
}

function holdWord(event: CompositionEvent | Event): void {
  const { activeElement } = document;
  if (event.type === "compositionstart") {
    isWordHeld = isEarlyField(activeElement) || (isHolding() && !hasOtherUse(activeElement));
    isWordDropped = false;
  }
  if (!isWordHeld) return;
  event.stopImmediatePropagation();
  if (event.type !== "compositionend" || !(event instanceof CompositionEvent)) return;
  isWordHeld = false;
  if (!isWordDropped) waiting.push(event);
  void pressHeldKeys();
}

const POINTER_EVENTS = ["pointerdown", "mousedown", "pointermove", "pointerup", "mouseup", "click", "dblclick"];

/** Menus and the like are there at any time. */
const choosesCell = (target: EventTarget | null) =>
  target instanceof Element && (target.closest("main") !== null || isTextField(target));

/** Wherever it ends, a press that waits has to end after it began: else the grid goes on selecting. */
const endsHeldPress = ({ type }: Event) =>
  type === "pointerup" && waiting.findLast((one) => /^pointer(down|up)$/.test(one.type))?.type === "pointerdown";

function holdClick(event: Event): void {
  if (!(event instanceof MouseEvent) || !event.isTrusted || (waiting.length === 0 && !isPressing)) return;
  if (!choosesCell(event.target) && !endsHeldPress(event)) return;
  if (event.type === "pointermove" && !waiting.some(({ type }) => type === "pointerdown")) return;
  event.stopImmediatePropagation();
  // Without the one for the pointer, the browser would leave out those for the mouse.
  if (event.type !== "pointerdown") event.preventDefault();
  waiting.push(event);
  void pressHeldKeys();
}

/** To be called before the grid is there, which would otherwise see the keys first. */
export function watchKeys(): void {
  window.addEventListener("keydown", holdKey, { capture: true });
  for (const type of POINTER_EVENTS) window.addEventListener(type, holdClick, { capture: true });
  for (const type of ["compositionstart", "compositionupdate", "input", "compositionend"])
    window.addEventListener(type, holdWord, { capture: true });
}

/** From then on, keys are also held where `takesKey` says that the grid can't take them. */
export function giveKeysTo(takesKey: () => boolean): void {
  canPress = takesKey;
}

/** An input method would lose the word with the focus. */
export function isWordBegun(): boolean {
  return isWordHeld;
}

export function holdKeys(): void {
  holds += 1;
}

/** For when people won't get to the cell that they are for. */
export function dropHeldKeys(): void {
  waiting.length = 0;
  isWordDropped = true;
}

/** Once for each time that they were held. */
export async function releaseKeys(): Promise<void> {
  // The selection moves on in tasks of its own.
  await pause(0);
  holds -= 1;
  await pressHeldKeys();
}

async function pressHeldKeys(): Promise<void> {
  if (isPressing || holds > 0) return;
  isPressing = true;
  while (holds === 0 && !isWordHeld && waiting.length > 0) {
    // The grid's field can't be reached before it has been drawn.
    await comesTrue(canPress, "forKeyboard");
    // Meanwhile a word may have been begun, which would end with the next key.
    if (holds > 0 || isWordHeld) break;
    const event = waiting.shift();
    if (event instanceof MouseEvent) {
      clickAgain(event);
      continue;
    }
    if (event instanceof CompositionEvent) enterWord(event);
    else if (event) pressAgain(event);
    // The selection also moves on after each entered value.
    await pause(0);
  }
  isPressing = false;
}

function pressAgain(event: KeyboardEvent): void {
  const target = document.activeElement ?? document.body;
  const isTaken = !target.dispatchEvent(new KeyboardEvent(event.type, event));
  const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
  // Only a real key press types by itself.
  if (!isTaken && isText) document.execCommand("insertText", false, event.key);
}

const FOCUSABLE = "a[href], button, input, select, textarea, [tabindex], [contenteditable]";

function clickAgain(event: MouseEvent): void {
  const { target, type } = event;
  const again = event instanceof PointerEvent ? new PointerEvent(type, event) : new MouseEvent(type, event);
  const isTaken = !target?.dispatchEvent(again);
  // Only a real press brings the keyboard along.
  const field = type === "mousedown" && !isTaken && target instanceof Element && target.closest(FOCUSABLE);
  if (field instanceof HTMLElement) field.focus();
}

function enterWord({ target, data }: CompositionEvent): void {
  // The browser has put it there already, where the grid didn't see it.
  if (target instanceof HTMLElement && target.isContentEditable) target.textContent = "";
  if (data) document.execCommand("insertText", false, data);
}

/** False when it doesn't come after a while, which is then for people to see. */
export async function comesTrue(condition: () => boolean, patience: keyof typeof LOOKS): Promise<boolean> {
  for (let look = 0; look < LOOKS[patience] && !condition(); look += 1) await untilNextLook();
  return condition();
}

/** In a view that nobody uses yet, nobody types either, and much is not drawn. */
function untilNextLook(): Promise<unknown> {
  if (document.hasFocus()) return pause(PAUSE_MS);
  return new Promise((resolve) => window.addEventListener("focus", resolve, { once: true }));
}
