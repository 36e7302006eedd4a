import { bufferView } from "../../../../ooxml/index.ts";
import { orElse } from "../../../../shared/index.ts";
import { sanitizeCmapTable } from "./cmap.ts";
import { isCollection, readFaceTables, type TableRecord, writeSfnt } from "./table-directory.ts";

/** A font file, which may not be in memory. */
export interface FontSource {
  readonly size: number;
  /** Copies data from an offset to `target`. The file must have enough data. */
  copy(target: Buffer, offset: number): void;
}

/**
 * Copies a face to a separate font file, with a corrected character map. Checksums aren't updated. Throws if the table
 * directory is invalid.
 */
export function extractFace(bytes: Uint8Array, offset: number): Uint8Array {
  const file = bufferView(bytes);
  return extractFaceFrom({ size: file.length, copy: (target, from) => void file.copy(target, 0, from) }, offset);
}

/**
 * Like `extractFace`, for a source. Each table is copied only once and directly to its place, since a Chinese face has
 * about 20 MB.
 */
export function extractFaceFrom({ size, copy }: FontSource, offset: number): Uint8Array {
  const read = (from: number, length: number) => {
    const stretch = Buffer.alloc(Math.max(Math.min(length, size - from), 0));
    copy(stretch, from);
    return stretch;
  };
  const within = (record: TableRecord) => {
    if (record.offset + record.length <= size) return record;
    throw new RangeError(`The font's ${record.tag} table runs past the end of the file`);
  };
  const isPart = isCollection(read(0, 4));
  const faceOffset = isPart ? offset : 0;
  const records = readFaceTables(read, faceOffset);
  const cmap = records.find(({ tag }) => tag === "cmap");
  const newCmap = cmap && orElse(() => sanitizeCmapTable(read(cmap.offset, within(cmap).length)), undefined);
  if (!isPart && !newCmap) return plain(read(0, size));
  const tables = records.map((record) =>
    record === cmap && newCmap
      ? { ...record, length: newCmap.length, copyTo: (target: Buffer) => void newCmap.copy(target) }
      : { ...within(record), copyTo: (target: Buffer) => copy(target, record.offset) },
  );
  return plain(writeSfnt(read(faceOffset, 4).readUInt32BE(), tables));
}

function plain(font: Buffer): Uint8Array {
  return new Uint8Array(font.buffer, font.byteOffset, font.length);
}
