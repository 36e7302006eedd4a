/** Shows system notifications. If that isn't possible, it shows a tray balloon and flashes the taskbar button. */
import { readFile } from "node:fs/promises";
import type { DesktopEvent, DesktopPayload } from "../../shared/desktop/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { appendLog, iconPath, logUnsupported } from "../base/index.ts";
import type { ShellHost } from "./host.ts";
import type { AppTray } from "./tray.ts";

type DesktopNotification = DesktopPayload<"notification.show"> & {
  /** Whether this is a final failure, which is always shown. Pages can't set this. */
  readonly terminal?: boolean;
};

const FLASH_MS = 5000;

export class Notifications {
  readonly #host: ShellHost;
  readonly #tray: Pick<AppTray, "showBalloon">;
  #guard: (() => boolean) | null = null;
  #flashTimer: NodeJS.Timeout | undefined;

  constructor(host: ShellHost, tray: Pick<AppTray, "showBalloon">) {
    this.#host = host;
    this.#tray = tray;
  }

  /** Sets a guard. While it returns true, notifications aren't shown, since the desktop pet shows the same. */
  setDesktopPetNotificationGuard(guard: (() => boolean) | null): void {
    this.#guard = guard;
  }

  shouldSuppressSystemNotifications(): boolean {
    return this.#guard?.() ?? false;
  }

  /** Shows a notification. False if it was skipped. Never fails. */
  async showDesktopNotification(notification: DesktopNotification): Promise<boolean> {
    const { title = "", body = "" } = notification;
    const reasonToSkip = this.#reasonToSkip(notification);
    if (reasonToSkip) {
      appendLog(`[notifications] ${reasonToSkip}, skipping notification: ${title}`);
      return false;
    }
    try {
      const onClick = () => this.#follow(notification);
      const icon = await readFile(iconPath(this.#host.installation)).catch(() => undefined);
      const shown = await this.#host.app.system.showNotification({ title, body, ...(icon && { icon }), onClick });
      if (!shown.ok) throw new Error("Notification not supported");
      appendLog(`[notifications] showed notification: ${title}`);
    } catch (error) {
      const line = `[notifications] Notification failed: ${errorMessage(error)}, falling back to balloon`;
      appendLog(line, "WARN", "notifications");
      if (!this.#tray.showBalloon(title, body)) this.flashTaskbar();
    }
    return true;
  }

  flashTaskbar(): void {
    const window = this.#host.mainWindow.getMainWindow();
    clearTimeout(this.#flashTimer);
    void window?.flashFrame(true).then((outcome) => outcome.ok || logUnsupported(outcome));
    this.#flashTimer = setTimeout(() => window?.flashFrame(false), FLASH_MS).unref();
  }

  #reasonToSkip({ terminal, force }: DesktopNotification): string | undefined {
    if (terminal) return undefined;
    if (this.shouldSuppressSystemNotifications()) return "desktop pet present";
    return !force && this.#host.mainWindow.getMainWindow()?.isFocused ? "window focused" : undefined;
  }

  #follow(notification: DesktopNotification): void {
    const { mainWindow } = this.#host;
    const event = eventOnClick(notification);
    mainWindow.bringToFront();
    if (event) mainWindow.send(event);
  }
}

function eventOnClick({ action, skillName = "", threadId }: DesktopNotification): DesktopEvent | undefined {
  if (action === "evolution-suggestions") return { type: action };
  if (action === "evolution-changelog") return { type: action, skillName };
  return threadId ? { type: "thread-activation", threadId } : undefined;
}
