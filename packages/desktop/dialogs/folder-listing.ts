/** Lists folders for a file picker. */
import type { Dirent, Stats } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { ignore, within } from "../base/waiting.ts";
import { fileStatus } from "../system/file-checks.ts";

export interface FileFilter {
  readonly name: string;
  /** The extensions without the dot. "*" means all files. */
  readonly extensions: readonly string[];
}

export interface FolderEntry {
  readonly name: string;
  readonly isFolder: boolean;
  /**
   * The time of the last change in milliseconds since 1970. Like the size, it is undefined if the system doesn't return
   * it quickly.
   */
  readonly modified?: number;
  readonly size?: number;
}

export interface FolderListing {
  readonly entries: readonly FolderEntry[];
  /** Why the folder has no entries. */
  readonly refusal?: "forbidden" | "unreadable";
}

/** The time limit for reading a folder. A server that is unavailable would only answer after a minute. */
const READING_LIMIT_MS = 10_000;
const DETAILS_LIMIT_MS = 3000;

export function statusOf(path: string): Promise<Stats | undefined> {
  return stat(path).catch(ignore);
}

export function passesFilter(name: string, filter: FileFilter | undefined): boolean {
  const lowerName = name.toLowerCase();
  return filter?.extensions.some((ending) => ending === "*" || lowerName.endsWith(`.${ending.toLowerCase()}`)) ?? true;
}

/**
 * Matches files that are hidden on Windows, which a list of the folder doesn't tell. The second kind are those of
 * Office next to an open document.
 */
const HIDDEN_ON_WINDOWS =
  /^(\$.*|~\$.*|system volume information|appdata|programdata|config\.msi|msocache|desktop\.ini|thumbs\.db|ntuser\..*|(pagefile|hiberfil|swapfile)\.sys|dumpstack\.log.*|bootmgr|bootnxt)$/i;
/**
 * Matches links that Windows hides, too. They exist for programs that use folder names of earlier versions, and can't
 * be opened.
 */
const OLD_NAMES_ON_WINDOWS =
  /^(documents and settings|application data|cookies|local settings|my (documents|music|pictures|videos)|nethood|printhood|recent|sendto|start menu|templates|「开始」菜单)$/i;
/** The folders at the top of the disk that macOS hides. */
const HIDDEN_ON_MAC = /^(bin|cores|dev|etc|home|opt|private|sbin|tmp|usr|var|Volumes)$/;

function isHidden(folder: string, entry: Dirent, system: NodeJS.Platform): boolean {
  const { name } = entry;
  if (name.startsWith(".")) return true;
  if (system === "win32") {
    return HIDDEN_ON_WINDOWS.test(name) || (entry.isSymbolicLink() && OLD_NAMES_ON_WINDOWS.test(name));
  }
  if (system !== "darwin") return false;
  return name === "Icon\r" || (folder === "/" ? HIDDEN_ON_MAC.test(name) : name === "Library" && folder === homedir());
}

/** Lists a folder without the files that the system hides, unsorted. */
export async function listFolder(folder: string, system = process.platform): Promise<FolderListing> {
  try {
    const found = await within(READING_LIMIT_MS, "Reading a folder", readdir(folder, { withFileTypes: true }));
    const late = delay(DETAILS_LIMIT_MS, undefined, { ref: false });
    const entries = found
      .filter((entry) => !isHidden(folder, entry, system))
      .map(async (entry): Promise<FolderEntry> => {
        const status = await Promise.race([statusOf(join(folder, entry.name)), late]);
        const isFolder = (status ?? entry).isDirectory();
        if (!status) return { name: entry.name, isFolder };
        return { name: entry.name, isFolder, modified: status.mtimeMs, ...(!isFolder && { size: status.size }) };
      });
    return { entries: await Promise.all(entries) };
  } catch (error) {
    const isForbidden = error instanceof Error && "code" in error && ["EACCES", "EPERM"].includes(String(error.code));
    return { entries: [], refusal: isForbidden ? "forbidden" : "unreadable" };
  }
}

/**
 * Whether a name is valid on this system. Windows doesn't allow these characters, and a colon would refer to a part of
 * another file.
 */
export function isFileName(name: string, system = process.platform): boolean {
  if (system !== "win32") return true;
  return !/[<>:"|?*\p{Cc}]|[. ]$|^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/iu.test(name);
}

/** The nearest existing folder that can be read: the path itself, or one above it. */
export async function nearestFolder(path: string): Promise<string> {
  const isFolder = (await fileStatus(path))?.isDirectory();
  return isFolder || dirname(path) === path ? path : nearestFolder(dirname(path));
}
