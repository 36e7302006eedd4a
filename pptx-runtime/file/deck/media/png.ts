import { crc32, deflateSync } from "node:zlib";
import type { Rgb } from "../../../../ooxml/drawing/portable.ts";

const SIGNATURE = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10);
const BITS_PER_CHANNEL = 8;
const COLOR_TYPES = { 3: 2, 4: 6 };
/** The standard compression and filtering, without interlacing. */
const STANDARD = [0, 0, 0];

export interface Pixels {
  readonly width: number;
  readonly height: number;
  /** The channels: red, green and blue, with or without alpha. */
  readonly channels: keyof typeof COLOR_TYPES;
  /** The pixels row by row from the top, with a byte for each channel. */
  readonly data: Uint8Array;
}

export function encodePng({ width, height, channels, data }: Pixels): Uint8Array {
  const row = width * channels;
  // Each row begins with the number of its filter. Zero means none.
  const rows = Buffer.alloc((row + 1) * height);
  for (let y = 0; y < height; y++) rows.set(data.subarray(y * row, (y + 1) * row), y * (row + 1) + 1);
  const format = Uint8Array.of(BITS_PER_CHANNEL, COLOR_TYPES[channels], ...STANDARD);
  return Buffer.concat([
    SIGNATURE,
    pngChunk("IHDR", Buffer.concat([uint32(width), uint32(height), format])),
    pngChunk("IDAT", deflateSync(rows)),
    pngChunk("IEND", new Uint8Array()),
  ]);
}

/** A PNG image filled with one colour. */
export function solidPng(width: number, height: number, rgb: Readonly<Rgb>): Uint8Array {
  const data = Buffer.alloc(width * height * 3, Uint8Array.from(rgb));
  return encodePng({ width, height, channels: 3, data });
}

function pngChunk(type: string, data: Uint8Array): Uint8Array {
  const checked = Buffer.concat([Buffer.from(type, "ascii"), data]);
  return Buffer.concat([uint32(data.length), checked, uint32(crc32(checked))]);
}

function uint32(value: number): Uint8Array {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}
