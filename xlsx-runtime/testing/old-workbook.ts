/** Creates workbooks in the old binary format, record by record. */
import { CFB } from "@e965/xlsx";
import { compressOvba } from "../book/index.ts";

export type Piece = number | readonly [bytes: 1 | 4 | 8, value: number] | string | Uint8Array;

/**
 * Creates a record. Numbers have two bytes unless a size is given. Texts are written in UTF-16, after a flag for that.
 */
export function record(type: number, ...pieces: readonly Piece[]): Buffer {
  const data = Buffer.concat(pieces.map(bytesOf));
  const header = Buffer.alloc(4);
  header.writeUInt16LE(type, 0);
  header.writeUInt16LE(data.length, 2);
  return Buffer.concat([header, data]);
}

function bytesOf(piece: Piece): Buffer {
  if (piece instanceof Uint8Array) return Buffer.from(piece);
  if (typeof piece === "string") return Buffer.concat([Buffer.from([1]), Buffer.from(piece, "utf16le")]);
  const [size, value] = typeof piece === "number" ? ([2, piece] as const) : piece;
  const bytes = Buffer.alloc(size);
  if (size === 8) bytes.writeDoubleLE(value);
  else bytes.writeUIntLE(value >>> 0, 0, size);
  return bytes;
}

export const text = (letters: string): Piece[] => [letters.length, letters];
export const shortText = (letters: string): Piece[] => [[1, letters.length], letters];

/** Creates a record of the drawing layer. An instance of -1 stands for a container of other records. */
export function art(type: number, instance: number, ...pieces: readonly Piece[]): Buffer {
  const data = Buffer.concat(pieces.map(bytesOf));
  return Buffer.concat([bytesOf(instance < 0 ? 0x0f : instance << 4), bytesOf(type), bytesOf([4, data.length]), data]);
}

/** The streams of a VBA project with one module, which belongs to the sheet with this code name. */
export function macros(codeName: string): Record<string, Uint8Array> {
  const entry = (type: number, data = Buffer.alloc(0)) =>
    Buffer.concat([bytesOf(type), bytesOf([4, data.length]), data]);
  const list = [entry(0x19, Buffer.from(codeName)), entry(0x31, Buffer.alloc(4)), entry(0x22), entry(0x2b)];
  return {
    "/_VBA_PROJECT_CUR/PROJECT": Buffer.from(`Document=${codeName}/&H00000000\r\n`),
    "/_VBA_PROJECT_CUR/VBA/dir": compressOvba(Buffer.concat(list)),
    [`/_VBA_PROJECT_CUR/VBA/${codeName}`]: compressOvba(Buffer.from("Sub A()\r\nEnd Sub\r\n")),
  };
}

/** Creates a font. Its size is in points, and its colour a number of the palette. */
export function font(name: string, size = 10, { color = 0x7fff, bold = false, italic = false } = {}): Buffer {
  const underline = [1, 0] as const;
  return record(
    0x31,
    size * 20,
    italic ? 2 : 0,
    color,
    bold ? 700 : 400,
    0,
    underline,
    underline,
    [1, 134],
    [1, 0],
    ...shortText(name),
  );
}

const PLAIN_FORMAT = [0, 0, 1, [1, 0x20], [1, 0], [1, 0], [1, 0], [4, 0], [4, 0], 0x20c0] as const;

interface OldSheet {
  readonly name: string;
  readonly records: readonly Buffer[];
}

/** Creates a workbook. `globals` follow after five fonts (whose numbers leave out 4) and sixteen default formats. */
export function oldWorkbook(
  sheets: readonly OldSheet[],
  globals: readonly Buffer[] = [],
  streams: Readonly<Record<string, Uint8Array>> = {},
): Buffer {
  const begin = (kind: number) => record(0x809, 0x600, kind, 0x1faa, 0x7cd, [4, 0], [4, 0x600]);
  const before = [
    begin(0x05),
    record(0x42, 1200),
    ...Array.from({ length: 4 }, () => font("宋体", 12)),
    ...Array.from({ length: 16 }, () => record(0xe0, ...PLAIN_FORMAT)),
    ...globals,
  ];
  const entry = (start: number, name: string) => record(0x85, [4, start], 0, ...shortText(name));
  const end = record(0x0a);
  const sizeOf = (records: readonly Buffer[]) => records.reduce((sum, { length }) => sum + length, 0);
  let start = sizeOf(before) + sizeOf(sheets.map(({ name }) => entry(0, name))) + end.length;
  const entries: Buffer[] = [];
  const contents = sheets.map(({ name, records }) => {
    entries.push(entry(start, name));
    const content = Buffer.concat([begin(0x10), ...records, end]);
    start += content.length;
    return content;
  });
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, "/Workbook", Buffer.concat([...before, ...entries, end, ...contents]));
  for (const [path, content] of Object.entries(streams)) CFB.utils.cfb_add(file, path, Buffer.from(content));
  return Buffer.from(CFB.write(file, { type: "buffer" }));
}
