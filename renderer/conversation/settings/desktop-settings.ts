/** Settings that the desktop stores. In an ordinary browser none of them exists. */
import { IS_MAC } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { createSetting } from "./setting.ts";
import { t } from "./texts.ts";

export const fontScale = createSetting({
  read: () => ask("fontScale.get"),
  write: (value: number) => ask("fontScale.set", { value }),
});

export const CLOSE_ACTIONS = ["ask", "minimize", "exit"] as const;

export const closeAction = createSetting({
  /** On macOS the program has no tray icon, so that closing the window always quits. */
  read: async () => (IS_MAC ? undefined : ask("closeAction.get")),
  async write(value) {
    await ask("closeAction.set", { value });
    return value;
  },
});

export const autoStart = createSetting({
  read: async () => (await ask("autoStart.get")).enabled,
  write: async (enabled: boolean) => (await ask("autoStart.set", { enabled })).enabled,
});

export const preventSleep = createSetting({
  read: async () => (await ask("preventSleep.get")).enabled,
  async write(enabled: boolean) {
    const answer = await ask(enabled ? "preventSleep.enable" : "preventSleep.disable");
    if (enabled && !answer.enabled) throw new Error(t.cannotPreventSleep());
    return answer.enabled;
  },
});

export const pet = createSetting({
  async read() {
    const { supported, enabled } = await ask("pet.getState");
    return supported ? enabled : undefined;
  },
  write: async (enabled: boolean) => (await ask("pet.setEnabled", enabled)).enabled,
});
