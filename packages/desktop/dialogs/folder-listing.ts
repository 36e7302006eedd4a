/** What a file picker shows of the file system. */
import type { Stats } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { ignore } from "../base/waiting.ts";

export interface FileFilter {
  readonly name: string;
  /** Without the dot; "*" admits every file. */
  readonly extensions: readonly string[];
}

export interface FolderEntry {
  readonly name: string;
  readonly isFolder: boolean;
}

const byName = new Intl.Collator("zh", { numeric: true });

export function statusOf(path: string): Promise<Stats | undefined> {
  return stat(path).catch(ignore);
}

export function passesFilter(name: string, filter: FileFilter | undefined): boolean {
  const lowerName = name.toLowerCase();
  return filter?.extensions.some((ending) => ending === "*" || lowerName.endsWith(`.${ending.toLowerCase()}`)) ?? true;
}

/** The way up, then folders, then files. Hidden entries are left out; a folder that cannot be read is empty. */
export async function listFolder(folder: string): Promise<FolderEntry[]> {
  const found = (await readdir(folder, { withFileTypes: true }).catch(ignore)) ?? [];
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith("."))
      .map(async (entry) => {
        const status = entry.isSymbolicLink() ? await statusOf(join(folder, entry.name)) : entry;
        return { name: entry.name, isFolder: status?.isDirectory() ?? false };
      }),
  );
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName.compare(a.name, b.name));
  return dirname(folder) === folder ? entries : [{ name: "..", isFolder: true }, ...entries];
}

/** The path itself if it is a folder, else the nearest folder above it that exists. */
export async function nearestFolder(path: string): Promise<string> {
  const isFolder = (await statusOf(path))?.isDirectory();
  return isFolder || dirname(path) === path ? path : nearestFolder(dirname(path));
}
