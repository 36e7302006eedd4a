import { type CombineMode, clipShape, combineClipShape, mapClip } from "../clip.ts";
import {
  clipByRect,
  clipOf,
  type Device,
  logicalToCanvas,
  type Pair,
  restoreState,
  saveState,
  scaledExtent,
} from "../gdi/device.ts";
import { fillRuleOf } from "../gdi/draw.ts";
import { readColor } from "../gdi/objects.ts";
import { setting } from "../gdi/setting.ts";
import { chain, IDENTITY, readMatrix } from "../matrix.ts";
import { type Outline, type Rect, rectangle, rectBetween } from "../outline.ts";
import type { Reader, Steps } from "../reader.ts";
import { EMR } from "./record-types.ts";

const REGION_MODES: Readonly<Record<number, CombineMode>> = {
  1: "intersect",
  2: "union",
  3: "xor",
  4: "exclude",
  5: "replace",
};
const REGION_HEADER_SIZE = 32;

export const readPair = (data: Reader): Pair => [data.i32(), data.i32()];
export const readBox = (data: Reader): Rect => rectBetween(data.list("i32", 4));
const readMode = (data: Reader) => data.u32();

/** The rectangles of a region. A count that exceeds the data is ignored. */
export function readRegion(region: Reader): Outline {
  const count = Math.min(region.at(8).u32(), Math.floor(region.skip(REGION_HEADER_SIZE).left / 16));
  return Array.from({ length: count }, () => rectangle(readBox(region))).flat();
}

export const STATE_STEPS: Steps<Device> = {
  [EMR.SETWINDOWEXTEX]: setting("windowExt", readPair),
  [EMR.SETWINDOWORGEX]: setting("windowOrg", readPair),
  [EMR.SETVIEWPORTEXTEX]: setting("viewportExt", readPair),
  [EMR.SETVIEWPORTORGEX]: setting("viewportOrg", readPair),
  [EMR.SCALEVIEWPORTEXTEX]: setting("viewportExt", (data, extent) => scaledExtent(extent, data.list("i32", 4))),
  [EMR.SCALEWINDOWEXTEX]: setting("windowExt", (data, extent) => scaledExtent(extent, data.list("i32", 4))),
  [EMR.SETMAPMODE]: setting("mapMode", readMode),
  [EMR.SETBKMODE]: setting("bkMode", readMode),
  [EMR.SETPOLYFILLMODE]: setting("polyFillMode", readMode),
  [EMR.SETROP2]: setting("rop2", readMode),
  [EMR.SETTEXTALIGN]: setting("textAlign", readMode),
  [EMR.SETTEXTCOLOR]: setting("textColor", readColor),
  [EMR.SETBKCOLOR]: setting("bkColor", readColor),
  [EMR.SETARCDIRECTION]: setting("arcsClockwise", (data) => data.u32() === 2),
  [EMR.SETWORLDTRANSFORM]: setting("worldTransform", readMatrix),
  [EMR.MODIFYWORLDTRANSFORM]: setting("worldTransform", (data, current) => {
    const matrix = readMatrix(data);
    return [current, IDENTITY, chain(matrix, current), chain(current, matrix), matrix][data.u32()] ?? current;
  }),
  [EMR.SAVEDC]: saveState,
  [EMR.RESTOREDC]: (device, data) => restoreState(device, data.i32()),
};

export const CLIP_STEPS: Steps<Device> = {
  [EMR.INTERSECTCLIPRECT]: (device, data) => clipByRect(device, readBox(data), "intersect"),
  [EMR.EXCLUDECLIPRECT]: (device, data) => clipByRect(device, readBox(data), "exclude"),
  [EMR.EXTSELECTCLIPRGN]: selectClipRegion,
  [EMR.SELECTCLIPPATH](device, data) {
    const mode = REGION_MODES[data.left >= 4 ? data.u32() : 5];
    const shape = { outline: device.path, fillRule: fillRuleOf(device) };
    if (mode && shape.outline.length > 0)
      device.state.clipRegion = combineClipShape(device.state.clipRegion, shape, mode);
    device.path = [];
  },
  [EMR.OFFSETCLIPRGN](device, data) {
    const [[x, y], [a, b, c, d]] = [readPair(data), logicalToCanvas(device)];
    device.state.clipRegion = mapClip([1, 0, 0, 1, a * x + c * y, b * x + d * y], device.state.clipRegion);
  },
  [EMR.SETMETARGN](device) {
    device.state.metaRegion = clipOf(device);
    device.state.clipRegion = undefined;
  },
};

/** The coordinates of a clip region are device pixels, unlike all others. */
function selectClipRegion({ state, deviceToCanvas }: Device, data: Reader): void {
  const [size, mode] = [data.u32(), REGION_MODES[data.u32()]];
  if (size === 0 && mode === "replace") state.clipRegion = undefined;
  if (size === 0 || !mode) return;
  const outline = readRegion(data.part(Math.min(size, data.left)));
  if (outline.length > 0)
    state.clipRegion = combineClipShape(state.clipRegion, clipShape(deviceToCanvas, outline), mode);
}
