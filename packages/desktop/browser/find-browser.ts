/** Finds the installed Chromium-family browsers that the platform can drive. */
import { accessSync, constants, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { MAC_BROWSERS, readMacDefault } from "./mac-links.ts";

type Environment = Readonly<Record<string, string | undefined>>;

const COMMAND_NAMES = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
  "msedge",
];

const WINDOWS_PROGRAMS = [
  "Chromium/Application/chrome.exe",
  "Google/Chrome/Application/chrome.exe",
  "Microsoft/Edge/Application/msedge.exe",
];

const LINUX_PROGRAMS = [
  "/usr/bin/chromium",
  "/usr/lib/chromium/chromium",
  "/opt/google/chrome/chrome",
  "/opt/microsoft/msedge/msedge",
];

/** The kinds of browsers. Each has its own policies by which a company may prevent programs from controlling it. */
export type BrowserKind = "chromium" | "chrome" | "edge";

export function browserKind(path: string): BrowserKind {
  if (/ms ?edge|microsoft[- ]edge/i.test(path)) return "edge";
  return /chromium/i.test(path) ? "chromium" : "chrome";
}

/**
 * Finds the paths of the installed browsers, with the best first and one of each kind. If the setting `QUORVEL_BROWSER`
 * is used, no others are returned, even if it doesn't refer to a program. Otherwise, `PATH` and the usual places of the
 * system are searched. On macOS, the person's default browser is the last one, since links for it could open in ours.
 */
export function findBrowsers(env: Environment = process.env, system = process.platform): string[] {
  const setting = env.QUORVEL_BROWSER;
  if (setting) return [setting, ...onSearchPath([setting], env, system)].filter(isProgram).slice(0, 1);
  const found = [...onSearchPath(COMMAND_NAMES, env, system), ...usualPlaces(env, system)].filter(isProgram);
  const kinds = found.map(browserKind);
  const browsers = found.filter((path, at) => kinds.indexOf(browserKind(path)) === at);
  if (system !== "darwin" || browsers.length < 2) return browsers;
  const isDefault = readMacDefault();
  return [...browsers.filter((path) => !isDefault(path)), ...browsers.filter(isDefault)];
}

export function findBrowser(env?: Environment, system?: NodeJS.Platform): string | undefined {
  return findBrowsers(env, system)[0];
}

function onSearchPath(names: readonly string[], env: Environment, system: NodeJS.Platform): string[] {
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  return names.flatMap((name) => {
    const file = system === "win32" && !/\.exe$/i.test(name) ? `${name}.exe` : name;
    return folders.map((folder) => join(folder, file));
  });
}

function usualPlaces(env: Environment, system: NodeJS.Platform): string[] {
  if (system === "win32") {
    // In a 32-bit version of Node, the first two are the same, and the third one is the folder of 64-bit programs.
    const roots = [env.PROGRAMFILES, env["PROGRAMFILES(X86)"], env.PROGRAMW6432, env.LOCALAPPDATA];
    return WINDOWS_PROGRAMS.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])));
  }
  if (system === "darwin") {
    const roots = ["/Applications", join(env.HOME ?? homedir(), "Applications")];
    return Object.keys(MAC_BROWSERS).flatMap((name) =>
      roots.map((root) => join(root, `${name}.app/Contents/MacOS`, name)),
    );
  }
  return LINUX_PROGRAMS;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
