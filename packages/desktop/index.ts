/** The desktop platform: windows, views, bridge scripts, sessions, printing and capture. See README.md. */

export { type AppEvents, type AppOptions, DesktopApp } from "./app/desktop-app.ts";
export type { AppPaths } from "./app/paths.ts";
export type { Launch } from "./app/single-instance.ts";
export { DesktopError, type DesktopErrorCode } from "./base/errors.ts";
export type { Refusable, Unsubscribe } from "./base/events.ts";
export type { Point, Rectangle, Size } from "./base/rectangles.ts";
export type { Facility, Unsupported } from "./base/unsupported.ts";
export type { BridgeDefinition, BridgeHost, BridgePort } from "./bridge/bridge-host.ts";
export type { MessageHub, Sender } from "./bridge/message-hub.ts";
export type { KeyInput, MouseInput, Shortcut } from "./bridge/wire-messages.ts";
export type { ProcessGone } from "./browser/browser-process.ts";
export type { DownloadRequest } from "./browser/downloads.ts";
export { findBrowser } from "./browser/find-browser.ts";
export { type EngineSettings, SCRIPT_SWITCHES } from "./browser/switches.ts";
export type { Dialogs, OpenDialogOptions } from "./dialogs/dialogs.ts";
export type { PickerOptions } from "./dialogs/file-picker.ts";
export type { FileFilter } from "./dialogs/folder-listing.ts";
export type { MenuItem } from "./dialogs/form.ts";
export type { MessageBoxAnswer, MessageBoxOptions } from "./dialogs/message-box.ts";
export { folderLabel } from "./dialogs/usual-places.ts";
export type { LoginItem } from "./launching/login-item.ts";
export type { DesktopPage, LoadFileOptions, PageOptions } from "./page/desktop-page.ts";
export { LoadError } from "./page/load-error.ts";
export type { OffscreenPage, OffscreenPageOptions } from "./page/offscreen-page.ts";
export type { ConsoleMessage, NavigationRequest, PageEvents, RendererGone } from "./page/page-events.ts";
export type { WindowOpenRequest } from "./page/window-opening.ts";
export type { Cookie, CookieJar, NewCookie } from "./session/cookies.ts";
export type { Permission, PermissionHandler } from "./session/permissions.ts";
export type {
  DownloadHandler,
  PageRequest,
  RequestDecision,
  RequestFilter,
  ResourceType,
  ResponseHeadersFilter,
  SchemeHandler,
  ViewSession,
} from "./session/view-session.ts";
export type { ApplicationMenuItem } from "./system/application-menu.ts";
export type { Clipboard } from "./system/clipboard.ts";
export type { DesktopSystem } from "./system/desktop-system.ts";
export { fileStatus } from "./system/file-checks.ts";
export type { NotificationOptions, ShownNotification } from "./system/notifications.ts";
export type { OpenResult } from "./system/opener.ts";
export type { Power, PowerEvents, SleepBlocker } from "./system/power.ts";
export type { DesktopScreen, ScreenEvents } from "./system/screen.ts";
export type { StringCipher } from "./system/string-cipher.ts";
export type { Display } from "./system/system-page.page.ts";
export type { Tray, TrayMenuItem, TrayOptions } from "./tray/tray.ts";
export type { Cutout } from "./window/cutouts.page.ts";
export type { DesktopView, ViewOptions } from "./window/desktop-view.ts";
export type {
  DesktopWindow,
  FloatingWindowOptions,
  WindowEvents,
  WindowOptions,
  WindowTrait,
} from "./window/desktop-window.ts";
export type { PopupWindow } from "./window/popup-window.ts";
export type { WindowState } from "./window/window-frame.ts";
