/** Finds names for new parts. Upper and lower case don't distinguish names, since other programs ignore them. */
import type { PartStore } from "./part-store.ts";

/** The next number after the highest one in the package. `pattern` finds the numbers by its first group. */
export function nextPartNumber(archive: PartStore, pattern: RegExp): number {
  const inAnyCase = new RegExp(pattern, "i");
  let highest = 0;
  for (const path of archive.entries.keys()) highest = Math.max(highest, Number(inAnyCase.exec(path)?.[1] ?? 0));
  return highest + 1;
}

/** A free path for a copy of a part, with the lowest possible number. */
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
