import { type Bitmap, PAGE_CANVASES } from "../../pptx-runtime/paint/index.ts";
import { isMetafileType, playMetafile } from "./convert.ts";
import type { MetafileConvertOptions, MetafileHost } from "./target.ts";

type Bytes = Uint8Array | ArrayBuffer;

const PAGE: MetafileHost = {
  // Raster operations read from the canvas, and thousands of small records are drawn faster without the graphics
  // card.
  createScratch: (width, height) => PAGE_CANVASES.createScratch(width, height, true),
  decodeImage: (bytes) => createImageBitmap(new Blob([new Uint8Array(bytes)])),
};

/** Draws a metafile on a transparent background. `null` if it can't be played. */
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
