import { type FormEvent, type ReactNode, useCallback, useLayoutEffect, useState } from "react";
import { ended } from "../../../shared/index.ts";
import type { SurfaceBounds } from "../../../shared/surfaces/index.ts";
import { Button, defineMessages, EmptyState, Icon, Spinner, TextInput, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, useIsSlotCovered } from "../desktop/index.ts";
import { AlertBar } from "../notices/index.ts";
import { HeaderButton, type PanelTab, ViewSlot } from "../panel/index.ts";
import styles from "./browser.module.css";
import {
  activateBrowserTab,
  type BrowserTab,
  changeBrowserTab,
  closeBrowserTab,
  openOutside,
  useBrowserTabStore,
} from "./browser-tabs.ts";

const t = defineMessages({
  back: ["后退", "Back"],
  forward: ["前进", "Forward"],
  reload: ["刷新", "Reload"],
  address: ["网址", "Address"],
  outside: ["在浏览器中打开", "Open in the browser"],
  failed: ["无法显示此页面", "This page can't be shown"],
  failedHint: ["请检查网址和网络后刷新（{code}）", "Check the address and the network, then reload ({code})"],
  refused: ["这里只能打开 https 网址", "Only https addresses can be opened here"],
});

export function useBrowserTabs(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string | undefined } {
  const { tabs, activeTabIdByThread } = useBrowserTabStore();
  return {
    activeId: activeTabIdByThread[threadId],
    tabs: tabs
      .filter((tab) => tab.threadId === threadId)
      .map((tab) => ({
        id: tab.id,
        title: tab.title,
        hint: tab.url,
        icon: tab.loading ? <Spinner decorative /> : <Icon name="globe" />,
        activate: () => activateBrowserTab(tab),
        close: () => closeBrowserTab(tab.id),
        content: () => <BrowserPage tab={tab} />,
      })),
  };
}

function BrowserPage({ tab }: { readonly tab: BrowserTab }) {
  const { id: tabId, url, error } = tab;
  // Only a failed load has a code as its error. After a blocked redirect or pop-up, the page is still there.
  const hasFailed = Boolean(error && /^[A-Z\d_]+$/.test(error));
  const [typed, setTyped] = useState<string>();
  const run = (command: "back" | "forward" | "reload") =>
    ended(invokeDesktopChannel("browser.command", { tabId, command }));
  function navigate(event: FormEvent) {
    event.preventDefault();
    const wanted = typed?.trim();
    if (!wanted) return;
    // Servers on the person's own computer seldom have a certificate.
    const scheme = /^(localhost|127\.0\.0\.1|\[::1\])([:/?#]|$)/i.test(wanted) ? "http" : "https";
    const address = wanted.includes("://") ? wanted : `${scheme}://${wanted}`;
    invokeDesktopChannel("browser.command", { tabId, command: "navigate", url: address }).then(
      () => setTyped(undefined),
      () => toast(t.refused(), { tone: "warning" }),
    );
  }
  return (
    <>
      <form className={styles.bar} onSubmit={navigate}>
        <HeaderButton icon="arrowLeft" label={t.back()} disabled={!tab.canGoBack} onClick={() => run("back")} />
        <HeaderButton
          icon="arrowRight"
          label={t.forward()}
          disabled={!tab.canGoForward}
          onClick={() => run("forward")}
        />
        <HeaderButton icon="refresh" label={t.reload()} onClick={() => run("reload")} />
        <TextInput
          aria-label={t.address()}
          value={typed ?? url}
          spellCheck={false}
          className={styles.address}
          onValueChange={setTyped}
          onFocus={({ target }) => target.select()}
          onBlur={() => setTyped(undefined)}
        />
        <HeaderButton icon="externalLink" label={t.outside()} onClick={() => openOutside(url)} />
      </form>
      {error && !hasFailed && (
        <AlertBar mode="warning" className={styles.blocked}>
          {error}
        </AlertBar>
      )}
      <PageView tabId={tabId}>
        {hasFailed && (
          <EmptyState
            icon="globe"
            title={t.failed()}
            description={t.failedHint({ code: error ?? "" })}
            action={<Button onClick={() => openOutside(url)}>{t.outside()}</Button>}
          />
        )}
      </PageView>
    </>
  );
}

/**
 * Shows the view of a tab, or `children` in its place. The tab is the desktop's active one in both cases, so that it
 * receives commands.
 */
function PageView({ tabId, children }: { readonly tabId: string; readonly children: ReactNode }) {
  const visible = !useIsSlotCovered() && !children;
  // For a tab that is open already, "open" only places and shows it.
  const place = useCallback(
    (rect: SurfaceBounds) => {
      const url = useBrowserTabStore.getState().tabs.find(({ id }) => id === tabId)?.url;
      if (!url) return;
      invokeDesktopChannel("browser.open", { tabId, url, rect, visible }).catch(() =>
        changeBrowserTab(tabId, { loading: false, error: "BROWSER_OPEN_FAILED" }),
      );
    },
    [tabId, visible],
  );
  // The view must be hidden before the next tab's is shown, which is placed in a layout effect as well.
  useLayoutEffect(() => () => void ended(invokeDesktopChannel("browser.setVisible", { visible: false })), []);
  return <ViewSlot onBounds={place}>{children}</ViewSlot>;
}
