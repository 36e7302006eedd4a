import type { Launcher } from "./launcher.ts";
import { until } from "./waiting.ts";

/**
 * Has the browser hold each request of the window until a route was looked for. In a busy browser, the first requests
 * after the first `route` can still go to the backend.
 */
export async function interceptRequests({ window, page }: Pick<Launcher, "window" | "page">): Promise<void> {
  const path = "/api/intercepted";
  await window.route(`**${path}`, (route) => route.fulfill({ body: "yes" }));
  await until("an intercepted request", () =>
    page.evaluate<boolean>(`fetch("${path}").then((answer) => answer.text()).then((text) => text === "yes")`),
  );
}
