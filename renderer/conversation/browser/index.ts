/** Shows linked web pages beside the thread. */
export { useBrowserTabs } from "./browser-page.tsx";
export { followBrowserTabs, openLinkInBrowserTab, openOutside } from "./browser-tabs.ts";
