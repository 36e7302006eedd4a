/** Names for new parts. */
import type { PackageArchive } from "./archive.ts";

/** One past the highest number that `pattern`, in its first group, finds among the package's paths. */
export function nextPartNumber(archive: PackageArchive, pattern: RegExp): number {
  let highest = 0;
  for (const path of archive.entries.keys()) highest = Math.max(highest, Number(pattern.exec(path)?.[1] ?? 0));
  return highest + 1;
}

/** Gaps in the numbering are not filled. */
export function nextSlidePath(archive: PackageArchive): string {
  return `ppt/slides/slide${nextPartNumber(archive, /^ppt\/slides\/slide(\d+)\.xml$/)}.xml`;
}

/** Stores bytes as a new media part and gives its path. One numbering runs through all prefixes. */
export function newMediaPart(archive: PackageArchive, prefix: string, extension: string, bytes: Uint8Array): string {
  const path = `ppt/media/${prefix}${nextPartNumber(archive, /^ppt\/media\/[A-Za-z]+(\d+)\./)}.${extension}`;
  archive.entries.set(path, bytes);
  return path;
}

/** The lowest-numbered path like `sourcePath` that is not in the package. */
export function freePath(archive: PackageArchive, sourcePath: string): string {
  const dot = sourcePath.lastIndexOf(".");
  const stemEnd = dot > sourcePath.lastIndexOf("/") ? dot : sourcePath.length;
  const stem = sourcePath.slice(0, stemEnd).replace(/\d+$/, "");
  for (let number = 1; ; number++) {
    const path = stem + number + sourcePath.slice(stemEnd);
    if (!archive.has(path)) return path;
  }
}
