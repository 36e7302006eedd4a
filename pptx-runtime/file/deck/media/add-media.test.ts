import { crc32, inflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { defaultContentType } from "../../../../ooxml/index.ts";
import { comparePackages, editDeck, NO_DIFFERENCE, shapeXml, slideAt, TINY_PNG } from "../../../testing/index.ts";
import { addMedia } from "../../index.ts";
import { targetsOf } from "../deck.fixture.ts";

const clip = { bytes: Uint8Array.of(1, 2, 3), offset: { x: 1, y: 2, cx: 30, cy: 40 } };

function pngChunks(png: Buffer): Map<string, Buffer> {
  const chunks = new Map<string, Buffer>();
  for (let at = 8; at < png.length; ) {
    const end = at + 8 + png.readUInt32BE(at);
    expect(png.readUInt32BE(end)).toBe(crc32(png.subarray(at + 4, end)));
    chunks.set(png.toString("ascii", at + 4, at + 8), png.subarray(at + 8, end));
    at = end + 4;
  }
  return chunks;
}

test.each([
  ["video", "MP4", "Video 8", [38, 38, 44]],
  ["audio", "mp3", "Audio 8", [240, 240, 244]],
] as const)("a %s clip becomes a picture with a plain poster", async (kind, ext, name, color) => {
  const deck = { slides: [shapeXml({ id: 7 })], parts: { "ppt/media/image2.png": TINY_PNG } };
  const { result, reopened } = await editDeck(deck, (opened) => addMedia(opened, 0, { ...clip, kind, ext }));
  const file = `media/media3.${ext.toLowerCase()}`;
  expect(result?.slide.elements[1]?.id).toBe(result?.elementId);
  expect(result?.mediaPath).toBe(`ppt/${file}`);
  expect(slideAt(reopened).elements[1]).toMatchObject({ name, media: { kind, target: `ppt/${file}` } });
  expect(targetsOf(reopened, slideAt(reopened).path).slice(1)).toEqual([
    "../media/image4.png",
    `../${file}`,
    `../${file}`,
  ]);

  const chunks = pngChunks(Buffer.from(reopened.archive.readBytes("ppt/media/image4.png") ?? []));
  expect([...(chunks.get("IHDR") ?? [])]).toEqual([0, 0, 0, 16, 0, 0, 0, 9, 8, 2, 0, 0, 0]);
  expect([...inflateSync(chunks.get("IDAT") ?? "")]).toEqual(
    Array(9)
      .fill([0, Array(16).fill(color)])
      .flat(3),
  );
});

test("a poster gets the media type of its content", async () => {
  const poster = { bytes: TINY_PNG, ext: "GIF" };
  const { reopened } = await editDeck({}, (opened) =>
    addMedia(opened, 0, { ...clip, kind: "video", ext: "mov", poster }),
  );
  expect(defaultContentType(reopened.archive, "gif")).toBe("image/gif");
});

test("an unknown format writes nothing", async () => {
  const { result, original, saved } = await editDeck({}, (o) => addMedia(o, 0, { ...clip, kind: "video", ext: "mkv" }));
  expect(result).toBeNull();
  expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
});
