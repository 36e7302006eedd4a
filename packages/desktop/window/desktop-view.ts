/** A page laid over a window's own. It stays in the window that created it. */
import type { Rectangle } from "../base/rectangles.ts";
import type { DesktopPage, PageOptions } from "../page/desktop-page.ts";
import type { Cutout } from "./cutouts.page.ts";
import type { ViewSeat } from "./view-seat.ts";

export interface ViewOptions extends PageOptions {
  /** Relative to the window's content area. */
  readonly bounds?: Rectangle;
  /** A view starts hidden unless this is true. */
  readonly visible?: boolean;
  /** A CSS colour, white by default. Through "transparent" one sees what lies beneath. */
  readonly backgroundColor?: string;
}

export const NO_BOUNDS: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

export class DesktopView {
  readonly page: DesktopPage;
  readonly #seat: ViewSeat;
  readonly #nextLayer: () => number;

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

  /** Through them one sees and reaches the window's own page. */
  setCutouts(cutouts: readonly Cutout[]): void {
    this.#seat.arrange({ cutouts });
  }

  /** A hidden view's page lives on, at its size. */
  setVisible(visible: boolean): void {
    this.#seat.arrange({ visible });
    this.page.setVisible(visible);
  }

  /** Lays it over all other views of its window. */
  raise(): void {
    this.#seat.arrange({ layer: this.#nextLayer() });
  }

  close(): void {
    this.page.close();
  }
}
