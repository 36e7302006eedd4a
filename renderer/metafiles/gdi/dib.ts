/** Device-independent bitmaps. */
import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { readIfComplete } from "../../../shared/index.ts";
import type { Reader } from "../reader.ts";
import type { MetafileHost } from "../target.ts";

/** Red, green, blue and alpha, row by row from the top. */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8ClampedArray;
}

export interface Dib {
  readonly width: number;
  readonly height: number;
  readonly bottomUp: boolean;
  readonly depth: number;
  readonly compression: number;
  /** 0xRRGGBB */
  readonly palette: readonly number[];
  /** The masks for red, green and blue. */
  readonly masks: readonly number[];
  readonly bits: Uint8Array;
}

const [BI_RLE8, BI_RLE4, BI_BITFIELDS, BI_JPEG, BI_PNG] = [1, 2, 3, 4, 5];
const CORE_HEADER_SIZE = 12;
const MAX_PIXELS = 2 ** 26;

/** If there are no `bits`, the pixels follow the header and its colour table. */
export function readDib(info: Reader, bits?: Reader): Dib {
  const headerSize = info.u32();
  const isCore = headerSize === CORE_HEADER_SIZE;
  const [width = 0, height = 0] = info.list(isCore ? "u16" : "i32", 2);
  const depth = info.skip(2).u16();
  const [compression = 0, , , , colorsUsed = 0] = isCore ? [] : info.list("u32", 6);
  const plainMasks = depth === 16 ? [0x7c00, 0x03e0, 0x001f] : [0xff0000, 0x00ff00, 0x0000ff];
  const masks = compression === BI_BITFIELDS ? info.list("u32", 3) : plainMasks;
  info.skip(Math.max(headerSize - info.offset, 0));
  const entrySize = isCore ? 3 : 4;
  const colors = depth <= 8 && depth > 0 ? Math.min(colorsUsed || 2 ** depth, 2 ** depth) : 0;
  const palette = Array.from({ length: Math.min(colors, Math.floor(info.left / entrySize)) }, () => {
    const [blue = 0, green = 0, red = 0] = info.list("u8", entrySize);
    return (red << 16) | (green << 8) | blue;
  });
  if (width <= 0 || height === 0 || width * Math.abs(height) > MAX_PIXELS) throw new RangeError("No such bitmap");
  const rest = (bits ?? info.part(info.left)).bytes;
  return { width, height: Math.abs(height), bottomUp: height > 0, depth, compression, palette, masks, bits: rest };
}

/** The fourth byte of a pixel is only used as alpha for blending. The colours are then already multiplied by it. */
export function decodeDib(dib: Dib, withAlpha = false): Pixels | undefined {
  const { width, height, depth, compression, bits, palette } = dib;
  const isRle = compression === BI_RLE8 || compression === BI_RLE4;
  const stride = Math.ceil((width * depth) / 32) * 4;
  if (![1, 2, 4, 8, 16, 24, 32].includes(depth) || compression > BI_BITFIELDS) return undefined;
  if (!isRle && bits.length < stride) return undefined;
  const data = new Uint8ClampedArray(4 * width * height);
  const put = (x: number, row: number, color: number, alpha = 255) => {
    if (x >= width || row >= height) return;
    const at = 4 * ((dib.bottomUp ? height - 1 - row : row) * width + x);
    const gain = 255 / (alpha || 255);
    data[at] = (color >> 16) * gain;
    data[at + 1] = ((color >> 8) & 0xff) * gain;
    data[at + 2] = (color & 0xff) * gain;
    data[at + 3] = alpha;
  };
  if (isRle) {
    decodeRuns(bits, compression === BI_RLE4, (x, row, index) => put(x, row, palette[index] ?? 0));
    return { width, height, data };
  }
  const toColor = maskedColor(dib.masks);
  const byte = (at: number) => bits[at] ?? 0;
  for (let row = 0; row < Math.min(height, bits.length / stride); row++) {
    for (let x = 0; x < width; x++) {
      const at = row * stride + ((x * depth) >> 3);
      if (depth <= 8) {
        put(x, row, palette[(byte(at) >> (8 - depth - ((x * depth) & 7))) & (2 ** depth - 1)] ?? 0);
      } else {
        const high = depth === 16 ? 0 : (byte(at + 2) << 16) | (depth === 32 ? byte(at + 3) << 24 : 0);
        put(x, row, toColor(high | (byte(at + 1) << 8) | byte(at)), withAlpha && depth === 32 ? byte(at + 3) : 255);
      }
    }
  }
  return { width, height, data };
}

function maskedColor([red = 0, green = 0, blue = 0]: readonly number[]): (pixel: number) => number {
  const channel = (mask: number) => {
    const shift = mask === 0 ? 0 : 31 - Math.clz32(mask & -mask);
    const gain = 255 / (mask >>> shift || 1);
    return (pixel: number) => Math.round(((pixel & mask) >>> shift) * gain);
  };
  const [redOf, greenOf, blueOf] = [channel(red), channel(green), channel(blue)];
  return (pixel) => (redOf(pixel) << 16) | (greenOf(pixel) << 8) | blueOf(pixel);
}

function decodeRuns(bits: Uint8Array, nibbles: boolean, put: (x: number, row: number, index: number) => void): void {
  let [at, x, row] = [0, 0, 0];
  const next = () => bits[at++] ?? 0;
  const indexIn = (byte: number, pixel: number) => (nibbles ? (pixel % 2 === 0 ? byte >> 4 : byte & 0xf) : byte);
  while (at < bits.length) {
    const [count, value] = [next(), next()];
    if (count > 0) {
      for (let pixel = 0; pixel < count; pixel++) put(x++, row, indexIn(value, pixel));
    } else if (value === 0) {
      [x, row] = [0, row + 1];
    } else if (value === 1) {
      return;
    } else if (value === 2) {
      [x, row] = [x + next(), row + next()];
    } else {
      for (let pixel = 0; pixel < value; pixel++) {
        put(x++, row, indexIn(bits[at + (nibbles ? pixel >> 1 : pixel)] ?? 0, pixel));
      }
      at += 2 * Math.ceil(value / (nibbles ? 4 : 2));
    }
  }
}

export function toBitmap(host: MetafileHost, { width, height, data }: Pixels): Bitmap {
  const { canvas, ctx } = host.createScratch(width, height);
  const image = ctx.createImageData(width, height);
  image.data.set(data);
  ctx.putImageData(image, 0, 0);
  return canvas;
}

/** Also decodes bitmaps that contain a JPEG or PNG file. Undefined if decoding fails. */
export async function dibBitmap(host: MetafileHost, dib: Dib, withAlpha = false): Promise<Bitmap | undefined> {
  if (dib.compression === BI_JPEG || dib.compression === BI_PNG)
    return host.decodeImage(dib.bits).catch(() => undefined);
  const pixels = readIfComplete(() => decodeDib(dib, withAlpha));
  return pixels && toBitmap(host, pixels);
}
