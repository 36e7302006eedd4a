import { expect, test } from "vitest";
import { buildDeck } from "../../testing/index.ts";
import { openPptx } from "../index.ts";

const TRUE_TYPE = Uint8Array.of(0, 1, 0, 0, 7, 7);
const OPEN_TYPE = new TextEncoder().encode("OTTO font");

function eot(font: Uint8Array, { flags = 0, size = font.length, end = 80 + font.length, magic = 0x504c } = {}) {
  const bytes = new Uint8Array(80 + font.length);
  const header = new DataView(bytes.buffer);
  header.setUint32(0, end, true);
  header.setUint32(4, size, true);
  header.setUint32(12, flags, true);
  header.setUint16(34, magic, true);
  bytes.set(font, 80);
  return bytes;
}

/**
 * Opens a deck with embedded fonts. Each entry has a family and its slots. The relationship "fN" refers to the Nth
 * font.
 */
function openWithFonts(entries: [family: string, slots: string][], fonts: Uint8Array[]) {
  const list = entries.map(
    ([family, slots]) => `<p:embeddedFont><p:font typeface="${family}"/>${slots}</p:embeddedFont>`,
  );
  const rels = fonts.map((_, i) => ({ id: `f${i}`, type: "font", target: `fonts/${i}.fntdata` }));
  return openPptx(
    buildDeck({
      presentation: { after: `<p:embeddedFontLst>${list.join("")}</p:embeddedFontLst>`, rels },
      parts: Object.fromEntries(fonts.map((font, i) => [`ppt/fonts/${i}.fntdata`, font])),
    }),
  );
}

test.each([
  ["a plain font", TRUE_TYPE, TRUE_TYPE],
  ["a wrapped font", eot(OPEN_TYPE), OPEN_TYPE],
  ["compressed data", eot(OPEN_TYPE, { flags: 4 }), undefined],
  ["obfuscated data", eot(OPEN_TYPE, { flags: 0x10000000 }), undefined],
  ["another magic number", eot(OPEN_TYPE, { magic: 1 }), undefined],
  ["a header cut short", eot(OPEN_TYPE).subarray(0, 35), undefined],
  ["an end beyond the part", eot(OPEN_TYPE, { end: 90, size: 10 }), undefined],
  ["no data", eot(OPEN_TYPE, { size: 0 }), undefined],
  ["more data than the part has", eot(OPEN_TYPE, { size: 98 }), undefined],
  ["data that is no font", eot(Uint8Array.of(1, 2, 3, 4)), undefined],
])("%s", async (_, part, expected) => {
  const opened = await openWithFonts([["A", '<p:regular r:id="f0"/>']], [part]);
  expect(opened.embeddedFonts.map((face) => [...face.data])).toEqual(expected ? [[...expected]] : []);
  expect(opened.embeddedFontsSkipped).toEqual(expected ? [] : ["A"]);
});

test("faces come in slot order under the name that runs use; an entry without any is reported once", async () => {
  const opened = await openWithFonts(
    [
      ["Salt &amp; Pepper", '<p:boldItalic r:id="f0"/><p:bold r:id="f1"/><p:regular r:id="f0"/>'],
      ["", '<p:regular r:id="f0"/>'],
      ["Lost", '<p:regular r:id="missing"/>'],
      ["Lost", ""],
    ],
    [TRUE_TYPE, eot(TRUE_TYPE, { flags: 4 })],
  );
  expect(opened.embeddedFonts).toMatchObject([
    { family: "Salt & Pepper", bold: false, italic: false },
    { family: "Salt & Pepper", bold: true, italic: true },
  ]);
  expect(opened.embeddedFontsSkipped).toEqual(["Lost"]);
});
