/** The XML of a part, which may be too large to be made a text. Node's buffers are such bytes; pages bring their own. */
export interface XmlBytes extends Uint8Array {
  toString(encoding?: "utf8" | "latin1", start?: number, end?: number): string;
  indexOf(sought: string | number, from?: number): number;
  includes(sought: string | number, from?: number): boolean;
  subarray(start?: number, end?: number): XmlBytes;
}
