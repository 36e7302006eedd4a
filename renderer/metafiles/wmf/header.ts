import { readIfComplete, sumOf } from "../../../shared/index.ts";
import type { Rect } from "../outline.ts";
import type { Reader } from "../reader.ts";
import { META } from "./record-types.ts";
import { readArguments, readPair } from "./state-records.ts";

interface WmfHeader {
  /** The position of the first record. */
  readonly headerSize: number;
  /** The bounds in logical units. */
  readonly bounds: Rect;
  readonly unitsPerInch: number;
}

const PLACEABLE_KEY = 0x9ac6cdd7;
const PLACEABLE_SIZE = 22;
const STANDARD_SIZE = 18;
const RECORD_HEAD = 6;
const DEFAULT_UNITS_PER_INCH = 96;
const MAX_RECORDS_SEARCHED = 64;
const UNKNOWN_BOUNDS: Rect = { x: 0, y: 0, w: 800, h: 600 };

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

/** Reads the records up to the last one, or to the first one with an impossible size. */
export function* wmfRecords(records: Reader): Generator<[type: number, data: Reader]> {
  while (records.left >= RECORD_HEAD) {
    const [size, type] = [2 * records.u32() - RECORD_HEAD, records.u16()];
    if (type === META.EOF || size < 0 || size > records.left) return;
    yield [type, records.part(size)];
  }
}

/**
 * Finds the size of a file without a placeable header. It is that of the window which the file sets, or else of what is
 * drawn.
 */
function firstWindow(records: Reader): Rect {
  const found = new Map<number, number[] | undefined>();
  let searched = 0;
  for (const [type, data] of wmfRecords(records)) {
    if (searched++ === MAX_RECORDS_SEARCHED) break;
    if (!found.get(type))
      found.set(
        type,
        readIfComplete(() => data.list("i16", 2)),
      );
  }
  const [[y = 0, x = 0], [h, w]] = [found.get(META.SETWINDOWORG) ?? [], found.get(META.SETWINDOWEXT) ?? []];
  return w && h ? { x, y, w: Math.abs(w), h: Math.abs(h) } : drawnBounds(records);
}

/** The points of each record that draws something, as alternating x and y values. */
const REACHES: Readonly<Record<number, (data: Reader) => readonly number[]>> = {
  [META.MOVETO]: readPair,
  [META.LINETO]: readPair,
  [META.POLYGON]: (data) => data.list("i16", 2 * data.u16()),
  [META.POLYLINE]: (data) => data.list("i16", 2 * data.u16()),
  [META.POLYPOLYGON]: (data) => data.list("i16", 2 * sumOf(data.list("u16", data.u16()))),
  [META.RECTANGLE]: cornersOf,
  [META.ELLIPSE]: cornersOf,
  [META.ROUNDRECT]: (data) => cornersOf(data.skip(4)),
  [META.STRETCHDIB]: (data) => spanOf(data.skip(14)),
  [META.DIBSTRETCHBLT]: (data) => spanOf(data.skip(12)),
};

function cornersOf(data: Reader): number[] {
  return readArguments(data, 4);
}

function spanOf(data: Reader): number[] {
  const [x = 0, y = 0, w = 0, h = 0] = readArguments(data, 4);
  return [x, y, x + w, y + h];
}

function drawnBounds(records: Reader): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [type, data] of wmfRecords(records.at(0))) {
    const points = readIfComplete(() => REACHES[type]?.(data)) ?? [];
    for (let at = 0; at + 1 < points.length; at += 2) {
      const [x = 0, y = 0] = [points[at], points[at + 1]];
      [left, right, top, bottom] = [Math.min(left, x), Math.max(right, x), Math.min(top, y), Math.max(bottom, y)];
    }
  }
  return right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : UNKNOWN_BOUNDS;
}
