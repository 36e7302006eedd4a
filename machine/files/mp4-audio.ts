import { bufferView } from "../../ooxml/index.ts";

/** The codes of audio formats that pages can't play. */
const UNPLAYABLE_AUDIO = new Set("ac-3 ec-3 ac-4 dtsc dtse dtsh dtsl dtsx alac mlpa samr sawb".split(" "));
const CONTAINERS = new Set(["moov", "trak", "mdia", "minf", "stbl"]);
const BOX_HEADER_BYTES = 8;
const LARGE_BOX_HEADER_BYTES = 16;

interface Box {
  readonly type: string;
  readonly payload: Buffer;
  readonly size: number;
}

interface Track {
  handler?: string;
  readonly formats: string[];
}

/** The codes for the formats of an MP4 file's audio tracks, in the order of the file. */
export function audioSampleFormats(bytes: Uint8Array): string[] {
  const tracks: Track[] = [];
  // A stack is used instead of recursion, because a malicious file could have very deeply nested boxes.
  const ranges: { rest: Buffer; track: Track | undefined }[] = [{ rest: bufferView(bytes), track: undefined }];
  for (let range = ranges.pop(); range; range = ranges.pop()) {
    const box = firstBox(range.rest);
    if (!box) continue;
    let { track } = range;
    ranges.push({ rest: range.rest.subarray(box.size), track });
    if (box.type === "trak") {
      track = { formats: [] };
      tracks.push(track);
    }
    if (CONTAINERS.has(box.type)) ranges.push({ rest: box.payload, track });
    else if (track && box.type === "hdlr" && box.payload.length >= 12) track.handler = fourCharacters(box.payload, 8);
    else if (track && box.type === "stsd") addSampleFormats(box.payload, track);
  }
  return tracks.flatMap((track) => (track.handler === "soun" ? track.formats : []));
}

export function unplayableAudioCodec(bytes: Uint8Array): string | undefined {
  return audioSampleFormats(bytes)
    .map((format) => format.trim().toLowerCase())
    .find((format) => UNPLAYABLE_AUDIO.has(format));
}

/** The next box. Undefined at the end of the range, and if the box is malformed. */
function firstBox(range: Buffer): Box | undefined {
  if (range.length < BOX_HEADER_BYTES) return undefined;
  let size = range.readUInt32BE(0);
  let headerBytes = BOX_HEADER_BYTES;
  if (size === 1) {
    if (range.length < LARGE_BOX_HEADER_BYTES || range.readUInt32BE(8) !== 0) return undefined;
    size = range.readUInt32BE(12);
    headerBytes = LARGE_BOX_HEADER_BYTES;
  } else if (size === 0) {
    size = range.length;
  }
  if (size < BOX_HEADER_BYTES || size > range.length) return undefined;
  return { type: fourCharacters(range, 4), payload: range.subarray(headerBytes, size), size };
}

function addSampleFormats(description: Buffer, track: Track): void {
  let remaining = description.length < 8 ? 0 : description.readUInt32BE(4);
  for (let offset = 8; remaining > 0 && offset + BOX_HEADER_BYTES <= description.length; remaining--) {
    const size = description.readUInt32BE(offset);
    if (size < BOX_HEADER_BYTES || offset + size > description.length) return;
    track.formats.push(fourCharacters(description, offset + 4));
    offset += size;
  }
}

function fourCharacters(bytes: Buffer, offset: number): string {
  return bytes.toString("latin1", offset, offset + 4);
}
