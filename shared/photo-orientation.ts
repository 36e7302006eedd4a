/**
 * The orientation of photos from the EXIF data of a JPEG. Pages rotate a photo accordingly, but slides show its pixels
 * as they are stored.
 */
import { orElse } from "./errors.ts";
import { TiffStructure } from "./tiff-structure.ts";

const MARKER = { startOfImage: 0xffd8, endOfImage: 0xffd9, startOfScan: 0xffda, app1: 0xffe1 };
const EXIF_HEADER = "Exif\0\0";
const ORIENTATION_TAG = 0x0112;
const AS_STORED = 1;

/**
 * The orientation from 1 to 8, as in EXIF. 1 means no rotation, and is also returned for other files and invalid data.
 */
export function photoOrientation(bytes: Uint8Array): number {
  const orientation = orElse(() => findOrientation(bytes)?.value, undefined) ?? AS_STORED;
  return orientation >= AS_STORED && orientation <= 8 ? orientation : AS_STORED;
}

/** Returns a copy without an orientation, or the same bytes if they have none. */
export function withoutOrientation(bytes: Uint8Array): Uint8Array {
  return orElse(() => {
    const found = findOrientation(bytes);
    if (!found || found.value <= AS_STORED) return bytes;
    const copy = new Uint8Array(bytes);
    new TiffStructure(copy.subarray(...found.span)).setShort(found.valueAt, AS_STORED);
    return copy;
  }, bytes);
}

function findOrientation(bytes: Uint8Array) {
  const span = firstExifSpan(bytes);
  if (!span) return undefined;
  const exif = new TiffStructure(bytes.subarray(...span));
  for (const { tag, valueAt } of exif.entries(exif.firstDirectory)) {
    if (tag === ORIENTATION_TAG) return { span, valueAt, value: exif.short(valueAt) };
  }
  return undefined;
}

/** The position of the TIFF structure in the first EXIF segment. */
function firstExifSpan(bytes: Uint8Array): [start: number, end: number] | undefined {
  const jpeg = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (jpeg.getUint16(0) !== MARKER.startOfImage) return undefined;
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = jpeg.getUint16(at);
    if (bytes[at] !== 0xff || marker === MARKER.startOfScan || marker === MARKER.endOfImage) return undefined;
    const start = at + 4;
    const end = at + 2 + jpeg.getUint16(at + 2);
    if (end < start || end > bytes.length) return undefined;
    const tiffStart = start + EXIF_HEADER.length;
    const isExif = String.fromCharCode(...bytes.subarray(start, tiffStart)) === EXIF_HEADER;
    if (marker === MARKER.app1 && isExif) return [tiffStart, end];
    at = end;
  }
  return undefined;
}
