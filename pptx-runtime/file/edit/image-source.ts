/** Adds an image for a fill or a background to a slide. */

import { resolveTarget } from "../../../ooxml/index.ts";
import { relate } from "../deck/index.ts";
import type { ImageFill, OpenedPptx, SlideModel } from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { addImageMediaAndRel } from "../patch/index.ts";

/** The bytes of a new image with their file extension, or an image part that the package already has. */
export type ImageSource = { readonly bytes: Uint8Array; readonly ext: string } | { readonly mediaPath: string };

/** The id of the slide's relationship to an image part. It is created if necessary. */
function imageRelFor(archive: PackageArchive, slide: SlideModel, mediaPath: string): string {
  for (const { id, type, target } of archive.readRels(slide.path).values()) {
    if (type.endsWith("/image") && resolveTarget(slide.path, target) === mediaPath) return id;
  }
  return relate(archive, slide.path, "image", mediaPath);
}

/** Adds an image. Null, without changing anything, for an unsupported format or a missing part. */
export function landImage(
  opened: OpenedPptx,
  slide: SlideModel,
  source: ImageSource,
): { rid: string; mediaPath: string } | null {
  if ("bytes" in source) return addImageMediaAndRel(opened, slide, source.bytes, source.ext);
  const { mediaPath } = source;
  return opened.archive.has(mediaPath) ? { rid: imageRelFor(opened.archive, slide, mediaPath), mediaPath } : null;
}

/** The fill as it would be read from the XML that edits write for an image. */
export function imageFillModel(mediaRef: string, tile: boolean): ImageFill {
  return tile
    ? { type: "image", mediaRef, mode: "tile", tile: { tx: 0, ty: 0, sx: 1, sy: 1, algn: "tl" } }
    : { type: "image", mediaRef, mode: "stretch" };
}
