import { promisify } from "node:util";
import { constants, crc32, deflateRaw, deflateRawSync } from "node:zlib";
import { MIB } from "../../shared/index.ts";
import { chunksOf } from "./bytes.ts";
import { PackageError } from "./errors.ts";
import { formOf, rememberForm } from "./packed-forms.ts";
import {
  DEFLATED,
  DIRECTORY_END,
  DIRECTORY_HEADER,
  FLAG_UTF8_NAME,
  type ListedEntry,
  LOCAL_HEADER,
  MAX_ENTRIES,
  STORED,
} from "./zip-format.ts";

export interface ZipEntry {
  readonly path: string;
  /** The content. It must not be changed afterwards, since its compressed form is reused for other archives. */
  readonly bytes: Uint8Array;
  /** Whether the content is stored uncompressed, because it is already compressed itself. */
  readonly stored?: boolean;
  /** The year of the entry. Its date is 1 January. */
  readonly year?: number;
}

type PackedEntry = ListedEntry & Pick<ZipEntry, "year">;

const DEFLATE = { level: 6 };
const VERSION_NEEDED = 20;
/**
 * The first year that ZIP files support. The current date is never used, so that the same parts always result in the
 * same file.
 */
const FIRST_YEAR = 1980;
const FIRST_OF_JANUARY = 0x0021;
/**
 * The number of entries that are compressed at the same time. It is enough for the thread pool, and each compressor
 * needs a quarter of a megabyte.
 */
const COMPRESSORS = 8;
const SLICE = 4 * MIB;
/** Smaller pieces are joined before they are written to the disk. */
const SHORT = MIB / 16;
const MAX_JOINED = 256;

const deflateRawAsync = promisify(deflateRaw);

/** A large entry is compressed in parallel slices. Only the last one ends the stream, so that they can be joined. */
async function deflated(bytes: Uint8Array): Promise<Uint8Array> {
  if (bytes.length <= SLICE) return deflateRawAsync(bytes, DEFLATE);
  const size = Math.max(SLICE, Math.ceil(bytes.length / COMPRESSORS));
  const slices = Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) => {
    const end = (at + 1) * size;
    const finishFlush = end < bytes.length ? constants.Z_SYNC_FLUSH : constants.Z_FINISH;
    return deflateRawAsync(bytes.subarray(at * size, end), { ...DEFLATE, finishFlush, chunkSize: SLICE / 16 });
  });
  return Buffer.concat(await Promise.all(slices));
}

/**
 * Creates a ZIP file with the entries in their order. They are compressed in the thread pool. Entries that come from
 * another archive are copied without compressing them again.
 */
export async function writeZip(entries: readonly (ZipEntry | ListedEntry)[]): Promise<Uint8Array> {
  return Buffer.concat(await piecesOf(entries));
}

/**
 * Like `writeZip`, but returns chunks of up to a megabyte, for writing them to the disk. Large entries aren't copied.
 */
export async function writeZipInChunks(entries: readonly (ZipEntry | ListedEntry)[]): Promise<Uint8Array[]> {
  return inChunks(await piecesOf(entries));
}

async function piecesOf(entries: readonly (ZipEntry | ListedEntry)[]): Promise<Uint8Array[]> {
  const packed: PackedEntry[] = [];
  const waiting = entries.entries();
  const compress = async () => {
    for (const [index, entry] of waiting) {
      packed[index] = "data" in entry ? entry : (packedBefore(entry) ?? packedAs(entry, await deflated(entry.bytes)));
    }
  };
  await Promise.all(Array.from({ length: COMPRESSORS }, compress));
  return assemble(packed);
}

export function writeZipSync(entries: readonly ZipEntry[]): Uint8Array {
  return Buffer.concat(
    assemble(entries.map((entry) => packedBefore(entry) ?? packedAs(entry, deflateRawSync(entry.bytes, DEFLATE)))),
  );
}

/** Returns an entry without compressing it, if it was compressed before or shouldn't be. */
function packedBefore({ bytes, stored, ...rest }: ZipEntry): PackedEntry | undefined {
  const known = formOf(bytes);
  if (!stored) return known && { ...rest, ...known };
  const asItIs = { deflated: false, data: bytes, size: bytes.length, crc: known?.crc ?? crc32(bytes) };
  return { ...rest, ...(known ? asItIs : rememberForm(bytes, asItIs)) };
}

function packedAs({ bytes, stored: _, ...rest }: ZipEntry, data: Uint8Array): PackedEntry {
  return { ...rest, ...rememberForm(bytes, { deflated: true, data, size: bytes.length, crc: crc32(bytes) }) };
}

function assemble(entries: readonly PackedEntry[]): Uint8Array[] {
  if (entries.length > MAX_ENTRIES)
    throw new PackageError("PPTX_ARCHIVE_UNSAFE", `zip: ${entries.length} entries are too many`);
  const body: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  let directorySize = 0;
  for (const entry of entries) {
    const name = Buffer.from(entry.path);
    const local = localHeader(entry, name.length);
    body.push(local, name, entry.data);
    directory.push(directoryHeader(local, offset), name);
    offset += local.length + name.length + entry.data.length;
    directorySize += DIRECTORY_HEADER.size + name.length;
  }
  return [...body, ...directory, directoryEnd(entries.length, directorySize, offset)];
}

function inChunks(pieces: readonly Uint8Array[]): Uint8Array[] {
  const chunks: Uint8Array[] = [];
  let short: Uint8Array[] = [];
  const join = () => {
    if (short.length > 0) chunks.push(Buffer.concat(short));
    short = [];
  };
  for (const piece of pieces) {
    if (piece.length < SHORT) {
      if (short.push(piece) === MAX_JOINED) join();
    } else {
      join();
      chunks.push(...chunksOf(piece));
    }
  }
  join();
  return chunks;
}

function blankRecord({ signature, size }: { signature: number; size: number }): Buffer {
  const bytes = Buffer.alloc(size);
  bytes.writeUInt32LE(signature, 0);
  return bytes;
}

function localHeader(entry: PackedEntry, nameLength: number): Buffer {
  const header = blankRecord(LOCAL_HEADER);
  header.writeUInt16LE(VERSION_NEEDED, 4);
  header.writeUInt16LE(nameLength === entry.path.length ? 0 : FLAG_UTF8_NAME, 6);
  header.writeUInt16LE(entry.deflated ? DEFLATED : STORED, 8);
  header.writeUInt16LE((((entry.year ?? FIRST_YEAR) - FIRST_YEAR) << 9) | FIRST_OF_JANUARY, 12);
  header.writeUInt32LE(entry.crc, 14);
  header.writeUInt32LE(entry.data.length, 18);
  header.writeUInt32LE(entry.size, 22);
  header.writeUInt16LE(nameLength, 26);
  return header;
}

/** The directory record of an entry. It repeats the fields of its local header, and contains the offset of that. */
function directoryHeader(local: Buffer, offset: number): Buffer {
  const header = blankRecord(DIRECTORY_HEADER);
  header.writeUInt16LE(VERSION_NEEDED, 4);
  local.copy(header, 6, 4);
  header.writeUInt32LE(offset, 42);
  return header;
}

function directoryEnd(count: number, size: number, offset: number): Buffer {
  const end = blankRecord(DIRECTORY_END);
  end.writeUInt16LE(count, 8);
  end.writeUInt16LE(count, 10);
  end.writeUInt32LE(size, 12);
  end.writeUInt32LE(offset, 16);
  return end;
}
