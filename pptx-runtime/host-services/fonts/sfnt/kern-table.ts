import { bufferView } from "../../../../ooxml/index.ts";
import { readTableDirectory, tableBytes } from "./table-directory.ts";

/** The kerning between two glyphs, in font units. */
export type PairKerning = (left: number, right: number) => number;

const PAIR_BYTES = 6;
const SEARCH_HEADER_BYTES = 8;

/**
 * The versions of the table's header: the position of the first subtable's coverage, its value for plain horizontal
 * pairs, and the position of the pairs.
 */
const HEADER_LAYOUTS = [
  { version: 0, coverageAt: 8, horizontalPairs: 0x0001, bodyAt: 10 },
  { version: 1, coverageAt: 12, horizontalPairs: 0x0000, bodyAt: 16 },
];

/** Reads the `kern` table, which is the only kerning in many older fonts. */
export function readKernTable(bytes: Uint8Array): PairKerning | undefined {
  const font = bufferView(bytes);
  const record = readTableDirectory(font).find(({ tag }) => tag === "kern");
  if (!record) return undefined;
  const table = tableBytes(font, record);
  const layout = HEADER_LAYOUTS.find(({ version }) => version === table.readUInt16BE(0));
  if (!layout || table.readUInt16BE(layout.coverageAt) !== layout.horizontalPairs) return undefined;
  const pairs = new Map<number, number>();
  for (let i = 0, count = table.readUInt16BE(layout.bodyAt); i < count; i++) {
    const at = layout.bodyAt + SEARCH_HEADER_BYTES + PAIR_BYTES * i;
    pairs.set(table.readUInt32BE(at), table.readInt16BE(at + 4));
  }
  return (left, right) => pairs.get(left * 0x10000 + right) ?? 0;
}
