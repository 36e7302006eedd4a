/**
 * Reads and writes the structure of TrueType and OpenType files. If a file is too short, the functions throw a range
 * error.
 */

const COLLECTION_HEADER_BYTES = 12;
const DIRECTORY_HEADER_BYTES = 12;
const TABLE_RECORD_BYTES = 16;

export interface TableRecord {
  readonly tag: string;
  readonly checksum: number;
  /** The offset from the start of the file, even for a collection. */
  readonly offset: number;
  readonly length: number;
}

export function isCollection(file: Buffer): boolean {
  return file.toString("latin1", 0, 4) === "ttcf";
}

/** Reads a part of a font file. The result is shorter at the end of the file. */
export type ReadRange = (offset: number, length: number) => Buffer;

/** The offsets of the faces' table directories. */
export function faceOffsets(read: ReadRange): number[] {
  const header = read(0, COLLECTION_HEADER_BYTES);
  if (!isCollection(header)) return [0];
  const count = header.readUInt32BE(8);
  const list = read(COLLECTION_HEADER_BYTES, 4 * count);
  const offsets: number[] = [];
  for (let i = 0; i < count; i++) offsets.push(list.readUInt32BE(4 * i));
  return offsets;
}

/** Reads a table of a face. Apart from this, only the face's directory is read. */
export function readTable(read: ReadRange, faceOffset: number, tag: string): Buffer | undefined {
  const record = readFaceTables(read, faceOffset).find((other) => other.tag === tag);
  return record && read(record.offset, record.length);
}

/** Like `readTableDirectory`, for a file that may not be in memory. */
export function readFaceTables(read: ReadRange, faceOffset: number): TableRecord[] {
  const count = read(faceOffset, DIRECTORY_HEADER_BYTES).readUInt16BE(4);
  return readTableDirectory(read(faceOffset, DIRECTORY_HEADER_BYTES + TABLE_RECORD_BYTES * count));
}

export function readTableDirectory(file: Buffer): TableRecord[] {
  return Array.from({ length: file.readUInt16BE(4) }, (_, i) => {
    const at = DIRECTORY_HEADER_BYTES + TABLE_RECORD_BYTES * i;
    return {
      tag: file.toString("latin1", at, at + 4),
      checksum: file.readUInt32BE(at + 4),
      offset: file.readUInt32BE(at + 8),
      length: file.readUInt32BE(at + 12),
    };
  });
}

export function tableBytes(file: Buffer, { tag, offset, length }: TableRecord): Buffer {
  if (offset + length > file.length) throw new RangeError(`The font's ${tag} table runs past the end of the file`);
  return file.subarray(offset, offset + length);
}

interface NewTable extends Pick<TableRecord, "tag" | "checksum" | "length"> {
  /** Copies the table to `target`, which has the table's length. */
  copyTo(target: Buffer): void;
}

/** Writes a font with a single face. Its tables are in the given order. */
export function writeSfnt(version: number, tables: readonly NewTable[]): Buffer {
  if (tables.length === 0) throw new RangeError("A font needs at least one table");
  const padded = (length: number) => Math.ceil(length / 4) * 4;
  let offset = DIRECTORY_HEADER_BYTES + TABLE_RECORD_BYTES * tables.length;
  const font = Buffer.alloc(tables.reduce((size, { length }) => size + padded(length), offset));
  const entrySelector = Math.floor(Math.log2(tables.length));
  const searchRange = TABLE_RECORD_BYTES * 2 ** entrySelector;
  font.writeUInt32BE(version, 0);
  font.writeUInt16BE(tables.length, 4);
  font.writeUInt16BE(searchRange, 6);
  font.writeUInt16BE(entrySelector, 8);
  font.writeUInt16BE(TABLE_RECORD_BYTES * tables.length - searchRange, 10);
  for (const [i, { tag, checksum, length, copyTo }] of tables.entries()) {
    const at = DIRECTORY_HEADER_BYTES + TABLE_RECORD_BYTES * i;
    font.write(tag, at, "latin1");
    font.writeUInt32BE(checksum, at + 4);
    font.writeUInt32BE(offset, at + 8);
    font.writeUInt32BE(length, at + 12);
    copyTo(font.subarray(offset, offset + length));
    offset += padded(length);
  }
  return font;
}
