/** A few kilobytes can unpack to more than the computer has, and the reader unpacks a page's drawing in one go. */
import { inflateSync } from "node:zlib";
import { MIB } from "../../../shared/index.ts";
import { TOO_MUCH } from "../refusals.ts";

/** The longest drawings, those of maps and plans, have some tens of megabytes. */
const MOST_BYTES = 128 * MIB;
/** Nothing is packed more tightly than this. */
const TIGHTEST = 1032;
const LONGEST_HEAD = 2048;

/** Pictures are left to the reader, which knows their size before it unpacks them. */
export function refuseEndlessStreams(bytes: Buffer): void {
  for (let at = bytes.indexOf("stream"); at >= 0; ) {
    const end = bytes.indexOf("endstream", at);
    if (end < 0) return;
    const before = bytes.toString("latin1", Math.max(0, at - LONGEST_HEAD), at);
    const head = before.slice(before.lastIndexOf(" obj") + 1);
    const layers = head.match(/\/(?:FlateDecode|Fl)\b/g)?.length ?? 0;
    const start = at + "stream".length + (bytes[at + "stream".length] === 0x0d ? 2 : 1);
    if (!/\/Subtype\s*\/Image\b/.test(head)) unpack(bytes.subarray(start, end), layers);
    at = bytes.indexOf("stream", end + "endstream".length);
  }
}

function unpack(packed: Buffer, layers: number): void {
  let bytes = packed;
  for (let left = layers; bytes.length * TIGHTEST ** left > MOST_BYTES; left--) {
    try {
      bytes = inflateSync(bytes, { maxOutputLength: MOST_BYTES });
    } catch (cause) {
      if (cause instanceof RangeError) throw new Error(TOO_MUCH, { cause });
      // What is damaged or encrypted is the reader's to judge.
      return;
    }
  }
}
