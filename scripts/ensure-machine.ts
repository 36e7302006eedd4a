/**
 * Installs the system packages that the program needs, if this is Debian and the user is root. Otherwise it prints
 * which are missing.
 */
import { spawnSync } from "node:child_process";
import { findBrowser } from "@quorvel/desktop";
import { NO_BROWSER } from "./fitting-machine.mjs";

const isLinux = process.platform === "linux";

function hasChineseFont(): boolean {
  return !isLinux || spawnSync("fc-list", [":lang=zh"]).stdout?.length > 0;
}

/**
 * The missing packages for tests: a display, a window manager, a session bus and the desktop's opener. Tests that need
 * a missing one are skipped.
 */
function missingForTests(): string[] {
  const tools = { Xvfb: "xvfb", openbox: "openbox", xprop: "x11-utils", "dbus-send": "dbus", "xdg-mime": "xdg-utils" };
  return Object.entries(tools).flatMap(([tool, name]) => (spawnSync(tool, ["--version"]).error ? name : []));
}

const missing = [
  ...(findBrowser() ? [] : ["chromium"]),
  ...(hasChineseFont() ? [] : ["fontconfig", "fonts-noto-cjk"]),
  ...(isLinux && process.argv.includes("--for-tests") ? missingForTests() : []),
];

if (missing.length > 0 && isLinux && process.getuid?.() === 0) {
  console.log(`Installing ${missing.join(", ")}.`);
  const options = { stdio: "inherit", env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } } as const;
  spawnSync("apt-get", ["update", "-qq"], options);
  spawnSync("apt-get", ["install", "-qq", "--no-install-recommends", ...missing], options);
}

if (!hasChineseFont())
  console.error("Install a Chinese font, such as Noto Sans CJK (fonts-noto-cjk), to read the texts.");
if (!findBrowser()) {
  console.error(NO_BROWSER);
  process.exitCode = 1;
}
