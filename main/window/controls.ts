/** Shows, raises, hides, minimises, maximises and closes the main window. */
import type { DesktopWindow } from "@quorvel/desktop";
import type { DesktopEvent, WindowState } from "../../shared/desktop/index.ts";
import { DESKTOP_EVENT_CHANNEL } from "../../shared/desktop/index.ts";
import { pause } from "../../shared/index.ts";
import { logWindow } from "./log.ts";
import { liveWindow, type WindowRecord } from "./state.ts";
import { DESKTOP_WINDOW_MODE_ENV, isWindowActivationSuppressed, resolveDesktopWindowMode } from "./window-mode.ts";

/** Sends an event to the page. Without a window, it is dropped. */
export function send(record: WindowRecord, event: DesktopEvent): void {
  liveWindow(record)?.page.send(DESKTOP_EVENT_CHANNEL, event);
}

export function getWindowState(record: WindowRecord): WindowState {
  const window = liveWindow(record);
  return {
    isMaximized: window?.state === "maximized",
    isMinimized: window?.state === "minimized",
    bounds: window?.bounds ?? null,
  };
}

/** How long to wait for the focus, which the browser reports with a delay. */
const FOCUS_NOTICE_MS = 400;

/**
 * Brings a window to the front. If the system refuses that, it only highlights the taskbar button, which the person
 * would have to click.
 */
async function takeForeground(window: DesktopWindow): Promise<void> {
  await window.focus();
  if (!window.isFocused) await pause(FOCUS_NOTICE_MS);
  if (window.isFocused || !window.isVisible) return;
  const outcome = await window.raise();
  if (outcome.ok) logWindow("bringToFront: foreground denied, using bounded TOPMOST fallback", "WARN");
}

export function bringToFront(record: WindowRecord): void {
  const window = liveWindow(record);
  if (!window) return;
  const mode = resolveDesktopWindowMode(record.installation);
  if (mode === "default") void takeForeground(window);
  else if (mode === "hidden") logWindow(`bringToFront suppressed (${DESKTOP_WINDOW_MODE_ENV}=hidden)`);
  else {
    if (!window.isVisible) void window.show();
    logWindow(`bringToFront reduced to showing without activation (${DESKTOP_WINDOW_MODE_ENV}=inactive)`);
  }
}

export function revealWindowInMode(record: WindowRecord): void {
  if (resolveDesktopWindowMode(record.installation) !== "hidden") void liveWindow(record)?.show();
  else logWindow(`revealWindowInMode suppressed (${DESKTOP_WINDOW_MODE_ENV}=hidden)`);
}

export function hideToTray(record: WindowRecord): void {
  logWindow("hideToTray");
  void liveWindow(record)?.hide();
}

export function restoreFromTray(record: WindowRecord): void {
  if (!liveWindow(record)) return;
  logWindow("restoreFromTray");
  bringToFront(record);
}

export async function minimizeWindow(record: WindowRecord): Promise<void> {
  const window = liveWindow(record);
  if (!window || isSkipped(record, "minimize")) return;
  logWindow("minimize (IPC/programmatic)");
  await window.setState("minimized");
}

export async function toggleMaximizeWindow(record: WindowRecord): Promise<void> {
  const window = liveWindow(record);
  if (!window || isSkipped(record, "toggleMaximize")) return;
  const isMaximized = window.state === "maximized";
  logWindow(`${isMaximized ? "unmaximize" : "maximize"} (toggle, IPC/programmatic)`);
  await window.setState(isMaximized ? "normal" : "maximized");
}

/**
 * Closes the window in the same way as the system's close button, so that the person's preference for closing applies.
 */
export function closeMainWindow(record: WindowRecord): void {
  logWindow("closeMainWindow (renderer close button)");
  liveWindow(record)?.close();
}

/** Tells whether a change is skipped for a hidden window, since it would activate and show it. */
function isSkipped({ installation }: WindowRecord, change: string): boolean {
  const isSuppressed = isWindowActivationSuppressed(installation);
  if (isSuppressed) logWindow(`${change} skipped (${DESKTOP_WINDOW_MODE_ENV} != default)`);
  return isSuppressed;
}
