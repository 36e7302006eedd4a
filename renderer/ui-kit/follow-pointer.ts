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
  // An element that goes away meanwhile gets no more events; its document does.
  document.addEventListener(
    "lostpointercapture",
    () => {
      listening.abort();
      onEnd?.();
    },
    { signal: listening.signal },
  );
}
