import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { type Launcher, START_PATIENCE_MS, until } from "../driver/index.ts";

/**
 * Starts simulated services for a program in development mode, which neither monitors nor restarts them. Their page
 * never reports that it works.
 */
export async function startStandInServices() {
  const server = createServer(({ url }, response) => {
    if (services.mood === "dead") return void response.destroy();
    response.setHeader("Content-Type", "text/html");
    response.end(url === "/" ? `<div id="root">${services.mood === "blank" ? " " : "content"}</div>` : "quorvel");
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const services = {
    mood: "well" as "well" | "blank" | "dead",
    env: { QUORVEL_DESKTOP_DEV_FRONTEND_URL: url, QUORVEL_DESKTOP_DEV_API_URL: url },
    close: () => server.close().closeAllConnections(),
  };
  return services;
}

/**
 * Crashes the page after each reload, and returns when the program shows the recovery page. That takes three crashes,
 * or more on a slow machine, where a page may last long enough to count as recovered.
 */
export async function crashUntilGivenUp(launcher: Launcher): Promise<Launcher> {
  const loads = () => launcher.timesLogged("page load finished; awaiting handshake");
  const hasGivenUp = () => launcher.log.includes("[recovery-page] shown");
  const before = loads();
  await launcher.crashPage();
  await until("the next page", () => loads() > before || hasGivenUp(), START_PATIENCE_MS);
  const rejoined = await launcher.rejoin();
  return hasGivenUp() ? rejoined : crashUntilGivenUp(rejoined);
}
