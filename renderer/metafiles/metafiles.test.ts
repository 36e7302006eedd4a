import { gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { decodeInNode, nodeScratch } from "../../pptx-runtime/testing/draw/node-canvas.ts";
import { EMR } from "./emf/record-types.ts";
import { playMetafile } from "./index.ts";
import { PLUS } from "./plus/record-types.ts";
import { META } from "./wmf/record-types.ts";

const ints = (...values: number[]) => Buffer.from(Int32Array.from(values).buffer);
const words = (...values: number[]) => Buffer.from(Int16Array.from(values).buffer);
const floats = (...values: number[]) => Buffer.from(Float32Array.from(values).buffer);
const bytesOf = (fields: (number | Buffer)[]) =>
  Buffer.concat(fields.map((field) => (typeof field === "number" ? ints(field) : field)));

function emr(type: number, ...fields: (number | Buffer)[]): Buffer {
  return bytesOf([type, 8 + bytesOf(fields).length, ...fields]);
}

/** 100 by 50 device pixels. */
function emf(...records: Buffer[]): Buffer {
  const header = emr(1, 0, 0, 99, 49, 0, 0, 2500, 1250, 0x464d4520, 0x10000, 0, 0, 0, 0, 0, 0, 1000, 500, 250, 125);
  return Buffer.concat([header, ...records, emr(EMR.EOF)]);
}

function plus(type: number, flags: number, ...fields: (number | Buffer)[]): Buffer {
  const { length } = bytesOf(fields);
  return emr(EMR.COMMENT, 16 + length, 0x2b464d45, words(type, flags), 12 + length, length, ...fields);
}

const meta = (type: number, ...fields: number[]) => Buffer.concat([ints(3 + fields.length), words(type, ...fields)]);
const wmf = (...records: Buffer[]) => Buffer.concat([words(1, 9, 0x300, 0, 0, 0, 0, 0, 0), ...records, meta(META.EOF)]);

const play = (file: Uint8Array, type = "image/x-emf") =>
  playMetafile({ createScratch: nodeScratch, decodeImage: decodeInNode }, file, type, { longSide: 100 });

/** The picture as two rows of four cells: red, green, blue, white, black, or a dot for nothing. */
async function sketch(file: Uint8Array): Promise<string> {
  const { ctx } = nodeScratch(100, 50);
  ctx.drawImage((await play(file))!, 0, 0);
  const letter = (x: number, y: number) => {
    const [red = 0, green = 0, blue = 0, alpha = 0] = ctx.getImageData(x, y, 1, 1).data;
    return alpha < 128 ? "." : "KBG?R??W"[4 * (red >> 7) + 2 * (green >> 7) + (blue >> 7)];
  };
  return [12, 37].map((y) => [12, 37, 62, 87].map((x) => letter(x, y)).join("")).join("/");
}

const RED = [emr(EMR.CREATEBRUSHINDIRECT, 1, 0, 0x0000ff, 0), emr(EMR.SELECTOBJECT, 1)];
const ALL = emr(EMR.RECTANGLE, -5, -5, 105, 55);
const CELL = emr(EMR.RECTANGLE, 0, 0, 25, 25);
const DOUBLE = [emr(EMR.SETMAPMODE, 8), emr(EMR.SETWINDOWEXTEX, 1, 1), emr(EMR.SETVIEWPORTEXTEX, 2, 1)];
const region = (mode: number, ...box: number[]) => emr(EMR.EXTSELECTCLIPRGN, 48, mode, 32, 1, 1, 16, ...box, ...box);
/** Two by two pixels, the lower row first, over the whole picture. */
const bitmap = (operation: number, pixels: number[], part = [0, 0, 2, 2]) =>
  emr(
    EMR.STRETCHDIBITS,
    0,
    0,
    0,
    0,
    0,
    0,
    ...part,
    80,
    40,
    120,
    16,
    0,
    operation,
    100,
    50,
    40,
    2,
    2,
    words(1, 32),
    0,
    0,
    0,
    0,
    0,
    0,
    ...pixels,
  );
const PLUS_HEADER = plus(PLUS.Header, 0, 0xdbc01002, 0, 96, 96);
const PLUS_ALL = plus(PLUS.FillRects, 0x8000, 0xff0000ff, 1, floats(0, 0, 100, 50));

// biome-ignore format: a case a line
test.each<[string, Buffer, string]>([
  ["window and viewport map", emf(...RED, ...DOUBLE, emr(EMR.SETWINDOWORGEX, -25, 0), CELL), "..RR/...."],
  ["the world transform applies", emf(...RED, emr(EMR.MODIFYWORLDTRANSFORM, floats(1, 0, 0, 1, 50, 25), 4), CELL), "..../..R."],
  ["a pie turns counter-clockwise", emf(...RED, emr(EMR.PIE, -50, -75, 150, 125, 150, 25, 50, -75)), "..RR/...."],
  ["a clip region is in device pixels", emf(...RED, ...DOUBLE, region(5, 0, 0, 25, 50), ALL), "R.../R..."],
  ["clips intersect and exclude", emf(...RED, emr(EMR.INTERSECTCLIPRECT, 0, 0, 75, 50), region(4, 25, 0, 50, 25), ALL), "R.R./RRR."],
  ["restoring lifts the clip and brings back the brush", emf(...RED, emr(EMR.SAVEDC), emr(EMR.SELECTOBJECT, 0x80000004), region(5, 75, 0, 100, 25), ALL, emr(EMR.RESTOREDC, -1), CELL), "R..K/...."],
  ["a path draws nothing, and clips", emf(...RED, emr(EMR.BEGINPATH), ALL, CELL, emr(EMR.ENDPATH), emr(EMR.SELECTCLIPPATH, 5), ALL), ".RRR/RRRR"],
  ["broken records are passed over", emf(...RED, emr(EMR.RECTANGLE, 1), emr(EMR.POLYGON, 0, 0, 0, 0, 2 ** 30), CELL), "R.../...."],
  ["a bitmap's rows run upwards", emf(bitmap(0xcc0020, [0xff0000, 0xff00, 0xff, 0])), "BBKK/RRGG"],
  ["a part of a bitmap is stretched", emf(bitmap(0xcc0020, [0xff00, 0xff00, 0xff, 0], [0, 0, 2, 1])), "GGGG/GGGG"],
  ["a mask lets the ground through", emf(...RED, CELL, bitmap(0x8800c6, [-1, 0, -1, -1]), bitmap(0xee0086, [0, 0xff, 0, 0])), "R.../..BB"],
  ["EMF+ records stand in for the classic ones", emf(PLUS_HEADER, plus(PLUS.SetClipRect, 0, floats(50, 0, 50, 25)), PLUS_ALL, ...RED, ALL), "..BB/...."],
  ["EMF+ hands the canvas over on request", emf(PLUS_HEADER, PLUS_ALL, plus(PLUS.GetDC, 0), ...RED, CELL), "RBBB/BBBB"],
  ["an EMF+ gradient", emf(PLUS_HEADER, plus(PLUS.Object, 0x0103, 0xdbc01002, 4, 0, 0, floats(0, 0, 100, 50), 0xffff0000, 0xff00ff00, 0, 0), plus(PLUS.FillRects, 0, 3, 1, floats(0, 0, 100, 25))), "RRGG/...."],
  ["a compressed file", gzipSync(emf(...RED, CELL)), "R.../...."],
  ["a misnamed WMF, whose objects take the lowest free place", wmf(meta(META.SETWINDOWEXT, 20, 40), meta(META.CREATEPALETTE), meta(META.CREATEBRUSHINDIRECT, 0, 0xff, 0, 0), meta(META.DELETEOBJECT, 0), meta(META.CREATEBRUSHINDIRECT, 0, 0, 0xff, 0), meta(META.SELECTOBJECT, 0), meta(META.RECTANGLE, 10, 40, 0, 20)), "..BB/...."],
  ["a WMF that sets no window is as large as what it draws", wmf(meta(META.CREATEBRUSHINDIRECT, 0, 0xff, 0, 0), meta(META.SELECTOBJECT, 0), meta(META.RECTANGLE, 30, 30, 10, 10), meta(META.RECTANGLE, 50, 90, 30, 50)), "R.../..RR"],
])("%s", async (_, file, expected) => {
  expect(await sketch(file)).toBe(expected);
});

test("a patterned fill without a background only changes every other pixel", async () => {
  const whole = meta(META.RECTANGLE, 20, 40, 0, 0);
  const fill = (mode: number, object: number) => [meta(META.SETROP2, mode), meta(META.SELECTOBJECT, object), whole];
  const dither = [40, 0, 2, 0, 1, 0, 1, 1, ...Array(12).fill(0), 0, 0, -1, 0xff, 0x40, 0];
  const file = wmf(
    meta(META.SETWINDOWEXT, 20, 40),
    meta(META.CREATEBRUSHINDIRECT, 0, 0xff, 0, 0),
    meta(META.CREATEBRUSHINDIRECT, 0, 0x8080, 0x80, 0),
    meta(META.DIBCREATEPATTERNBRUSH, 5, 0, ...dither),
    ...[fill(13, 0), fill(7, 1), fill(9, 2), fill(7, 1)].flat(),
  );
  const { ctx } = nodeScratch(100, 50);
  ctx.drawImage((await play(file))!, 0, 0);
  expect([...ctx.getImageData(50, 25, 2, 1).data]).toEqual([128, 128, 128, 255, 255, 0, 0, 255]);
});

test.each<[string, Buffer, string]>([
  ["another media type", emf(), "image/png"],
  ["a header cut short", emf().subarray(0, 60), "image/x-emf"],
  [
    "bounds without an area",
    Buffer.concat([ints(0x9ac6cdd7), words(0, 50, 0, 10, 40, 96, 0, 0, 0), wmf()]),
    "image/x-wmf",
  ],
])("%s gives no picture", async (_, file, type) => {
  expect(await play(file, type)).toBeNull();
});
