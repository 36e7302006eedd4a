/** Names for new parts. */
import { nextPartNumber } from "../../../ooxml/index.ts";
import type { PackageArchive } from "./archive.ts";

/** The path for a new slide. Numbers of deleted slides aren't used again while the file is open. */
export function nextSlidePath(archive: PackageArchive): string {
  return `ppt/slides/slide${archive.takeSlideNumber()}.xml`;
}

/** Stores bytes as a new media part, and returns its path. All prefixes share one numbering. */
export function newMediaPart(archive: PackageArchive, prefix: string, extension: string, bytes: Uint8Array): string {
  const path = `ppt/media/${prefix}${nextPartNumber(archive, /^ppt\/media\/[A-Za-z]+(\d+)\./)}.${extension}`;
  archive.entries.set(path, bytes);
  return path;
}
