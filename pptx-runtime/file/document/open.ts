/** The way into the document model: the bytes of a file become a deck with every slide parsed. */
import { turnTaker } from "../../../shared/index.ts";
import type { OpenedPptx, SlideModel } from "../model/index.ts";
import { PackageArchive } from "../package/index.ts";
import { parseSlideFromArchive } from "../slides/index.ts";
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
  for (const slide of parseSlides(archive, slidePaths, frameWeigher())) {
    slides.push(slide);
    await takeTurns();
  }
  const { faces, skipped } = extractEmbeddedFonts(archive);
  const deck = { slides, size, originalHash: archive.originalHash };
  return { deck, archive, embeddedFonts: faces, embeddedFontsSkipped: skipped };
}

/** The deck parsed again from the same archive, with new element ids. Commit first: dirty slides aren't in it. */
export function reparseDeck(opened: OpenedPptx): OpenedPptx {
  const { archive, embeddedFonts, embeddedFontsSkipped } = opened;
  const { size, slidePaths } = archive.readPresentation();
  const deck = { slides: [...parseSlides(archive, slidePaths)], size, originalHash: archive.originalHash };
  return { deck, archive, embeddedFonts, embeddedFontsSkipped };
}

function* parseSlides(
  archive: PackageArchive,
  slidePaths: readonly string[],
  weighFrame?: (weight: number) => void,
): Generator<SlideModel> {
  for (const path of slidePaths) {
    const slide = parseSlideFromArchive(archive, path, archive.readText(path), weighFrame);
    if (slide) yield slide;
  }
}
