import type { Dirent } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { isReportRecord } from "../../shared/reports/index.ts";

/** The slides host keeps this file beside saved presentations. It isn't listed, since the person didn't make it. */
const HOST_BOOKKEEPING = ".watermark-skip.json";

type EntryKind = Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink">;

/**
 * The true kind of a listed entry. On Windows, a folder's listing calls everything a link that a cloud drive
 * synchronises; `lstat` doesn't.
 */
export async function kindOf(path: string, listed: EntryKind): Promise<EntryKind> {
  return listed.isSymbolicLink() ? lstat(path).catch(() => listed) : listed;
}

/**
 * Lists all files and folders below `root`, one level after the other, sorted by name. Links are listed but not
 * followed.
 */
export async function* entriesBelow(
  root: string,
  maxDepth = Number.POSITIVE_INFINITY,
): AsyncGenerator<{ path: string; entry: EntryKind }> {
  const folders = [{ folder: root, depth: 1 }];
  for (const { folder, depth } of folders) {
    // A subfolder that is locked, or has just been deleted, doesn't hide the others.
    const entries = await readdir(folder, { withFileTypes: true }).catch((error) =>
      depth > 1 ? [] : Promise.reject(error),
    );
    for (const listed of entries.sort((one, other) => (one.name < other.name ? -1 : 1))) {
      if (listed.name === HOST_BOOKKEEPING || isReportRecord(listed.name)) continue;
      const path = join(folder, listed.name);
      const entry = await kindOf(path, listed);
      if (entry.isDirectory() && depth < maxDepth) folders.push({ folder: path, depth: depth + 1 });
      yield { path, entry };
    }
  }
}
