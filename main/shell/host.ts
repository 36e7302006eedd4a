/** The functions and data that the launcher gives the shell's services. */
import type { DesktopApp } from "@quorvel/desktop";
import { appendLog, type FontScale, type Installation, type Preferences } from "../base/index.ts";
import type { MainWindow } from "../window/index.ts";

export interface ShellHost {
  readonly app: DesktopApp;
  readonly installation: Installation;
  readonly preferences: Preferences;
  readonly fontScale: FontScale;
  readonly mainWindow: MainWindow;
  /** Runs the whole quit, which can be refused, and then starts the program again. */
  readonly requestRestart: () => void;
}

/** Restarts the program. The tray, the menu and pages all use this function. */
export function restartApp(host: ShellHost): void {
  appendLog("[window] restart requested", "WARN", "window");
  host.requestRestart();
}
