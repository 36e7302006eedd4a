/** Opens a file as a document model. */
import { turnTaker } from "../../../shared/index.ts";
import type { OpenedPptx, SlideModel } from "../model/index.ts";
import { PackageArchive } from "../package/index.ts";
import { canWait, parseSlideFromArchive, unreadSlide } from "../slides/index.ts";
import { frameWeigher, refuseInflatedMarkup, refuseMultipliedSlides, refuseOversizedMarkup } from "./bounds.ts";
import { extractEmbeddedFonts } from "./embedded-fonts.ts";

export async function openPptx(bytes: Uint8Array): Promise<OpenedPptx> {
  refuseInflatedMarkup(bytes);
  const archive = await PackageArchive.open(bytes);
  refuseOversizedMarkup(archive, bytes.length);
  refuseMultipliedSlides(archive);
  const { size, slidePaths } = archive.readPresentation();
  const takeTurns = turnTaker();
  const slides: SlideModel[] = [];
  for (const slide of openSlides(archive, slidePaths)) {
    slides.push(slide);
    await takeTurns();
  }
  const { faces, skipped } = extractEmbeddedFonts(archive);
  const deck = { slides, size, originalHash: archive.originalHash };
  return { deck, archive, embeddedFonts: faces, embeddedFontsSkipped: skipped };
}

/**
 * Parses the deck again from the same archive, with new element ids. Pending edits aren't included, so they must be
 * written before.
 */
export function reparseDeck(opened: OpenedPptx): OpenedPptx {
  const { archive, embeddedFonts, embeddedFontsSkipped } = opened;
  const { size, slidePaths } = archive.readPresentation();
  const deck = { slides: [...parseSlides(archive, slidePaths)], size, originalHash: archive.originalHash };
  return { deck, archive, embeddedFonts, embeddedFontsSkipped };
}

/**
 * Opens the slides. Those that might be damaged are read at once: the first slide of each layout, and those for which
 * `canWait` is false. Others are read when they are needed.
 */
function* openSlides(archive: PackageArchive, slidePaths: readonly string[]): Generator<SlideModel> {
  const weighFrame = frameWeigher();
  const asOpened = archive.clone();
  const knownLayouts = new Set<string | undefined>();
  for (const path of slidePaths) {
    const xml = archive.readText(path);
    if (xml === undefined) continue;
    const read = () => parseSlideFromArchive(asOpened, path, xml, weighFrame);
    const { layoutPath } = archive.resolveSlideChain(path);
    const waits = knownLayouts.has(layoutPath) && canWait(archive, path, xml);
    knownLayouts.add(layoutPath);
    yield waits ? unreadSlide(path, read) : read();
  }
}

function* parseSlides(archive: PackageArchive, slidePaths: readonly string[]): Generator<SlideModel> {
  for (const path of slidePaths) {
    const slide = parseSlideFromArchive(archive, path);
    if (slide) yield slide;
  }
}
