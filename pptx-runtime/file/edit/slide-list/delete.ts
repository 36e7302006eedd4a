/** Deletes a slide, the parts that only it used, and all references to it. */

import { relsLeadingTo, relsPathFor, sourcePartForRels, stripRelationships } from "../../../../ooxml/index.ts";
import { getSections, readSlideEntries, refreshSlideJumps, setSections } from "../../deck/index.ts";
import { liveSlideXml, partXml } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { removePartWithOwnedResources } from "../../package/index.ts";
import { parseSlideFromArchive } from "../../slides/index.ts";
import { withoutPointers } from "../relationship-refs.ts";

/** Deletes a slide. Returns false for a deck's only one. Layouts, masters and themes are never deleted. */
export function deleteSlide(opened: OpenedPptx, slideIndex: number): boolean {
  const { archive, deck } = opened;
  const slide = deck.slides[slideIndex];
  if (!slide || deck.slides.length <= 1) return false;
  if (!readSlideEntries(archive).some(({ path }) => path === slide.path)) return false;

  archive.keepSlideNumbersOf(archive);
  deck.slides.splice(slideIndex, 1);
  removePartWithOwnedResources(archive, slide.path, liveSlideXml(opened));
  const unlinked = [...archive.entries.keys()]
    .flatMap((path) => sourcePartForRels(path) ?? [])
    .filter((partPath) => unlink(opened, partPath, slide.path));
  // The links of other slides refer to positions in the slide list, which is only final now.
  for (const [index, other] of deck.slides.entries()) {
    if (unlinked.includes(other.path)) deck.slides[index] = parseSlideFromArchive(archive, other.path) ?? other;
  }
  refreshSlideJumps(opened);
  const sections = getSections(opened);
  if (sections.length > 0) setSections(opened, sections);
  return true;
}

/**
 * Removes a part's relationships to the deleted slide, and everything that uses them: links, and entries of the slide
 * list and of custom shows. Otherwise, they could refer to a new slide that gets the same file name after the deck was
 * opened again.
 */
function unlink(opened: OpenedPptx, partPath: string, deletedPath: string): boolean {
  const { archive } = opened;
  const gone = new Set(relsLeadingTo(archive, partPath, deletedPath).map(({ id }) => id));
  if (gone.size === 0) return false;
  const relsPath = relsPathFor(partPath);
  archive.writeText(relsPath, stripRelationships(archive.readText(relsPath) ?? "", gone));
  const xml = partXml(opened, partPath);
  if (xml)
    archive.writeText(
      partPath,
      withoutPointers(xml, (id) => gone.has(id)),
    );
  return true;
}
