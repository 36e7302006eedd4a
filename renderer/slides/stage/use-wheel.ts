import { type RefObject, useEffect } from "react";
import { clamp } from "../../../shared/index.ts";
import type { Point } from "../editor/index.ts";
import { turnPage } from "./commands.ts";
import { isGestureUnderWay } from "./pointer/machine.ts";
import { createWheelStepFilter } from "./rules/wheel-steps.ts";

/**
 * How much the wheel zooms. A pinch sends small deltas. A notch sends a large one, which is limited to a step of about
 * a tenth.
 */
const ZOOM_PER_DELTA = 0.01;
const MAX_ZOOM_DELTA = 10;

/**
 * Handles the wheel. With Ctrl, it zooms. Otherwise it scrolls a slide that is too large, and turns the page of one
 * that fits.
 */
export function useWheel(viewport: RefObject<HTMLElement | null>, zoomAt: (point: Point, factor: number) => void) {
  useEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const steps = createWheelStepFilter();
    const onWheel = (event: WheelEvent) => {
      if (event.ctrlKey || event.metaKey) {
        event.preventDefault();
        const { left, top } = element.getBoundingClientRect();
        const delta = clamp(event.deltaY, -MAX_ZOOM_DELTA, MAX_ZOOM_DELTA);
        zoomAt({ x: event.clientX - left, y: event.clientY - top }, Math.exp(-delta * ZOOM_PER_DELTA));
      } else if (element.scrollHeight <= element.clientHeight && !event.shiftKey && !isGestureUnderWay()) {
        const step = Math.abs(event.deltaY) > Math.abs(event.deltaX) ? steps.feed(event.deltaY, event.timeStamp) : 0;
        if (step !== 0) turnPage(step);
      }
    };
    element.addEventListener("wheel", onWheel, { passive: false });
    return () => element.removeEventListener("wheel", onWheel);
  }, [viewport, zoomAt]);
}
