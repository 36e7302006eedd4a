import { orElse } from "../../../../shared/index.ts";

const HEADER_BYTES = 4;
const RECORD_BYTES = 8;

interface CmapFormat {
  /** The priority. Maps with more characters have a higher one, and are written later. */
  readonly rank: number;
  readonly lengthAt: number;
  readonly lengthBytes: number;
}

const SUPPORTED_CMAP_FORMATS = new Map<number | undefined, CmapFormat>([
  [14, { rank: -1, lengthAt: 2, lengthBytes: 4 }],
  [0, { rank: 0, lengthAt: 2, lengthBytes: 2 }],
  [4, { rank: 1, lengthAt: 2, lengthBytes: 2 }],
  [12, { rank: 2, lengthAt: 4, lengthBytes: 4 }],
  [13, { rank: 2, lengthAt: 4, lengthBytes: 4 }],
]);

interface EncodingRecord {
  /** The platform id and the encoding id as a single number. */
  readonly ids: number;
  readonly offset: number;
  readonly format: CmapFormat;
}

/**
 * Removes the subtables in old formats from a character map, since some programs refuse fonts with these. Undefined if
 * the table needn't or can't be changed.
 */
export function sanitizeCmapTable(table: Buffer): Buffer | undefined {
  return orElse(() => {
    if (table.readUInt16BE(0) !== 0) return undefined;
    const count = table.readUInt16BE(2);
    const kept = Array.from({ length: count }, (_, i) => supportedRecord(table, i) ?? []).flat();
    if (kept.length === 0 || kept.length === count) return undefined;
    kept.sort((a, b) => a.format.rank - b.format.rank);
    return writeCmap(table, kept);
  }, undefined);
}

function supportedRecord(table: Buffer, index: number): EncodingRecord | undefined {
  const at = HEADER_BYTES + RECORD_BYTES * index;
  const offset = table.readUInt32BE(at + 4);
  const format = SUPPORTED_CMAP_FORMATS.get(offset + 2 <= table.length ? table.readUInt16BE(offset) : undefined);
  return format && { ids: table.readUInt32BE(at), offset, format };
}

/** Writes a character map. Records that had a common subtable still have one. */
function writeCmap(table: Buffer, records: readonly EncodingRecord[]): Buffer | undefined {
  const header = Buffer.alloc(HEADER_BYTES + RECORD_BYTES * records.length);
  header.writeUInt16BE(records.length, 2);
  const subtables: Buffer[] = [];
  const newOffsets = new Map<number, number>();
  let end = header.length;
  for (const [i, { ids, offset, format }] of records.entries()) {
    header.writeUInt32BE(ids, HEADER_BYTES + RECORD_BYTES * i);
    header.writeUInt32BE(newOffsets.get(offset) ?? end, HEADER_BYTES + RECORD_BYTES * i + 4);
    if (newOffsets.has(offset)) continue;
    const length = table.readUIntBE(offset + format.lengthAt, format.lengthBytes);
    if (offset + length > table.length) return undefined;
    subtables.push(table.subarray(offset, offset + length));
    newOffsets.set(offset, end);
    end += length;
  }
  return Buffer.concat([header, ...subtables]);
}
