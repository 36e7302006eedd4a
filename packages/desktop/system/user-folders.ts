/** Finds the folders for people's files. */
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { powerShell } from "./system-tool.ts";

/** The folders' names on disk on Windows and macOS, in every language, unless they were moved. */
const USUAL_NAMES = { desktop: "Desktop", documents: "Documents", downloads: "Downloads" } as const;

export type UserFolder = keyof typeof USUAL_NAMES;

const SHELL_FOLDERS = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";
const SHELL_NAMES: Readonly<Record<UserFolder, string>> = {
  desktop: "Desktop",
  documents: "Personal",
  downloads: "{374DE290-123F-4565-9164-39C4925E467B}",
};
const TOOL_OPTIONS = { windowsHide: true, timeout: 5000 };
const LINUX_NAMES: Readonly<Record<UserFolder, string>> = {
  desktop: "DESKTOP",
  documents: "DOCUMENTS",
  downloads: "DOWNLOAD",
};

let moved: Partial<Record<UserFolder, string>> | undefined;

export function userFolder(name: UserFolder): string {
  if (process.platform === "win32") moved ??= readShellFolders();
  const elsewhere = process.platform === "linux" ? readUserDirs() : moved;
  return elsewhere?.[name] ?? join(homedir(), USUAL_NAMES[name]);
}

/**
 * Reads the folders for the user's files on Linux, whose names are in the user's language. If the user has removed one,
 * the home folder is used instead.
 */
export function readUserDirs(env = process.env): Partial<Record<UserFolder, string>> {
  let text: string;
  try {
    text = readFileSync(join(env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs"), "utf8");
  } catch {
    return {};
  }
  const found = Object.entries(LINUX_NAMES).flatMap(([name, key]) => {
    const [, value] = new RegExp(`^XDG_${key}_DIR="(.*)"`, "m").exec(text) ?? [];
    const path = value && resolve(value.replace(/^\$HOME/, homedir()).replace(/\\(.)/g, "$1"));
    return path && path !== homedir() ? [[name, path]] : [];
  });
  return Object.fromEntries(found);
}

/**
 * Reads the folders for the user's files on Windows. They can be moved, and OneDrive moves them into its own folder.
 */
export function readShellFolders(env = process.env): Partial<Record<UserFolder, string>> {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-folders-"));
  try {
    // The output of `reg query` is in the system's old code page, but the files that it writes are in UTF-16.
    const file = join(folder, "folders.reg");
    spawnSync("reg", ["export", `HKCU\\${SHELL_FOLDERS}`, file, "/y"], TOOL_OPTIONS);
    const values = existsSync(file) ? registryTexts(readFileSync(file, "utf16le")) : askPowerShell(folder);
    const found = Object.entries(SHELL_NAMES).flatMap(([name, value]) => {
      const path = values.get(value.toLowerCase());
      return path ? [[name, withVariables(path, env)]] : [];
    });
    return Object.fromEntries(found);
  } catch {
    return {};
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Asks PowerShell for the folders, since some companies forbid the tools for the registry. */
function askPowerShell(folder: string): Map<string, string | null> {
  const file = join(folder, "folders.json");
  const names = Object.values(SHELL_NAMES).map((name) => `'${name}'`);
  // This is also allowed where a company restricts the language.
  const [program, ...args] = powerShell(`Get-ItemProperty -LiteralPath 'HKCU:\\${SHELL_FOLDERS}' |
    Select-Object ${names.join()} | ConvertTo-Json | Set-Content -LiteralPath $env:QUORVEL_FOLDERS -Encoding Unicode`);
  spawnSync(program, args, { ...TOOL_OPTIONS, env: { ...process.env, QUORVEL_FOLDERS: file } });
  const found: Record<string, string | null> = JSON.parse(readFileSync(file, "utf16le").replace(/^\ufeff/, ""));
  return new Map(Object.entries(found).map(([name, path]) => [name.toLowerCase(), path]));
}

/** Parses an exported registry. A value with variables is written as the bytes of its UTF-16 text, in several lines. */
function registryTexts(exported: string): Map<string, string> {
  const lines = exported.replace(/\\\r?\n\s*/g, "").matchAll(/^"([^"]+)"=(?:"(.*)"|hex\(2\):([\da-f,]*))\r?$/gm);
  return new Map(
    Array.from(lines, ([, name = "", text, bytes = ""]) => [
      name.toLowerCase(),
      text?.replace(/\\(.)/g, "$1") ??
        Buffer.from(bytes.replaceAll(",", ""), "hex").toString("utf16le").replace(/\0+$/, ""),
    ]),
  );
}

function withVariables(path: string, env: NodeJS.ProcessEnv): string {
  return path.replace(/%([^%]+)%/g, (whole, name: string) => env[name] ?? whole);
}
