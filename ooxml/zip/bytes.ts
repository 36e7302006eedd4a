import { createHash } from "node:crypto";
import { MIB, turnTaker } from "../../shared/index.ts";

/** The same memory with a buffer's readers, which throw a range error past its end. */
export function bufferView(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
}

/** Windows on the same memory, short enough to be worked on at a stretch. */
export function* chunksOf(bytes: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += MIB) yield bytes.subarray(at, at + MIB);
}

/** As 64 lowercase hexadecimal digits, of content that may be large: whatever else waits has its turn between chunks. */
export async function sha256InTurns(chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): Promise<string> {
  const digest = createHash("sha256");
  const takeTurns = turnTaker();
  for await (const chunk of chunks) {
    digest.update(chunk);
    await takeTurns();
  }
  return digest.digest("hex");
}
