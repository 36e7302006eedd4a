import { createHash } from "node:crypto";
import { MIB, turnTaker } from "../../shared/index.ts";

/** A `Buffer` with the same memory. Its methods throw a range error beyond its end. */
export function bufferView(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
}

/** Parts of the same memory, small enough for being processed without a pause. */
export function* chunksOf(bytes: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += MIB) yield bytes.subarray(at, at + MIB);
}

/** The SHA-256 with 64 lowercase hexadecimal digits. Other work can run between the chunks of a large content. */
export async function sha256InTurns(chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): Promise<string> {
  const digest = createHash("sha256");
  const takeTurns = turnTaker();
  for await (const chunk of chunks) {
    digest.update(chunk);
    await takeTurns();
  }
  return digest.digest("hex");
}
