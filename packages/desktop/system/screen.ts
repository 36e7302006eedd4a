/** The displays and the theme of the system, which are kept up to date. */
import { Observable } from "../base/events.ts";
import { centreDistance, overlapArea, type Rectangle } from "../base/rectangles.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import type { Display, Surroundings } from "./system-page.page.ts";
import type { SystemPage } from "./system-page.ts";

export interface ScreenEvents {
  "display-added": [Display];
  "display-removed": [Display];
  "display-changed": [Display];
  "theme-changed": [];
}

export class DesktopScreen extends Observable<ScreenEvents> {
  #surroundings: Surroundings;

  /** @internal */
  static async open(page: SystemPage): Promise<DesktopScreen> {
    const screen = new DesktopScreen(await page.call("surroundings"));
    page.on("signal", (signal) => signal.kind === "surroundings" && screen.#update(signal.surroundings));
    return screen;
  }

  private constructor(surroundings: Surroundings) {
    super();
    this.#surroundings = surroundings;
  }

  get displays(): readonly Display[] {
    return this.#surroundings.displays;
  }

  get primaryDisplay(): Display | undefined {
    return this.displays.find((display) => display.isPrimary);
  }

  get prefersDark(): boolean {
    return this.#surroundings.prefersDark;
  }

  /** The display that contains most of the rectangle, or else the nearest one. */
  displayMatching(area: Rectangle): Display | undefined {
    return this.displays.toSorted(
      ({ bounds: a }, { bounds: b }) =>
        overlapArea(b, area) - overlapArea(a, area) || centreDistance(a, area) - centreDistance(b, area),
    )[0];
  }

  cursorPosition(): Unsupported {
    return unsupported("cursor-position");
  }

  /** A page with the permission "display-capture" can still capture what the person picks in the browser's own list. */
  captureSources(): Unsupported {
    return unsupported("capture-sources");
  }

  #update(now: Surroundings): void {
    const before = this.#surroundings;
    this.#surroundings = now;
    for (const display of before.displays) {
      if (!now.displays.some(({ id }) => id === display.id)) this.events.emit("display-removed", display);
    }
    for (const display of now.displays) {
      const earlier = before.displays.find(({ id }) => id === display.id);
      if (!earlier) this.events.emit("display-added", display);
      else if (JSON.stringify(earlier) !== JSON.stringify(display)) this.events.emit("display-changed", display);
    }
    if (now.prefersDark !== before.prefersDark) this.events.emit("theme-changed");
  }
}
