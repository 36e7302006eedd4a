/**
 * Limits the size of presentations. A few kilobytes can describe more than fits into memory, by a high compression or
 * by showing a part many times. Such a file is refused, since it would also affect the other open documents. All limits
 * are far above those of real decks.
 */
import { bufferView, listZip, PackageError } from "../../../ooxml/index.ts";
import { clamp, MIB, sumOf } from "../../../shared/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { inheritedWeight } from "../slides/index.ts";

const XML_PART_RE = /\.(xml|rels|vml)$/i;
/** The limit for unpacked markup. Real markup is compressed to about a tenth. */
const MARKUP_SIZE = { free: 32 * MIB, perFileByte: 50 };
/** The limit for tags. Real markup has about one tag for each compressed byte, and an empty table has eight. */
const TAGS_PER_DECK = { least: 1_000_000, perFileByte: 20, most: 20_000_000 };
const MAX_TAGS_PER_PART = 2_000_000;
const MAX_PARAGRAPHS_PER_PART = 200_000;
const MIN_TAG_LENGTH = "<a>".length;
const LESS_THAN = 0x3c;
const PARAGRAPH_OPENINGS = ["<a:p>", "<a:p/", "<a:p "].map((text) => Buffer.from(text));
const MAX_REPEATED_SLIDE_BYTES = 4 * MIB;
const MAX_INHERITED_WEIGHT = 500_000;
const MAX_FRAME_WEIGHT = 3_000_000;

/** Checks the sizes in the archive's directory, before anything is unpacked. */
export function refuseInflatedMarkup(file: Uint8Array): void {
  const size = sumOf(Array.from(listZip(file).values(), ({ path, size }) => (XML_PART_RE.test(path) ? size : 0)));
  if (size > Math.max(MARKUP_SIZE.free, file.length * MARKUP_SIZE.perFileByte))
    throw refused(`its markup expands to ${Math.round(size / MIB)} MiB`);
}

export function refuseOversizedMarkup(archive: PackageArchive, fileSize: number): void {
  const { least, perFileByte, most } = TAGS_PER_DECK;
  const parts = [...archive.entries].filter(([path]) => XML_PART_RE.test(path));
  let tagsLeft = clamp(fileSize * perFileByte, least, most);
  // Most decks are too small to exceed a limit, whatever their content.
  const mayBeTooMany = sumOf(parts.map(([, bytes]) => bytes.length)) > tagsLeft * MIN_TAG_LENGTH;
  for (const [path, bytes] of parts) {
    if (!mayBeTooMany && bytes.length <= MAX_PARAGRAPHS_PER_PART * "<a:p/>".length) continue;
    const tags = occurrences(bytes, LESS_THAN, MAX_TAGS_PER_PART);
    if (tags > MAX_TAGS_PER_PART) throw refused(`${path} holds too many elements`);
    if (tags > MAX_PARAGRAPHS_PER_PART && paragraphCount(bytes) > MAX_PARAGRAPHS_PER_PART)
      throw refused(`${path} holds too many paragraphs`);
    tagsLeft -= tags;
    if (tagsLeft < 0) throw refused("it holds too many elements");
  }
}

export function refuseMultipliedSlides(archive: PackageArchive): void {
  const { slidePaths } = archive.readPresentation();
  const sizeOf = (paths: Iterable<string>) => sumOf(Array.from(paths, (path) => archive.readBytes(path)?.length ?? 0));
  if (sizeOf(slidePaths) - sizeOf(new Set(slidePaths)) > MAX_REPEATED_SLIDE_BYTES)
    throw refused("it lists the same slides over and over");
  if (sumOf(slidePaths.map((path) => inheritedWeight(archive, path))) > MAX_INHERITED_WEIGHT)
    throw refused("its masters and layouts put too many shapes on too many slides");
}

/** Adds up the charts and diagrams of a deck while they are read, since any number of frames can show the same part. */
export function frameWeigher(): (weight: number) => void {
  let total = 0;
  return (weight) => {
    total += weight;
    if (total > MAX_FRAME_WEIGHT) throw refused("its charts and diagrams hold too many points");
  };
}

function paragraphCount(bytes: Uint8Array): number {
  return sumOf(PARAGRAPH_OPENINGS.map((opening) => occurrences(bytes, opening, MAX_PARAGRAPHS_PER_PART)));
}

/** Counts occurrences. It stops as soon as there are more than `limit`. */
function occurrences(bytes: Uint8Array, sought: number | Uint8Array, limit: number): number {
  const part = bufferView(bytes);
  let count = 0;
  for (let at = part.indexOf(sought); at >= 0 && count <= limit; at = part.indexOf(sought, at + 1)) count++;
  return count;
}

function refused(problem: string): PackageError {
  return new PackageError("PPTX_ARCHIVE_UNSAFE", `pptx: the presentation is refused: ${problem}`);
}
