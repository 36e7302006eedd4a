/** Handles a page's requests to the system: notifications, clipboard, diagnostics, the microphone and the IDE. */
import { type DesktopHandlers, failure, ok } from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog, logUnsupported } from "../../base/index.ts";
import { logDiagnostic } from "../../window/index.ts";
import type { ShellServices } from "../services.ts";
import { collectSystemInfo } from "../system-info.ts";
import { captureMainWindow } from "../window-capture.ts";
import { command } from "./command.ts";

const MICROPHONE_SETTINGS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone",
  win32: "ms-settings:privacy-microphone",
};

export function systemHandlers({
  host,
  notifications,
  pyxant,
}: ShellServices): DesktopHandlers<"notification" | "clipboard" | "diagnostics" | "microphone" | "pyxant"> {
  const { app, installation, mainWindow } = host;
  return {
    "notification.show": command((notification) => void notifications.showDesktopNotification(notification)),
    "clipboard.writeText": command(({ text }) => app.system.clipboard.writeText(text)),
    "clipboard.readText": async () => ok({ text: await app.system.clipboard.readText() }),
    "diagnostics.log": command(logDiagnostic),
    async "diagnostics.captureWindow"() {
      const png = await captureMainWindow(mainWindow.getMainWindow());
      return png ? ok(png.toString("base64")) : failure("CAPTURE_FAILED", "Failed to capture main window");
    },
    "diagnostics.getSystemInfo": () =>
      collectSystemInfo(installation.system).then(
        (info) => ok(info),
        (error) => failure("COLLECT_FAILED", errorMessage(error)),
      ),
    async "microphone.openSettings"() {
      const address = MICROPHONE_SETTINGS[installation.system];
      if (!address) return failure("UNSUPPORTED_PLATFORM", "此平台不支持直接打开麦克风隐私设置");
      const opened = await app.system.openExternal(address);
      if (!opened.ok) return failure("OPEN_FAILED", opened.message);
      appendLog("[ipc] microphone.openSettings → opened OS privacy settings", "INFO", "ipc");
      return ok();
    },
    // The system asks the person when the page itself opens the microphone, and only tells the browser the answer.
    "microphone.requestAccess"() {
      logUnsupported(app.system.microphoneAccess());
      return ok({ granted: false, status: "unknown" });
    },
    "pyxant.detect": () =>
      ok({ installed: pyxant.isPyxantInstalled(), hasDownload: pyxant.downloadPage !== undefined }),
    "pyxant.launch": command((known) => void pyxant.launchPyxant(known?.installed)),
  };
}
