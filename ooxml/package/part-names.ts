/** Names for new parts. */
import type { PartStore } from "./part-store.ts";

/** One past the highest number that `pattern`, in its first group, finds among the package's paths. */
export function nextPartNumber(archive: PartStore, pattern: RegExp): number {
  let highest = 0;
  for (const path of archive.entries.keys()) highest = Math.max(highest, Number(pattern.exec(path)?.[1] ?? 0));
  return highest + 1;
}

/** The lowest-numbered path like `sourcePath` that is not in the package. */
export function freePath(archive: PartStore, sourcePath: string): string {
  const dot = sourcePath.lastIndexOf(".");
  const stemEnd = dot > sourcePath.lastIndexOf("/") ? dot : sourcePath.length;
  const stem = sourcePath.slice(0, stemEnd).replace(/\d+$/, "");
  for (let number = 1; ; number++) {
    const path = stem + number + sourcePath.slice(stemEnd);
    if (!archive.has(path)) return path;
  }
}
