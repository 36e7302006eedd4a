/** Deleting a slide, with the parts that only it used and all that pointed at it. */

import { relsLeadingTo, relsPathFor, sourcePartForRels, stripRelationships } from "../../../../ooxml/index.ts";
import { getSections, readSlideEntries, refreshSlideJumps, setSections } from "../../deck/index.ts";
import { liveSlideXml, partXml } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { removePartWithOwnedResources } from "../../package/index.ts";
import { parseSlideFromArchive } from "../../slides/index.ts";
import { withoutPointers } from "../relationship-refs.ts";

/** False for a deck's only slide. Layouts, masters and themes always stay. */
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
  // Only now is the slide list final, by which a slide's other links are read.
  for (const [index, other] of deck.slides.entries()) {
    if (unlinked.includes(other.path)) deck.slides[index] = parseSlideFromArchive(archive, other.path) ?? other;
  }
  refreshSlideJumps(opened);
  const sections = getSections(opened);
  if (sections.length > 0) setSections(opened, sections);
  return true;
}

/**
 * Removes a part's relationships to the deleted slide and what names them: links, and entries of the slide list and of
 * custom shows. Left in place, they would lead nowhere, and once the file is opened anew to the next slide that takes the freed name.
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
