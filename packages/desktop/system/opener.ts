/** Opens addresses and files with the system's programs for them. */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { findBrowser } from "../browser/find-browser.ts";
import { openInOwnInstance, readMacDefault } from "../browser/mac-links.ts";
import type { Command } from "./system-tool.ts";

export type OpenResult = { readonly ok: true } | { readonly ok: false; readonly message: string };

/**
 * How long an opener is watched for a failure. Some run until the program that they started ends, and count as
 * successful after this time.
 */
const FAILURE_WINDOW_MS = 2000;
/** The schemes that are refused since they run code or read files. Addresses can come from pages. */
const REFUSED_SCHEMES = ["file:", "javascript:", "data:", "vbscript:", "blob:", "about:"];

/**
 * Opens an address. The caller has to decide which other schemes it trusts, since the system starts whatever is
 * registered for them.
 */
export async function openExternal(address: string, system = process.platform): Promise<OpenResult> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // On Windows, a scheme with a single letter is a drive.
  if (!url || url.protocol.length <= 2 || REFUSED_SCHEMES.includes(url.protocol)) {
    return { ok: false, message: "This address cannot be opened" };
  }
  return open(url.href, system);
}

export async function openPath(path: string, system = process.platform): Promise<OpenResult> {
  if (!existsSync(path)) return { ok: false, message: "The file does not exist" };
  return system === "win32" ? inExplorer(quoted(resolve(path))) : open(resolve(path), system);
}

export async function showItemInFolder(path: string, system = process.platform): Promise<OpenResult> {
  if (!existsSync(path)) return { ok: false, message: "The file does not exist" };
  const item = resolve(path);
  if (system === "win32") return inExplorer(`/select,${quoted(item)}`);
  return system === "darwin" ? launch(["open", "-R", item]) : open(dirname(item), system);
}

/** Opens a target. It is an absolute path or address, and so can't be mistaken for an option. */
function open(target: string, system: NodeJS.Platform): Promise<OpenResult> {
  // PowerShell isn't used, since many companies restrict it, and Explorer would misinterpret some addresses.
  if (system === "win32") return launch(["rundll32.exe", "url.dll,FileProtocolHandler", target]);
  return launch(system === "darwin" ? openOnMac(target) : ["xdg-open", target]);
}

/** Opens a target on macOS. Without a program, `open` could pass an address to the browser that shows this program. */
export function openOnMac(target: string, browserPath = findBrowser()): Command {
  const own = browserPath && openInOwnInstance(browserPath, target);
  return own && readMacDefault()(browserPath) ? own : ["open", target];
}

/** Quotes a path for Explorer, which would split it at commas. Paths on Windows can't contain quotes. */
function quoted(path: string): string {
  return `"${path}"`;
}

/** Opens something with Explorer. Its exit code has no meaning, and it reports errors to the person itself. */
async function inExplorer(argument: string): Promise<OpenResult> {
  const outcome = await launch(["explorer.exe", argument]);
  return outcome.ok || outcome.hasRun ? { ok: true } : outcome;
}

function launch([program, ...args]: Command): Promise<OpenResult & { readonly hasRun?: boolean }> {
  return new Promise((settle) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true, windowsVerbatimArguments: true });
    const timer = setTimeout(() => settle({ ok: true }), FAILURE_WINDOW_MS);
    child.on("error", ({ message }) => settle({ ok: false, message }));
    child.on("close", (code) => {
      clearTimeout(timer);
      settle(code === 0 ? { ok: true } : { ok: false, message: `${program} failed (${code})`, hasRun: true });
    });
    child.unref();
  });
}
