/** Reads the drawing layer, which consists of nested records with the properties of shapes. */
import { Fields } from "./records.ts";

export const ART = {
  pictures: 0xf001,
  groupOfShapes: 0xf003,
  shape: 0xf004,
  pictureEntry: 0xf007,
  groupFrame: 0xf009,
  shapeKind: 0xf00a,
  properties: 0xf00b,
  textBox: 0xf00d,
  childAnchor: 0xf00f,
  anchor: 0xf010,
  object: 0xf011,
} as const;

export interface ArtRecord {
  readonly type: number;
  /** A number whose meaning depends on the type, such as a count or a kind. */
  readonly instance: number;
  readonly data: Uint8Array;
}

const HEADER = 8;
const HOLDS_RECORDS = 0x0f;

export function* artRecords(bytes: Uint8Array): Generator<ArtRecord> {
  const fields = new Fields(bytes);
  while (fields.left >= HEADER) {
    const [version, type, length] = [fields.u16(), fields.u16(), fields.u32()];
    // If the file was truncated, the last record has the remaining bytes.
    yield { type, instance: version >>> 4, data: fields.take(Math.min(length, fields.left)) };
  }
}

/** All records of a type within some records, at any depth. */
export function* deepArtRecords(bytes: Uint8Array, wanted: number): Generator<ArtRecord> {
  const fields = new Fields(bytes);
  while (fields.left >= HEADER) {
    const [version, type, length] = [fields.u16(), fields.u16(), fields.u32()];
    const data = fields.take(Math.min(length, fields.left));
    if (type === wanted) yield { type, instance: version >>> 4, data };
    else if ((version & HOLDS_RECORDS) === HOLDS_RECORDS) yield* deepArtRecords(data, wanted);
  }
}

export interface ShapeProperties {
  readonly get: (id: number) => number | undefined;
  /** The properties with more than a number, such as names and lists. */
  readonly bytes: (id: number) => Uint8Array | undefined;
  readonly text: (id: number) => string | undefined;
}

const IS_LONG = 0x8000;
/** This item size means that points are stored with half the number of bytes. */
export const SHORT_POINTS = 0xfff0;

/** A list begins with the number of its items, the number for which it has space, and the size of an item. */
const LISTS = new Set([0x0145, 0x0146, 0x0151, 0x0155, 0x0156, 0x0157]);
const LIST_HEADER = 6;

/** Some programs don't include the header in the size of a list. */
function missedBy(id: number, size: number, { bytes, offset }: Fields): number {
  if (!LISTS.has(id) || size === 0 || offset + LIST_HEADER > bytes.length) return 0;
  const header = new Fields(bytes.subarray(offset, offset + LIST_HEADER));
  const [count, itemSize] = [header.u16(), header.skip(2).u16()];
  return count * (itemSize === SHORT_POINTS ? 4 : itemSize) === size ? LIST_HEADER : 0;
}

export function readProperties(record: ArtRecord | undefined): ShapeProperties {
  const values = new Map<number, number>();
  const longValues = new Map<number, Uint8Array>();
  if (record) {
    const fields = new Fields(record.data);
    const long: [id: number, size: number][] = [];
    for (let left = record.instance; left > 0; left--) {
      const [id, value] = [fields.u16(), fields.u32()];
      if (id & IS_LONG) long.push([id & 0x3fff, value]);
      else values.set(id & 0x3fff, value);
    }
    for (const [id, size] of long)
      longValues.set(id, fields.take(Math.min(size + missedBy(id, size, fields), fields.left)));
  }
  const bytes = (id: number) => longValues.get(id);
  return {
    get: (id) => values.get(id),
    bytes,
    text: (id) => {
      const stored = bytes(id);
      return stored && new TextDecoder("utf-16le").decode(stored).replace(/\0.*$/s, "");
    },
  };
}

/** A Boolean property. Its upper half says whether it is set. */
export function switchOf({ get }: ShapeProperties, id: number, bit: number, otherwise: boolean): boolean {
  const value = get(id) ?? 0;
  return value & (bit << 16) ? (value & bit) !== 0 : otherwise;
}
