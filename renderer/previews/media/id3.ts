/** Reads lyrics from ID3 tags of the versions 2.3 and 2.4. */
import { type LyricLine, type Lyrics, linesOf, parseLyrics, synchronized } from "./lyrics.ts";

export const HEADER_LENGTH = 10;

const TAG_FLAGS = { unsynchronised: 0x80, extendedHeader: 0x40 };
const FRAME_FLAGS = {
  3: { compressedOrEncrypted: 0xc0, grouped: 0x20, unsynchronised: 0, withLength: 0 },
  4: { compressedOrEncrypted: 0x0c, grouped: 0x40, unsynchronised: 0x02, withLength: 0x01 },
};
const MILLISECONDS = 2;

const integerAt = (bytes: Uint8Array, at: number, base: 128 | 256) =>
  bytes.subarray(at, at + 4).reduce((sum, byte) => sum * base + (byte % base), 0);
const asciiAt = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length));
const resynchronised = (bytes: Uint8Array) => bytes.filter((byte, at) => byte !== 0 || bytes[at - 1] !== 0xff);

/** The length of the tag with its header. 0 if the file doesn't begin with a tag. */
export function tagLength(head: Uint8Array): number {
  return asciiAt(head, 0, 3) === "ID3" ? HEADER_LENGTH + integerAt(head, 6, 128) : 0;
}

/** The text at `from`, and the position after its terminator. The first byte of `body` determines the encoding. */
function textAt(body: Uint8Array, from: number): [text: string, next: number] {
  const [encoding] = body;
  const width = encoding === 1 || encoding === 2 ? 2 : 1;
  let end = from;
  while (end < body.length && (body[end] || body[end + width - 1])) end += width;
  const isBigEndian = encoding === 2 || (body[from] === 0xfe && body[from + 1] === 0xff);
  const label = width === 2 ? (isBigEndian ? "utf-16be" : "utf-16le") : encoding === 3 ? "utf-8" : "latin1";
  return [new TextDecoder(label).decode(body.subarray(from, end)), end + width];
}

function parseSyltFrame(body: Uint8Array): Lyrics | undefined {
  if (body[4] !== MILLISECONDS) return undefined;
  const lines: LyricLine[] = [];
  for (let [, at] = textAt(body, 6); at < body.length; ) {
    const [words, stamp] = textAt(body, at);
    at = stamp + 4;
    if (at > body.length) break;
    for (const text of linesOf(words)) lines.push({ time: integerAt(body, stamp, 256) / 1000, text });
  }
  return synchronized(lines);
}

function parseUsltFrame(body: Uint8Array): Lyrics | undefined {
  const [, afterDescriptor] = textAt(body, 4);
  return parseLyrics(textAt(body, afterDescriptor)[0]);
}

/** The frames with lyrics. If the tag is invalid, those before the error are returned. */
function* lyricsFramesOf(file: Uint8Array): Generator<{ id: string; body: Uint8Array }> {
  const [, , , version, , tagFlags = 0] = file;
  if (version !== 3 && version !== 4) return;
  const stored = file.subarray(HEADER_LENGTH, tagLength(file));
  const tag = version === 3 && tagFlags & TAG_FLAGS.unsynchronised ? resynchronised(stored) : stored;
  const sizeAt = (at: number) => integerAt(tag, at, version === 4 ? 128 : 256);
  const known = FRAME_FLAGS[version];
  let at = tagFlags & TAG_FLAGS.extendedHeader ? sizeAt(0) + (version === 3 ? 4 : 0) : 0;
  while (at + HEADER_LENGTH <= tag.length) {
    const [id, size, flags = 0] = [asciiAt(tag, at, 4), sizeAt(at + 4), tag[at + 9]];
    const start = at + HEADER_LENGTH;
    at = start + size;
    if (!/^[A-Z\d]{4}$/.test(id) || size === 0 || at > tag.length) return;
    if ((id !== "SYLT" && id !== "USLT") || flags & known.compressedOrEncrypted) continue;
    const frame = flags & known.unsynchronised ? resynchronised(tag.subarray(start, at)) : tag.subarray(start, at);
    yield { id, body: frame.subarray((flags & known.grouped ? 1 : 0) + (flags & known.withLength ? 4 : 0)) };
  }
}

/** Lyrics with times are preferred to those without. */
export function readId3Lyrics(file: Uint8Array): Lyrics | undefined {
  let plain: Lyrics | undefined;
  for (const { id, body } of lyricsFramesOf(file)) {
    const timed = id === "SYLT" && parseSyltFrame(body);
    if (timed) return timed;
    if (id === "USLT") plain ??= parseUsltFrame(body);
  }
  return plain;
}
