/** Opens links in a browser outside the program. Failures are only logged. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { DesktopSystem } from "@quorvel/desktop";
import { errorMessage } from "../../shared/index.ts";
import { appendLog, type Installation, startDetached } from "../base/index.ts";

interface LinkSurroundings {
  readonly app: { readonly system: Pick<DesktopSystem, "openExternal"> };
  readonly installation: Pick<Installation, "system">;
}

/** Safari has no switch for a private window. */
const MAC_PRIVATE_SWITCHES = {
  "Google Chrome": "--incognito",
  "Microsoft Edge": "--inprivate",
  "Brave Browser": "--incognito",
  Chromium: "--incognito",
  Arc: "--arc-dropdown",
};

const LINUX_PRIVATE_SWITCHES = {
  "google-chrome": "--incognito",
  "google-chrome-stable": "--incognito",
  chromium: "--incognito",
  "chromium-browser": "--incognito",
  "microsoft-edge": "--inprivate",
};

const LOGGED_URL_LENGTH = 60;

function resolveEdgePath(system: NodeJS.Platform, env = process.env): string | null {
  if (system !== "win32") return null;
  const folders = [
    env.PROGRAMFILES || env.ProgramFiles || "C:\\Program Files",
    env.PROGRAMFILES_X86 || env["ProgramFiles(x86)"] || "C:\\Program Files (x86)",
  ];
  const candidates = folders.map((folder) => join(folder, "Microsoft", "Edge", "Application", "msedge.exe"));
  return candidates.find((path) => existsSync(path)) ?? null;
}

/** Opens an address in the browser. Never fails, so it needn't be awaited. */
export async function openInBrowser({ app, installation }: LinkSurroundings, url: string): Promise<void> {
  if ((await app.system.openExternal(url).catch(() => undefined))?.ok) return;
  const address = webAddress(url);
  const edge = resolveEdgePath(installation.system);
  if (address && edge) {
    appendLog(`[window] the system's URL opener failed, using Edge instead: ${forLog(url)}`, "WARN", "window");
    if (await starts(edge, [address], "Edge fallback failed", "ERROR")) return;
  }
  appendLog(`[window] no browser available to open: ${forLog(url)}`, "ERROR", "window");
}

/** Opens an address in a private window if possible, or else in a normal one. Never fails. */
export async function openIncognito(surroundings: LinkSurroundings, url: string): Promise<void> {
  appendLog(`[window] openIncognito: ${forLog(url)}`, "INFO", "window");
  const address = webAddress(url);
  if (address && (await startPrivateWindow(surroundings.installation.system, address))) return;
  appendLog(
    "[window] openIncognito falls back to the system's URL opener; the window is not private",
    "WARN",
    "window",
  );
  await openInBrowser(surroundings, url);
}

async function startPrivateWindow(system: NodeJS.Platform, address: string): Promise<boolean> {
  if (system === "win32") {
    const edge = resolveEdgePath(system);
    return edge
      ? starts(edge, ["--inprivate", address], "openIncognito spawn failed", "ERROR")
      : starts("msedge", ["--inprivate", address], "msedge fallback failed", "WARN");
  }
  if (system === "darwin") {
    for (const [name, option] of Object.entries(MAC_PRIVATE_SWITCHES)) {
      if (!existsSync(`/Applications/${name}.app`)) continue;
      if (await starts("open", ["-n", "-a", name, "--args", option, address], `${name} did not start`)) return true;
    }
    return false;
  }
  for (const [command, option] of Object.entries(LINUX_PRIVATE_SWITCHES)) {
    if (await starts(command, [option, address], `${command} did not start`)) return true;
  }
  return false;
}

async function starts(program: string, args: string[], failure: string, level?: "WARN" | "ERROR"): Promise<boolean> {
  try {
    await startDetached(program, args);
    return true;
  } catch (error) {
    appendLog(`[window] ${failure}: ${errorMessage(error)}`, level, "window");
    return false;
  }
}

/**
 * The address if it is a web address. Only such an address is used on a command line, since it can't be taken for an
 * option.
 */
function webAddress(url: string): string | undefined {
  const parsed = URL.canParse(url) ? new URL(url) : undefined;
  return parsed?.protocol === "http:" || parsed?.protocol === "https:" ? parsed.href : undefined;
}

function forLog(url: string): string {
  return `${url.replace(/[?#].*/s, "").slice(0, LOGGED_URL_LENGTH)}…`;
}
