/** The way into the document model: the bytes of a file become a deck with every slide parsed. */
import type { DeckModel, OpenedPptx } from "../model/index.ts";
import { PackageArchive } from "../package/index.ts";
import { parseSlideFromArchive } from "../slides/index.ts";
import { frameWeigher, refuseInflatedMarkup, refuseMultipliedSlides, refuseOversizedMarkup } from "./bounds.ts";
import { extractEmbeddedFonts } from "./embedded-fonts.ts";

export async function openPptx(bytes: Uint8Array): Promise<OpenedPptx> {
  refuseInflatedMarkup(bytes);
  const archive = await PackageArchive.open(bytes);
  refuseOversizedMarkup(archive, bytes.length);
  refuseMultipliedSlides(archive);
  const deck = parseDeck(archive, frameWeigher());
  const { faces, skipped } = extractEmbeddedFonts(archive);
  return { deck, archive, embeddedFonts: faces, embeddedFontsSkipped: skipped };
}

/** The deck parsed again from the same archive, with new element ids. Commit first: dirty slides aren't in it. */
export function reparseDeck(opened: OpenedPptx): OpenedPptx {
  const { archive, embeddedFonts, embeddedFontsSkipped } = opened;
  return { deck: parseDeck(archive), archive, embeddedFonts, embeddedFontsSkipped };
}

function parseDeck(archive: PackageArchive, weighFrame?: (weight: number) => void): DeckModel {
  const { size, slidePaths } = archive.readPresentation();
  const slides = slidePaths.flatMap(
    (path) => parseSlideFromArchive(archive, path, archive.readText(path), weighFrame) ?? [],
  );
  return { slides, size, originalHash: archive.originalHash };
}
