/**
 * Converts a canvas's PNG to a PDF image without decoding it, since both formats compress rows that are filtered in the
 * same way.
 */
import { promisify } from "node:util";
import { deflate, inflate } from "node:zlib";
import { readImageHeader } from "../../../../machine/index.ts";
import { MIB } from "../../../../shared/index.ts";

export interface PdfImage {
  readonly width: number;
  readonly height: number;
  /** The compressed rows of 8-bit RGB. Each row is preceded by the number of its filter. */
  readonly data: Buffer;
}

const FIRST_CHUNK_AT = 8;
const CHUNK_FRAME_BYTES = 12;
const FORMAT_AT = 24;
/** The number of channels by PNG format. All have 8 bits per channel, RGB or RGBA, and aren't interlaced. */
const CHANNELS_OF_FORMAT = new Map([
  ["0802000000", 3],
  ["0806000000", 4],
]);
const MAX_PIXELS = 100_000_000;
/** The compression level. The next ones take twice as long for a photograph, and only save 3 %. */
const LEVEL = 4;

/** Converts a picture. It must be opaque, as drawn slides are. */
export async function pdfImageOf(bytes: Uint8Array): Promise<PdfImage> {
  const png = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const header = readImageHeader(png);
  if (header?.type !== "png") throw new Error("PRINT_PAGE_NOT_PNG");
  const { width, height } = header;
  const channels = CHANNELS_OF_FORMAT.get(png.toString("hex", FORMAT_AT, FORMAT_AT + 5));
  if (!channels || !(width * height >= 1 && width * height <= MAX_PIXELS)) {
    throw new Error("PRINT_PAGE_RESOURCE_INVALID");
  }
  const size = height * (1 + width * channels);
  const rows = await promisify(inflate)(imageData(png), { maxOutputLength: size, chunkSize: size + 64 });
  if (rows.length !== size) throw new Error("PRINT_PAGE_RESOURCE_INVALID");
  const rgb = channels === 3 ? rows : withoutAlpha(rows, width, height);
  return { width, height, data: await promisify(deflate)(rgb, { level: LEVEL, chunkSize: MIB }) };
}

function imageData(png: Buffer): Buffer {
  const pieces: Buffer[] = [];
  for (let at = FIRST_CHUNK_AT; at + CHUNK_FRAME_BYTES <= png.length; ) {
    const length = png.readUInt32BE(at);
    if (png.toString("latin1", at + 4, at + 8) === "IDAT") pieces.push(png.subarray(at + 8, at + 8 + length));
    at += CHUNK_FRAME_BYTES + length;
  }
  return Buffer.concat(pieces);
}

/**
 * Removes the alpha channel, in the same buffer. Every filter works on each channel separately, so a channel can be
 * removed from filtered rows.
 */
function withoutAlpha(rows: Buffer, width: number, height: number): Buffer {
  const view = new DataView(rows.buffer, rows.byteOffset, rows.length);
  let [from, to] = [0, 0];
  for (let row = 0; row < height; row++) {
    view.setUint8(to++, view.getUint8(from++));
    // Four bytes are copied at a time, and the fourth is overwritten by the next pixel.
    for (let pixel = 0; pixel < width; pixel++, from += 4, to += 3) view.setUint32(to, view.getUint32(from));
  }
  return rows.subarray(0, to);
}
