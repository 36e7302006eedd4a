import { isDesktopApp } from "./bridge.ts";

/**
 * Opens an address in the system's browser. The opened page gets no reference to this one. Returns false if this page
 * runs in an ordinary browser that has blocked the new tab.
 */
export function openInBrowser(url: string): boolean {
  if (isDesktopApp()) {
    window.open(url, "_blank", "noopener,noreferrer");
    return true;
  }
  // With "noopener", `window.open` returns null whether or not the tab was blocked.
  const tab = window.open("", "_blank");
  if (!tab) return false;
  tab.opener = null;
  tab.location.replace(url);
  return true;
}
