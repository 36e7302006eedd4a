/** Reads the type and the size of an image from its first bytes, without decoding it. */
import { orElse, photoOrientation, TiffStructure } from "../../shared/index.ts";

type ImageType = "png" | "jpeg" | "gif" | "bmp" | "webp" | "tiff";

interface ImageHeader {
  readonly type: ImageType;
  /**
   * The declared width, which may be 0 or extremely large. For a photo, this is the width in its upright orientation.
   */
  readonly width: number;
  readonly height: number;
}

/** The first of the orientations in which a photo is rotated by 90°. */
const FIRST_ON_ITS_SIDE = 5;

type Size = readonly [width: number, height: number];

interface ImageFormat {
  readonly type: ImageType;
  /** Matches the first bytes in hexadecimal notation. */
  readonly signature: RegExp;
  /** Throws if the data ends too early. */
  readonly size: (data: Buffer) => Size | undefined;
}

const FORMATS: readonly ImageFormat[] = [
  { type: "png", signature: /^89504e470d0a1a0a/, size: pngSize },
  { type: "jpeg", signature: /^ffd8ff/, size: jpegSize },
  { type: "gif", signature: /^474946383[79]61/, size: (data) => [data.readUInt16LE(6), data.readUInt16LE(8)] },
  { type: "bmp", signature: /^424d/, size: bmpSize },
  { type: "webp", signature: /^52494646.{8}57454250/, size: webpSize },
  { type: "tiff", signature: /^(49492a00|4d4d002a)/, size: tiffSize },
];

export function imageType(bytes: Uint8Array): ImageType | undefined {
  return formatOf(bytes)?.type;
}

/** Undefined if the format is unknown, or if the header is incomplete or contains no size. */
export function readImageHeader(bytes: Uint8Array): ImageHeader | undefined {
  const format = formatOf(bytes);
  const size = orElse(() => format?.size(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)), undefined);
  return format && size && { type: format.type, width: size[0], height: size[1] };
}

function formatOf(bytes: Uint8Array): ImageFormat | undefined {
  const start = Buffer.from(bytes.subarray(0, 12)).toString("hex");
  return FORMATS.find(({ signature }) => signature.test(start));
}

function pngSize(data: Buffer): Size | undefined {
  return data.toString("latin1", 12, 16) === "IHDR" ? [data.readUInt32BE(16), data.readUInt32BE(20)] : undefined;
}

/** The markers C4, C8 and CC are in the range for frame headers, but have another meaning. */
function isFrameMarker(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
}

function jpegSize(data: Buffer): Size | undefined {
  for (let at = 2; at < data.length; ) {
    const marker = data.readUInt8(at + 1);
    // Skips fill bytes, and other bytes that some programs write between segments.
    if (data[at] !== 0xff || marker === 0xff) at++;
    else if (isFrameMarker(marker)) return uprightSize(data, at);
    else at += 2 + data.readUInt16BE(at + 2);
  }
  return undefined;
}

function uprightSize(data: Buffer, frame: number): Size {
  const [height, width] = [data.readUInt16BE(frame + 5), data.readUInt16BE(frame + 7)];
  return photoOrientation(data) >= FIRST_ON_ITS_SIDE ? [height, width] : [width, height];
}

/**
 * The oldest version of the header has 12 bytes and stores the size in 16 bits. A negative height means that the rows
 * start at the top.
 */
function bmpSize(data: Buffer): Size {
  if (data.readUInt32LE(14) === 12) return [data.readUInt16LE(18), data.readUInt16LE(20)];
  return [data.readInt32LE(18), Math.abs(data.readInt32LE(22))];
}

function webpSize(data: Buffer): Size | undefined {
  const chunk = data.toString("latin1", 12, 16);
  if (chunk === "VP8X") return [data.readUIntLE(24, 3) + 1, data.readUIntLE(27, 3) + 1];
  if (chunk === "VP8 ") return [data.readUInt16LE(26) & 0x3fff, data.readUInt16LE(28) & 0x3fff];
  if (chunk !== "VP8L") return undefined;
  const bits = data.readUInt32LE(21);
  return [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1];
}

function tiffSize(data: Buffer): Size | undefined {
  const tiff = new TiffStructure(data);
  const entries = [...tiff.entries(tiff.firstDirectory)];
  const [width, height] = [256, 257].map((wanted) => {
    const entry = entries.find(({ tag }) => tag === wanted);
    return entry && tiff.integer(entry);
  });
  return width === undefined || height === undefined ? undefined : [width, height];
}
