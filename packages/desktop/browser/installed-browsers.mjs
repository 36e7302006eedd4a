/**
 * Finds the installed browsers that the platform can drive. This is plain JavaScript, since the first start asks for
 * them before it installs anything.
 */
import { accessSync, constants, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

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

/** The applications for macOS, with their identifiers. */
export const MAC_BROWSERS = {
  Chromium: "org.chromium.chromium",
  "Google Chrome": "com.google.chrome",
  "Microsoft Edge": "com.microsoft.edgemac",
};

const LINUX_PROGRAMS = [
  "/usr/bin/chromium",
  "/usr/lib/chromium/chromium",
  "/opt/google/chrome/chrome",
  "/opt/microsoft/msedge/msedge",
];

/** @typedef {Readonly<Record<string, string | undefined>>} Environment */

/**
 * The paths of all installed browsers. If the setting `QUORVEL_BROWSER` is used, no others are returned, even if it
 * doesn't refer to a program. Otherwise, `PATH` and the usual places of the system are searched.
 * @param {Environment} env
 * @param {NodeJS.Platform} system
 */
export function installedBrowsers(env = process.env, system = process.platform) {
  const setting = env.QUORVEL_BROWSER;
  if (setting) return [setting, ...onSearchPath([setting], env, system)].filter(isProgram).slice(0, 1);
  return [...onSearchPath(COMMAND_NAMES, env, system), ...usualPlaces(env, system)].filter(isProgram);
}

/** @param {readonly string[]} names @param {Environment} env @param {NodeJS.Platform} system */
function onSearchPath(names, env, system) {
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  return names.flatMap((name) => {
    const file = system === "win32" && !/\.exe$/i.test(name) ? `${name}.exe` : name;
    return folders.map((folder) => join(folder, file));
  });
}

/** @param {Environment} env @param {NodeJS.Platform} system */
function usualPlaces(env, system) {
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

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
