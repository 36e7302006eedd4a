import { ScrollTimer, ScrollTimerType, type Viewport } from "@univerjs/engine-render";
import { type Disposer, wrapMethod } from "../../grid/index.ts";

/** The width of a scroll bar, which covers part of the cells. */
const BAR = 15;

/** The size of a cell in a new workbook. */
const [WIDTH, HEIGHT] = [64, 20];

/** The longest time for which a frame scrolls. A page that was busy must not jump afterwards. */
const MAX_PAUSE_MS = 50;

interface Timer {
  readonly _moveX: number;
  readonly _moveY: number;
  scrollTimerType: ScrollTimerType;
  _autoScroll(viewport: Viewport | undefined): void;
}

/**
 * The speed of scrolling: slow near the edge, so that people can stop at a cell, and faster the further out the pointer
 * is.
 */
const cellsPerSecond = (distance: number): number =>
  distance === 0 ? 0 : Math.sign(distance) * (6 + distance ** 2 / 100);

/** How far a position lies outside the range from `start` to `end`. */
const beyond = (at: number, start: number, end: number): number => Math.min(0, at - start) + Math.max(0, at - end);

/**
 * Scrolls the sheet while people drag beyond its edge. The grid starts scrolling a whole column before the right edge,
 * so that filling the last visible column would include those beside it. Its speed also makes people overshoot the end
 * of a list.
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
