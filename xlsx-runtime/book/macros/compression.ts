/** The compression of macros: chunks of at most 4096 bytes, each packed by itself. */
const SIGNATURE = 1;
const CHUNK_SIZE = 4096;
const PACKED_CHUNK = 0xb000;
const RAW_CHUNK = [255, 63] as const;
const IS_PACKED = 0x8000;
const TOKENS_PER_FLAG = 8;
const MIN_COPY_LENGTH = 3;

/** A copy has fewer bits for its length the further back it can reach. */
const distanceBits = (position: number) => Math.max(4, Math.ceil(Math.log2(position)));

function longestMatch(bytes: Uint8Array, start: number, at: number, end: number, longest: number) {
  let best = { length: 0, from: at };
  const limit = Math.min(longest, end - at);
  for (let from = start; from < at && best.length < limit; from++) {
    let length = 0;
    while (length < limit && bytes[from + length] === bytes[at + length]) length++;
    if (length > best.length) best = { length, from };
  }
  return best;
}

/** The tokens of one chunk: bytes, and copies of what came before. */
export function compressOvbaChunk(bytes: Uint8Array, start: number, end: number): Uint8Array {
  const packed: number[] = [];
  for (let at = start; at < end; ) {
    const flagsAt = packed.push(0) - 1;
    let flags = 0;
    for (let token = 0; token < TOKENS_PER_FLAG && at < end; token++) {
      const lengthBits = 16 - distanceBits(at - start);
      const match = at === start ? undefined : longestMatch(bytes, start, at, end, 2 ** lengthBits + 2);
      if (!match || match.length < MIN_COPY_LENGTH) {
        packed.push(bytes[at++] ?? 0);
        continue;
      }
      const copy = ((at - match.from - 1) << lengthBits) | (match.length - MIN_COPY_LENGTH);
      packed.push(copy & 0xff, copy >>> 8);
      flags |= 1 << token;
      at += match.length;
    }
    packed[flagsAt] = flags;
  }
  return Uint8Array.from(packed);
}

export function compressOvba(bytes: Uint8Array): Uint8Array {
  const packed: number[] = [SIGNATURE];
  for (let start = 0; start < bytes.length; start += CHUNK_SIZE) {
    const end = Math.min(start + CHUNK_SIZE, bytes.length);
    const tokens = compressOvbaChunk(bytes, start, end);
    if (tokens.length < CHUNK_SIZE) {
      const header = PACKED_CHUNK | (tokens.length - 1);
      packed.push(header & 0xff, header >>> 8, ...tokens);
    } else packed.push(...RAW_CHUNK, ...bytes.subarray(start, end), ...new Uint8Array(CHUNK_SIZE - (end - start)));
  }
  return Uint8Array.from(packed);
}

export function decompressOvba(packed: Uint8Array): Uint8Array {
  if (packed[0] !== SIGNATURE) throw new Error("Invalid OVBA compressed container (bad signature)");
  const output: number[] = [];
  const wordAt = (at: number) => (packed[at] ?? 0) | ((packed[at + 1] ?? 0) << 8);
  for (let at = 1; at + 2 <= packed.length; ) {
    const header = wordAt(at);
    at += 2;
    if (!(header & IS_PACKED)) {
      for (const byte of packed.subarray(at, at + CHUNK_SIZE)) output.push(byte);
      at += CHUNK_SIZE;
      continue;
    }
    const end = Math.min(at + (header & 0x0fff) + 1, packed.length);
    const start = output.length;
    while (at < end) {
      const flags = packed[at++] ?? 0;
      for (let token = 0; token < TOKENS_PER_FLAG && at < end; token++) {
        if (!(flags & (1 << token))) {
          output.push(packed[at++] ?? 0);
          continue;
        }
        const lengthBits = 16 - distanceBits(output.length - start);
        const from = output.length - (wordAt(at) >>> lengthBits) - 1;
        // Half a token, or one that reaches before the chunk, ends it.
        const length = at + 2 > end || from < start ? 0 : (wordAt(at) & (2 ** lengthBits - 1)) + MIN_COPY_LENGTH;
        if (length === 0) at = end;
        // A copy may go on into what it has just written.
        for (let copied = 0; copied < length; copied++) output.push(output[from + copied] ?? 0);
        at += 2;
      }
    }
    at = end;
  }
  return Uint8Array.from(output);
}
