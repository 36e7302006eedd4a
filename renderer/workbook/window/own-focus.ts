/**
 * Keeps this page from taking the focus while people are using the surrounding page, as when a cell is updated or a
 * question appears. An element that requests the focus meanwhile gets it when people return.
 */
export function avoidTakingFocus(): void {
  const { focus } = HTMLElement.prototype;
  let asked: HTMLElement | undefined;
  let isPressed = false;
  HTMLElement.prototype.focus = function (this: HTMLElement, options?: FocusOptions) {
    if (document.hasFocus() || isPressed) focus.call(this, options);
    else asked = this;
  };
  // The page gets the focus only after the click was handled, so the click already counts as a return.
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
