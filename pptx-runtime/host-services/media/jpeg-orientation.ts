import { bufferView } from "../../../ooxml/index.ts";
import { attempt } from "../attempt.ts";
import { TiffStructure } from "./tiff-structure.ts";

const MARKER = { startOfImage: 0xffd8, endOfImage: 0xffd9, startOfScan: 0xffda, app1: 0xffe1 };
const EXIF_HEADER = "Exif\0\0";
const ORIENTATION_TAG = 0x0112;
const AS_STORED = 1;

/**
 * A slide shows a JPEG's pixels as they are stored, while a page would turn them by the EXIF orientation. So this
 * gives a copy that asks for no turn, or the same bytes when they ask for none or are malformed.
 */
export function neutralizeJpegOrientation(bytes: Uint8Array): Uint8Array {
  return attempt(() => withoutTurn(bytes)) ?? bytes;
}

function withoutTurn(bytes: Uint8Array): Uint8Array | undefined {
  const span = firstExifSpan(bufferView(bytes));
  if (!span) return undefined;
  const exif = new TiffStructure(bytes.subarray(...span));
  for (const { tag, valueAt } of exif.entries(exif.firstDirectory)) {
    if (tag !== ORIENTATION_TAG) continue;
    if (exif.short(valueAt) <= AS_STORED) return undefined;
    const copy = new Uint8Array(bytes);
    new TiffStructure(copy.subarray(...span)).setShort(valueAt, AS_STORED);
    return copy;
  }
  return undefined;
}

/** Where the TIFF structure of the first EXIF segment lies. */
function firstExifSpan(jpeg: Buffer): [start: number, end: number] | undefined {
  if (jpeg.readUInt16BE(0) !== MARKER.startOfImage) return undefined;
  for (let at = 2; at + 4 <= jpeg.length; ) {
    const marker = jpeg.readUInt16BE(at);
    if (jpeg[at] !== 0xff || marker === MARKER.startOfScan || marker === MARKER.endOfImage) return undefined;
    const start = at + 4;
    const end = at + 2 + jpeg.readUInt16BE(at + 2);
    if (end < start || end > jpeg.length) return undefined;
    const tiffStart = start + EXIF_HEADER.length;
    if (marker === MARKER.app1 && jpeg.toString("latin1", start, tiffStart) === EXIF_HEADER) return [tiffStart, end];
    at = end;
  }
  return undefined;
}
