/** Handing addresses and files to the programs that the system has for them. */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { findBrowser } from "../browser/find-browser.ts";
import { openInOwnInstance, readMacDefault } from "../browser/mac-links.ts";
import { type Command, POWERSHELL_INPUT, powerShell, runTool } from "./system-tool.ts";

export type OpenResult = { readonly ok: true } | { readonly ok: false; readonly message: string };

/** Some openers stay until the program that they started ends. One that hasn't failed by then has worked. */
const FAILURE_WINDOW_MS = 2000;
/** Pages' addresses end up here, so what runs code or reads the disk is refused. */
const REFUSED_SCHEMES = ["file:", "javascript:", "data:", "vbscript:", "blob:", "about:"];

/** The caller decides which other schemes it trusts: the system starts whatever is registered for them. */
export async function openExternal(address: string): Promise<OpenResult> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // A scheme of one letter is a drive on Windows.
  if (!url || url.protocol.length <= 2 || REFUSED_SCHEMES.includes(url.protocol)) {
    return { ok: false, message: "This address cannot be opened" };
  }
  return open(url.href);
}

export async function openPath(path: string): Promise<OpenResult> {
  return existsSync(path) ? open(resolve(path)) : { ok: false, message: "The file does not exist" };
}

export async function showItemInFolder(path: string): Promise<OpenResult> {
  if (!existsSync(path)) return { ok: false, message: "The file does not exist" };
  const item = resolve(path);
  if (process.platform === "darwin") return launch(["open", "-R", item]);
  if (process.platform !== "win32") return open(dirname(item));
  return inPowerShell(`Start-Process explorer.exe ('/select,"' + ${POWERSHELL_INPUT} + '"')`, item);
}

/** `target` is an absolute path or address, so it cannot pass for an option. */
function open(target: string): Promise<OpenResult> {
  if (process.platform === "win32") return inPowerShell(`[Diagnostics.Process]::Start(${POWERSHELL_INPUT})`, target);
  return launch(process.platform === "darwin" ? openOnMac(target) : ["xdg-open", target]);
}

/** `open` alone could hand an address to the browser that shows the program. */
export function openOnMac(target: string, browserPath = findBrowser()): Command {
  const own = browserPath && openInOwnInstance(browserPath, target);
  return own && readMacDefault()(browserPath) ? own : ["open", target];
}

async function inPowerShell(script: string, target: string): Promise<OpenResult> {
  const { exitCode, complaint } = await runTool(powerShell(script), Buffer.from(target).toString("base64"));
  return exitCode === 0 ? { ok: true } : { ok: false, message: complaint };
}

function launch([program, ...args]: Command): Promise<OpenResult> {
  return new Promise<OpenResult>((settle) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    const timer = setTimeout(() => settle({ ok: true }), FAILURE_WINDOW_MS);
    child.on("error", ({ message }) => settle({ ok: false, message }));
    child.on("close", (code) => {
      clearTimeout(timer);
      settle(code === 0 ? { ok: true } : { ok: false, message: `${program} failed (${code})` });
    });
    child.unref();
  });
}
