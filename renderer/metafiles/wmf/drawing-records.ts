import { sumOf } from "../../../shared/index.ts";
import { blit, blitDib } from "../gdi/blit.ts";
import type { Device } from "../gdi/device.ts";
import { readDib } from "../gdi/dib.ts";
import { arcBetween, drawFigures, drawOn, drawShape, fillWith, moveTo } from "../gdi/draw.ts";
import { readColor } from "../gdi/objects.ts";
import { decodeText, drawText, ETO_CLIPPED, ETO_OPAQUE } from "../gdi/text.ts";
import {
  CLOSE,
  ellipse,
  type Outline,
  pie,
  polyline,
  type Rect,
  rectangle,
  rectBetween,
  roundedRectangle,
} from "../outline.ts";
import type { Reader, Step, Steps } from "../reader.ts";
import { META } from "./record-types.ts";
import { readArguments, readBox, readPair } from "./state-records.ts";

/**
 * The minimum size of a bitmap. A transfer with fewer bytes left has no bitmap, and an unused word before its
 * destination.
 */
const MIN_BITMAP_SIZE = 12;

function readRect(data: Reader): Rect {
  const [x = 0, y = 0, w = 0, h = 0] = readArguments(data, 4);
  return { x, y, w, h };
}

/** Text is padded to whole words. */
function readBytes(data: Reader, count: number): Uint8Array {
  return data.take(Math.min(count + (count % 2), data.left)).subarray(0, count);
}

function poly(closed: boolean, readCounts: (data: Reader) => number[]): Step<Device> {
  return (device, data) => {
    const counts = readCounts(data);
    drawFigures(device, counts, data.list("i16", 2 * sumOf(counts)), closed);
  };
}

function withArc(closed: boolean, outlineOf: (arc: number[], box: Rect) => Outline): Step<Device> {
  return (device, data) => {
    const [rays, box] = [readArguments(data, 4), readBox(data)];
    drawShape(device, outlineOf(arcBetween(device, box, rays), box), closed ? "both" : "stroke");
  };
}

function transfer(device: Device, data: Reader, operation: number, part: Rect, countsRowsAsStored = false) {
  if (data.left < 8 + MIN_BITMAP_SIZE) return blit(device, readRect(data.skip(data.left - 8)), operation);
  const into = readRect(data);
  const size = { w: part.w || Math.abs(into.w), h: part.h || Math.abs(into.h) };
  const dib = readDib(data.part(data.left));
  const within = { ...part, w: Math.min(size.w, dib.width), h: Math.min(size.h, dib.height) };
  return blitDib(device, into, operation, { dib, part: within, countsRowsAsStored });
}

export const DRAWING_STEPS: Steps<Device> = {
  [META.MOVETO]: (device, data) => moveTo(device, ...readPair(data)),
  [META.LINETO]: (device, data) => drawOn(device, [{ op: "line", points: readPair(data) }]),
  [META.POLYGON]: poly(true, (data) => [data.u16()]),
  [META.POLYLINE]: poly(false, (data) => [data.u16()]),
  [META.POLYPOLYGON]: poly(true, (data) => data.list("u16", data.u16())),
  [META.RECTANGLE]: (device, data) => drawShape(device, rectangle(readBox(data)), "both"),
  [META.ELLIPSE]: (device, data) => drawShape(device, ellipse(readBox(data)), "both"),
  [META.ROUNDRECT](device, data) {
    const corner = readPair(data);
    drawShape(device, roundedRectangle(readBox(data), ...corner), "both");
  },
  [META.ARC]: withArc(false, (arc) => polyline(arc, "curve")),
  [META.CHORD]: withArc(true, (arc) => [...polyline(arc, "curve"), CLOSE]),
  [META.PIE]: withArc(true, (arc, box) => pie(box, arc)),
  [META.SETPIXEL](device, data) {
    const [color, [x, y]] = [readColor(data), readPair(data)];
    fillWith(device, rectangle({ x, y, w: 1, h: 1 }), { kind: "brush", color });
  },
  [META.TEXTOUT](device, data) {
    const text = decodeText(readBytes(data, data.u16()), device.state.font.charset);
    drawText(device, readPair(data), text);
  },
  [META.EXTTEXTOUT](device, data) {
    const [at, count, options] = [readPair(data), data.u16(), data.u16()];
    const box = options & (ETO_OPAQUE | ETO_CLIPPED) ? rectBetween(data.list("i16", 4)) : undefined;
    const bytes = readBytes(data, count);
    const advances = data.left >= 2 * count ? data.list("i16", count) : undefined;
    drawText(device, at, decodeText(bytes, device.state.font.charset, advances), options, box);
  },
  [META.PATBLT](device, data) {
    const operation = data.u32();
    blit(device, readRect(data), operation);
  },
  [META.DIBBITBLT](device, data) {
    const [operation, [x, y]] = [data.u32(), readPair(data)];
    return transfer(device, data, operation, { x, y, w: 0, h: 0 });
  },
  [META.DIBSTRETCHBLT]: (device, data) => transfer(device, data, data.u32(), readRect(data)),
  [META.STRETCHDIB]: (device, data) => transfer(device, data, data.u32(), readRect(data.skip(2)), true),
};
