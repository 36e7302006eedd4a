/** Extracts the pictures of a workbook as separate files. */
import { inflateSync } from "node:zlib";
import { EMU_PER_PX, MIB, readIfComplete } from "../../../../shared/index.ts";
import { ART, type ArtRecord, artRecords, deepArtRecords } from "./office-art.ts";
import { Fields, joinedBytes } from "./records.ts";

export interface StoredPicture {
  readonly data: Uint8Array;
  readonly format: string;
}

const ENTRY_SIZE = 36;
const ID_SIZE = 16;
const FORMATS = new Map([
  [0xf01a, "emf"],
  [0xf01b, "wmf"],
  [0xf01d, "jpeg"],
  [0xf01e, "png"],
  [0xf01f, "bmp"],
  [0xf029, "tiff"],
  [0xf02a, "jpeg"],
]);
const MAX_PICTURE = 256 * MIB;
const EMU_PER_INCH = 96 * EMU_PER_PX;

/** For odd numbers, there is a second id before the data. */
const idsOf = ({ instance }: ArtRecord) => (instance & 1 ? 2 : 1) * ID_SIZE;

/** Adds a header with the size of the drawing, which these files don't have. */
function placeableHeader(left: number, top: number, right: number, bottom: number, widthEmu: number): Uint8Array {
  const header = new DataView(new ArrayBuffer(22));
  header.setUint32(0, 0x9ac6cdd7, true);
  for (const [at, value] of [left, top, right, bottom].entries()) header.setInt16(6 + at * 2, value, true);
  header.setUint16(14, Math.max(1, Math.round(((right - left) * EMU_PER_INCH) / Math.max(1, widthEmu))), true);
  let sum = 0;
  for (let at = 0; at < 20; at += 2) sum ^= header.getUint16(at, true);
  header.setUint16(20, sum, true);
  return new Uint8Array(header.buffer);
}

function inflated(packed: Uint8Array): Uint8Array {
  try {
    return inflateSync(packed, { maxOutputLength: MAX_PICTURE });
  } catch (cause) {
    throw new RangeError("A picture can't be unpacked.", { cause });
  }
}

function readMetafile(record: ArtRecord, format: string): StoredPicture {
  const fields = new Fields(record.data).skip(idsOf(record) + 4);
  const [left, top, right, bottom, width] = [fields.i32(), fields.i32(), fields.i32(), fields.i32(), fields.i32()];
  const isPacked = fields.skip(8).u8() === 0;
  const packed = fields.skip(1).take(fields.left);
  const data = isPacked ? inflated(packed) : packed;
  if (format === "emf") return { data, format };
  return { data: joinedBytes([placeableHeader(left, top, right, bottom, width), data]), format };
}

/** The header of a bitmap file, including the offset of its pixels. */
function bitmapFile(data: Uint8Array): Uint8Array {
  const fields = new Fields(data);
  const headerSize = fields.u32();
  const [depth, packing] = [fields.skip(10).u16(), fields.u32()];
  const colors = headerSize >= 40 ? fields.skip(12).u32() : 0;
  const palette = depth <= 8 ? (colors || 2 ** depth) * 4 : packing === 3 && headerSize === 40 ? 12 : 0;
  const header = new DataView(new ArrayBuffer(14));
  header.setUint16(0, 0x4d42, true);
  header.setUint32(2, data.length + 14, true);
  header.setUint32(10, 14 + headerSize + palette, true);
  return joinedBytes([new Uint8Array(header.buffer), data]);
}

function readPicture(entry: ArtRecord): StoredPicture | undefined {
  const nameSize = entry.data[33] ?? 0;
  const [record] = artRecords(entry.data.subarray(ENTRY_SIZE + nameSize));
  const format = record && FORMATS.get(record.type);
  if (!format) return undefined;
  if (format === "emf" || format === "wmf") return readMetafile(record, format);
  const data = record.data.subarray(idsOf(record) + 1);
  return { data: format === "bmp" ? bitmapFile(data) : data, format };
}

/** The pictures by the numbers with which shapes refer to them, from 1. Unsupported ones are undefined. */
export function readPictures(group: readonly Uint8Array[]): readonly (StoredPicture | undefined)[] {
  const entries = [...deepArtRecords(joinedBytes(group), ART.pictureEntry)];
  return [undefined, ...entries.map((entry) => readIfComplete(() => readPicture(entry)))];
}
