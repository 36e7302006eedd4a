/**
 * Handles requests about browser tabs and the cloud-document view. Both use the same area, so opening one hides the
 * other.
 */
import { type DesktopHandlers, ok } from "../../../shared/desktop/index.ts";
import type { ShellServices } from "../services.ts";
import { command } from "./command.ts";

export function embeddedViewHandlers({
  browserTabs: tabs,
  tessary,
}: ShellServices): DesktopHandlers<"tessary" | "browser"> {
  return {
    "tessary.open"(request) {
      const result = tessary.openTessaryView(request);
      if (result.ok) tabs.setBrowserVisible(false);
      return result;
    },
    "tessary.setBounds": command((rect) => tessary.updateTessaryBounds(rect)),
    "tessary.setVisible": command(({ visible }) => tessary.setTessaryVisible(visible)),
    "tessary.capture": async () => ok(await tessary.captureTessaryView()),
    "tessary.close": command((how) => (how?.clearSession ? tessary.resetTessarySession() : tessary.closeTessaryView())),
    "tessary.getSessionReady": () =>
      ok({ sessionReady: tessary.isTessarySessionReady(), currentUrl: tessary.getTessaryViewUrl() }),

    "browser.open"(request) {
      const result = tabs.openBrowserView(request);
      if (result.ok) tessary.closeTessaryView();
      return result;
    },
    "browser.setBounds": command((request) => tabs.updateBrowserBounds(request)),
    "browser.command": (request) => tabs.runBrowserCommand(request),
    "browser.close": command(({ tabId }) => tabs.closeBrowserView(tabId)),
    "browser.closeAll": command(() => tabs.closeAllBrowserViews()),
    "browser.setVisible": command(({ visible }) => tabs.setBrowserVisible(visible)),
  };
}
