/** The program's tray icon, and hiding the main window to the tray. */
import type { Tray, TrayMenuItem } from "@quorvel/desktop";
import type { UiLanguage } from "../../shared/index.ts";
import { appendLog, iconPath, type LogLevel, logUnsupported } from "../base/index.ts";
import { restartApp, type ShellHost } from "./host.ts";
import { systemMenuLocale } from "./shell-language.ts";

const LABELS = {
  zh: { open: "打开 Lumaro", restart: "重启", quit: "退出" },
  en: { open: "Open Lumaro", restart: "Restart", quit: "Quit" },
} as const;

export class AppTray {
  readonly #host: ShellHost;
  #tray: Tray | undefined;
  #isDisposed = false;
  #isOffTaskbar = false;

  constructor(host: ShellHost) {
    this.#host = host;
  }

  async createTray(): Promise<void> {
    const { app, installation, mainWindow } = this.#host;
    const options = {
      iconPath: iconPath(installation),
      tooltip: "Lumaro",
      menu: this.#menu(await systemMenuLocale(this.#host)),
      onClick() {
        log("icon clicked → restoreFromTray");
        mainWindow.restoreFromTray();
      },
      onLiveChanged: (isLive: boolean) => {
        log(isLive ? "icon is shown" : "icon is no longer shown");
        this.#updateTaskbar();
      },
    };
    const tray = await app.system.createTray(options, installation.system);
    if (!tray.ok) return logUnsupported(tray);
    if (this.#isDisposed) return tray.destroy();
    this.#tray = tray;
    mainWindow.getMainWindow()?.on("state-changed", () => this.#updateTaskbar());
    appendLog("[tray] created tray icon (tooltip=Lumaro)");
  }

  disposeTray(): void {
    this.#isDisposed = true;
    this.#tray?.destroy();
    this.#tray = undefined;
  }

  /** Shows a balloon. Returns whether that was possible. */
  showBalloon(title: string, body: string): boolean {
    return this.#tray?.showBalloon(title, body) ?? false;
  }

  /** Removes a hidden window from the taskbar, but only while the tray icon can show it again. */
  #updateTaskbar(): void {
    const window = this.#host.mainWindow.getMainWindow();
    const isOff = this.#tray?.isLive === true && window?.isVisible === false;
    if (!window || isOff === this.#isOffTaskbar) return;
    this.#isOffTaskbar = isOff;
    void window.setSkipTaskbar(isOff).then((outcome) => outcome.ok || logUnsupported(outcome));
  }

  #menu(locale: UiLanguage): TrayMenuItem[] {
    const host = this.#host;
    const { open, restart, quit } = LABELS[locale];
    return [
      { label: open, onClick: () => host.mainWindow.restoreFromTray() },
      "separator",
      { label: restart, onClick: () => restartApp(host) },
      {
        label: quit,
        onClick() {
          log("quit menu clicked", "WARN");
          void host.app.quit();
        },
      },
    ];
  }
}

function log(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[tray] ${text}`, level, "tray");
}
