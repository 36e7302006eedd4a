/** The size of the interface: one preference, applied as the zoom factor of every page of the program. */
import type { DesktopApp, DesktopPage, DesktopView, DesktopWindow } from "@quorvel/desktop";
import { snapFontSizeScale } from "../../shared/index.ts";
import type { Preferences } from "./preferences.ts";

interface HoldsPage {
  readonly page: DesktopPage;
}

export class FontScale {
  readonly #app: Pick<DesktopApp, "windows">;
  readonly #preferences: Preferences;
  readonly #excludedWindows = new WeakSet<DesktopWindow>();
  readonly #views = new Set<DesktopView>();

  constructor(app: Pick<DesktopApp, "windows">, preferences: Preferences) {
    this.#app = app;
    this.#preferences = preferences;
  }

  getFontScale(): number {
    return snapFontSizeScale(this.#preferences.read("font-scale"));
  }

  /** Sets the scale to the nearest step, which it returns. */
  setFontScale(value: number): number {
    const step = snapFontSizeScale(value);
    this.#preferences.write("font-scale", step);
    this.applyFontScaleToAllWindows();
    return step;
  }

  applyFontScaleToAllWindows(): void {
    const scale = this.getFontScale();
    const windows = this.#app.windows.filter((window) => !this.#excludedWindows.has(window));
    for (const { page } of [...windows, ...this.#views]) zoom(page, scale);
  }

  excludeWindowFromFontScale(window: DesktopWindow): void {
    this.#excludedWindows.add(window);
  }

  registerFontScaleView(view: DesktopView): void {
    this.#views.add(view);
    view.page.once("destroyed", () => this.unregisterFontScaleView(view));
  }

  unregisterFontScaleView(view: DesktopView): void {
    this.#views.delete(view);
  }
}

export function setZoomFactorOnDomReady({ page }: HoldsPage, factor: number): void {
  page.once("dom-ready", () => zoom(page, factor));
}

export function pinZoomFactorOnDomReady({ page }: HoldsPage, factor: number): void {
  page.on("dom-ready", () => zoom(page, factor));
}

function zoom(page: DesktopPage, factor: number): void {
  try {
    page.setZoomFactor(factor);
  } catch {
    // If a page is just closing, the other pages must still be updated.
  }
}
