/** The presentation's slide list, whose order is the order of the deck. */
import {
  addContentTypeOverride,
  type ElementSpan,
  findElement,
  findElements,
  getAttr,
  insertAt,
  intOr,
  relsPathFor,
  replaceInner,
  resolveTarget,
  sliceSpan,
  xmlTag,
} from "../../../ooxml/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";
import { withListEntry } from "./id-lists.ts";
import { SLIDE_CONTENT_TYPE } from "./new-parts.ts";
import { relate } from "./part-relations.ts";

export const FIRST_SLIDE_ID = 256;

export interface SlideEntry {
  readonly sldId: string;
  readonly rId: string;
  /** The path of the slide's part. Undefined if the relationship is missing. */
  readonly path: string | undefined;
  /** The entry's position in the text of the presentation part. */
  readonly span: ElementSpan;
}

function scanEntries(xml: string): Omit<SlideEntry, "path">[] {
  const list = findElement(xml, "p:sldIdLst");
  return (list ? findElements(xml, "p:sldId", list.innerStart, list.innerEnd) : []).map((span) => ({
    sldId: getAttr(xml, "id", span.start) ?? "",
    rId: getAttr(xml, "r:id", span.start) ?? "",
    span,
  }));
}

export function readSlideEntries(archive: PackageArchive): SlideEntry[] {
  const rels = archive.readRels(PRESENTATION_PATH);
  return (archive.derive(PRESENTATION_PATH, scanEntries) ?? []).map((entry) => {
    const rel = rels.get(entry.rId);
    return { ...entry, path: rel && resolveTarget(PRESENTATION_PATH, rel.target) };
  });
}

/** The key in `movedSlides` for a slide of the deck with this `openingId`. */
export function slideName({ openingId }: PackageArchive, path: string, deck = openingId): string {
  return deck === openingId ? path : `${deck} ${path}`;
}

/**
 * The current path of a slide, which may have been cut and pasted since, or copied from the deck with this `openingId`.
 */
export function presentSlide(archive: PackageArchive, path: string, openingId?: string): string | undefined {
  const listed = new Set(readSlideEntries(archive).map((entry) => entry.path));
  let present: string | undefined = slideName(archive, path, openingId);
  while (present !== undefined && !listed.has(present)) present = archive.movedSlides.get(present);
  return present;
}

/**
 * Adds a part to the slides of the presentation, with its content type, its relationship and its entry. It follows the
 * slide at `afterPath`, or else is the last one. Returns false, without writing anything, if the presentation part or
 * its relationships are missing.
 */
export function registerSlidePart(archive: PackageArchive, slidePath: string, afterPath?: string): boolean {
  const xml = archive.readText(PRESENTATION_PATH);
  if (!xml || !archive.has(relsPathFor(PRESENTATION_PATH))) return false;
  const entries = readSlideEntries(archive);
  const id = entries.reduce((next, { sldId }) => Math.max(next, intOr(sldId, 0) + 1), FIRST_SLIDE_ID);
  addContentTypeOverride(archive, slidePath, SLIDE_CONTENT_TYPE);
  const entry = xmlTag("p:sldId", { id, "r:id": relate(archive, PRESENTATION_PATH, "slide", slidePath) });
  const previous = afterPath === undefined ? undefined : entries.find(({ path }) => path === afterPath);
  archive.writeText(
    PRESENTATION_PATH,
    previous ? insertAt(xml, previous.span.end, entry) : withListEntry(xml, "p:sldIdLst", entry),
  );
  return true;
}

/**
 * Reorders the list. `order` has the old positions. Returns false, without writing anything, if the list has another
 * length.
 */
export function reorderSlideEntries(archive: PackageArchive, order: readonly number[]): boolean {
  const xml = archive.readText(PRESENTATION_PATH) ?? "";
  const list = findElement(xml, "p:sldIdLst");
  const tags = readSlideEntries(archive).map(({ span }) => sliceSpan(xml, span));
  if (!list || tags.length !== order.length) return false;
  archive.writeText(PRESENTATION_PATH, replaceInner(xml, list, order.map((index) => tags[index]).join("")));
  return true;
}
