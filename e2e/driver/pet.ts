import type { Frame, Page } from "playwright-core";
import type { Launcher } from "./launcher.ts";
import { until } from "./waiting.ts";

/** Environment variables that enable the desktop pet on any system. */
export const WITH_PET = { QUORVEL_DESKTOP_PET: "1" };

/** The window of the pet, which is the only one without an address. */
export function petOf({ program }: Launcher): Promise<{ readonly window: Page; readonly page: Frame }> {
  return until("the pet", () => {
    const window = program.windows.find((one) => one.url() === "about:blank");
    const [page] = window?.mainFrame().childFrames() ?? [];
    return window && page?.url().includes("/pages/pet/") && { window, page };
  });
}
