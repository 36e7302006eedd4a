/** Dragging the selected slides to another place in the strip. */
const DRAG_START_PX = 5;
const EDGE_PX = 40;
/**
 * How fast the strip scrolls during a drag near its edge: pixels in each frame, for each pixel that the pointer is into
 * the edge.
 */
const SCROLL_RATE = 0.3;

interface Drag {
  readonly scroller: HTMLElement;
  /** Gets the pointer's distance from the top of the whole list. */
  readonly onOver: (offset: number) => void;
  readonly onEnd: (outcome: "click" | "drop" | "cancel") => void;
}

export function beginDrag(press: { clientX: number; clientY: number }, { scroller, onOver, onEnd }: Drag): void {
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  let y = press.clientY;
  let frame: number | undefined;

  function follow() {
    const { top, bottom } = scroller.getBoundingClientRect();
    scroller.scrollTop += SCROLL_RATE * (Math.max(0, y - bottom + EDGE_PX) - Math.max(0, top + EDGE_PX - y));
    onOver(y - top + scroller.scrollTop);
  }
  function everyFrame() {
    follow();
    frame = requestAnimationFrame(everyFrame);
  }
  function end(outcome: Parameters<Drag["onEnd"]>[0]) {
    listening.abort();
    if (frame !== undefined) cancelAnimationFrame(frame);
    onEnd(outcome);
  }
  function onMove({ clientX, clientY, pointerId }: PointerEvent) {
    y = clientY;
    if (frame !== undefined || Math.hypot(clientX - press.clientX, y - press.clientY) < DRAG_START_PX) return;
    scroller.setPointerCapture(pointerId);
    everyFrame();
  }
  function onRelease() {
    if (frame !== undefined) follow();
    end(frame === undefined ? "click" : "drop");
  }
  function onKey(event: KeyboardEvent) {
    event.stopPropagation();
    if (event.key === "Escape") end("cancel");
  }

  window.addEventListener("pointermove", onMove, options);
  window.addEventListener("pointerup", onRelease, options);
  window.addEventListener("pointercancel", () => end("cancel"), options);
  window.addEventListener("keydown", onKey, options);
}
