import { isDesktopApp } from "./bridge.ts";

/**
 * Opens an address in the system's browser. False when an ordinary browser, in which this page then stands, has blocked
 * the tab. The page that opens learns nothing of this one.
 */
export function openInBrowser(url: string): boolean {
  if (isDesktopApp()) {
    window.open(url, "_blank", "noopener,noreferrer");
    return true;
  }
  // With "noopener" the answer would be empty either way.
  const tab = window.open("", "_blank");
  if (!tab) return false;
  tab.opener = null;
  tab.location.replace(url);
  return true;
}
