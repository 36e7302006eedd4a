/** Names for new parts. */
import { nextPartNumber } from "../../../ooxml/index.ts";
import type { PackageArchive } from "./archive.ts";

/** Gaps in the numbering are not filled, and no number is given twice while the file is open. */
export function nextSlidePath(archive: PackageArchive): string {
  return `ppt/slides/slide${archive.takeSlideNumber()}.xml`;
}

/** Stores bytes as a new media part and gives its path. One numbering runs through all prefixes. */
export function newMediaPart(archive: PackageArchive, prefix: string, extension: string, bytes: Uint8Array): string {
  const path = `ppt/media/${prefix}${nextPartNumber(archive, /^ppt\/media\/[A-Za-z]+(\d+)\./)}.${extension}`;
  archive.entries.set(path, bytes);
  return path;
}
