/** Reads the records of a workbook. Each has a type and a length, and can continue in further records. */
import { ByteReader } from "../../../../shared/index.ts";

/** The types of the records that are read here. */
export const BIFF = {
  formula: 0x0006,
  eof: 0x000a,
  iterationCount: 0x000c,
  calculationMode: 0x000d,
  fullPrecision: 0x000e,
  iterationDelta: 0x0010,
  iterates: 0x0011,
  protect: 0x0012,
  password: 0x0013,
  header: 0x0014,
  footer: 0x0015,
  externSheet: 0x0017,
  name: 0x0018,
  verticalPageBreaks: 0x001a,
  horizontalPageBreaks: 0x001b,
  note: 0x001c,
  leftMargin: 0x0026,
  rightMargin: 0x0027,
  topMargin: 0x0028,
  bottomMargin: 0x0029,
  printHeadings: 0x002a,
  printGridLines: 0x002b,
  font: 0x0031,
  continue: 0x003c,
  window1: 0x003d,
  pane: 0x0041,
  defaultColumnWidth: 0x0055,
  object: 0x005d,
  protectObjects: 0x0063,
  columnInfo: 0x007d,
  sheetSettings: 0x0081,
  horizontalCenter: 0x0083,
  verticalCenter: 0x0084,
  sheet: 0x0085,
  palette: 0x0092,
  standardWidth: 0x0099,
  autoFilterInfo: 0x009d,
  autoFilter: 0x009e,
  zoom: 0x00a0,
  setup: 0x00a1,
  numbers: 0x00bd,
  blanks: 0x00be,
  richLabel: 0x00d6,
  protectScenarios: 0x00dd,
  format: 0x00e0,
  drawingGroup: 0x00eb,
  drawing: 0x00ec,
  sharedStrings: 0x00fc,
  sharedLabel: 0x00fd,
  supportingBook: 0x01ae,
  conditionalFormat: 0x01b0,
  conditionalRule: 0x01b1,
  text: 0x01b6,
  validation: 0x01be,
  codeName: 0x01ba,
  calculatedBy: 0x01c1,
  blank: 0x0201,
  number: 0x0203,
  label: 0x0204,
  booleanOrError: 0x0205,
  row: 0x0208,
  defaultRowHeight: 0x0225,
  window2: 0x023e,
  smallNumber: 0x027e,
  numberFormat: 0x041e,
  begin: 0x0809,
  sheetExtension: 0x0862,
  featureHeader: 0x0867,
  newerConditionalFormat: 0x0879,
  newerConditionalRule: 0x087a,
  formatExtension: 0x087d,
  theme: 0x0896,
  headerFooter: 0x089c,
} as const;

export interface BiffRecord {
  readonly type: number;
  readonly at: number;
  readonly data: Uint8Array;
  /** The continuation records. Texts that continue in them begin with a new flag. */
  readonly more: readonly Uint8Array[];
}

/** An empty list, which is shared by the millions of records without continuation. */
const NOTHING_MORE: readonly Uint8Array[] = [];

/** The records from an offset to the end of their part of the stream, without nested parts. */
export function* recordsFrom(stream: Uint8Array, start: number): Generator<BiffRecord> {
  const view = new DataView(stream.buffer, stream.byteOffset, stream.length);
  const lengthAt = (at: number) => (at + 4 <= stream.length ? view.getUint16(at + 2, true) : 0);
  let depth = 0;
  for (let at = start; at + 4 <= stream.length; ) {
    const type = view.getUint16(at, true);
    const end = at + 4 + lengthAt(at);
    const data = stream.subarray(at + 4, end);
    let more = NOTHING_MORE;
    let next = end;
    while (next + 4 <= stream.length && view.getUint16(next, true) === BIFF.continue) {
      const after = next + 4 + lengthAt(next);
      more = [...more, stream.subarray(next + 4, after)];
      next = after;
    }
    if (type === BIFF.begin) depth++;
    if (depth === 1 || type === BIFF.begin) yield { type, at, data, more };
    if (type === BIFF.eof && --depth <= 0) return;
    at = next;
  }
}

const utf16 = new TextDecoder("utf-16le");
const latin1 = (bytes: Uint8Array) => {
  let text = "";
  for (const byte of bytes) text += String.fromCharCode(byte);
  return text;
};

/** Reads the fields of a record. Throws a range error beyond its end. */
export class Fields extends ByteReader {
  /** Letters with one or two bytes, after a flag that says which. */
  letters(count: number): string {
    const isWide = (this.u8() & 1) !== 0;
    return isWide ? utf16.decode(this.take(count * 2)) : latin1(this.take(count));
  }

  /** A text that begins with its length. */
  text(): string {
    return this.letters(this.u16());
  }

  shortText(): string {
    return this.letters(this.u8());
  }
}

export function joinedBytes(pieces: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(pieces.reduce((size, { length }) => size + length, 0));
  let at = 0;
  for (const piece of pieces) {
    joined.set(piece, at);
    at += piece.length;
  }
  return joined;
}
