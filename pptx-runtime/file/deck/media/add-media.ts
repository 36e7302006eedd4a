/** Adds videos and sounds to a slide. Each is a picture, its poster frame, that refers to the clip. */

import type { Rgb } from "../../../../ooxml/drawing/portable.ts";
import {
  appendRel,
  ensureDefaultContentType,
  PRESENTATION_2010_NS,
  RELATIONSHIP_NS,
  relativeTarget,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { appendRawElement } from "../../document/index.ts";
import type { EmuRect, OpenedPptx, SlideModel } from "../../model/index.ts";
import { newMediaPart, type PackageArchive } from "../../package/index.ts";
import { IMAGE_MIME, newCNvPrXml, nextCNvPrId, offsetXml, presetGeometryXml } from "../../patch/index.ts";
import { relate } from "../part-relations.ts";
import { solidPng } from "./png.ts";

interface MediaFile {
  /** The clip's bytes. The package keeps this array, so the caller must not change it. */
  bytes: Uint8Array;
  /** The extension without a dot, in any letter case. */
  ext: string;
}

export interface NewMediaSpec extends MediaFile {
  kind: "video" | "audio";
  offset: EmuRect;
  name?: string;
  /** The poster frame. By default, it has a single colour. */
  poster?: MediaFile;
}

/** The clip formats that can be inserted, by lower-case extension. */
export const MEDIA_MIME: ReadonlyMap<string, string> = new Map([
  ["mp4", "video/mp4"],
  ["m4v", "video/mp4"],
  ["mov", "video/quicktime"],
  ["webm", "video/webm"],
  ["avi", "video/x-msvideo"],
  ["mp3", "audio/mpeg"],
  ["wav", "audio/wav"],
  ["m4a", "audio/mp4"],
  ["aac", "audio/aac"],
  ["ogg", "audio/ogg"],
  ["glb", "model/gltf-binary"],
  ["gltf", "model/gltf+json"],
]);

const KINDS: Readonly<Record<NewMediaSpec["kind"], { label: string; fileTag: string; posterColor: Rgb }>> = {
  video: { label: "Video", fileTag: "a:videoFile", posterColor: [38, 38, 44] },
  audio: { label: "Audio", fileTag: "a:audioFile", posterColor: [240, 240, 244] },
};

const MEDIA_REL_TYPE = "http://schemas.microsoft.com/office/2007/relationships/media";
const MEDIA_EXT_URI = "{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}";

/**
 * Adds a clip, and returns the slide after it was read again. Null, without writing anything, if the slide doesn't
 * exist or the format isn't in `MEDIA_MIME`.
 */
export function addMedia(
  opened: OpenedPptx,
  slideIndex: number,
  spec: NewMediaSpec,
): { slide: SlideModel; elementId: string; mediaPath: string } | null {
  const { archive } = opened;
  const slide = opened.deck.slides[slideIndex];
  const contentType = MEDIA_MIME.get(spec.ext.toLowerCase());
  if (!slide || !contentType) return null;

  const poster = spec.poster ?? { bytes: solidPng(16, 9, KINDS[spec.kind].posterColor), ext: "png" };
  const clipPath = storeMedia(archive, "media", spec, contentType);
  const posterPath = storeMedia(archive, "image", poster, IMAGE_MIME.get(poster.ext.toLowerCase()) ?? "image/png");
  const rIds = {
    poster: relate(archive, slide.path, "image", posterPath),
    file: relate(archive, slide.path, spec.kind, clipPath),
    media: appendRel(archive, slide.path, { type: MEDIA_REL_TYPE, target: relativeTarget(slide.path, clipPath) }),
  };
  const added = appendRawElement(opened, slideIndex, mediaPictureXml(nextCNvPrId(slide), spec, rIds));
  return added && { ...added, mediaPath: clipPath };
}

function storeMedia(archive: PackageArchive, prefix: string, { bytes, ext }: MediaFile, contentType: string): string {
  const extension = ext.toLowerCase();
  ensureDefaultContentType(archive, extension, contentType);
  return newMediaPart(archive, prefix, extension, bytes);
}

/** The XML has two references to the clip: the standard's file element, and an extension that marks it as embedded. */
function mediaPictureXml(id: number, spec: NewMediaSpec, rIds: Record<"poster" | "file" | "media", string>): string {
  const { label, fileTag } = KINDS[spec.kind];
  const file = xmlTag(fileTag, { "xmlns:r": RELATIONSHIP_NS, "r:link": rIds.file });
  const media = xmlTag("p14:media", {
    "xmlns:p14": PRESENTATION_2010_NS,
    "xmlns:r": RELATIONSHIP_NS,
    "r:embed": rIds.media,
  });
  return (
    `<p:pic><p:nvPicPr>${newCNvPrXml(id, spec.name ?? `${label} ${id}`)}` +
    '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr>' +
    `<p:nvPr>${file}<p:extLst><p:ext uri="${MEDIA_EXT_URI}">${media}</p:ext></p:extLst></p:nvPr></p:nvPicPr>` +
    `<p:blipFill><a:blip r:embed="${rIds.poster}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>` +
    `<p:spPr><a:xfrm>${offsetXml(spec.offset)}</a:xfrm>${presetGeometryXml("rect")}</p:spPr></p:pic>`
  );
}
