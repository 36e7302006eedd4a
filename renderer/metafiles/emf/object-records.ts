import { readIfComplete } from "../../../shared/index.ts";
import { type Device, selectObject } from "../gdi/device.ts";
import { decodeDib } from "../gdi/dib.ts";
import {
  type GdiObject,
  logicalBrush,
  PEN_NULL,
  type Pen,
  patternBrush,
  readColor,
  readFont,
  STOCK_OBJECTS,
} from "../gdi/objects.ts";
import type { Reader, Step, Steps } from "../reader.ts";
import { readRecordDib } from "./bitmap-records.ts";
import { EMR } from "./record-types.ts";

const STOCK_FLAG = 0x80000000;
const PS_USERSTYLE = 7;
const PS_GEOMETRIC = 0x10000;
const FACE_NAME_LENGTH = 32;

export function objectAt({ objects }: Device, index: number): GdiObject | undefined {
  return index >= STOCK_FLAG ? STOCK_OBJECTS[index - STOCK_FLAG] : objects.get(index);
}

function creating(read: (data: Reader) => GdiObject): Step<Device> {
  return ({ objects }, data) => objects.set(data.u32(), read(data));
}

function readExtendedPen(data: Reader): Pen {
  const [style = 0, width = 0, brushStyle] = data.skip(16).list("u32", 3);
  const color = readColor(data);
  if (brushStyle === 1) return { kind: "pen", style: PEN_NULL, width: 0, color };
  const pen: Pen = { kind: "pen", style, width: style & PS_GEOMETRIC ? width : 0, color };
  return (style & 0xf) === PS_USERSTYLE ? { ...pen, dashes: data.list("u32", data.skip(4).u32()) } : pen;
}

const createPatternBrush = creating((data) =>
  patternBrush(
    readIfComplete(() => {
      const dib = readRecordDib(data.skip(4));
      return dib && decodeDib(dib);
    }),
  ),
);

export const OBJECT_STEPS: Steps<Device> = {
  [EMR.SELECTOBJECT]: (device, data) => selectObject(device, objectAt(device, data.u32())),
  [EMR.DELETEOBJECT]: ({ objects }, data) => objects.delete(data.u32()),
  [EMR.CREATEPEN]: creating((data) => ({
    kind: "pen",
    style: data.u32(),
    width: data.i32(),
    color: readColor(data.skip(4)),
  })),
  [EMR.EXTCREATEPEN]: creating(readExtendedPen),
  [EMR.CREATEBRUSHINDIRECT]: creating((data) => logicalBrush(data.u32(), readColor(data), data.u32())),
  [EMR.CREATEMONOBRUSH]: createPatternBrush,
  [EMR.CREATEDIBPATTERNBRUSHPT]: createPatternBrush,
  [EMR.EXTCREATEFONTINDIRECTW]: creating((data) => readFont(data, "i32", () => data.utf16(FACE_NAME_LENGTH))),
};
