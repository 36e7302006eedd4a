/** The way into the document model: the bytes of a file become a deck with every slide parsed. */
import type { DeckModel, OpenedPptx } from "../model/index.ts";
import { PackageArchive } from "../package/index.ts";
import { parseSlideFromArchive } from "../slides/index.ts";
import { extractEmbeddedFonts } from "./embedded-fonts.ts";

export async function openPptx(bytes: Uint8Array): Promise<OpenedPptx> {
  const archive = await PackageArchive.open(bytes);
  const deck = parseDeck(archive);
  const { faces, skipped } = extractEmbeddedFonts(archive);
  return { deck, archive, embeddedFonts: faces, embeddedFontsSkipped: skipped };
}

/** The deck parsed again from the same archive, with new element ids. Commit first: dirty slides aren't in it. */
export function reparseDeck(opened: OpenedPptx): OpenedPptx {
  const { archive, embeddedFonts, embeddedFontsSkipped } = opened;
  return { deck: parseDeck(archive), archive, embeddedFonts, embeddedFontsSkipped };
}

function parseDeck(archive: PackageArchive): DeckModel {
  const { size, slidePaths } = archive.readPresentation();
  const slides = slidePaths.flatMap((path) => parseSlideFromArchive(archive, path) ?? []);
  return { slides, size, originalHash: archive.originalHash };
}
