import { chmodSync, existsSync, readFileSync } from "node:fs";
import { delimiter } from "node:path";
import type { Home } from "../driver/index.ts";

/** Replaces the system's programs that the program would start, and records the calls to them. */
export function standInTools(home: Home) {
  const scripts = { "xdg-open": "", "google-chrome": "", "systemd-inhibit": "echo held; read _" };
  for (const [name, script] of Object.entries(scripts)) {
    chmodSync(home.write(`bin/${name}`, `#!/bin/sh\necho "${name} $*" >> "$HOME/started"\n${script}\n`), 0o755);
  }
  return {
    env: { PATH: home.path("bin") + delimiter + process.env.PATH },
    started: () => (existsSync(home.path("started")) ? readFileSync(home.path("started"), "utf8") : ""),
  };
}
