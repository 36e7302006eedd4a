/**
 * The program's integration into the desktop: tray, notifications, start at login, embedded views, and the related
 * requests of pages.
 */
export { registerTessaryAppBridge } from "./embedded/tessary-bridge.ts";
export { restartApp, type ShellHost } from "./host.ts";
export { createDesktopHandlers } from "./methods/table.ts";
export { registerProgram } from "./registration.ts";
export { createShellServices, type ShellServices } from "./services.ts";
export { injectMigratedSessionCookie, keepSessionCookiePersisted } from "./session-cookie.ts";
export { NativeSpeech } from "./speech.ts";
export { getSsoCookieHeader } from "./sso-cookie.ts";
