/** Edits top-level pictures: their crop, opacity and image. */

import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import {
  findStartTag,
  insertChildAfter,
  ownChildren,
  patchAttrs,
  removeChildren,
  rewriteChildren,
  rewriteElement,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { foldElement } from "../../document/index.ts";
import { type OpenedPptx, type PictureElement, pictureById, type SlideModel } from "../../model/index.ts";
import { addImageMediaAndRel, fromFraction, patchPictureSrcRect, transformOfNextPhoto } from "../../patch/index.ts";
import { withResourceCleanup } from "../resource-cleanup.ts";
import { type Rewrite, rewriteFirst } from "../rewrite.ts";

const OPAQUE_FROM = 0.999;

/** Changes the crop. Null removes it, and so does a crop without any effect. */
export function editPictureSrcRect(slide: SlideModel, pictureId: string, crop: Partial<Sides> | null): boolean {
  const picture = pictureById(slide, pictureId);
  if (!picture) return false;
  const { l = 0, t = 0, r = 0, b = 0 } = crop ?? {};
  if (l || t || r || b) picture.srcRect = { l, t, r, b };
  else delete picture.srcRect;
  picture.dirtySrcRect = true;
  return true;
}

export function setPictureOpacity(slide: SlideModel, pictureId: string, opacity: number): boolean {
  const picture = pictureById(slide, pictureId);
  if (!picture) return false;
  const amount = clamp(opacity, 0, 1);
  const translucent = amount < OPAQUE_FROM;
  const alpha = translucent ? xmlTag("a:alphaModFix", { amt: fromFraction(amount) }) : "";
  const withAlpha = (blip: string) => insertChildAfter(removeChildren(blip, ["a:alphaModFix"]), [], alpha);
  const rewrite: Rewrite = (xml) => rewriteFirst(xml, "a:blip", withAlpha) ?? (translucent ? null : xml);
  if (!foldPicture(slide, picture, rewrite)) return false;
  if (translucent) picture.opacity = amount;
  else delete picture.opacity;
  return true;
}

/**
 * Replaces the image. The new one is embedded and fills the frame, unless the crop is kept. Returns false for an
 * unsupported format.
 */
export function replacePictureBytes(
  opened: OpenedPptx,
  slide: SlideModel,
  pictureId: string,
  bytes: Uint8Array,
  ext: string,
  { keepSrcRect = false }: { keepSrcRect?: boolean } = {},
): boolean {
  const picture = pictureById(slide, pictureId);
  if (!picture || !findStartTag(picture.anchor.originalXml, "a:blip")) return false;
  const replaced = opened.archive.readBytes(picture.mediaRef);
  const image = addImageMediaAndRel(opened, slide, bytes, ext);
  if (!image) return false;
  const transform = replaced && !keepSrcRect && transformOfNextPhoto(picture.transform, replaced, bytes);
  if (transform) Object.assign(picture, { transform, dirtyTransform: true });
  const showImage = (xml: string) => {
    const shown = rewriteElement(xml, "a:blip", (blip) => repointBlip(blip, image.rid));
    return keepSrcRect ? shown : patchPictureSrcRect(shown, null);
  };
  withResourceCleanup(opened, slide, () => foldPicture(slide, picture, showImage));
  picture.mediaRef = image.mediaPath;
  delete picture.dataUrl;
  if (!keepSrcRect) delete picture.srcRect;
  return true;
}

function foldPicture(slide: SlideModel, picture: PictureElement, rewrite: Rewrite): boolean {
  const folded = foldElement(slide, picture, rewrite);
  if (folded) picture.dirtySrcRect = false;
  return folded;
}

/** Makes a picture refer to another image. A vector version is removed, since programs would still show it instead. */
function repointBlip(blip: string, rid: string): string {
  const isSvg = (extension: string) => /(?:^|:)svgBlip$/.test(ownChildren(extension)[0]?.name ?? "");
  return rewriteChildren(patchAttrs(blip, { "r:link": null, "r:embed": rid }), ["a:extLst"], (list) => {
    const rest = rewriteChildren(list, ["a:ext"], (extension) => (isSvg(extension) ? "" : extension));
    return ownChildren(rest).length > 0 ? rest : "";
  });
}
