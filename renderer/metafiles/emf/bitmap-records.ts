import { blit, blitDib, SRCCOPY } from "../gdi/blit.ts";
import type { Device } from "../gdi/device.ts";
import { type Dib, decodeDib, readDib, toBitmap } from "../gdi/dib.ts";
import { readColor } from "../gdi/objects.ts";
import type { Rect } from "../outline.ts";
import type { Reader, Step, Steps } from "../reader.ts";
import { EMR } from "./record-types.ts";
import { readPair } from "./state-records.ts";

const BOUNDS = 16;
/** The size of three fields: the source's transform, its background colour and the kind of its colour table. */
const SOURCE_CONTEXT = 32;
const AC_SRC_ALPHA = 1;

/** Reads a bitmap. Four fields of the record have the positions of its header and its pixels. */
export function readRecordDib(data: Reader): Dib | undefined {
  const [infoOffset = 0, infoSize = 0, bitsOffset = 0, bitsSize = 0] = data.list("u32", 4);
  if (!infoOffset || !infoSize || !bitsOffset || !bitsSize) return undefined;
  return readDib(data.at(infoOffset, infoSize), data.at(bitsOffset, bitsSize));
}

function readRect(data: Reader): Rect {
  return { x: data.i32(), y: data.i32(), w: data.i32(), h: data.i32() };
}

/** All block transfers have the same layout. Those that stretch the source end with its size. */
function readTransfer(data: Reader, isStretched: boolean) {
  const into = readRect(data.skip(BOUNDS));
  const [mode, [x, y]] = [data.part(4), readPair(data)];
  const dib = readRecordDib(data.skip(SOURCE_CONTEXT));
  const [w, h] = isStretched ? readPair(data) : [Math.abs(into.w), Math.abs(into.h)];
  return { into, mode, dib, part: { x, y, w, h } };
}

function transfer(isStretched: boolean): Step<Device> {
  return (device, data) => {
    const { into, mode, dib, part } = readTransfer(data, isStretched);
    return dib ? blitDib(device, into, mode.u32(), { dib, part }) : blit(device, into, mode.u32());
  };
}

export const BITMAP_STEPS: Steps<Device> = {
  [EMR.BITBLT]: transfer(false),
  [EMR.STRETCHBLT]: transfer(true),
  [EMR.ALPHABLEND](device, data) {
    const { into, mode, dib, part } = readTransfer(data, true);
    const [, , alpha = 255, format = 0] = mode.list("u8", 4);
    return (
      dib && blitDib(device, into, SRCCOPY, { dib, part, opacity: alpha / 255, withAlpha: format === AC_SRC_ALPHA })
    );
  },
  [EMR.TRANSPARENTBLT](device, data) {
    const { into, mode, dib, part } = readTransfer(data, true);
    const [pixels, key] = [dib && decodeDib(dib), readColor(mode)];
    if (!pixels) return;
    const view = new DataView(pixels.data.buffer);
    for (let at = 0; at < view.byteLength; at += 4) if (view.getUint32(at) >>> 8 === key) view.setUint8(at + 3, 0);
    blit(device, into, SRCCOPY, { bitmap: toBitmap(device.target.job.host, pixels), part });
  },
  [EMR.STRETCHDIBITS](device, data) {
    const [[x, y], part, dib] = [readPair(data.skip(BOUNDS)), readRect(data), readRecordDib(data)];
    const [operation, [w, h]] = [data.skip(4).u32(), readPair(data)];
    return dib
      ? blitDib(device, { x, y, w, h }, operation, { dib, part, countsRowsAsStored: true })
      : blit(device, { x, y, w, h }, operation);
  },
  [EMR.SETDIBITSTODEVICE](device, data) {
    const [[x, y], part, dib] = [readPair(data.skip(BOUNDS)), readRect(data), readRecordDib(data)];
    return dib && blitDib(device, { ...part, x, y }, SRCCOPY, { dib, part, countsRowsAsStored: true });
  },
};
