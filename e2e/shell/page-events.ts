import { DESKTOP_WINDOW_EVENT, type DesktopEvent } from "../../shared/desktop/index.ts";
import type { Launcher } from "../driver/index.ts";

/** Returns a function that gives the desktop events which the present document has received since this call. */
export async function listenIn({ page }: Launcher): Promise<() => Promise<DesktopEvent[]>> {
  await page.evaluate(
    `var heard = []; addEventListener("${DESKTOP_WINDOW_EVENT}", ({ detail }) => heard.push(detail))`,
  );
  return () => page.evaluate<DesktopEvent[]>("heard");
}
