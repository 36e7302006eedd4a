/** The language of the shell's own texts. */
import type { Preferences } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

export type ShellLocale = "zh" | "en";

const MENU_LABELS = {
  zh: { reload: "重新加载", forceReload: "强制重新加载", devtools: "开发者工具" },
  en: { reload: "Reload", forceReload: "Force Reload", devtools: "Developer Tools" },
} as const;

export function resolveShellLocale(preferences: Preferences): ShellLocale {
  return preferences.read("uiLocale") === "en" ? "en" : "zh";
}

export function shellMenuLabels(locale: ShellLocale) {
  return MENU_LABELS[locale];
}

/** Menus that the system draws follow its language on macOS, and are Chinese elsewhere. */
export async function systemMenuLocale({ app, installation }: ShellHost): Promise<ShellLocale> {
  return installation.system !== "darwin" || (await app.system.locale()).startsWith("zh") ? "zh" : "en";
}
