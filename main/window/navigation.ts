/** Where a page of the main window may go by itself, and what becomes of its wishes for new windows. */
import type { DesktopPage } from "@quorvel/desktop";
import { isSchemeUri, withoutQueries } from "../base/index.ts";
import { isAllowedNavigationUrl } from "./allow-list.ts";
import { logWindow } from "./log.ts";
import { openInBrowser } from "./outside-browser.ts";
import type { WindowRecord } from "./state.ts";

const POPUP_SIZE = { width: 760, height: 720 };
const LOGGED_URI_LENGTH = 60;

export function guardNavigation(record: WindowRecord, page: DesktopPage): void {
  const activates = (url: string, road: string): boolean => {
    if (!record.activationHandler || !isSchemeUri(url)) return false;
    logWindow(`intercepted ${road} activation: ${withoutQueries(url).slice(0, LOGGED_URI_LENGTH)}…`);
    record.activationHandler(url);
    return true;
  };

  page.on("will-navigate", ({ url, preventDefault }) => {
    if (activates(url, "in-window")) return preventDefault();
    if (isAllowedNavigationUrl(url, record.domains)) return;
    preventDefault();
    logWindow(`blocked navigation to ${withoutQueries(url)}`, "WARN");
  });

  page.setWindowOpenHandler(({ url, isPopup }) => {
    if (activates(url, "new-window")) return false;
    // The page opens it blank, and then sends it to the provider that is to authorise something.
    if (url === "about:blank" && isPopup) {
      logWindow("allowing OAuth popup (features=popup)");
      return true;
    }
    void openInBrowser(record, url);
    return false;
  });

  record.app.on("popup-opened", (popup) => popup.opener === page && void popup.setBounds(POPUP_SIZE));
}
