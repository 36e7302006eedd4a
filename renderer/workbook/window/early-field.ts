/**
 * An input method only works in a field, and the grid's own comes late. Until then people write into this one, which they
 * don't see.
 */
import { t } from "./messages.ts";
import styles from "./window.module.css";

let field: HTMLElement | undefined;

export function isEarlyField(element: EventTarget | null): boolean {
  return element !== null && element === field;
}

export function openEarlyField(): void {
  const opened = document.createElement("div");
  opened.contentEditable = "true";
  opened.role = "textbox";
  opened.ariaLabel = t.opening();
  opened.className = styles.earlyField ?? "";
  document.body.append(opened);
  field = opened;
  // Another page may have the keyboard, and would lose it.
  if (document.hasFocus()) takeFocus();
  window.addEventListener("focus", takeFocus);
  opened.addEventListener("blur", () => document.hasFocus() && closeEarlyField());
}

function takeFocus(): void {
  if (document.activeElement === document.body) field?.focus({ preventScroll: true });
}

export function closeEarlyField(): void {
  window.removeEventListener("focus", takeFocus);
  const closed = field;
  field = undefined;
  closed?.remove();
}
