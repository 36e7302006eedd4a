import { readIfComplete } from "../../../shared/index.ts";
import {
  clipByRect,
  type Device,
  type Pair,
  restoreState,
  saveState,
  scaledExtent,
  selectObject,
} from "../gdi/device.ts";
import { decodeDib, readDib } from "../gdi/dib.ts";
import { type GdiObject, logicalBrush, patternBrush, readColor, readFont } from "../gdi/objects.ts";
import { setting } from "../gdi/setting.ts";
import { decodeText } from "../gdi/text.ts";
import { type Rect, rectBetween } from "../outline.ts";
import type { Reader, Step, Steps } from "../reader.ts";
import { META } from "./record-types.ts";

const OTHER: GdiObject = { kind: "other" };
const FACE_NAME_LENGTH = 32;

/** Reads the arguments of a call in their own order. The file has them in reverse. */
export function readArguments(data: Reader, count: number): number[] {
  return data.list("i16", count).reverse();
}

export function readPair(data: Reader): Pair {
  const [x = 0, y = 0] = readArguments(data, 2);
  return [x, y];
}

export const readBox = (data: Reader): Rect => rectBetween(readArguments(data, 4));
const readMode = (data: Reader) => data.u16();

/**
 * Adds an object to the lowest free place of the table. One that can't be read has a place too, since later records
 * count on it.
 */
function creating(read: (data: Reader) => GdiObject): Step<Device> {
  return ({ objects }, data) => {
    let index = 0;
    while (objects.has(index)) index++;
    objects.set(index, readIfComplete(() => read(data)) ?? OTHER);
  };
}

export const STATE_STEPS: Steps<Device> = {
  [META.SETWINDOWORG]: setting("windowOrg", readPair),
  [META.SETWINDOWEXT]: setting("windowExt", readPair),
  [META.OFFSETWINDOWORG]: setting("windowOrg", (data, [x, y]) => {
    const [dx, dy] = readPair(data);
    return [x + dx, y + dy];
  }),
  [META.SCALEWINDOWEXT]: setting("windowExt", (data, extent) => scaledExtent(extent, readArguments(data, 4))),
  [META.SETBKMODE]: setting("bkMode", readMode),
  [META.SETROP2]: setting("rop2", readMode),
  [META.SETPOLYFILLMODE]: setting("polyFillMode", readMode),
  [META.SETTEXTALIGN]: setting("textAlign", readMode),
  [META.SETBKCOLOR]: setting("bkColor", readColor),
  [META.SETTEXTCOLOR]: setting("textColor", readColor),
  [META.SAVEDC]: saveState,
  [META.RESTOREDC]: (device, data) => restoreState(device, data.i16()),
  [META.INTERSECTCLIPRECT]: (device, data) => clipByRect(device, readBox(data), "intersect"),
  [META.EXCLUDECLIPRECT]: (device, data) => clipByRect(device, readBox(data), "exclude"),
  // A region is in the pixels of a device that the file doesn't describe. So this only removes the previous clip.
  [META.SELECTCLIPREGION]: setting("clipRegion", () => undefined),
  [META.SELECTOBJECT]: (device, data) => selectObject(device, device.objects.get(data.u16())),
  [META.DELETEOBJECT]: ({ objects }, data) => objects.delete(data.u16()),
  [META.CREATEPENINDIRECT]: creating((data) => ({
    kind: "pen",
    style: data.u16(),
    width: data.i16(),
    color: readColor(data.skip(2)),
  })),
  [META.CREATEBRUSHINDIRECT]: creating((data) => logicalBrush(data.u16(), readColor(data), data.u16())),
  [META.DIBCREATEPATTERNBRUSH]: creating((data) => patternBrush(readIfComplete(() => decodeDib(readDib(data.at(4)))))),
  [META.CREATEPATTERNBRUSH]: creating(() => patternBrush(undefined)),
  [META.CREATEFONTINDIRECT]: creating((data) =>
    readFont(data, "i16", (charset) => decodeText(data.take(Math.min(data.left, FACE_NAME_LENGTH)), charset).text),
  ),
  [META.CREATEPALETTE]: creating(() => OTHER),
  [META.CREATEREGION]: creating(() => OTHER),
};
