/** The context menu and the keyboard shortcut for developers. */
import type { DesktopPage, DesktopWindow } from "@quorvel/desktop";
import { runUnobserved } from "../../shared/index.ts";
import { logUnsupported, type Preferences } from "../base/index.ts";

const LABELS = {
  zh: { reload: "重新加载", forceReload: "强制重新加载", devtools: "开发者工具" },
  en: { reload: "Reload", forceReload: "Force Reload", devtools: "Developer Tools" },
} as const;

export function offerDeveloperTools(window: DesktopWindow, preferences: Preferences): void {
  const { page } = window;
  const menu = [
    { name: "reload", run: () => page.reload() },
    { name: "forceReload", run: () => page.reload({ ignoreCache: true }) },
    "separator",
    { name: "devtools", run: () => toggleTools(page) },
  ] as const;

  page.on("context-menu", async (at) => {
    const labels = LABELS[preferences.read("uiLocale") === "en" ? "en" : "zh"];
    const items = menu.map((entry) => (entry === "separator" ? entry : { label: labels[entry.name] }));
    const chosen = menu[(await window.showMenu(items, at)) ?? -1];
    if (typeof chosen === "object") runUnobserved(chosen.run);
  });
  offerDeveloperToolsKey(page);
}

export function offerDeveloperToolsKey(page: DesktopPage): void {
  page.interceptKeys([{ key: "F12" }]);
  page.on(
    "input",
    (input) => input.type === "keyDown" && input.key === "F12" && runUnobserved(() => toggleTools(page)),
  );
}

async function toggleTools(page: DesktopPage): Promise<void> {
  const outcome = await page.toggleDeveloperTools();
  if (!outcome.ok) logUnsupported(outcome);
}
