/**
 * Builds small TrueType fonts with 1000 units for the em. Except for the space, each glyph is a box from the baseline
 * to 700.
 */

export interface FontDescription {
  readonly family: string;
  readonly subfamily?: string;
  /** The characters of the font. By default, these are "AV ". */
  readonly chars?: string;
  /** The width of all glyphs, 500 by default. A glyph's box has a margin of 50 on both sides. */
  readonly advance?: number;
  /** The kerning between the first two characters. */
  readonly kerning?: number;
  /** Makes the font variable. At a weight of 700, its glyphs are wider by this amount. */
  readonly boldGrowth?: number;
  /** Whether to add a character map in an old format. */
  readonly legacyCmap?: boolean;
  /** Additional tables. Null removes one. */
  readonly tables?: Readonly<Record<string, Buffer | null>>;
}

const shorts = (...values: number[]) => Buffer.from(values.flatMap((value) => [(value >> 8) & 255, value & 255]));
const longs = (...values: number[]) => shorts(...values.flatMap((value) => [value >>> 16, value]));
const join = (...parts: (Buffer | number)[]) =>
  Buffer.concat(parts.map((part) => (typeof part === "number" ? Buffer.alloc(part) : part)));

function nameTable(family: string, subfamily: string): Buffer {
  const utf16 = (text: string) => Buffer.from(text, "utf16le").swap16();
  const [first, second] = [utf16(family), utf16(subfamily)];
  const records = [shorts(3, 1, 0x409, 1, first.length, 0), shorts(3, 1, 0x409, 2, second.length, first.length)];
  return join(shorts(0, 2, 30), ...records, first, second);
}

function cmapTable(chars: string[], legacy: boolean): Buffer {
  const groups = chars
    .map((char, i) => ({ code: char.codePointAt(0) ?? 0, glyph: i + 1 }))
    .sort((a, b) => a.code - b.code);
  const body = longs(
    16 + 12 * groups.length,
    0,
    groups.length,
    ...groups.flatMap(({ code, glyph }) => [code, code, glyph]),
  );
  const unicode = join(shorts(12, 0), body);
  if (!legacy) return join(shorts(0, 1, 3, 10), longs(12), unicode);
  return join(shorts(0, 2, 1, 0), longs(20), shorts(3, 10), longs(32), shorts(6, 12, 0, 65, 1, 1), unicode);
}

function variationTables(glyphCount: number, growth: number): Record<string, Buffer> {
  const axis = join(Buffer.from("wght"), longs(100 << 16, 400 << 16, 700 << 16), shorts(0, 256));
  const regions = shorts(1, 1, 0, 0x4000, 0x4000);
  const deltas = shorts(glyphCount, 1, 1, 0, ...Array(glyphCount).fill(growth));
  return {
    fvar: join(shorts(1, 0, 16, 2, 1, 20, 0, 8), axis),
    HVAR: join(shorts(1, 0), longs(20, 0, 0, 0), shorts(1), longs(12), shorts(1), longs(22), regions, deltas),
  };
}

function fontTables(font: FontDescription): [string, Buffer][] {
  const { family, subfamily = "Regular", advance = 500, kerning, boldGrowth } = font;
  const chars = [...(font.chars ?? "AV ")];
  const width = advance - 100;
  const box = join(shorts(1, 50, 0, 50 + width, 700, 3, 0, 0x0101, 0x0101), shorts(50, 0, width, 0, 0, 700, 0, -700));
  const glyphs = ["", ...chars].map((char) => (char === " " ? join() : box));
  const selection = (subfamily.includes("Bold") ? 32 : 0) + (subfamily.includes("Italic") ? 1 : 0);
  const tables: Record<string, Buffer | null> = {
    "OS/2": join(62, shorts(selection, 0, 0, 800, -200, 0, 950, 250)),
    cmap: cmapTable(chars, font.legacyCmap ?? false),
    glyf: join(...glyphs),
    head: join(shorts(1), 10, longs(0x5f0f3cf5), shorts(0, 1000), 34),
    hhea: join(shorts(1, 0, 900, -300, 100), 24, shorts(glyphs.length)),
    hmtx: shorts(...glyphs.flatMap(() => [advance, 50])),
    kern: kerning ? shorts(0, 1, 0, 20, 1, 1, 6, 0, 0, 1, 2, kerning) : null,
    loca: shorts(0, ...glyphs.map((_, i) => join(...glyphs.slice(0, i + 1)).length / 2)),
    maxp: join(shorts(1, 0, glyphs.length), 26),
    name: nameTable(family, subfamily),
    post: join(shorts(3), 30),
    ...(boldGrowth ? variationTables(glyphs.length, boldGrowth) : {}),
    ...font.tables,
  };
  return Object.keys(tables)
    .sort()
    .flatMap((tag) => (tables[tag] ? [[tag, tables[tag]]] : []));
}

/** Browsers require tables to begin at a multiple of four. */
const padded = (table: Buffer) => join(table, -table.length & 3);

function writeFace(font: FontDescription, start: number): Buffer {
  const tables = fontTables(font);
  let offset = start + 12 + 16 * tables.length;
  const records = tables.map(([tag, data]) => {
    const record = join(Buffer.from(tag), longs(0, offset, data.length));
    offset += padded(data).length;
    return record;
  });
  return join(shorts(1, 0, tables.length, 0, 0, 0), ...records, ...tables.map(([, data]) => padded(data)));
}

/** Builds a font, or a collection if there are several descriptions. */
export function buildFont(first: FontDescription, ...others: FontDescription[]): Uint8Array {
  if (others.length === 0) return new Uint8Array(writeFace(first, 0));
  const fonts = [first, ...others];
  let file = join(Buffer.from("ttcf"), longs(0x10000, fonts.length), 4 * fonts.length);
  for (const [i, font] of fonts.entries()) {
    file.writeUInt32BE(file.length, 12 + 4 * i);
    file = join(file, writeFace(font, file.length));
  }
  return new Uint8Array(file);
}
