/**
 * Keys that people press while the workbook is still on its way. They wait here, and are pressed anew once the grid can
 * take them: what is typed right after opening is in the cells.
 */
import { pause } from "../../../shared/index.ts";
import { isChrome, isComposing, isTextField } from "../../ui-kit/index.ts";

const MODIFIERS = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock", "AltGraph"]);
const LOOKS = 250;
const PAUSE_MS = 20;

const waiting: KeyboardEvent[] = [];
/** What people type into a field of the page's own is not held up. */
const hasOtherUse = (element: Element | null) =>
  isChrome(element) || (isTextField(element) && !element?.closest("main"));

function hold(event: KeyboardEvent): void {
  if (!event.isTrusted || isComposing(event) || MODIFIERS.has(event.key) || hasOtherUse(document.activeElement)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  waiting.push(event);
}

export function holdKeys(): void {
  window.addEventListener("keydown", hold, { capture: true });
}

/** Gives them up when the grid isn't `ready` after a while, which is then for people to see. */
export async function releaseKeys(isReady: () => boolean, focus: () => void): Promise<void> {
  for (let look = 0; look < LOOKS && !isReady(); look += 1) await pause(PAUSE_MS);
  if (!isReady()) waiting.length = 0;
  for (let event = waiting.shift(); event; event = waiting.shift()) {
    focus();
    pressAgain(event);
    // An entered value moves the selection in tasks of its own.
    await pause(0);
  }
  window.removeEventListener("keydown", hold, { capture: true });
}

function pressAgain(event: KeyboardEvent): void {
  const target = document.activeElement ?? document.body;
  const isTaken = !target.dispatchEvent(new KeyboardEvent(event.type, event));
  const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
  // Only a real key press types by itself.
  if (!isTaken && isText) document.execCommand("insertText", false, event.key);
}
