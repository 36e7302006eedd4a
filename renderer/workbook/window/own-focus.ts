/**
 * The workbook lies within another page, and a script here could take the keyboard from it: a cell was looked at anew, or
 * a question came up. Whatever asks for the focus meanwhile gets it once people come back.
 */
export function leaveKeyboardToOthers(): void {
  const { focus } = HTMLElement.prototype;
  let asked: HTMLElement | undefined;
  let isPressed = false;
  HTMLElement.prototype.focus = function (this: HTMLElement, options?: FocusOptions) {
    if (document.hasFocus() || isPressed) focus.call(this, options);
    else asked = this;
  };
  // The browser brings the keyboard along only after the press has been handled.
  const press = () => {
    isPressed = true;
    asked = undefined;
    setTimeout(() => (isPressed = false));
  };
  for (const type of ["pointerdown", "mousedown"]) window.addEventListener(type, press, { capture: true });
  window.addEventListener("focus", () => {
    const { activeElement } = document;
    const isFree = !activeElement || activeElement === document.body || !!asked?.closest("[role=dialog]");
    if (asked?.isConnected && isFree) focus.call(asked, { preventScroll: true });
    asked = undefined;
  });
}
