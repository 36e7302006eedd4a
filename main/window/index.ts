/** The main window: its pages, the addresses that they may open, and its position on the desktop. */
export { isLoopbackHost, isSubdomain, readMakerDomains } from "./allow-list.ts";
export { offerDeveloperToolsKey } from "./developer-tools.ts";
export type { WindowRecoveryObserver } from "./frontend-loader.ts";
export { MainWindow } from "./main-window.ts";
export { openInBrowser, openIncognito } from "./outside-browser.ts";
export { logDiagnostic } from "./page-diagnostics.ts";
export { createDesktopRecovery, type DesktopRecovery } from "./recovery/desktop-recovery.ts";
export { isWindowActivationSuppressed, resolveDesktopWindowMode } from "./window-mode.ts";
