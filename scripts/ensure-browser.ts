/** The desktop's tests need a Chromium-family browser. Where we may, Debian's is installed; elsewhere one line says so. */
import { spawnSync } from "node:child_process";
import { findBrowser } from "@quorvel/desktop";
import { hasVirtualDisplay } from "../packages/desktop/testing/virtual-display.ts";

const missing = [...(findBrowser() ? [] : ["chromium"]), ...(hasVirtualDisplay ? [] : ["xvfb"])];

if (missing.length > 0 && process.platform === "linux" && process.getuid?.() === 0) {
  const options = { stdio: "inherit", env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } } as const;
  spawnSync("apt-get", ["update", "-qq"], options);
  spawnSync("apt-get", ["install", "-qq", "--no-install-recommends", ...missing], options);
}

if (!findBrowser()) {
  console.error("Install Chromium, Chrome or Edge, or name its program in QUORVEL_BROWSER.");
  process.exitCode = 1;
}
