import { promisify } from "node:util";
import { crc32, inflateRaw, inflateRawSync } from "node:zlib";
import { errorMessage, MIB, sumOf } from "../../shared/index.ts";
import { bufferView } from "./bytes.ts";
import { PackageError } from "./errors.ts";
import {
  DEFLATED,
  DIRECTORY_END,
  DIRECTORY_HEADER,
  FLAG_ENCRYPTED,
  type ListedEntry,
  LOCAL_HEADER,
  MAX_ENTRIES,
  STORED,
  ZIP64_EXTRA_ID,
  ZIP64_LOCATOR,
} from "./zip-format.ts";

const MAX_TOTAL_SIZE = 2048 * MIB;
/** Large decks are large for their media, which barely compress: only a hostile file expands both far and manyfold. */
const MAX_EXPANSION = { freeSize: 256 * MIB, ratio: 50 };
const MAX_REPEATS = 256;
/** Smaller entries inflate faster than a round trip to the thread pool takes. */
const INLINE_SIZE = 256 * 1024;

const inflateRawAsync = promisify(inflateRaw);

/** Every file of a ZIP archive by name, in the archive's order. Large entries inflate off the calling thread. */
export async function readZip(file: Uint8Array): Promise<Map<string, Uint8Array>> {
  const read = async (entry: ListedEntry) => [entry.path, await contentOf(entry)] as const;
  return new Map(await Promise.all(listEntries(file).map(read)));
}

export function readZipSync(file: Uint8Array): Map<string, Uint8Array> {
  return new Map(listEntries(file).map((entry) => [entry.path, contentOfSync(entry)]));
}

/** The same entries still compressed, for a reader that inflates only what it needs. They keep `file` alive. */
export function listZip(file: Uint8Array): Map<string, ListedEntry> {
  return new Map(listEntries(file).map((entry) => [entry.path, entry]));
}

export async function contentOf(entry: ListedEntry): Promise<Uint8Array> {
  if (!entry.deflated || entry.size <= INLINE_SIZE) return contentOfSync(entry);
  const content = await inflateRawAsync(entry.data, inflateOptions(entry)).catch((error) => {
    throw unreadable(entry, error);
  });
  return verified(entry, content);
}

export function contentOfSync(entry: ListedEntry): Uint8Array {
  let content: Uint8Array;
  try {
    // A stored entry is copied, so that one part does not keep the whole file alive.
    content =
      entry.deflated && entry.size > 0
        ? inflateRawSync(entry.data, inflateOptions(entry))
        : new Uint8Array(entry.data.subarray(0, entry.size));
  } catch (error) {
    throw unreadable(entry, error);
  }
  return verified(entry, content);
}

/** One chunk of the stated size, and no byte more: the stated sizes are what the limits were checked against. */
function inflateOptions({ size }: ListedEntry) {
  return { maxOutputLength: size, chunkSize: Math.max(64, size + 1) };
}

function verified(entry: ListedEntry, content: Uint8Array): Uint8Array {
  if (content.length !== entry.size || crc32(content) !== entry.crc) throw damaged(`${entry.path} fails its checksum`);
  return new Uint8Array(content.buffer, content.byteOffset, content.length);
}

function listEntries(bytes: Uint8Array): ListedEntry[] {
  const file = bufferView(bytes);
  let entries: ListedEntry[];
  try {
    entries = readDirectory(file);
  } catch (error) {
    throw error instanceof PackageError ? error : damaged("its directory points outside the file", error);
  }
  const files = entries.filter(({ path }) => !path.endsWith("/"));
  refuseHostileSizes(files, file.length);
  refuseHostileNames(files);
  return files;
}

function readDirectory(file: Buffer): ListedEntry[] {
  const { count, offset } = locateDirectory(file);
  if (count > MAX_ENTRIES) throw unsafe(`it has ${count} entries`);
  const entries: ListedEntry[] = [];
  for (let at = offset; entries.length < count; ) {
    if (file.readUInt32LE(at) !== DIRECTORY_HEADER.signature) throw damaged("its directory is broken");
    const nameEnd = at + DIRECTORY_HEADER.size + file.readUInt16LE(at + 28);
    const extraEnd = nameEnd + file.readUInt16LE(at + 30);
    const path = file.toString("utf8", at + DIRECTORY_HEADER.size, nameEnd);
    const method = file.readUInt16LE(at + 10);
    if (file.readUInt16LE(at + 8) & FLAG_ENCRYPTED) throw damaged(`${path} is encrypted`);
    if (method !== STORED && method !== DEFLATED) throw damaged(`${path} uses compression method ${method}`);

    const widen = zip64Reader(file.subarray(nameEnd, extraEnd));
    const size = widen(file.readUInt32LE(at + 24));
    const packedSize = widen(file.readUInt32LE(at + 20));
    const local = widen(file.readUInt32LE(at + 42));
    if (file.readUInt32LE(local) !== LOCAL_HEADER.signature) throw damaged(`${path} is not where it is listed`);
    const dataStart = local + LOCAL_HEADER.size + file.readUInt16LE(local + 26) + file.readUInt16LE(local + 28);
    const data = file.subarray(dataStart, dataStart + packedSize);
    entries.push({ path, deflated: method === DEFLATED, data, size, crc: file.readUInt32LE(at + 16) });
    at = extraEnd + file.readUInt16LE(at + 32);
  }
  return entries;
}

function locateDirectory(file: Buffer): { count: number; offset: number } {
  // The closing record is followed by a comment of at most 64 KiB.
  const last = file.length - DIRECTORY_END.size;
  for (let end = last; end >= Math.max(0, last - 0xffff); end--) {
    if (file.readUInt32LE(end) !== DIRECTORY_END.signature) continue;
    const locator = end - ZIP64_LOCATOR.size;
    if (locator < 0 || file.readUInt32LE(locator) !== ZIP64_LOCATOR.signature) {
      return { count: file.readUInt16LE(end + 10), offset: file.readUInt32LE(end + 16) };
    }
    const wideEnd = readUInt64(file, locator + 8);
    return { count: readUInt64(file, wideEnd + 32), offset: readUInt64(file, wideEnd + 48) };
  }
  throw new PackageError("PPTX_NOT_AN_ARCHIVE", "zip: the file is not a ZIP archive");
}

/** Fields that are all ones stand in the ZIP64 extra field instead, in the order: size, packed size, offset. */
function zip64Reader(extra: Buffer): (field: number) => number {
  let at: number | undefined;
  return (field) => {
    if (field !== 0xffffffff) return field;
    if (at === undefined) {
      at = 4;
      while (extra.readUInt16LE(at - 4) !== ZIP64_EXTRA_ID) at += 4 + extra.readUInt16LE(at - 2);
    }
    at += 8;
    return readUInt64(extra, at - 8);
  };
}

function readUInt64(buffer: Buffer, at: number): number {
  return Number(buffer.readBigUInt64LE(at));
}

function refuseHostileSizes(entries: readonly ListedEntry[], fileSize: number): void {
  const total = sumOf(entries.map(({ size }) => size));
  if (total > Math.min(MAX_TOTAL_SIZE, Math.max(MAX_EXPANSION.freeSize, fileSize * MAX_EXPANSION.ratio))) {
    throw unsafe(`it expands to ${Math.round(total / MIB)} MiB`);
  }
  // Entries that share their data would have the same megabytes inflated thousands of times, be it to nothing.
  if (sumOf(entries.map(({ data }) => data.length)) > fileSize) throw unsafe("its entries overlap");
}

function refuseHostileNames(entries: readonly ListedEntry[]): void {
  const seen = new Map<string, ListedEntry>();
  const repeats = entries.length - new Set(entries.map(({ path }) => path)).size;
  if (repeats > MAX_REPEATS) throw unsafe(`${repeats} of its entries repeat a name`);
  for (const entry of entries) {
    const { path } = entry;
    if (path.split(/[/\\]/).includes("..") || /^([/\\]|[a-z]:)/i.test(path))
      throw unsafe(`${path} lies outside the package`);
    // Some producers write a part twice, which is harmless; of two different contents a save would lose one.
    if ((seen.get(path) ?? entry).crc !== entry.crc) throw unsafe(`it holds two different entries named ${path}`);
    seen.set(path, entry);
  }
}

function damaged(problem: string, cause?: unknown): PackageError {
  return new PackageError("PPTX_ARCHIVE_DAMAGED", `zip: the archive can't be read: ${problem}`, { cause });
}

function unreadable(entry: ListedEntry, cause: unknown): PackageError {
  return damaged(`${entry.path} does not inflate (${errorMessage(cause)})`, cause);
}

function unsafe(problem: string): PackageError {
  return new PackageError("PPTX_ARCHIVE_UNSAFE", `zip: the archive is refused: ${problem}`);
}
