import type { PointerEvent as PressEvent } from "react";

/** Follows the pointer from a press until it is released or cancelled. */
export function followPointer(
  press: Pick<PressEvent<HTMLElement>, "currentTarget" | "pointerId">,
  onMove: (event: PointerEvent) => void,
  onEnd?: () => void,
): void {
  const element = press.currentTarget;
  const listening = new AbortController();
  element.setPointerCapture(press.pointerId);
  element.addEventListener("pointermove", onMove, { signal: listening.signal });
  // The listeners are on the document, because the element may be removed meanwhile.
  document.addEventListener(
    "lostpointercapture",
    () => {
      listening.abort();
      onEnd?.();
    },
    { signal: listening.signal },
  );
}
