/** The context menu and the key that developers get. */
import type { DesktopPage, DesktopWindow } from "@quorvel/desktop";
import { runUnobserved } from "../../shared/index.ts";
import { logLack } from "../base/index.ts";

export function offerDeveloperTools(window: DesktopWindow): void {
  const { page } = window;
  const menu = [
    { label: "重新加载", run: () => page.reload() },
    { label: "强制重新加载", run: () => page.reload({ ignoreCache: true }) },
    "separator",
    { label: "开发者工具", run: () => toggleTools(page) },
  ] as const;
  const items = menu.map((entry) => (entry === "separator" ? entry : { label: entry.label }));

  page.on("context-menu", async (at) => {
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
  if (!outcome.ok) logLack(outcome);
}
