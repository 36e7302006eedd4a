import { expect, test } from "vitest";
import { checkedPng, pngFileName } from "./png-images.ts";

function header(width: number, height: number, chunk = "IHDR"): Buffer {
  const bytes = Buffer.concat([Buffer.from("89504e470d0a1a0a0000000d", "hex"), Buffer.from(chunk), Buffer.alloc(8)]);
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
}

test.each([
  ["the largest", header(4096, 8192), [4096, 8192], true],
  ["too many pixels", header(4096, 8193), [4096, 8193], false],
  ["too wide", header(4097, 1), [4097, 1], false],
  ["too high", header(1, 16_385), [1, 16_385], false],
  ["a header that lies", header(2, 3), [3, 2], false],
  ["another first chunk", header(2, 3, "IDAT"), [2, 3], false],
  ["cut short", header(2, 3).subarray(0, 23), [2, 3], false],
] as const)("a page's picture: %s", async (_, bytes, [width, height], passes) => {
  const decoder = { imageSize: async () => ({ width, height }) };
  const checked = await checkedPng(decoder, `data:image/png;base64,${bytes.toString("base64")}`);
  expect(checked).toEqual(passes ? bytes : undefined);
});

test("the suggested name of a picture can't contain a folder", () => {
  expect([undefined, "..\\..\\图", "/etc/a.PNG"].map(pngFileName)).toEqual(["分享图片.png", "图.png", "a.PNG"]);
});
