/**
 * Saves a document model as a file. Unchanged parts keep the bytes that they had in the file, including their
 * compression.
 */

import { extensionOf, writeZip, writeZipInChunks, type ZipEntry } from "../../../ooxml/index.ts";
import type { OpenedPptx } from "../model/index.ts";
import { patchSlideXml, slideIsDirty } from "./slide-text.ts";

/** The extensions of media and fonts, which compression would hardly make smaller. */
const STORE_EXTENSIONS: ReadonlySet<string> = new Set(
  "png jpg jpeg gif webp bmp tif tiff mp4 m4v mp3 wav woff woff2 eot zip".split(" "),
);

/** Returns the bytes of the file. Pending edits are included, and stay pending. */
export async function savePptx(opened: OpenedPptx): Promise<Uint8Array> {
  return writeZip(buildZip(opened));
}

/** Like `savePptx`, but in pieces, so that people can go on working while a large deck is saved. */
export async function savePptxInChunks(opened: OpenedPptx): Promise<Uint8Array[]> {
  return writeZipInChunks(buildZip(opened));
}

/** The entries of the file in the archive's order. Later edits don't affect them. */
export function buildZip({ deck, archive }: OpenedPptx): ZipEntry[] {
  const dirtySlides = new Map(deck.slides.filter(slideIsDirty).map((slide) => [slide.path, slide]));
  return Array.from(archive.entries, ([path, bytes]) => {
    const slide = dirtySlides.get(path);
    if (slide) return { path, bytes: new TextEncoder().encode(patchSlideXml(slide)) };
    return { path, bytes, stored: STORE_EXTENSIONS.has(extensionOf(path)) };
  });
}
