import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { createCanvas } from "@napi-rs/canvas";
import { encode } from "fast-png";
import { expect, onTestFinished, test } from "vitest";
import { picturePdf } from "./picture-pdf.ts";

const [WIDTH, HEIGHT] = [135, 90];
const hasReader = !spawnSync("pdfimages", ["-v"]).error;

/** A picture with smooth and noisy parts, so that its encoder uses several filters. */
function canvasPicture() {
  const canvas = createCanvas(WIDTH, HEIGHT);
  const pixels = canvas.getContext("2d").createImageData(WIDTH, HEIGHT);
  pixels.data.set(
    randomBytes(pixels.data.length).map((noise, at) => [at / 200, at % 540, noise >> 4, 255][at % 4] ?? 0),
  );
  canvas.getContext("2d").putImageData(pixels, 0, 0);
  return { png: canvas.toBuffer("image/png"), rgb: Buffer.from(pixels.data.filter((_, at) => at % 4 < 3)) };
}

function fileOf(pngs: readonly Uint8Array[], ratio: number): Promise<Buffer> {
  const pages = pngs.map((png) => async () => png);
  return buffer(picturePdf(pages, ratio));
}

test.skipIf(!hasReader)("another program reads the pixels of all pages in order, and reports no errors", async () => {
  const plain = randomBytes(WIDTH * HEIGHT * 3);
  const pictures = [
    ...Array.from({ length: 4 }, canvasPicture),
    { png: encode({ width: WIDTH, height: HEIGHT, channels: 3, data: plain }), rgb: plain },
  ];
  const pdf = await fileOf(
    pictures.map(({ png }) => png),
    WIDTH / HEIGHT,
  );
  const folder = mkdtempSync(join(tmpdir(), "quorvel-pdf-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "deck.pdf"), pdf);
  expect(String(spawnSync("pdfimages", ["deck.pdf", "page"], { cwd: folder }).stderr)).toBe("");
  for (const [index, { rgb }] of pictures.entries()) {
    expect(
      readFileSync(join(folder, `page-00${index}.ppm`))
        .subarray(-rgb.length)
        .equals(rgb),
    ).toBe(true);
  }
});

test.each([
  ["no pages", [], 1, "PRINT_JOB_INVALID"],
  ["a ribbon of a slide", [canvasPicture().png], 10.1, "PRINT_JOB_INVALID"],
  ["a JPEG", [createCanvas(2, 2).toBuffer("image/jpeg")], 1, "PRINT_PAGE_NOT_PNG"],
  ["a picture that is cut short", [canvasPicture().png.subarray(0, 200)], 1, "unexpected end"],
])("%s is refused", async (_, pngs, ratio, message) => {
  await expect(fileOf(pngs, ratio)).rejects.toThrow(message);
});
