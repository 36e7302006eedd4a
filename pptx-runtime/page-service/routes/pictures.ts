import { readImageHeader } from "../../../machine/index.ts";
import { coverCropFractions } from "../../authoring/index.ts";
import type { SizeEmu, SlidesArg } from "../../contract/index.ts";
import type { EmuRect } from "../../file/index.ts";
import { decodeBase64 } from "../arguments.ts";
import type { Call, Routes } from "../call.ts";
import {
  addToSlide,
  changeDeck,
  changeSlide,
  indexOf,
  metricsOf,
  runNativeCapabilityOperation,
  slideAt,
  slidesNamed,
} from "../document.ts";
import { deleteElementOp, elementOp, slideOp } from "../edit-ops.ts";
import { invalidField } from "../errors.ts";
import { fetchImage, isStreamed, pickFile, sentBytes } from "../picture-sources.ts";
import type { NaturalSize } from "../platform.ts";
import { findRenderNode } from "../render-nodes.ts";
import { frameInEmu } from "../view-units.ts";
import { asOp, changeElement } from "./elements.ts";

/** The name of pictures whose description contains the strokes of a drawing. */
const INK_PICTURE_NAME = "vontra-ink";
const UNKNOWN_SIZE: NaturalSize = { width: 4, height: 3 };

type ImageBackground = Extract<SlidesArg<"editBackground">, { kind: "image" }>;

/** The frame for a picture, centred in an area and reduced if necessary. It is never enlarged. */
function fittedFrame(natural: NaturalSize | undefined, room: EmuRect, emuPerPixel: number): EmuRect {
  const isKnown = natural && natural.width > 0 && natural.height > 0;
  const { width, height } = isKnown ? natural : UNKNOWN_SIZE;
  const scale = Math.min(room.cx / width, room.cy / height, isKnown ? emuPerPixel : Number.POSITIVE_INFINITY);
  const [cx, cy] = [Math.round(width * scale), Math.round(height * scale)];
  return { x: Math.round(room.x + (room.cx - cx) / 2), y: Math.round(room.y + (room.cy - cy) / 2), cx, cy };
}

/** An area with half the slide's width and height, in its centre. */
const middleOf = ({ cx, cy }: SizeEmu): EmuRect => ({ x: cx / 4, y: cy / 4, cx: cx / 2, cy: cy / 2 });

/** The frame for a clip. If its size isn't known, it is assumed to be wide, like most clips. */
function clipFrame(slide: SizeEmu): EmuRect {
  const cx = Math.round(slide.cx * 0.6);
  const cy = Math.round((cx * 9) / 16);
  return { x: Math.round((slide.cx - cx) / 2), y: Math.round((slide.cy - cy) / 2), cx, cy };
}

function frameOfNode(call: Call, slideIndex: number, sourceId: string): EmuRect | undefined {
  const slide = slideAt(call, slideIndex);
  const box = findRenderNode(slide?.nodes ?? [], sourceId)?.box;
  if (!slide || !box) return undefined;
  const frame = { xPx: box.x, yPx: box.y, wPx: box.w, hPx: box.h, fitWidthPx: slide.widthPx };
  return frameInEmu(frame, metricsOf(call).sizeEmu);
}

async function pickedSource(call: Call) {
  const picked = await pickFile(call, "image");
  return picked && { bytes: picked.bytes, ext: picked.ext };
}

function backgroundOf(call: Call, slideIndex: number) {
  const mediaPath = call.workspace.backgroundImageMediaPath(call.accessToken, indexOf(call, slideIndex));
  return mediaPath && { mediaPath };
}

export function setImageBackground(call: Call, { slideIndex, alsoOn = [], ...image }: ImageBackground) {
  const { mode, pick, sourceSlideIndex } = image;
  return runNativeCapabilityOperation(call, async () => {
    if (Math.max(slideIndex, ...alsoOn) >= call.shown.slideIds.length) return null;
    const source = pick === false ? backgroundOf(call, sourceSlideIndex ?? slideIndex) : await pickedSource(call);
    if (!source) return null;
    const ops = [...slidesNamed(call, slideIndex), ...alsoOn].map((index) =>
      slideOp("setBackground", index, { kind: "image", source, tile: mode === "tile" }),
    );
    return changeDeck(call, ops);
  });
}

export const PICTURE_ROUTES = {
  insertImage: (call, ...[slideIndex, fitWidthPx, placeholderId]) =>
    runNativeCapabilityOperation(call, async () => {
      const place = placeholderId ? frameOfNode(call, slideIndex, placeholderId) : undefined;
      const picked = await pickFile(call, "image");
      if (!picked) return null;
      const { bytes, ext, name, natural } = picked;
      const { sizeEmu } = metricsOf(call);
      const offset = fittedFrame(natural, place ?? middleOf(sizeEmu), sizeEmu.cx / fitWidthPx);
      const ops = [slideOp("addPicture", slideIndex, { bytes, ext, name, offset })];
      if (placeholderId && place) ops.unshift(deleteElementOp({ slideIndex, sourceId: placeholderId }));
      return (await addToSlide(call, slideIndex, ops)) ?? { error: "unsupported" as const, ext };
    }),

  insertMedia: (call, ...[slideIndex, source]) =>
    runNativeCapabilityOperation(call, async () => {
      const picked = await pickFile(call, source);
      if (!picked) return null;
      const { bytes, ext, name, natural } = picked;
      const room = clipFrame(metricsOf(call).sizeEmu);
      const offset = natural ? fittedFrame(natural, room, Number.POSITIVE_INFINITY) : room;
      const isRecording = source === "recording";
      const kind = isRecording ? "video" : source;
      // A recording can't be chosen again, so it is kept even if its slide was deleted.
      const present = call.workspace.presentDeck(call.accessToken);
      const isElsewhere = isRecording && !present.slideIds.includes(call.shown.slideIds[slideIndex] ?? "");
      const place = isElsewhere ? Math.min(slideIndex, present.slideIds.length - 1) : slideIndex;
      const op = slideOp("addMedia", place, { kind, bytes, ext, name, offset });
      const added = await addToSlide(isElsewhere ? { ...call, shown: present } : call, place, op);
      return added ?? { error: "unsupported" as const, ext };
    }),

  async addImageBytes(call, picture) {
    const { slideIndex, ext, name } = picture;
    const bytes = await sentBytes(call, picture.base64);
    const { sizeEmu } = metricsOf(call);
    const room = frameInEmu(picture, sizeEmu);
    // For a large PNG, the page only has a token and so doesn't know its proportions.
    const natural = isStreamed(picture.base64) && ext === "png" ? readImageHeader(bytes) : undefined;
    const offset = natural ? fittedFrame(natural, room, sizeEmu.cx / picture.fitWidthPx) : room;
    const op = slideOp("addPicture", slideIndex, { bytes, ext, offset, name: name || undefined });
    return (await addToSlide(call, slideIndex, op)) ?? { error: "unsupported" as const, ext };
  },

  addInk(call, ink) {
    const op = slideOp("addPicture", ink.slideIndex, {
      bytes: decodeBase64(call.method, ink.base64),
      ext: "png",
      offset: frameInEmu(ink, metricsOf(call).sizeEmu),
      name: INK_PICTURE_NAME,
      descr: ink.payload,
    });
    return addToSlide(call, ink.slideIndex, op);
  },

  insertImageUrl: (call, picture) =>
    runNativeCapabilityOperation(call, async () => {
      const fetched = await fetchImage(call, picture.url);
      if (!fetched) return null;
      const { bytes, ext, natural } = fetched;
      const offset = frameInEmu(picture, metricsOf(call).sizeEmu);
      const srcRect = natural && coverCropFractions(natural.width, natural.height, picture.wPx, picture.hPx);
      const op = slideOp("addPicture", picture.slideIndex, { bytes, ext, offset, srcRect: srcRect ?? undefined });
      return addToSlide(call, picture.slideIndex, op);
    }),

  async replacePictureBytes(call, { base64, ext, keepSrcRect, ...picture }) {
    return changeElement(call, "replacePicture", picture, { bytes: await sentBytes(call, base64), ext, keepSrcRect });
  },

  replacePictureUrl: (call, { url, keepSrcRect, ...picture }) =>
    runNativeCapabilityOperation(call, async () => {
      const box = findRenderNode(slideAt(call, picture.slideIndex)?.nodes ?? [], picture.sourceId)?.box;
      const fetched = await fetchImage(call, url);
      if (!fetched) return null;
      const { bytes, ext, natural } = fetched;
      const crop = !keepSrcRect && natural && box && coverCropFractions(natural.width, natural.height, box.w, box.h);
      const op = elementOp("replacePicture", picture, { bytes, ext, keepSrcRect, srcRect: crop || undefined });
      return changeSlide(call, picture.slideIndex, [op]);
    }),

  editPictureSrcRect(call, { srcRect, boxPx, fitWidthPx, ...picture }) {
    if (!boxPx) return changeElement(call, "setPictureSrcRect", picture, { srcRect });
    if (!fitWidthPx) throw invalidField(call.method, "fitWidthPx", "must be a finite number");
    const frame = { xPx: boxPx.x, yPx: boxPx.y, wPx: boxPx.w, hPx: boxPx.h, fitWidthPx };
    const box = frameInEmu(frame, metricsOf(call).sizeEmu);
    return changeElement(call, "setPictureSrcRect", picture, { srcRect, box });
  },
  editPictureOpacity: asOp("setPictureOpacity"),

  editImageFill: (call, { slideIndex, targets, mode, source: sent }) =>
    runNativeCapabilityOperation(call, async () => {
      const source = sent ? { bytes: decodeBase64(call.method, sent.base64), ext: sent.ext } : await pickedSource(call);
      if (!source) return null;
      const op = slideOp("setImageFillBatch", slideIndex, { targets, source, tile: mode === "tile" });
      return changeSlide(call, slideIndex, [op]);
    }),
} satisfies Partial<Routes>;
