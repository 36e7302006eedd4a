/** Splits a stream of messages into lines. A long message arrives in hundreds of pieces. */
import { MIB } from "../../shared/index.ts";

/** The maximum length of a message. */
const MAX_MESSAGE_LENGTH = 10 * MIB;
const LINE_ENDS = [10, 13];

/**
 * Collects the pieces of a line until it is complete. Otherwise, the client would search all previous pieces again with
 * each new one, which takes seconds for a few MB.
 */
export class WholeLines {
  #begun: Uint8Array[] = [];
  #length = 0;

  /** Adds bytes. Returns the lines that are complete now. */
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
