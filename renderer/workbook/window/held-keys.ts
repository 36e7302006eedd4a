/**
 * Keys that people press while the grid can't take them: the workbook is still on its way, or the cell that they have just
 * left is being checked. They wait here, and are pressed anew afterwards. So do the words of an input method.
 */
import { pause } from "../../../shared/index.ts";
import { isChrome, isComposing, isTextField } from "../../ui-kit/index.ts";

const MODIFIERS = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock", "AltGraph"]);
const LOOKS = 250;
const PAUSE_MS = 20;

/** Of an input method, the event that ends a word. */
const waiting: (KeyboardEvent | CompositionEvent)[] = [];
/** How much there is that the grid has to finish first. */
let holds = 0;
let isPressing = false;
/** A word that was begun here is held to its end, also when the grid is ready before that. */
let isWordHeld = false;
let focusCell = () => {};

/** What people type into a field of the page's own is not held up. */
const hasOtherUse = (element: Element | null) =>
  isChrome(element) || (isTextField(element) && !element?.closest("main"));

const isHolding = () => (holds > 0 || isPressing) && !hasOtherUse(document.activeElement);

function holdKey(event: KeyboardEvent): void {
  if (!event.isTrusted || isComposing(event) || MODIFIERS.has(event.key) || !isHolding()) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  waiting.push(event);
}

function holdWord(event: CompositionEvent | Event): void {
  if (event.type === "compositionstart") isWordHeld = isHolding();
  if (!isWordHeld) return;
  event.stopImmediatePropagation();
  if (event.type !== "compositionend" || !(event instanceof CompositionEvent)) return;
  isWordHeld = false;
  waiting.push(event);
  void pressHeldKeys();
}

/** To be called before the grid is there, which would otherwise see the keys first. */
export function watchKeys(): void {
  window.addEventListener("keydown", holdKey, { capture: true });
  for (const type of ["compositionstart", "compositionupdate", "input", "compositionend"])
    window.addEventListener(type, holdWord, { capture: true });
}

export function holdKeys(): void {
  holds += 1;
}

/** For when people won't get to the cell that they are for. */
export function dropHeldKeys(): void {
  waiting.length = 0;
}

/** Once for each time that they were held. */
export async function releaseKeys(focus: () => void): Promise<void> {
  holds -= 1;
  focusCell = focus;
  await pressHeldKeys();
}

async function pressHeldKeys(): Promise<void> {
  if (isPressing || waiting.length === 0) return;
  isPressing = true;
  // The selection moves on in tasks of its own, after each entered value too.
  await pause(0);
  while (holds === 0 && !isWordHeld) {
    const event = waiting.shift();
    if (!event) break;
    focusCell();
    if (event instanceof CompositionEvent) enterWord(event);
    else pressAgain(event);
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

function enterWord({ target, data }: CompositionEvent): void {
  // The browser has put it there already, where the grid didn't see it.
  if (target instanceof HTMLElement && target.isContentEditable) target.textContent = "";
  if (data) document.execCommand("insertText", false, data);
}

/** False when it doesn't come after a while, which is then for people to see. */
export async function comesTrue(condition: () => boolean): Promise<boolean> {
  for (let look = 0; look < LOOKS && !condition(); look += 1) await pause(PAUSE_MS);
  return condition();
}
