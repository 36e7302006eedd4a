import type { Dirent } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { isReportRecord } from "../../shared/reports/index.ts";

/** The slides host keeps it beside what it has saved. It is no file of the person's. */
const HOST_BOOKKEEPING = ".watermark-skip.json";

type EntryKind = Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink">;

/** On Windows all that a cloud drive keeps in step passes for a link in its folder's listing. `lstat` knows better. */
export async function kindOf(path: string, listed: EntryKind): Promise<EntryKind> {
  return listed.isSymbolicLink() ? lstat(path).catch(() => listed) : listed;
}

/** The nearest first, each folder's by name. Links are named and not followed. */
export async function* entriesBelow(
  root: string,
  maxDepth = Number.POSITIVE_INFINITY,
): AsyncGenerator<{ path: string; entry: EntryKind }> {
  const folders = [{ folder: root, depth: 1 }];
  for (const { folder, depth } of folders) {
    // One folder that is locked or has just gone doesn't hide the others.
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
