import type { Frame, Page } from "playwright-core";
import type { Launcher } from "./launcher.ts";
import { until } from "./waiting.ts";

/** A program started with this has the desktop pet on any system. */
export const WITH_PET = { QUORVEL_DESKTOP_PET: "1" };

/** The pet's is the one window that has no address. */
export function petOf({ program }: Launcher): Promise<{ readonly window: Page; readonly page: Frame }> {
  return until("the pet", () => {
    const window = program.windows.find((one) => one.url() === "about:blank");
    const [page] = window?.mainFrame().childFrames() ?? [];
    return window && page?.url().includes("/pages/pet/") && { window, page };
  });
}
