import { DESKTOP_WINDOW_EVENT, type DesktopEvent } from "../../shared/desktop/index.ts";
import type { Launcher } from "../driver/index.ts";

/** Returns what gives the desktop events that the present document has heard from now on. */
export async function listenIn({ page }: Launcher): Promise<() => Promise<DesktopEvent[]>> {
  await page.evaluate(
    `var heard = []; addEventListener("${DESKTOP_WINDOW_EVENT}", ({ detail }) => heard.push(detail))`,
  );
  return () => page.evaluate<DesktopEvent[]>("heard");
}
