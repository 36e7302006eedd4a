import { crc32, deflateSync } from "node:zlib";
import type { Rgb } from "../../model/index.ts";

const SIGNATURE = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10);
/** Eight bits a channel, truecolour, the standard compression and filtering, not interlaced. */
const FORMAT = Uint8Array.of(8, 2, 0, 0, 0);
const NO_FILTER = 0;

/** A PNG image filled with one colour. */
export function solidPng(width: number, height: number, rgb: Readonly<Rgb>): Uint8Array {
  const row = Uint8Array.from([NO_FILTER, ...Array.from({ length: width }, () => rgb).flat()]);
  return Buffer.concat([
    SIGNATURE,
    pngChunk("IHDR", Buffer.concat([uint32(width), uint32(height), FORMAT])),
    pngChunk("IDAT", deflateSync(Buffer.alloc(row.length * height, row))),
    pngChunk("IEND", new Uint8Array()),
  ]);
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
