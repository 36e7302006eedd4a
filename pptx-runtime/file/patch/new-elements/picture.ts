/** Adds images to the package as media parts, and to a slide as pictures. */

import {
  appendRel,
  ensureDefaultContentType,
  nextPartNumber,
  relationshipType,
  relativeTarget,
} from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { EmuRect, OpenedPptx, PictureElement, SlideModel } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { presetGeometryXml } from "../geometry/preset-geometry.ts";
import { generateXfrmXml } from "../geometry/transform.ts";
import { appendElement, newCNvPrXml, newElementBase, nextCNvPrId } from "./insertion.ts";
import { transformOfPhoto } from "./photo-turn.ts";

/** The image formats that can be inserted, by lower-case extension. */
export const IMAGE_MIME: ReadonlyMap<string, string> = new Map([
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["gif", "image/gif"],
  ["bmp", "image/bmp"],
  ["webp", "image/webp"],
  ["tif", "image/tiff"],
  ["tiff", "image/tiff"],
]);

const IMAGE_REL_TYPE = relationshipType("image");

export interface NewPictureSpec {
  /** The image's bytes. The package keeps this array, so the caller must not change it. */
  bytes: Uint8Array;
  /** The extension without a dot, in any letter case. */
  ext: string;
  /** The visible position of the picture. */
  offset: EmuRect;
  name?: string;
  /** The alternative text. */
  descr?: string;
}

/** The first media part with the same bytes and the same lower-case extension. */
export function findReusableMediaPart(archive: PackageArchive, bytes: Uint8Array, extension: string): string | null {
  for (const [path, content] of archive.entries) {
    if (content.length !== bytes.length || !path.startsWith("ppt/media/")) continue;
    if (path.toLowerCase().endsWith(`.${extension}`) && Buffer.compare(content, bytes) === 0) return path;
  }
  return null;
}

/**
 * Stores an image, unless the package already has it, and adds a relationship to the slide. Null for an unsupported
 * format.
 */
export function addImageMediaAndRel(
  { archive }: OpenedPptx,
  slide: SlideModel,
  bytes: Uint8Array,
  ext: string,
): { rid: string; mediaPath: string } | null {
  const extension = ext.toLowerCase();
  const contentType = IMAGE_MIME.get(extension);
  if (!contentType) return null;
  const mediaPath = findReusableMediaPart(archive, bytes, extension) ?? storeImage(archive, bytes, extension);
  ensureDefaultContentType(archive, extension, contentType);
  const rid = appendRel(archive, slide.path, { type: IMAGE_REL_TYPE, target: relativeTarget(slide.path, mediaPath) });
  return { rid, mediaPath };
}

function storeImage(archive: PackageArchive, bytes: Uint8Array, extension: string): string {
  const path = `ppt/media/image${nextPartNumber(archive, /^ppt\/media\/image(\d+)\./)}.${extension}`;
  archive.entries.set(path, bytes);
  return path;
}

/** Adds a picture to the slide. Null, without changing anything, for a format that isn't in `IMAGE_MIME`. */
export function addPicture(opened: OpenedPptx, slide: SlideModel, spec: NewPictureSpec): PictureElement | null {
  const image = addImageMediaAndRel(opened, slide, spec.bytes, spec.ext);
  if (!image) return null;
  const id = nextCNvPrId(slide);
  const transform = transformOfPhoto(spec.bytes, spec.offset);
  const name = spec.name ?? `Picture ${id}`;
  const xml =
    `<p:pic><p:nvPicPr>${newCNvPrXml(id, name, spec.descr)}<p:cNvPicPr/><p:nvPr/></p:nvPicPr>` +
    `<p:blipFill><a:blip r:embed="${image.rid}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>` +
    `<p:spPr>${generateXfrmXml(transform)}${presetGeometryXml("rect")}</p:spPr></p:pic>`;
  const picture = compact<PictureElement>({
    ...newElementBase(slide, "picnew", xml, spec.offset),
    transform,
    type: "picture",
    name,
    descr: spec.descr || undefined,
    mediaRef: image.mediaPath,
  });
  return appendElement(slide, picture);
}
