/**
 * The XML of a part as bytes, since it may be too long for a string. In Node, this is a `Buffer`. Pages use a class of
 * their own.
 */
export interface XmlBytes extends Uint8Array {
  toString(encoding?: "utf8" | "latin1", start?: number, end?: number): string;
  indexOf(sought: string | number, from?: number): number;
  includes(sought: string | number, from?: number): boolean;
  subarray(start?: number, end?: number): XmlBytes;
}
