/** From the bytes of a text file to its text, whatever program wrote them. */

/** As most of the world's older programs still write them. */
const LEGACY_ENCODINGS = ["gb18030", "big5", "shift_jis", "euc-kr", "windows-1252"] as const;

function decode(bytes: Uint8Array, encoding: string, strict = false): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: strict }).decode(bytes);
  } catch {
    return undefined;
  }
}

/** Every second byte of Latin text in UTF-16 is zero, which no other encoding of text has. */
function unmarkedUtf16(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, 4096);
  const zeros = [0, 0];
  sample.forEach((byte, at) => {
    if (byte === 0) zeros[at % 2] = (zeros[at % 2] ?? 0) + 1;
  });
  const [even = 0, odd = 0] = zeros;
  const many = sample.length / 8;
  if (odd > many && even < odd / 8) return "utf-16le";
  return even > many && odd < even / 8 ? "utf-16be" : undefined;
}

/** Common characters speak for a decoding; broken ones, controls and rare ones speak against it. */
function plausibility(text: string): number {
  const sample = text.slice(0, 8192);
  let score = 0;
  for (const character of sample) {
    const code = character.codePointAt(0) ?? 0;
    if (code === 0xfffd) score -= 20;
    else if (code < 0x20 && code !== 9 && code !== 10 && code !== 13) score -= 10;
    else if (code >= 0x80 && code < 0xa0) score -= 10;
    else if (code >= 0xe000 && code <= 0xf8ff) score -= 10;
    else if (code < 0x80 || (code >= 0x4e00 && code <= 0x9fff)) score += 2;
    else if ((code >= 0x3000 && code <= 0x30ff) || (code >= 0xac00 && code <= 0xd7a3)) score += 2;
    else if (code >= 0xff00 && code <= 0xffef) score += 1;
    else if (code < 0x250) score += 0.5;
  }
  return sample.length > 0 ? score / sample.length : 0;
}

export function decodeCsvBytes(bytes: Uint8Array, preferredEncoding?: string): string {
  const [first, second, third] = bytes;
  if (first === 0xef && second === 0xbb && third === 0xbf) return decode(bytes.subarray(3), "utf-8") ?? "";
  if (first === 0xff && second === 0xfe) return decode(bytes.subarray(2), "utf-16le") ?? "";
  if (first === 0xfe && second === 0xff) return decode(bytes.subarray(2), "utf-16be") ?? "";
  const unmarked = unmarkedUtf16(bytes);
  if (unmarked) return decode(bytes, unmarked) ?? "";
  const utf8 = decode(bytes, "utf-8", true);
  if (utf8 !== undefined) return utf8;

  let best = decode(bytes, "utf-8") ?? "";
  let bestScore = plausibility(best);
  const preferred = preferredEncoding ? [preferredEncoding] : [];
  for (const encoding of new Set(["utf-16le", "utf-16be", ...preferred, ...LEGACY_ENCODINGS])) {
    const text = decode(bytes, encoding);
    const score = text === undefined ? -Infinity : plausibility(text);
    if (text !== undefined && score > bestScore) [best, bestScore] = [text, score];
  }
  return best;
}
