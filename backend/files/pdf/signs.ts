/** Finds the signs that symbol fonts display for the text of a PDF: the digit 4 in ZapfDingbats is a tick. */
import type { PDFPageProxy } from "pdfjs-dist";
import type { TextContent } from "pdfjs-dist/types/src/display/api.js";
import { asShown, SYMBOL_AREA_START, signsOf } from "../../../ooxml/symbols/portable.ts";
import { getOrCreate, groupBy } from "../../../shared/index.ts";
import type { Glyph, Letter, SignReader } from "./letters.ts";
import { openSymbolSign } from "./open-symbol.ts";

/** Replaces a sign whose meaning is unknown. */
const UNKNOWN = "\ufffd";
/** LibreOffice replaces all missing symbol fonts by this one. The codes stay those of the missing font. */
const OPEN_SYMBOL = /^(?:open|star)symbol/i;
/** Matches the code of a symbol font. */
const CODE = /^[\uf000-\uf0ff]$/;
/** Some programs number the fonts instead of naming them. */
const UNNAMED = /^$|\d/;
/** The signs that office documents usually have. In fonts without names, these codes are assumed to mean them. */
const USUAL: readonly (readonly [family: string, codes: string])[] = [
  ["Symbol", "·°±³´¹»"],
  ["Wingdings", "ûüýþo¨§nlqvØàßJL"],
  ["Wingdings 2", "OPRT£"],
];
/** The encodings that the PDF reader assumes for a font if the PDF has no text for its codes. */
const ASSUMED = ["macintosh", "windows-1252"].map((encoding) => new TextDecoder(encoding));
/** Matches the private codes that the PDF reader has for some signs of the font Symbol, such as its large brackets. */
const NAMED = /[\uf6d9-\uf6db\uf8e5-\uf8fe]/;

export function signReader({ commonObjs }: PDFPageProxy): SignReader {
  const readers = new Map<string, (glyph: Glyph) => string>();
  const readerOf = (font: string): ((glyph: Glyph) => string) => {
    const family = commonObjs.has(font) ? String(commonObjs.get(font).name).replace(/^[A-Z]{6}\+/, "") : "";
    const outlineOf = ({ fontChar }: Glyph): Iterable<number> => {
      const id = `${font}_path_${fontChar}`;
      return commonObjs.has(id) ? (commonObjs.get(id)?.path ?? []) : [];
    };
    if (OPEN_SYMBOL.test(family)) return (glyph) => openSymbolSign(outlineOf(glyph)) ?? unlessLetter(glyph.unicode);
    const signs = signsOf(family);
    if (signs) return (glyph) => signIn(signs, glyph);
    const readCode = UNNAMED.test(family) ? usualSign : () => UNKNOWN;
    return ({ unicode }) => (CODE.test(unicode) ? readCode(unicode) : unicode);
  };
  return (font, glyph) => {
    const shown = getOrCreate(readers, font, () => readerOf(font))(glyph);
    return shown === glyph.unicode ? undefined : { font, written: glyph.unicode, shown };
  };
}

function signIn(signs: ReadonlyMap<number, string>, { unicode, originalCharCode }: Glyph): string {
  const byte = Uint8Array.of(originalCharCode);
  const isAssumed = byte[0] === originalCharCode && ASSUMED.some((encoding) => encoding.decode(byte) === unicode);
  if (isAssumed || NAMED.test(unicode)) return signs.get(originalCharCode) ?? unlessLetter(unicode);
  // Some programs write the sign itself.
  const own = [...signs.values()];
  if (own.includes(unicode) || own.includes(unicode.normalize("NFKC"))) return unicode;
  return signs.get(unicode.charCodeAt(0) % SYMBOL_AREA_START) ?? unlessLetter(unicode);
}

function usualSign(written: string): string {
  const letter = String.fromCharCode(written.charCodeAt(0) - SYMBOL_AREA_START);
  const [family] = USUAL.find(([, codes]) => codes.includes(letter)) ?? [];
  return family ? asShown(letter, family) : UNKNOWN;
}

/** The text of a sign that isn't known. Letters, digits and codes say nothing about it. */
function unlessLetter(text: string): string {
  return /[\p{L}\p{N}\p{Co}]/u.test(text) ? UNKNOWN : text;
}

/** Replaces the text of signs by what people see. */
export function withSigns(content: TextContent, letters: readonly Letter[]): TextContent {
  const keyOf = (font: string, written: string) => `${font} ${written.normalize("NFKC")}`;
  const signs = groupBy(
    letters.flatMap(({ sign, start }) => (sign ? [{ ...sign, start }] : [])),
    ({ font, written }) => keyOf(font, written),
  );
  if (signs.size === 0) return content;
  const items = content.items.map((item) => {
    if (!("str" in item)) return item;
    const characters = [...item.str];
    const [a, b, , , x, y] = item.transform;
    const step = item.width / characters.length / Math.hypot(a, b);
    const shown = characters.map((character, at) => {
      // If a font replaces several others, the same code can have several signs.
      const distance = ({ start }: Pick<Letter, "start">) =>
        Math.hypot(start[0] - x - a * step * at, start[1] - y - b * step * at);
      const [first, ...others] = signs.get(keyOf(item.fontName, character)) ?? [];
      if (!first) return character;
      return others.reduce((nearest, sign) => (distance(sign) < distance(nearest) ? sign : nearest), first).shown;
    });
    return { ...item, str: shown.join("") };
  });
  return { ...content, items };
}
