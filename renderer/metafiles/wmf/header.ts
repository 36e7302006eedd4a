import type { Rect } from "../outline.ts";
import { leniently, type Reader } from "../reader.ts";
import { META } from "./record-types.ts";

export interface WmfHeader {
  /** Where the first record starts. */
  readonly headerSize: number;
  /** In logical units. */
  readonly bounds: Rect;
  readonly unitsPerInch: number;
}

const PLACEABLE_KEY = 0x9ac6cdd7;
const PLACEABLE_SIZE = 22;
const STANDARD_SIZE = 18;
const RECORD_HEAD = 6;
const DEFAULT_UNITS_PER_INCH = 96;
const MAX_RECORDS_SEARCHED = 64;

export function isWmf(file: Reader): boolean {
  if (file.bytes.length < PLACEABLE_SIZE) return false;
  const [type, words] = file.at(0).list("u16", 2);
  return file.at(0).u32() === PLACEABLE_KEY || ((type === 1 || type === 2) && words === STANDARD_SIZE / 2);
}

export function parseWmfHeader(file: Reader): WmfHeader | null {
  if (file.bytes.length < PLACEABLE_SIZE) return null;
  const start = file.at(0).u32() === PLACEABLE_KEY ? PLACEABLE_SIZE : 0;
  if (file.bytes.length < start + STANDARD_SIZE) return null;
  const [type, words = 0] = file.at(start).list("u16", 2);
  const headerSize = start + 2 * words;
  if ((type !== 1 && type !== 2) || headerSize > file.bytes.length) return null;
  if (start === 0)
    return { headerSize, bounds: firstWindow(file.at(headerSize)), unitsPerInch: DEFAULT_UNITS_PER_INCH };
  const [x = 0, y = 0, right = 0, bottom = 0] = file.at(6).list("i16", 4);
  const unitsPerInch = file.at(14).u16() || DEFAULT_UNITS_PER_INCH;
  return { headerSize, bounds: { x, y, w: right - x, h: bottom - y }, unitsPerInch };
}

/** Up to the last record, or the first whose size cannot be true. */
export function* wmfRecords(records: Reader): Generator<[type: number, data: Reader]> {
  while (records.left >= RECORD_HEAD) {
    const [size, type] = [2 * records.u32() - RECORD_HEAD, records.u16()];
    if (type === META.EOF || size < 0 || size > records.left) return;
    yield [type, records.take(size)];
  }
}

/** A file without a placeable header tells its size only by the window that it sets. */
function firstWindow(records: Reader): Rect {
  const found = new Map<number, number[] | undefined>();
  let searched = 0;
  for (const [type, data] of wmfRecords(records)) {
    if (searched++ === MAX_RECORDS_SEARCHED) break;
    if (!found.get(type))
      found.set(
        type,
        leniently(() => data.list("i16", 2)),
      );
  }
  const [[y = 0, x = 0], [h, w]] = [found.get(META.SETWINDOWORG) ?? [], found.get(META.SETWINDOWEXT) ?? []];
  return w && h ? { x, y, w: Math.abs(w), h: Math.abs(h) } : { x: 0, y: 0, w: 800, h: 600 };
}
