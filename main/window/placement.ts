/** Restores the window's position after a restart or a change of displays, and keeps it within the displays. */
import type { DesktopScreen, Rectangle } from "@quorvel/desktop";
import { readWindowPlacement } from "../base/index.ts";
import { clampToWorkArea, describeRect, exceedsWorkArea, isBoundsVisible, sameRect } from "./geometry.ts";
import { logWindow } from "./log.ts";
import { liveWindow, type WindowRecord } from "./state.ts";
import { isWindowActivationSuppressed } from "./window-mode.ts";

/** Stores the window's bounds. Those of a hidden or minimised window are ignored. */
export function saveWindowPlacement(record: WindowRecord): void {
  const window = liveWindow(record);
  if (!window?.isVisible || window.state === "minimized") return;
  record.preferences.write("window-placement", { ...window.normalBounds, isMaximized: window.state === "maximized" });
}

/**
 * Corrects the position of a new window. It was opened at the stored position, before the displays were known, which
 * may have changed since then.
 */
export async function applyWindowPlacement(record: WindowRecord): Promise<void> {
  const stored = readWindowPlacement(record.preferences);
  if (!stored) return;
  const { isMaximized, ...saved } = stored;
  const screen = await watchDisplays(record);
  const window = liveWindow(record);
  if (!window) return;
  const workAreas = screen?.displays.map(({ workArea }) => workArea);
  if (!isBoundsVisible(saved, workAreas)) return logWindow("saved placement is off-screen, skipping restore", "WARN");
  // Windows takes a normal window that spans a whole monitor for a full-screen one, and hides the taskbar.
  const bounds = clampToWorkArea(saved, getWorkAreaFor(saved, screen));
  if (sameRect(bounds, saved)) return;
  logWindow(`clamped saved placement ${describeRect(saved)} → ${describeRect(bounds)} (work area)`, "WARN");
  await window.setBounds(bounds);
  if (isMaximized && !isWindowActivationSuppressed(record.installation)) await window.setState("maximized");
}

/**
 * Watches the displays, from the first call on. Undefined without a display service. This needs a page of its own in
 * the browser. It must not begin before the window's page has loaded, since it would take the one process that the
 * browser keeps ready.
 */
export function watchDisplays(record: WindowRecord): Promise<DesktopScreen | undefined> {
  record.screen ??= openScreen(record).catch(() => undefined);
  return record.screen;
}

async function openScreen(record: WindowRecord): Promise<DesktopScreen> {
  const screen = await record.app.system.screen();
  screen.on("display-changed", () => reclampToWorkArea(record, screen, "display-metrics-changed"));
  screen.on("display-removed", () => reclampToWorkArea(record, screen, "display-removed"));
  record.window?.on("state-changed", (state) => {
    const bounds = record.window?.bounds;
    if (state !== "maximized" || !bounds || !exceedsWorkArea(bounds, getWorkAreaFor(bounds, screen))) return;
    logWindow(`maximized rect ${describeRect(bounds)} EXCEEDS work area — taskbar may be occluded`, "ERROR");
  });
  return screen;
}

/** Moves the window into the work area. The system places a maximised or full-screen window itself. */
function reclampToWorkArea(record: WindowRecord, screen: DesktopScreen, reason: string): void {
  const window = liveWindow(record);
  if (window?.state !== "normal" || !window.isVisible) return;
  const clamped = clampToWorkArea(window.bounds, getWorkAreaFor(window.bounds, screen));
  if (sameRect(clamped, window.bounds)) return;
  logWindow(`${reason}: re-clamped ${describeRect(window.bounds)} → ${describeRect(clamped)}`, "WARN");
  void window.setBounds(clamped);
}

function getWorkAreaFor(rect: Rectangle, screen: DesktopScreen | undefined): Rectangle | undefined {
  return screen?.displayMatching(rect)?.workArea;
}
