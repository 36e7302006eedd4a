import { decode } from "fast-png";
import { expect, test } from "vitest";
import { openPptx } from "../../file/index.ts";
import { buildDeck, TINY_PNG } from "../../testing/index.ts";
import { createMediaResolver } from "./media-resolver.ts";

async function serve(name: string, content: Uint8Array | string) {
  const path = `ppt/media/${name}`;
  const url = createMediaResolver(
    await openPptx(buildDeck({ parts: { [path]: content } })),
    "ppt/slides/slide1.xml",
  )(path);
  const [, mime, base64 = ""] = /^data:(.*);base64,(.*)$/.exec(url ?? "") ?? [];
  return { mime, bytes: Buffer.from(base64, "base64") };
}

const hex = (text: string) => Buffer.from(text.replaceAll(" ", ""), "hex");

test.each([
  ["image1.jpeg", TINY_PNG, "image/png"],
  ["image1.bin", Buffer.from("RIFF....WEBP"), "image/webp"],
  ["image1.png", hex(`01000000 ${"00".repeat(36)} 20454d46`), "image/x-emf"],
  ["image1.WMF", hex("0100 0900"), "image/x-wmf"],
  ["image1.svg", Buffer.from("<svg/>"), "image/svg+xml"],
  ["image1.constructor", hex("00"), "image/png"],
])("%s is served as stored, typed by its bytes and else by its name", async (name, bytes, mime) => {
  expect(await serve(name, bytes)).toEqual({ mime, bytes: Buffer.from(bytes) });
});

test.each([
  ["4d4d002a 00000008 0001 0112 0003 00000001", "0006", "0001"],
  ["49492a00 08000000 0100 1201 0300 01000000", "0800", "0100"],
  ["4d4d002a 00000008 0001 0112 0003 00000001", "0000", "0000"],
  ["4d4d002a 000000ff 0001 0112 0003 00000001", "0006", "0006"],
])("a JPEG with the EXIF data %s %s is served with the orientation %s", async (tiff, stored, served) => {
  const jpeg = (value: string) => hex(`ffd8 ffe0 0004 0000 ffe1 001e 457869660000 ${tiff} ${value} 0000 ffd9`);
  expect((await serve("a.jpeg", jpeg(stored))).bytes).toEqual(jpeg(served));
});

/** An uncompressed big-endian TIFF with pages of a single row. `end` is the pointer in the last directory. */
function tiff(pages: { photometric: number; pixels: number[][] }[], end = 0): Buffer {
  const file = Buffer.alloc(8 + 200 * pages.length, hex("4d4d002a 00000008")).fill(0, 8);
  for (const [i, { photometric, pixels }] of pages.entries()) {
    const at = 8 + 200 * i;
    const tags = { 256: pixels.length, 257: 1, 258: 8, 262: photometric, 273: at + 100, 277: pixels[0]!.length };
    let cursor = file.writeUInt16BE(6, at);
    for (const [tag, value] of Object.entries(tags)) {
      file.writeUInt16BE(Number(tag), cursor);
      file.set(hex("0003 00000001"), cursor + 2);
      cursor = file.writeUInt16BE(value, cursor + 8) + 2;
    }
    file.writeUInt32BE(i + 1 < pages.length ? at + 200 : end, cursor);
    file.set(pixels.flat(), at + 100);
  }
  return file;
}

test("a TIFF is served as a PNG of its largest page, inks converted", async () => {
  const thumbnail = { photometric: 1, pixels: [[9]] };
  const full = {
    photometric: 5,
    pixels: [
      [255, 0, 0, 0],
      [0, 0, 0, 255],
    ],
  };
  const { mime, bytes } = await serve("a.tif", tiff([thumbnail, full]));
  expect([mime, [...decode(bytes).data]]).toEqual(["image/png", [0, 255, 255, 255, 0, 0, 0, 255]]);
  expect([...decode((await serve("a.tif", tiff([thumbnail]))).bytes).data]).toEqual([9, 9, 9, 255]);
});

test("a TIFF that keeps each colour in a plane of its own is not scrambled", async () => {
  const entries = [
    "0100 0003 00000001 00020000", // two pixels wide
    "0101 0003 00000001 00010000",
    "0102 0003 00000003 0000006e",
    "0106 0003 00000001 00020000",
    "0111 0003 00000003 00000074", // three strips
    "0115 0003 00000001 00030000",
    "0117 0003 00000003 0000007a",
    "011c 0003 00000001 00020000", // in separate planes
  ];
  const values = "0008 0008 0008 0080 0082 0084 0002 0002 0002";
  const { bytes } = await serve(
    "a.tif",
    hex(`4d4d002a 00000008 0008 ${entries.join("")} 00000000 ${values} 0104 0205 0306`),
  );
  expect([...decode(bytes).data]).toEqual([1, 2, 3, 255, 4, 5, 6, 255]);
});

test.each([
  ["cut short", hex("4d4d002a 0000")],
  [
    "that claims 16384 pixels each way and holds one",
    tiff([{ photometric: 1, pixels: [[9]] }])
      .fill(hex("4000"), 18, 20)
      .fill(hex("4000"), 30, 32),
  ],
  ["with its directories in a circle", tiff([{ photometric: 1, pixels: [[9]] }], 8)],
])("a TIFF %s gives no picture", async (_, bytes) => {
  expect((await serve("a.tif", bytes)).mime).toBeUndefined();
});

test("a themed SVG takes the colours of the slide's theme", async () => {
  const svg = (fill: string, stroke: string) =>
    `<style>.MsftOfcThm_Accent1_Fill_v2 {${fill};fill-rule:evenodd;stroke:red} ` +
    `.MsftOfcThm_Text2_Stroke{${stroke}} .MsftOfcThm_Other_Fill{fill:red}</style>`;
  const { bytes } = await serve("a.svg", svg("fill : #111", "stroke:#222"));
  expect(bytes.toString()).toBe(svg("fill:#4472C4", "stroke:#44546A"));
});

test("a themed rule that is never closed reaches no further than the next rule", async () => {
  const svg = (fill: string) => `.MsftOfcThm_Text2_Fill{fill:red .MsftOfcThm_Accent1_Fill{fill:${fill}}`;
  expect((await serve("a.svg", svg("red"))).bytes.toString()).toBe(svg("#4472C4"));
});
