/** Names for new parts. To other readers, names that differ only in letter case are one name. */
import type { PartStore } from "./part-store.ts";

/** One past the highest number that `pattern`, in its first group, finds among the package's paths. */
export function nextPartNumber(archive: PartStore, pattern: RegExp): number {
  const inAnyCase = new RegExp(pattern, "i");
  let highest = 0;
  for (const path of archive.entries.keys()) highest = Math.max(highest, Number(inAnyCase.exec(path)?.[1] ?? 0));
  return highest + 1;
}

/** The lowest-numbered path like `sourcePath` that is not in the package. */
export function freePath(archive: PartStore, sourcePath: string): string {
  const dot = sourcePath.lastIndexOf(".");
  const stemEnd = dot > sourcePath.lastIndexOf("/") ? dot : sourcePath.length;
  const stem = sourcePath.slice(0, stemEnd).replace(/\d+$/, "");
  const taken = takenNames(archive);
  for (let number = 1; ; number++) {
    const path = stem + number + sourcePath.slice(stemEnd);
    if (!taken.has(path.toLowerCase())) return path;
  }
}

export function isPathTaken(archive: PartStore, path: string): boolean {
  return archive.has(path) || takenNames(archive).has(path.toLowerCase());
}

function takenNames(archive: PartStore): Set<string> {
  return new Set(Array.from(archive.entries.keys(), (path) => path.toLowerCase()));
}
