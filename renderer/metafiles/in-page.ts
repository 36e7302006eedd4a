import type { Bitmap } from "../../pptx-runtime/paint/index.ts";
import { isMetafileType, playMetafile } from "./convert.ts";
import type { MetafileConvertOptions, MetafileHost } from "./target.ts";

type Bytes = Uint8Array | ArrayBuffer;

const PAGE: MetafileHost = {
  createScratch(width, height) {
    const canvas = new OffscreenCanvas(width, height);
    // Raster operations read the canvas back, and thousands of small records are quicker without the graphics card.
    const ctx = canvas.getContext("2d", { willReadFrequently: true });
    if (!ctx) throw new Error("The canvas has no 2D context");
    return { canvas, ctx };
  },
  decodeImage: (bytes) => createImageBitmap(new Blob([new Uint8Array(bytes)])),
};

/** The picture, transparent where nothing is drawn; `null` when the bytes are no metafile that can be played. */
export function drawMetafile(
  bytes: Bytes,
  mediaType: string,
  options?: MetafileConvertOptions,
): Promise<Bitmap | null> {
  return playMetafile(PAGE, new Uint8Array(bytes), mediaType, options);
}

/** The picture as a PNG at twice its size, or `null`. Never rejects. */
export async function metafileToDataUrl(bytes: Bytes, mediaType: string): Promise<string | null> {
  if (!isMetafileType(mediaType)) return null;
  try {
    const picture = await drawMetafile(bytes, mediaType, { dpiScale: 2 });
    if (picture) return exportCanvasToPngDataUrl(picture);
    console.warn(`metafileToDataUrl: converter returned null (${mediaType}, ${bytes.byteLength} bytes)`);
  } catch (error) {
    console.warn(`metafileToDataUrl: conversion failed (${mediaType}):`, error);
  }
  return null;
}

function exportCanvasToPngDataUrl(picture: Bitmap): string {
  const canvas = Object.assign(document.createElement("canvas"), { width: picture.width, height: picture.height });
  canvas.getContext("2d")?.drawImage(picture, 0, 0);
  return canvas.toDataURL("image/png");
}
