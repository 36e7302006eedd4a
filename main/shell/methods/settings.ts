/** Handles the desktop's part of the settings page. */
import { type DesktopHandlers, ok } from "../../../shared/desktop/index.ts";
import { appendLog } from "../../base/index.ts";
import type { ShellServices } from "../services.ts";
import { command } from "./command.ts";

/** The page's names of the stored values. Any other value is stored unchanged, and has the effect that a close asks. */
const CLOSE_ACTIONS = [
  { page: "minimize", stored: "tray" },
  { page: "exit", stored: "quit" },
];

export function settingsHandlers({
  host,
  autoStart,
  sleepBlocking,
}: ShellServices): DesktopHandlers<"closeAction" | "fontScale" | "autoStart" | "preventSleep"> {
  const { preferences, fontScale } = host;
  return {
    "closeAction.get"() {
      const value = preferences.read("close-action");
      if (typeof value !== "string" || !value) return ok("ask");
      return ok(CLOSE_ACTIONS.find(({ stored }) => stored === value)?.page ?? value);
    },
    "closeAction.set": command(({ value }) => {
      const stored = CLOSE_ACTIONS.find(({ page }) => page === value)?.stored ?? value;
      preferences.write("close-action", stored);
      appendLog(`[ipc] closeAction.set → ${stored} (close behavior changed)`, "INFO", "ipc");
    }),
    "fontScale.get": () => ok(fontScale.getFontScale()),
    "fontScale.set"({ value }) {
      const applied = fontScale.setFontScale(value);
      appendLog(`[ipc] fontScale.set → ${applied}`, "INFO", "ipc");
      return ok(applied);
    },
    "autoStart.get": async () => ok({ enabled: await autoStart.isAutoStartEnabled() }),
    async "autoStart.set"({ enabled }) {
      await autoStart.setAutoStartEnabled(enabled);
      return ok({ enabled: await autoStart.isAutoStartEnabled() });
    },
    "preventSleep.enable": async () => ok({ enabled: await sleepBlocking.enablePreventSleep() }),
    async "preventSleep.disable"() {
      await sleepBlocking.disablePreventSleep();
      return ok({ enabled: false });
    },
    "preventSleep.get": () => ok({ enabled: sleepBlocking.isPreventSleepEnabled() }),
  };
}
