import { chmodSync } from "node:fs";
import { findBrowser } from "@quorvel/desktop";
import type { Home } from "../driver/index.ts";

/** The environment in which a program without windows has these displays, each written as "{X,Y WIDTHxHEIGHT}". */
export async function withDisplays(home: Home, displays: string): Promise<NodeJS.ProcessEnv> {
  const script = `#!/bin/sh\nexec "${await findBrowser()}" "$@" "--screen-info=${displays}"\n`;
  const browser = home.write("browser.sh", script);
  chmodSync(browser, 0o755);
  return { QUORVEL_BROWSER: browser };
}
