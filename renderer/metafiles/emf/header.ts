import type { Pair } from "../gdi/device.ts";
import type { Rect } from "../outline.ts";
import type { Reader } from "../reader.ts";

interface EmfHeader {
  /** The visible area, in pixels of the device for which the picture was recorded. */
  readonly frame: Rect;
  readonly pixelsPerMm: Pair;
}

const HEADER_SIZE = 88;
const SIGNATURE = 0x464d4520;
export const CSS_PX_PER_MM = 96 / 25.4;

export function isEmf(file: Reader): boolean {
  return file.bytes.length >= 44 && file.at(0).u32() === 1 && file.at(40).u32() === SIGNATURE;
}

export function parseEmfHeader(file: Reader): EmfHeader | null {
  if (file.bytes.length < HEADER_SIZE || file.at(0).u32() !== 1) return null;
  const [left = 0, top = 0, right = 0, bottom = 0, ...frameMm] = file.at(8).list("i32", 8);
  const [deviceCx = 0, deviceCy = 0, mmCx = 0, mmCy = 0] = file.at(72).list("i32", 4);
  const isMeasured = Math.min(deviceCx, deviceCy, mmCx, mmCy) > 0;
  const pixelsPerMm: Pair = isMeasured ? [deviceCx / mmCx, deviceCy / mmCy] : [CSS_PX_PER_MM, CSS_PX_PER_MM];
  // The frame is in hundredths of a millimetre. The header's bounds only enclose what is drawn.
  const [x = 0, y = 0, x2 = 0, y2 = 0] = frameMm.map((value, at) => (value / 100) * (pixelsPerMm[at % 2] ?? 0));
  if (isMeasured && x2 > x && y2 > y) return { frame: { x, y, w: x2 - x, h: y2 - y }, pixelsPerMm };
  return { frame: { x: left, y: top, w: right - left + 1, h: bottom - top + 1 }, pixelsPerMm };
}
