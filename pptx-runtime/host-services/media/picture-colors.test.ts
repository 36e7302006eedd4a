import { createCanvas } from "@napi-rs/canvas";
import { encode } from "fast-png";
import { expect, test } from "vitest";
import { hexToRgb } from "../../../ooxml/drawing/portable.ts";
import { pictureColors } from "./picture-colors.ts";

const SIZE = { width: 64, height: 36 };

/** A picture that is red on the left and blue on the right. */
function jpeg(): Buffer {
  const canvas = createCanvas(SIZE.width, SIZE.height);
  const context = canvas.getContext("2d");
  for (const [at, color] of ["#C00000", "#0000C0"].entries()) {
    context.fillStyle = color;
    context.fillRect((at * SIZE.width) / 2, 0, SIZE.width / 2, SIZE.height);
  }
  return canvas.toBuffer("image/jpeg", 95);
}

/** The same picture with a transparent lower half. */
function png(): Uint8Array {
  const { width, height } = SIZE;
  const pixels = Array.from({ length: width * height }, (_, at) => {
    const isLeft = at % width < width / 2;
    return [isLeft ? 192 : 0, 0, isLeft ? 0 : 192, at < (width * height) / 2 ? 255 : 0];
  });
  return encode({ ...SIZE, channels: 4, data: Uint8Array.from(pixels.flat()) });
}

test.each([
  ["jpeg", jpeg(), ["#C00000", "#0000C0", "#C00000", "#0000C0"]],
  ["png", png(), ["#C00000", "#0000C0", "", ""]],
])("a %s tells what colours it has where", (type, bytes, corners) => {
  const cells = pictureColors(`data:image/${type};base64,${Buffer.from(bytes).toString("base64")}`) ?? [];
  const [top = [], bottom = []] = [cells[0], cells.at(-1)];
  const found = [top[0], top.at(-1), bottom[0], bottom.at(-1)].map((color = "") => color);
  expect(found.map((color) => color === "")).toEqual(corners.map((color) => color === ""));
  const channels = (colors: string[]) => colors.filter(Boolean).flatMap(hexToRgb);
  const distances = channels(found).map((channel, at) => Math.abs(channel - (channels(corners)[at] ?? 0)));
  expect(Math.max(...distances)).toBeLessThan(12);
});

test.each(["data:image/png;base64,AAAA", "data:image/jpeg;base64,/9j/", "data:image/x-emf;base64,AAAA"])(
  "%s can't be read, and has none",
  (url) => expect(pictureColors(url)).toBeUndefined(),
);
