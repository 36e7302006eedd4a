import { chmodSync } from "node:fs";
import { findBrowser } from "@quorvel/desktop";
import type { Home } from "../driver/index.ts";

/** Returns the environment in which the program's browser gets additional switches. */
export async function withSwitches(home: Home, ...switches: string[]): Promise<NodeJS.ProcessEnv> {
  const quoted = switches.map((one) => `"${one}"`).join(" ");
  const browser = home.write("browser.sh", `#!/bin/sh\nexec "${await findBrowser()}" "$@" ${quoted}\n`);
  chmodSync(browser, 0o755);
  return { QUORVEL_BROWSER: browser };
}

/**
 * Returns the environment in which a program without windows has these displays, each written as "{X,Y WIDTHxHEIGHT}".
 */
export function withDisplays(home: Home, displays: string): Promise<NodeJS.ProcessEnv> {
  return withSwitches(home, `--screen-info=${displays}`);
}
