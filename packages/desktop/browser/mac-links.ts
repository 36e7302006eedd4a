/**
 * Passes links on to the person's own browser on macOS. The system sends them to any instance of the default browser.
 * If that is the one that shows the program, ours can receive them.
 */
import { spawnSync } from "node:child_process";
import { basename } from "node:path";
import { MAC_BROWSERS } from "./installed-browsers.mjs";

const READ_LIMIT_MS = 3000;
const HANDLERS = ["read", "com.apple.LaunchServices/com.apple.launchservices.secure", "LSHandlers"];

/**
 * Returns a function that tells whether a program is the default browser. It returns false if the person hasn't chosen
 * one.
 */
export function readMacDefault(): (path: string) => boolean {
  const { stdout } = spawnSync("defaults", HANDLERS, { encoding: "utf8", timeout: READ_LIMIT_MS });
  const identifier = /LSHandlerRoleAll = "?([\w.-]+)"?;\s+LSHandlerURLScheme = https;/.exec(stdout ?? "")?.[1];
  const name = Object.entries(MAC_BROWSERS).find(([, known]) => known === identifier?.toLowerCase())?.[0];
  return (path) => basename(path) === name;
}

/** The command that opens an address in the person's own instance of the browser, or starts one. */
export function openInOwnInstance(browserPath: string, address: string) {
  const application = /^.+?\.app(?=\/)/.exec(browserPath)?.[0];
  return application && /^https?:/i.test(address)
    ? (["open", "-n", "-a", application, "--args", address] as const)
    : undefined;
}
