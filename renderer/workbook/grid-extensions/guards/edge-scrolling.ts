import { ScrollTimer, ScrollTimerType, type Viewport } from "@univerjs/engine-render";
import { type Disposer, wrapMethod } from "../../grid/index.ts";

/** As wide as a scroll bar, which lies over the cells. */
const BAR = 15;

/** Of a cell as new workbooks have them. */
const [WIDTH, HEIGHT] = [64, 20];

/** A page that was busy doesn't catch up on it. */
const MAX_PAUSE_MS = 50;

interface Timer {
  readonly _moveX: number;
  readonly _moveY: number;
  scrollTimerType: ScrollTimerType;
  _autoScroll(viewport: Viewport | undefined): void;
}

/** Slow enough near the edge to stop at the cell that is meant, and the faster the further out the pointer is. */
const cellsPerSecond = (distance: number): number =>
  distance === 0 ? 0 : Math.sign(distance) * (6 + distance ** 2 / 100);

/** How far a pointer is out of what lies between these two. */
const beyond = (at: number, start: number, end: number): number => Math.min(0, at - start) + Math.max(0, at - end);

/**
 * What is drawn over the edge of the cells scrolls them along. The grid would begin a whole column before the right one, and
 * whoever fills the last column in sight downwards would fill those beside it. And it would go as many pixels with each frame
 * as the pointer is out, which takes whoever is to mark a list far past its end.
 */
export const scrollFromEdges = (): Disposer =>
  wrapMethod(ScrollTimer, "create", (create) => (scene, type, edges) => {
    const created = create(scene, type, edges);
    const timer = created as unknown as Timer;
    let last = performance.now();
    timer._autoScroll = (viewport) => {
      const now = performance.now();
      const seconds = Math.min(now - last, MAX_PAUSE_MS) / 1000;
      last = now;
      if (!viewport) return;
      const { left, top, width, height } = viewport;
      const goes = (way: ScrollTimerType) => (timer.scrollTimerType & way) !== 0;
      const x = goes(ScrollTimerType.X) ? beyond(timer._moveX, left, left + (width ?? 0) - BAR) : 0;
      const y = goes(ScrollTimerType.Y) ? beyond(timer._moveY, top, top + (height ?? 0) - BAR) : 0;
      if (x === 0 && y === 0) return;
      viewport.scrollByViewportDeltaVal({
        viewportScrollX: cellsPerSecond(x) * WIDTH * seconds,
        viewportScrollY: cellsPerSecond(y) * HEIGHT * seconds,
      });
    };
    return created;
  });
