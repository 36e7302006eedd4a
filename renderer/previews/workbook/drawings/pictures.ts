/** Converts the pictures of a workbook to data URLs. */
import { inflateEntry } from "../../../../ooxml/portable.ts";
import { getOrCreate, withoutOrientation } from "../../../../shared/index.ts";
import { mediaTypeOf, type WorkbookParts } from "../../../../xlsx-runtime/file/portable.ts";
import { drawMetafile, isMetafileType } from "../../../metafiles/index.ts";

/** The total length that a page can handle well. Further pictures are left out. */
const MAX_LENGTH = 60_000_000;
/** Larger pictures are reduced to the size in which they are displayed. */
const LARGE = 500_000;
const PIXEL_RATIO = 2;
/** The maximum number of arguments for one call. More could overflow the stack. */
const PIECE = 8192;
const SHOWN = /^image\/(?:png|jpeg|gif|webp|bmp|svg\+xml)$/;

interface Size {
  readonly width: number;
  readonly height: number;
}

async function addressOf(blob: Blob): Promise<string> {
  const pieces: string[] = [];
  const bytes = new Uint8Array(await blob.arrayBuffer());
  for (let at = 0; at < bytes.length; at += PIECE) pieces.push(String.fromCharCode(...bytes.subarray(at, at + PIECE)));
  return `data:${blob.type};base64,${btoa(pieces.join(""))}`;
}

export async function canvasAddress(canvas: OffscreenCanvas): Promise<string> {
  return addressOf(await canvas.convertToBlob());
}

async function shrunk(picture: Blob, { width, height }: Size): Promise<string> {
  const bitmap = await createImageBitmap(picture);
  const scale = Math.min(1, (PIXEL_RATIO * Math.max(width, height)) / Math.max(bitmap.width, bitmap.height));
  const canvas = new OffscreenCanvas(Math.ceil(bitmap.width * scale), Math.ceil(bitmap.height * scale));
  canvas.getContext("2d")?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return addressOf(await canvas.convertToBlob({ type: "image/webp", quality: 0.9 }));
}

/** Undefined for a picture that browsers can't show. */
async function pictureAddress(bytes: Uint8Array, type: string, box: Size): Promise<string | undefined> {
  if (isMetafileType(type)) {
    const picture = await drawMetafile(bytes, type, { longSide: PIXEL_RATIO * Math.max(box.width, box.height) });
    if (!picture) return undefined;
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    canvas.getContext("2d")?.drawImage(picture, 0, 0);
    return canvasAddress(canvas);
  }
  if (!SHOWN.test(type)) return undefined;
  const picture = new Blob([new Uint8Array(withoutOrientation(bytes))], { type });
  return picture.size > LARGE && type !== "image/svg+xml" ? shrunk(picture, box) : addressOf(picture);
}

/** The pictures of a workbook. Each is read only once. */
export class Pictures {
  readonly #read = new Map<string, Promise<string | undefined>>();
  #length = 0;

  constructor(private readonly parts: WorkbookParts) {}

  /** Undefined for a picture that can't be shown. A damaged picture doesn't affect the others. */
  async addressOf(path: string | undefined, size: Size): Promise<string | undefined> {
    const entry = this.parts.entry(path);
    if (!entry || this.#length > MAX_LENGTH) return undefined;
    const read = getOrCreate(this.#read, `${path} ${Math.round(Math.max(size.width, size.height))}`, () =>
      inflateEntry(entry)
        .then((bytes) => pictureAddress(bytes, mediaTypeOf(entry.path), size))
        .catch(() => undefined),
    );
    const address = await read;
    this.#length += address?.length ?? 0;
    return address;
  }
}
