/** A page above a window's own page. It always belongs to the window that has created it. */
import type { Rectangle } from "../base/rectangles.ts";
import { ignore, within } from "../base/waiting.ts";
import type { DesktopPage, PageOptions } from "../page/desktop-page.ts";
import type { Cutout } from "./cutouts.page.ts";
import type { ViewSeat } from "./view-seat.ts";

export interface ViewOptions extends PageOptions {
  /** The bounds relative to the window's content area. */
  readonly bounds?: Rectangle;
  /** Whether the view is visible. False by default. */
  readonly visible?: boolean;
  /**
   * The background as a CSS colour, which is white by default. With "transparent", the content behind the view is
   * visible.
   */
  readonly backgroundColor?: string;
}

/** Waits for two frames, since the first one may still have the layout for the view's previous size. */
const TWO_FRAMES = "new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(() => drawn())))";
/** The time limit for drawing. If the page is busy for longer, it is shown as it is. */
const DRAWING_LIMIT_MS = 10_000;
/** How long a hidden view draws itself in advance. */
const AHEAD_LIMIT_MS = 30_000;

export const NO_BOUNDS: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

export class DesktopView {
  readonly page: DesktopPage;
  readonly #seat: ViewSeat;
  readonly #nextLayer: () => number;
  #showings = 0;

  /** @internal */
  constructor(page: DesktopPage, seat: ViewSeat, nextLayer: () => number) {
    this.page = page;
    this.#seat = seat;
    this.#nextLayer = nextLayer;
    page.setVisible(seat.layout.visible);
  }

  get bounds(): Rectangle {
    return this.#seat.layout.bounds ?? NO_BOUNDS;
  }

  get isVisible(): boolean {
    return this.#seat.layout.visible && !this.page.isDestroyed;
  }

  setBounds({ x, y, width, height }: Rectangle): void {
    this.#seat.arrange({ bounds: { x, y, width, height } });
  }

  /** Sets the holes through which the window's own page is visible and can be used. */
  setCutouts(cutouts: readonly Cutout[]): void {
    this.#seat.arrange({ cutouts });
  }

  /** Makes a hidden view draw itself from now on, since it will be shown once it has loaded. */
  drawAhead(): void {
    if (this.isVisible) return;
    const showing = ++this.#showings;
    this.#seat.arrange({ beneath: true });
    setTimeout(() => showing === this.#showings && this.#seat.arrange({ beneath: false }), AHEAD_LIMIT_MS).unref();
  }

  /**
   * Shows or hides the view. The page of a hidden view keeps running with its size, but draws nothing. Before it is
   * shown, the view draws itself behind the window's own page, so that an unfinished page is never visible.
   */
  setVisible(visible: boolean): void {
    const showing = ++this.#showings;
    this.#seat.arrange({ visible, beneath: visible });
    this.page.setVisible(visible);
    if (!visible) return;
    void within(DRAWING_LIMIT_MS, "Drawing", this.page.evaluate(TWO_FRAMES))
      .catch(ignore)
      .then(() => showing === this.#showings && this.#seat.arrange({ beneath: false }));
  }

  /** Puts the view above all others of its window. */
  raise(): void {
    this.#seat.arrange({ layer: this.#nextLayer() });
  }

  close(): void {
    this.page.close();
  }
}
