/** Messages come as lines, and a long one in hundreds of pieces. */
import { MIB } from "../../shared/index.ts";

/** The greatest length of a single message. */
const MAX_MESSAGE_LENGTH = 10 * MIB;
const LINE_ENDS = [10, 13];

/**
 * Holds back a line until it has ended. Whoever reads lines would else go through all that has come with each piece
 * more, which takes seconds for a few MB.
 */
export class WholeLines {
  #begun: Uint8Array[] = [];
  #length = 0;

  /** Returns the lines that have ended now. */
  add(bytes: Uint8Array): Uint8Array | undefined {
    const end = 1 + Math.max(...LINE_ENDS.map((lineEnd) => bytes.lastIndexOf(lineEnd)));
    if (end === 0) {
      this.#begun.push(bytes);
      this.#length = checkedLength(this.#length + bytes.length);
      return undefined;
    }
    const whole = Buffer.concat([...this.#begun, bytes.subarray(0, end)]);
    this.#begun = end < bytes.length ? [bytes.subarray(end)] : [];
    this.#length = bytes.length - end;
    return whole;
  }
}

export function checkedLength(length: number): number {
  if (length > MAX_MESSAGE_LENGTH) throw new Error("The server answers more than can be taken in");
  return length;
}
