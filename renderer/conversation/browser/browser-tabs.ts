/** The web pages that were opened from messages. The main process has a view for each, and limits their number. */
import { create } from "zustand";
import { normalizeBrowserUrl } from "../../../shared/desktop/index.ts";
import { compact, ended } from "../../../shared/index.ts";
import { invokeDesktopChannel, subscribeDesktopMessages } from "../desktop/index.ts";
import { closeFrontTab, openPreviewTab, previewTab, setRightPanelMode } from "../panel/index.ts";
import { isCloudDocument } from "../spaces/index.ts";

const MAX_BROWSER_TABS = 8;

export interface BrowserTab {
  readonly id: string;
  readonly threadId: string;
  readonly url: string;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly error?: string | null;
}

interface BrowserTabs {
  /** The tabs of all threads, the oldest first. */
  readonly tabs: readonly BrowserTab[];
  readonly activeTabIdByThread: Readonly<Record<string, string>>;
}

export const useBrowserTabStore = create<BrowserTabs>(() => ({ tabs: [], activeTabIdByThread: {} }));
let nextTabNumber = 1;

export function changeBrowserTab(tabId: string, change: Partial<BrowserTab>): void {
  useBrowserTabStore.setState(({ tabs }) => ({
    tabs: tabs.map((tab) => (tab.id === tabId ? { ...tab, ...change } : tab)),
  }));
}

export function activateBrowserTab({ id, threadId }: BrowserTab): void {
  useBrowserTabStore.setState((state) => ({ activeTabIdByThread: { ...state.activeTabIdByThread, [threadId]: id } }));
  setRightPanelMode(threadId, "browser", { userInitiated: true });
}

export function closeBrowserTab(tabId: string): void {
  useBrowserTabStore.setState(({ tabs }) => ({ tabs: tabs.filter(({ id }) => id !== tabId) }));
  void ended(invokeDesktopChannel("browser.close", { tabId }));
}

export function openOutside(url: string): void {
  window.open(url, "_blank", "noopener,noreferrer");
}

/**
 * Opens a link beside its thread. A page that is open already is shown again, and the oldest tab of all threads is
 * closed when there are too many. Links that a tab may not load open in the system's browser. Cloud documents open in a
 * view of their own, which is signed in.
 */
export function openLinkInBrowserTab(threadId: string, link: string, title?: string): void {
  if (isCloudDocument(link)) {
    openPreviewTab(threadId, previewTab({ type: "cloudDoc", url: link, title }), { userInitiated: true });
    return;
  }
  const url = normalizeBrowserUrl(link);
  if (!url) {
    openOutside(link);
    return;
  }
  const { tabs } = useBrowserTabStore.getState();
  let tab = tabs.find((open) => open.threadId === threadId && open.url === url);
  if (!tab) {
    const id = `browser-${nextTabNumber++}`;
    const name = title?.trim() || new URL(url).host;
    tab = { id, threadId, url, title: name, loading: true, canGoBack: false, canGoForward: false };
    useBrowserTabStore.setState({ tabs: [...tabs, tab] });
    for (const oldest of tabs.slice(0, 1 - MAX_BROWSER_TABS)) closeBrowserTab(oldest.id);
  }
  activateBrowserTab(tab);
}

/** Follows the state of the tabs. The returned function also closes them, since they end with the session. */
export function followBrowserTabs(): () => void {
  const stop = subscribeDesktopMessages(
    "browser-state",
    ({ tabId, url, title, loading, error, canGoBack, canGoForward }) =>
      changeBrowserTab(tabId, compact({ url, title: title || undefined, loading, error, canGoBack, canGoForward })),
  );
  const stopKey = subscribeDesktopMessages("tab-close-pressed", closeFrontTab);
  return () => {
    stop();
    stopKey();
    for (const { id } of useBrowserTabStore.getState().tabs) closeBrowserTab(id);
  };
}
