import { z } from "zod";
import {
  args,
  encodedBytes,
  fileExtension,
  finiteNumber,
  fitWidth,
  flag,
  fraction,
  framePx,
  hugeText,
  imageFillMode,
  inGroup,
  label,
  list,
  nonNegative,
  nonNegativeInteger,
  onElement,
  onSlide,
  record,
  sides,
  sourceId,
  url,
} from "../../records/index.ts";
import { renderSlideNullable as slide, slideAndSource, unsupportedPicture } from "../results.ts";
import { edit, method } from "./entry.ts";

const picture = { base64: encodedBytes, ext: fileExtension };
const inserted = z.union([slideAndSource, unsupportedPicture]);
const replacing = { ...onElement, keepSrcRect: flag.optional() };

export const PICTURE_EDITS = {
  /**
   * Inserts a picture from a file that the person chooses. If there is an element id, the picture replaces that
   * element.
   */
  insertImage: method(
    z.union([args(nonNegativeInteger, fitWidth), args(nonNegativeInteger, fitWidth, sourceId)]),
    inserted,
    "mutation",
  ),
  /** Inserts a clip from a file that the person chooses, or the view's recording when it has ended. */
  insertMedia: method(args(nonNegativeInteger, z.enum(["video", "audio", "recording"])), inserted, "mutation"),
  addImageBytes: edit({ ...onSlide, ...picture, ...framePx, name: label.optional() }, inserted),
  insertImageUrl: edit({ ...onSlide, url, ...framePx }, slideAndSource),
  /** Adds a drawing as a PNG, with its strokes in `payload`. */
  addInk: edit({ ...onSlide, base64: encodedBytes, ...framePx, payload: hugeText }, slideAndSource),
  replacePictureBytes: edit({ ...replacing, ...picture }, z.union([slide, unsupportedPicture])),
  replacePictureUrl: edit({ ...replacing, url }, slide),
  editPictureSrcRect: edit(
    {
      ...onElement,
      ...inGroup,
      srcRect: sides.nullable(),
      /** The frame of the remaining part of the picture. */
      boxPx: record({ x: finiteNumber, y: finiteNumber, w: nonNegative, h: nonNegative }).optional(),
      fitWidthPx: fitWidth.optional(),
    },
    slide,
  ),
  editPictureOpacity: edit({ ...onElement, ...inGroup, opacity: fraction }, slide),
  /** Fills an element with a picture. Without a `source`, the person chooses a file. */
  editImageFill: edit(
    {
      ...onSlide,
      targets: list(record({ sourceId, ...inGroup }), 10_000).min(1),
      mode: imageFillMode,
      source: record(picture).optional(),
    },
    slide,
  ),
};
