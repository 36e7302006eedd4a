/** Shows the cloud-document service in a view whose session is only kept in memory. A one-time ticket signs it in. */
import type { DesktopPage, DesktopView, PopupWindow, Rectangle, ViewSession } from "@quorvel/desktop";
import { type BridgeResult, type DesktopPayload, failure, ok, TESSARY_CHANNEL } from "../../../shared/desktop/index.ts";
import { ended, errorMessage } from "../../../shared/index.ts";
import { bridgePath, readSetting, withoutQueries } from "../../base/index.ts";
import { offerDeveloperToolsKey, openInBrowser } from "../../window/index.ts";
import type { ShellHost } from "../host.ts";
import { isTessaryUrl, logTessary, resolveTessaryHosts, stripSiteSuffix } from "./tessary-addresses.ts";
import { type EmbeddedViewManager, hasArea } from "./view-manager.ts";

/** The session's name, and the view's id and group. */
const TESSARY = "tessary";

export class TessaryView {
  readonly #host: ShellHost;
  readonly #views: EmbeddedViewManager;
  readonly #session: ViewSession;
  #view: DesktopView | undefined;
  #hosts: readonly string[] | undefined;
  #isSessionReady = false;

  constructor(host: ShellHost, views: EmbeddedViewManager) {
    this.#host = host;
    this.#views = views;
    this.#session = host.app.session(TESSARY);
    host.app.on("popup-opened", (popup) => popup.opener === this.page && keepTitleStripped(popup));
  }

  get page(): DesktopPage | undefined {
    return this.#view?.page;
  }

  /** Whether the session is signed in. It is kept when the view closes. */
  isTessarySessionReady(): boolean {
    return this.#isSessionReady;
  }

  /** The view's address. Null if there is no view, or if it shows another site. */
  getTessaryViewUrl(): string | null {
    const url = this.page?.url ?? "";
    return this.isTessaryUrl(url) ? url : null;
  }

  isTessaryUrl(text: string): boolean {
    this.#hosts ??= resolveTessaryHosts(this.#host.installation);
    return isTessaryUrl(text, this.#hosts);
  }

  /** Opens the view. Returns before the page has loaded, whose result is reported by the view's state. */
  openTessaryView({ url, rect, visible = true, force }: DesktopPayload<"tessary.open">): BridgeResult<void> {
    const refused = (reason: string) => failure("TESSARY_OPEN_FAILED", reason);
    if (!this.isTessaryUrl(url)) return refused(`refused non-tessary url: ${withoutQueries(url)}`);
    if (!hasArea(rect)) return refused("tessary.open requires a valid { rect }");
    const page = this.page ?? this.#create();
    if (!page) return refused("main window not available");
    this.updateTessaryBounds(rect);
    this.setTessaryVisible(visible);
    if (page.url !== url) void ended(page.load(url));
    else if (force) void ended(page.reload());
    return ok();
  }

  updateTessaryBounds(rect: Rectangle): void {
    if (hasArea(rect)) this.#views.setBounds(TESSARY, rect);
  }

  setTessaryVisible(visible: boolean): void {
    this.#views.setAttached(TESSARY, visible);
  }

  /**
   * Takes a picture of the view, as the data address of a PNG, which the page shows while the view is hidden. Must be
   * called before the view is hidden.
   */
  async captureTessaryView(): Promise<string | null> {
    try {
      const png = await this.page?.capture();
      return png?.length ? `data:image/png;base64,${Buffer.from(png).toString("base64")}` : null;
    } catch (error) {
      logTessary(`capture failed: ${errorMessage(error)}`, "WARN");
      return null;
    }
  }

  closeTessaryView(): void {
    if (!this.#view) return;
    this.#views.destroy(TESSARY);
    logTessary("view closed");
  }

  async resetTessarySession(): Promise<void> {
    this.closeTessaryView();
    this.#isSessionReady = false;
    await this.#session.clearStorage();
    logTessary("isolated session cleared");
  }

  #create(): DesktopPage | undefined {
    const host = this.#host.mainWindow.getMainWindow();
    if (!host) return undefined;
    this.#view = this.#views.create({
      id: TESSARY,
      group: TESSARY,
      host,
      session: this.#session,
      bridge: { script: { path: bridgePath(this.#host.installation, "tessary") }, channels: [TESSARY_CHANNEL] },
      onDestroyed: () => {
        this.#view = undefined;
      },
    });
    const { page } = this.#view;
    this.#nameApplication();
    this.#follow(page);
    page.setWindowOpenHandler(({ url }) => {
      const isOwn = this.isTessaryUrl(url);
      if (!isOwn) void openInBrowser(this.#host, url);
      return isOwn;
    });
    if (process.env.SUPPORT_DEV_TOOLS === "1") offerDeveloperToolsKey(page);
    logTessary(`view created (partition=${TESSARY})`);
    return page;
  }

  #nameApplication(): void {
    const appId = readSetting(this.#host.installation, "TESSARY_APP_ID");
    if (!appId) {
      this.#session.setRequestFilter(undefined);
      logTessary("TESSARY_APP_ID unset; X-Tessary-AppId header not injected", "WARN");
      return;
    }
    this.#session.setRequestFilter(({ headers }) => {
      headers.set("X-Tessary-AppId", appId);
      return { action: "continue", headers };
    });
    logTessary("X-Tessary-AppId header injection enabled");
  }

  #follow(page: DesktopPage): void {
    const { mainWindow } = this.#host;
    page.on("load-started", () => mainWindow.send({ type: "tessary-state", state: "loading" }));
    page.on("load-failed", ({ code }) => {
      if (code !== "ERR_ABORTED") mainWindow.send({ type: "tessary-state", state: "failed", error: code });
    });
    page.on("load-finished", () => {
      if (URL.canParse(page.url) && new URL(page.url).searchParams.has("ticket")) {
        this.#isSessionReady = true;
        logTessary("session established (ticket url loaded)");
      }
      mainWindow.send({ type: "tessary-state", state: "ready" });
    });
  }
}

function keepTitleStripped(popup: PopupWindow): void {
  popup.page.on("title-changed", (title) => {
    const stripped = stripSiteSuffix(title);
    if (stripped !== title) popup.setTitle(stripped);
  });
}
