/** Reads the approximate colours of a picture by area, for choosing the colours of elements on it. */
import { createRequire } from "node:module";
import { decode as decodePng } from "fast-png";
import { readImageHeader } from "../../../machine/index.ts";
import { rgbToHex } from "../../../ooxml/drawing/portable.ts";
import { orElse } from "../../../shared/index.ts";

interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly channels: number;
  /** The samples, with eight bits each. */
  readonly data: ArrayLike<number>;
  /** The palette. With one, the data are indexes into it. */
  readonly palette?: readonly ArrayLike<number>[] | undefined;
}

/** The part of the package's decoder that its type declarations don't include. */
interface JpegDecoder {
  parse(bytes: Uint8Array): void;
  getData(options: { width: number; height: number; forceRGB: true; isSourcePDF: false }): Uint8Array;
}

const load = createRequire(import.meta.url);

const GRID = { columns: 32, rows: 18 };
/** The number of pixels that are read along each side of a cell. */
const SPOTS = 4;
/** The maximum length of a picture's address. Decoding a larger picture would noticeably delay a tool. */
const MAX_BYTES = 3_000_000;
const MAX_PIXELS = { png: 8_000_000, jpeg: 24_000_000 };
const MAX_KEPT = 16;

const known = new Map<string, string[][] | undefined>();

/**
 * The colours row by row. A transparent cell has an empty text. Undefined for a picture that can't be decoded
 * synchronously.
 */
export function pictureColors(dataUrl: string): string[][] | undefined {
  if (!known.has(dataUrl)) {
    const [oldest] = known.size >= MAX_KEPT ? known.keys() : [];
    if (oldest !== undefined) known.delete(oldest);
    const pixels = dataUrl.length <= MAX_BYTES ? orElse(() => pixelsOf(dataUrl), undefined) : undefined;
    known.set(dataUrl, pixels && cellsOf(pixels));
  }
  return known.get(dataUrl);
}

function pixelsOf(dataUrl: string): Pixels | undefined {
  const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(",") + 1), "base64");
  const header = readImageHeader(bytes);
  if (header?.type !== "png" && header?.type !== "jpeg") return undefined;
  if (header.width * header.height > MAX_PIXELS[header.type]) return undefined;
  if (header.type === "png") {
    const { width, height, channels, depth, data, palette } = decodePng(bytes);
    if (depth !== 8 && depth !== 16) return undefined;
    const bytesOf = depth === 16 ? Uint8Array.from(data, (value) => value >> 8) : data;
    return { width, height, channels, data: bytesOf, palette };
  }
  const { JpegDecoder: Decoder } = load("utif2") as { JpegDecoder: new () => JpegDecoder };
  const decoder = new Decoder();
  decoder.parse(bytes);
  // Only the pixels that are needed are decoded.
  const size = { width: GRID.columns * SPOTS, height: GRID.rows * SPOTS };
  return { ...size, channels: 3, data: decoder.getData({ ...size, forceRGB: true, isSourcePDF: false }) };
}

function cellsOf({ width, height, channels, data, palette }: Pixels): string[][] {
  const colorAt = (column: number, row: number) => {
    let sums = [0, 0, 0];
    let weight = 0;
    for (let spot = 0; spot < SPOTS ** 2; spot++) {
      const x = Math.floor(((column + ((spot % SPOTS) + 0.5) / SPOTS) / GRID.columns) * width);
      const y = Math.floor(((row + (Math.floor(spot / SPOTS) + 0.5) / SPOTS) / GRID.rows) * height);
      const start = (y * width + x) * channels;
      const pixel = palette?.[data[start] ?? 0] ?? Array.from({ length: channels }, (_, at) => data[start + at] ?? 0);
      const alpha = pixel.length % 2 === 0 ? (pixel[pixel.length - 1] ?? 0) / 255 : 1;
      weight += alpha;
      sums = sums.map((sum, channel) => sum + alpha * (pixel[pixel.length > 2 ? channel : 0] ?? 0));
    }
    const [red = 0, green = 0, blue = 0] = sums.map((sum) => Math.round(sum / weight));
    return 2 * weight < SPOTS ** 2 ? "" : rgbToHex(red, green, blue);
  };
  return Array.from({ length: GRID.rows }, (_, row) =>
    Array.from({ length: GRID.columns }, (__, column) => colorAt(column, row)),
  );
}
