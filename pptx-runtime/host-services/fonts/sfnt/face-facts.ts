import { bufferView } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { FaceStyle } from "../font-key.ts";
import { readTableDirectory, tableBytes } from "./table-directory.ts";

/** Line metrics in font units. The descender is negative or zero. */
export interface VerticalMetrics {
  readonly ascender: number;
  readonly descender: number;
  readonly lineGap: number;
}

/** The data from a face's header tables. */
export interface FaceFacts {
  readonly tags: ReadonlySet<string>;
  readonly unitsPerEm: number;
  readonly style: FaceStyle;
  readonly hhea: VerticalMetrics;
  /** The two further sets of line metrics in the OS/2 table. */
  readonly typo?: VerticalMetrics;
  readonly win?: VerticalMetrics;
}

const REQUIRED_TABLES = ["cmap", "hmtx", "maxp"];
const OS2_LENGTH_WITH_METRICS = 78;

/**
 * Reads the data of a font with a single face. Returns undefined or throws a range error if it can't be used for
 * measuring.
 */
export function readFaceFacts(bytes: Uint8Array): FaceFacts | undefined {
  const font = bufferView(bytes);
  const records = new Map(readTableDirectory(font).map((record) => [record.tag, record]));
  const [head, hhea, os2] = ["head", "hhea", "OS/2"].map((tag) => {
    const record = records.get(tag);
    return record && tableBytes(font, record);
  });
  const unitsPerEm = head?.readUInt16BE(18);
  if (!head || !hhea || !unitsPerEm || !REQUIRED_TABLES.every((tag) => records.has(tag))) return undefined;
  const hasMetrics = os2 !== undefined && os2.length >= OS2_LENGTH_WITH_METRICS;
  return compact({
    tags: new Set(records.keys()),
    unitsPerEm,
    style: os2 ? styleBits(os2.readUInt16BE(62), 32, 1) : styleBits(head.readUInt16BE(44), 1, 2),
    hhea: verticalMetrics(hhea, 4),
    typo: hasMetrics ? verticalMetrics(os2, 68) : undefined,
    win: hasMetrics ? { ascender: os2.readUInt16BE(74), descender: -os2.readUInt16BE(76), lineGap: 0 } : undefined,
  });
}

function styleBits(bits: number, boldMask: number, italicMask: number): FaceStyle {
  return { bold: (bits & boldMask) !== 0, italic: (bits & italicMask) !== 0 };
}

function verticalMetrics(table: Buffer, at: number): VerticalMetrics {
  return { ascender: table.readInt16BE(at), descender: table.readInt16BE(at + 2), lineGap: table.readInt16BE(at + 4) };
}
