/**
 * Manages the views that the main window's page has requested. They are closed when that page's document is replaced.
 */
import type { DesktopView, DesktopWindow, Rectangle, ViewOptions } from "@quorvel/desktop";

interface ViewRegistration extends Pick<ViewOptions, "session" | "bridge"> {
  readonly id: string;
  readonly group: string;
  readonly host: DesktopWindow;
  /** Called once when the view has ended for any reason. */
  readonly onDestroyed: () => void;
}

interface ViewRecord extends ViewRegistration {
  readonly view: DesktopView;
  /** The view's place in CSS pixels of the host's page. */
  rect?: Rectangle;
}

/** Manages views by id. All methods ignore unknown ids. */
export class EmbeddedViewManager {
  readonly #records = new Map<string, ViewRecord>();
  readonly #observedHosts = new WeakSet<DesktopWindow>();

  /** Creates a view, which isn't shown until it is attached. */
  create(registration: ViewRegistration): DesktopView {
    const { id, group, host, onDestroyed, ...options } = registration;
    this.destroy(id);
    this.#observe(host);
    const view = host.createView(options);
    this.#records.set(id, { ...registration, view });
    view.page.once("destroyed", () => {
      this.#records.delete(id);
      onDestroyed();
    });
    return view;
  }

  /** Shows or hides a view. A view that is attached anew is placed above all others. */
  setAttached(id: string, isAttached: boolean): void {
    const view = this.#records.get(id)?.view;
    if (!view || view.isVisible === isAttached) return;
    if (isAttached) view.raise();
    view.setVisible(isAttached);
  }

  /** Places a view. `rect` is in CSS pixels of the host's page, so that the view is scaled with the font size. */
  setBounds(id: string, rect: Rectangle): void {
    const record = this.#records.get(id);
    if (!record) return;
    const scaled = (length: number) => Math.round(length * record.host.page.zoomFactor);
    record.rect = rect;
    record.view.setBounds({
      x: scaled(rect.x),
      y: scaled(rect.y),
      width: scaled(rect.width),
      height: scaled(rect.height),
    });
  }

  destroy(id: string): void {
    this.#records.get(id)?.view.close();
  }

  destroyGroup(group: string): void {
    this.#destroyWhere((record) => record.group === group);
  }

  destroyAll(): void {
    this.#destroyWhere(() => true);
  }

  #destroyWhere(matches: (record: ViewRecord) => boolean): void {
    for (const { view } of [...this.#records.values()].filter(matches)) view.close();
  }

  /** Watches the window. When the window closes, its views close by themselves. */
  #observe(host: DesktopWindow): void {
    if (this.#observedHosts.has(host)) return;
    this.#observedHosts.add(host);
    const destroyForHost = () => this.#destroyWhere((record) => record.host === host);
    host.page.on("load-started", destroyForHost);
    host.page.on("renderer-gone", destroyForHost);
    host.page.on("zoom-changed", () => {
      for (const { id, rect } of this.#records.values()) if (rect) this.setBounds(id, rect);
    });
  }
}

export function hasArea({ width, height }: Rectangle): boolean {
  return width > 0 && height > 0;
}
