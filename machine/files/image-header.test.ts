import { expect, test } from "vitest";
import { imageType, readImageHeader } from "../index.ts";

/** The beginnings of images of 300 by 7 pixels. */
test.each([
  ["png", "89504e470d0a1a0a 0000000d 49484452 0000012c 00000007"],
  ["jpeg", "ffd8 ffe1 0006 ffc00000 ffc4 0002 ffff c2 0011 08 0007 012c"],
  ["jpeg", `ffd8 ffe1 001e 4578696600004d4d002a00000008000101120003000000010006 0000 ffc0 0011 08 012c 0007`],
  ["gif", "474946383961 2c01 0700"],
  ["bmp", "424d aa010000 00000000 92000000 28000000 2c010000 f9ffffff"],
  ["bmp", "424d 38010000 00000000 20000000 0c000000 2c01 0700"],
  ["webp", "52494646 56000000 57454250 56503820 4a000000 f00300 9d012a 2c41 0700"],
  ["webp", "52494646 22000000 57454250 5650384c 15000000 2f 2b810100"],
  ["webp", "52494646 7a000000 57454250 56503858 0a000000 10000000 2b0100 060000"],
  ["tiff", "49492a00 08000000 0200 0001 0300 01000000 2c01ffff 0101 0400 01000000 07000000"],
  ["tiff", "4d4d002a 00000008 0002 0100 0003 00000001 012c0000 0101 0004 00000001 00000007"],
])("the size of a %s is read, unless it is cut short", (type, hex) => {
  const bytes = Buffer.from(hex.replaceAll(" ", ""), "hex");
  expect(readImageHeader(bytes)).toEqual({ type, width: 300, height: 7 });
  const cut = bytes.subarray(0, -1);
  expect([imageType(cut), readImageHeader(cut)]).toEqual([type, undefined]);
});

test("other formats have no type", () => {
  expect(imageType(Buffer.from("<svg/>"))).toBeUndefined();
});
