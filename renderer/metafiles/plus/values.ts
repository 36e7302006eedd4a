/** The values that EMF+ records and objects are made of. */
import { CLOSE, type Outline, type Rect } from "../outline.ts";
import type { Reader } from "../reader.ts";

const COMPRESSED = 0x4000;
const RELATIVE = 0x0800;
const RUN_LENGTH_TYPES = 0x1000;
const MAX_PATH_POINTS = 100_000;
const [POINT_START, POINT_BEZIER, POINT_CLOSES] = [0, 3, 0x80];

export function emfPlusColor(argb: number): string {
  return `rgba(${(argb >> 16) & 0xff},${(argb >> 8) & 0xff},${argb & 0xff},${(argb >>> 24) / 255})`;
}

export function readRect(data: Reader, flags = 0): Rect {
  const [x = 0, y = 0, w = 0, h = 0] = data.list(flags & COMPRESSED ? "i16" : "f32", 4);
  return { x, y, w, h };
}

/** Reads points as x0, y0, x1, y1, … The flags determine how they are stored. */
export function readPoints(data: Reader, count: number, flags = 0): number[] {
  if (!(flags & RELATIVE)) return data.list(flags & COMPRESSED ? "i16" : "f32", 2 * count);
  const points: number[] = [];
  while (points.length < 2 * count) {
    // A signed distance from the previous point. It has 7 bits, or 15 if the top bit is set.
    const first = data.u8();
    const step = first & 0x80 ? (((first << 8) | data.u8()) << 17) >> 17 : (first << 25) >> 25;
    points.push((points.at(-2) ?? 0) + step);
  }
  return points;
}

export function parseEmfPlusPath(data: Reader): Outline {
  const [, count = 0, flags = 0] = data.list("u32", 3);
  if (count === 0 || count > MAX_PATH_POINTS) throw new RangeError("No such path");
  const points = readPoints(data, count, flags);
  const types = flags & RUN_LENGTH_TYPES ? [] : data.list("u8", count);
  while (types.length < count) {
    const [run, type] = [data.u8() & 0x3f, data.u8()];
    types.push(...Array<number>(run).fill(type));
  }
  const outline: Outline[number][] = [];
  for (let index = 0; index < count; index++) {
    const kind = (types[index] ?? 0) & 0x7;
    const start = index;
    if (kind === POINT_BEZIER) index += 2;
    const op = kind === POINT_START ? "move" : kind === POINT_BEZIER ? "curve" : "line";
    outline.push({ op, points: points.slice(2 * start, 2 * index + 2) });
    if ((types[index] ?? 0) & POINT_CLOSES) outline.push(CLOSE);
  }
  return outline;
}
