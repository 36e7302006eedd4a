/**
 * Refuses PDFs that would need more memory than there is when they are decompressed. A few kilobytes are enough for
 * that, and the PDF reader decompresses the whole drawing of a page at once.
 */
import { inflateSync } from "node:zlib";
import { MIB } from "../../../shared/index.ts";
import { TOO_MUCH } from "../refusals.ts";

/** The maximum size of a drawing. The largest ones, those of maps and plans, have some tens of megabytes. */
const MAX_BYTES = 128 * MIB;
/** Deflate, the usual compression, never packs more tightly than 1032 to 1. */
const MAX_RATIO = 1032;
const MAX_HEAD_LENGTH = 2048;

/**
 * Throws if a drawing is too large. Pictures are skipped, because the PDF reader checks their size before it
 * decompresses them.
 */
export function refuseLargeStreams(bytes: Buffer): void {
  for (let at = bytes.indexOf("stream"); at >= 0; ) {
    const end = bytes.indexOf("endstream", at);
    if (end < 0) return;
    const before = bytes.toString("latin1", Math.max(0, at - MAX_HEAD_LENGTH), at);
    const head = before.slice(before.lastIndexOf(" obj") + 1);
    const layers = head.match(/\/(?:FlateDecode|Fl)\b/g)?.length ?? 0;
    const start = at + "stream".length + (bytes[at + "stream".length] === 0x0d ? 2 : 1);
    if (!/\/Subtype\s*\/Image\b/.test(head)) unpack(bytes.subarray(start, end), layers);
    at = bytes.indexOf("stream", end + "endstream".length);
  }
}

function unpack(packed: Buffer, layers: number): void {
  let bytes = packed;
  for (let left = layers; bytes.length * MAX_RATIO ** left > MAX_BYTES; left--) {
    try {
      bytes = inflateSync(bytes, { maxOutputLength: MAX_BYTES });
    } catch (cause) {
      if (cause instanceof RangeError) throw new Error(TOO_MUCH, { cause });
      // Damaged and encrypted streams are left to the PDF reader.
      return;
    }
  }
}
