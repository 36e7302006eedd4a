/**
 * Manages the tabs of the conversation page's browser panel. The page draws the tabs and the toolbar, and this file
 * decides which addresses may load.
 */
import type { DesktopPage } from "@quorvel/desktop";
import {
  type BridgeResult,
  type DesktopEvent,
  type DesktopPayload,
  failure,
  normalizeBrowserUrl,
  ok,
} from "../../../shared/desktop/index.ts";
import { ended } from "../../../shared/index.ts";
import { appendLog, CLOSE_KEY, isCloseKey } from "../../base/index.ts";
import type { ShellHost } from "../host.ts";
import { type EmbeddedViewManager, hasArea } from "./view-manager.ts";

type TabState = Omit<DesktopEvent<"browser-state">, "type" | "tabId">;

interface Tab {
  readonly id: string;
  readonly page: DesktopPage;
  error: string | null;
}

const MAX_BROWSER_TABS = 8;
const GROUP = "browser";

const viewId = (tabId: string) => `${GROUP}:${tabId}`;

export class BrowserTabs {
  readonly #host: ShellHost;
  readonly #views: EmbeddedViewManager;
  readonly #tabs = new Map<string, Tab>();
  #activeId: string | undefined;
  #isVisible = true;

  constructor(host: ShellHost, views: EmbeddedViewManager) {
    this.#host = host;
    this.#views = views;
  }

  /** Opens a tab. An existing tab is only shown: it keeps its address, and reports its state again. */
  openBrowserView({ tabId, url, rect, visible }: DesktopPayload<"browser.open">): BridgeResult<void> {
    const refused = (reason: string) => failure("BROWSER_OPEN_FAILED", reason);
    const address = normalizeBrowserUrl(url);
    if (!/^browser-\d+$/.test(tabId) || !address || !hasArea(rect)) {
      return refused("browser.open requires a valid tabId, URL, and rect");
    }
    const known = this.#tabs.get(tabId);
    if (!known && this.#tabs.size >= MAX_BROWSER_TABS) return refused("browser tab limit reached");
    const tab = known ?? this.#create(tabId);
    if (!tab) return refused("main window not available");
    this.#activeId = tabId;
    this.#views.setBounds(viewId(tabId), rect);
    this.setBrowserVisible(visible ?? this.#isVisible);
    if (known) this.#tell(tab, { ...navigationState(tab), loading: tab.page.isLoading, error: tab.error });
    else void ended(tab.page.load(address));
    return ok();
  }

  updateBrowserBounds({ tabId, rect }: DesktopPayload<"browser.setBounds">): void {
    if (tabId === this.#activeId && hasArea(rect)) this.#views.setBounds(viewId(tabId), rect);
  }

  /** Runs a command of the toolbar. A failed load is reported by the tab's state. */
  runBrowserCommand({ tabId, command, url }: DesktopPayload<"browser.command">): BridgeResult<void> {
    const refused = (reason: string) => failure("BROWSER_COMMAND_FAILED", reason);
    const page = tabId === this.#activeId ? this.#tabs.get(tabId)?.page : undefined;
    if (!page) return refused("inactive browser tab");
    if (command === "back") void ended(page.goBack());
    else if (command === "forward") void ended(page.goForward());
    else if (command === "reload") void ended(page.reload());
    else {
      const address = normalizeBrowserUrl(url);
      if (!address) return refused("refused unsafe browser URL");
      void ended(page.load(address));
    }
    return ok();
  }

  setBrowserVisible(visible: boolean): void {
    this.#isVisible = visible;
    for (const id of this.#tabs.keys()) this.#views.setAttached(viewId(id), visible && id === this.#activeId);
  }

  closeBrowserView(tabId: string): void {
    this.#views.destroy(viewId(tabId));
  }

  closeAllBrowserViews(): void {
    this.#views.destroyGroup(GROUP);
    this.#isVisible = true;
  }

  #create(id: string): Tab | undefined {
    const host = this.#host.mainWindow.getMainWindow();
    if (!host) return undefined;
    const session = this.#host.app.session("browser-panel");
    session.setPermissionHandler(() => false);
    const onDestroyed = () => {
      this.#tabs.delete(id);
      if (this.#activeId === id) this.#activeId = undefined;
    };
    const view = this.#views.create({ id: viewId(id), group: GROUP, host, session, onDestroyed });
    const tab: Tab = { id, page: view.page, error: null };
    this.#tabs.set(id, tab);
    this.#guard(tab);
    this.#follow(tab);
    appendLog(`[browser] view created for ${id}`, "INFO", "browser");
    return tab;
  }

  #guard(tab: Tab): void {
    tab.page.on("will-navigate", (request) => {
      if (normalizeBrowserUrl(request.url)) return;
      request.preventDefault();
      this.#tell(tab, { loading: false, error: "已阻止不安全的页面跳转" });
    });
    tab.page.setWindowOpenHandler(({ url }) => {
      const address = normalizeBrowserUrl(url);
      if (address) void ended(tab.page.load(address));
      else this.#tell(tab, { loading: false, error: "已阻止不安全的弹窗地址" });
      return false;
    });
  }

  #follow(tab: Tab): void {
    const { page } = tab;
    page.interceptKeys([CLOSE_KEY]);
    page.on("input", (input) => isCloseKey(input) && this.#host.mainWindow.send({ type: "tab-close-pressed" }));
    page.on("load-started", () => this.#tell(tab, { loading: true, error: null }));
    page.on("load-stopped", () => this.#tell(tab, { loading: false, ...navigationState(tab) }));
    page.on("title-changed", (title) => this.#tell(tab, { title }));
    page.on("navigated", () => this.#tell(tab, navigationState(tab)));
    page.on("navigated-in-page", () => this.#tell(tab, navigationState(tab)));
    page.on("load-failed", ({ code }) => {
      // A blocked redirect also aborts its load, and has been reported already.
      if (code !== "ERR_ABORTED") this.#tell(tab, { loading: false, error: tab.error ?? code });
    });
  }

  #tell(tab: Tab, state: TabState): void {
    if (tab.page.isDestroyed) return;
    if (state.error !== undefined) tab.error = state.error;
    this.#host.mainWindow.send({ type: "browser-state", tabId: tab.id, ...state });
  }
}

function navigationState({ page: { url, title, canGoBack, canGoForward } }: Tab): TabState {
  return { ...(url && { url }), title, canGoBack, canGoForward };
}
