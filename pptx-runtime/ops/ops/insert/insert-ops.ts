/** The ops that put shapes, pictures, clips and copied elements on a slide. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { compact, isOneOf, isRecord } from "../../../../shared/index.ts";
import {
  addMedia,
  addPicture,
  type CopiedElement,
  cropOfPhoto,
  editPictureSrcRect,
  pasteElements,
  replacePictureBytes,
} from "../../../file/index.ts";
import {
  emuRect,
  isFiniteNumber,
  isNonEmptyBytes,
  isNonEmptyList,
  optionalText,
  readText,
  withinFormat,
} from "../../fields.ts";
import { elementSent, GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { resolveElement, resolveSlide } from "../../targets.ts";
import { addElementOp } from "./add-element.ts";

const MEDIA_KINDS = ["video", "audio"] as const;
const COPIED_ITEMS = '"items": copied element data';

const addPictureOp = defineOp({
  scope: "slide",
  validate: (op, ctx) => ({
    slide: resolveSlide(ctx, op).slide,
    spec: compact({
      offset: emuRect(op, "offset"),
      bytes: readBytes(op),
      ext: readText(op, "ext", '"ext": the image extension (png/jpg/…)'),
      name: optionalText(op.name),
      descr: optionalText(op.descr),
    }),
    crop: optionalSrcRect(op),
  }),
  apply({ slide, spec, crop }, { opened }, op) {
    const picture = addPicture(opened, slide, spec);
    if (!picture)
      throw refusal(op, `unsupported image format ".${spec.ext}" (png/jpg/jpeg/gif/bmp/webp/tif supported)`);
    if (crop) editPictureSrcRect(slide, picture.id, cropOfPhoto(spec.bytes, crop));
    return { created: [picture.id] };
  },
});

const addMediaOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    const offset = emuRect(op, "offset");
    const bytes = readBytes(op);
    const { kind } = op;
    if (!isOneOf(kind, MEDIA_KINDS)) throw needs(op, 'kind:"video" or kind:"audio"');
    const name = typeof op.name === "string" ? op.name : undefined;
    return { index, spec: compact({ kind, bytes, ext: readText(op, "ext", "ext"), offset, name }) };
  },
  apply({ index, spec }, { opened }, op) {
    const added = addMedia(opened, index, spec);
    if (!added) throw refusal(op, `unsupported ${spec.ext} media`);
    return { created: [added.elementId], after: { mediaPath: added.mediaPath } };
  },
});

const replacePictureOp = defineOp({
  scope: "slide",
  validate: (op, ctx) => ({
    ...resolveElement(ctx, op),
    bytes: readBytes(op),
    ext: readText(op, "ext", '"ext": the image extension'),
    crop: optionalSrcRect(op),
  }),
  apply({ slide, el, bytes, ext, crop }, { opened }, op) {
    if (!replacePictureBytes(opened, slide, el.id, bytes, ext, { keepSrcRect: op.keepSrcRect === true }))
      throw refusal(op, `${elementSent(op)} is not a picture or the format ".${ext}" is unsupported`);
    if (crop) editPictureSrcRect(slide, el.id, cropOfPhoto(bytes, crop));
    return {};
  },
});

const pasteElementsOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    const { items, dx, dy } = op;
    if (!isNonEmptyList(items)) throw needs(op, COPIED_ITEMS);
    if (!isFiniteNumber(dx) || !isFiniteNumber(dy)) throw needs(op, '"dx"/"dy" (EMU offsets)');
    if (!items.every(isCopiedElement)) throw needs(op, COPIED_ITEMS);
    return {
      index,
      items,
      shift: { dx: Math.round(withinFormat(op, "dx", dx)), dy: Math.round(withinFormat(op, "dy", dy)) },
    };
  },
  apply({ index, items, shift }, { opened }, op) {
    const pasted = pasteElements(opened, index, items, shift);
    if (!pasted) throw refusal(op, "the clipboard items could not be pasted");
    return { created: pasted.elementIds };
  },
});

/** Recognises a copy by its fields alone, since copies are only made in this process. */
function isCopiedElement(value: unknown): value is CopiedElement {
  return isRecord(value) && typeof value.xml === "string" && Array.isArray(value.rels);
}

function readBytes(op: OpRecord): Uint8Array {
  if (isNonEmptyBytes(op.bytes)) return op.bytes;
  throw needs(op, '"bytes": non-empty image/media bytes');
}

export function optionalSrcRect({ op, srcRect }: OpRecord): Sides | undefined {
  if (srcRect === undefined) return undefined;
  if (!isRecord(srcRect)) throw new GuidedError(`op "${op}" srcRect must be fractions {l,t,r,b}.`);
  const fraction = (side: keyof Sides) => {
    const value = srcRect[side];
    if (isFiniteNumber(value) && value >= 0 && value < 1) return value;
    throw new GuidedError(`op "${op}" srcRect fractions must be finite values in [0,1).`);
  };
  const crop = { l: fraction("l"), t: fraction("t"), r: fraction("r"), b: fraction("b") };
  if (crop.l + crop.r < 1 && crop.t + crop.b < 1) return crop;
  throw new GuidedError(`op "${op}" srcRect cannot crop the entire image.`);
}

export const INSERT_OPS = {
  addElement: addElementOp,
  addPicture: addPictureOp,
  addMedia: addMediaOp,
  replacePicture: replacePictureOp,
  pasteElements: pasteElementsOp,
};
