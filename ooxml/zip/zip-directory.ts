/** Lists the entries of an archive within limits. Nothing is decompressed here, so pages can use this too. */
import { MIB, sumOf } from "../../shared/index.ts";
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
/**
 * Limits for compressed data. Large presentations consist of media, which hardly compress. Only malicious files have a
 * high ratio as well as a large size.
 */
const MAX_EXPANSION = { freeSize: 256 * MIB, ratio: 50 };
const MAX_REPEATS = 256;

const names = new TextDecoder("utf-8", { ignoreBOM: true });

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

/** The entries of a ZIP archive by their paths, for callers that only decompress some of them. */
export function listZip(file: Uint8Array): Map<string, ListedEntry> {
  return new Map(listEntries(file).map((entry) => [entry.path, entry]));
}

/** All entries of a ZIP archive in their order, without decompressing them. They keep `file` in memory. */
export function listEntries(file: Uint8Array): ListedEntry[] {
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

function readDirectory(file: Uint8Array): ListedEntry[] {
  const view = viewOf(file);
  const { count, offset } = locateDirectory(view);
  if (count > MAX_ENTRIES) throw unsafe(`it has ${count} entries`);
  const entries: ListedEntry[] = [];
  for (let at = offset; entries.length < count; ) {
    if (view.getUint32(at, true) !== DIRECTORY_HEADER.signature) throw damaged("its directory is broken");
    const nameEnd = at + DIRECTORY_HEADER.size + view.getUint16(at + 28, true);
    const extraEnd = nameEnd + view.getUint16(at + 30, true);
    const path = names.decode(file.subarray(at + DIRECTORY_HEADER.size, nameEnd));
    const method = view.getUint16(at + 10, true);
    if (view.getUint16(at + 8, true) & FLAG_ENCRYPTED) throw damaged(`${path} is encrypted`);
    if (method !== STORED && method !== DEFLATED) throw damaged(`${path} uses compression method ${method}`);

    const widen = zip64Reader(viewOf(file.subarray(nameEnd, extraEnd)));
    const size = widen(view.getUint32(at + 24, true));
    const packedSize = widen(view.getUint32(at + 20, true));
    const local = widen(view.getUint32(at + 42, true));
    if (view.getUint32(local, true) !== LOCAL_HEADER.signature) throw damaged(`${path} is not where it is listed`);
    const dataStart = local + LOCAL_HEADER.size + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const data = file.subarray(dataStart, dataStart + packedSize);
    entries.push({ path, deflated: method === DEFLATED, data, size, crc: view.getUint32(at + 16, true) });
    at = extraEnd + view.getUint16(at + 32, true);
  }
  return entries;
}

function locateDirectory(file: DataView): { count: number; offset: number } {
  // The end record can be followed by a comment of up to 64 KiB.
  const last = file.byteLength - DIRECTORY_END.size;
  for (let end = last; end >= Math.max(0, last - 0xffff); end--) {
    if (file.getUint32(end, true) !== DIRECTORY_END.signature) continue;
    const locator = end - ZIP64_LOCATOR.size;
    if (locator < 0 || file.getUint32(locator, true) !== ZIP64_LOCATOR.signature) {
      return { count: file.getUint16(end + 10, true), offset: file.getUint32(end + 16, true) };
    }
    const wideEnd = readUInt64(file, locator + 8);
    return { count: readUInt64(file, wideEnd + 32), offset: readUInt64(file, wideEnd + 48) };
  }
  throw new PackageError("PPTX_NOT_AN_ARCHIVE", "zip: the file is not a ZIP archive");
}

/**
 * If a field only has ones, its value is in the ZIP64 extra field. The order there is size, compressed size and offset.
 */
function zip64Reader(extra: DataView): (field: number) => number {
  let at: number | undefined;
  return (field) => {
    if (field !== 0xffffffff) return field;
    if (at === undefined) {
      at = 4;
      while (extra.getUint16(at - 4, true) !== ZIP64_EXTRA_ID) at += 4 + extra.getUint16(at - 2, true);
    }
    at += 8;
    return readUInt64(extra, at - 8);
  };
}

function readUInt64(view: DataView, at: number): number {
  return Number(view.getBigUint64(at, true));
}

function refuseHostileSizes(entries: readonly ListedEntry[], fileSize: number): void {
  const total = sumOf(entries.map(({ size }) => size));
  if (total > Math.min(MAX_TOTAL_SIZE, Math.max(MAX_EXPANSION.freeSize, fileSize * MAX_EXPANSION.ratio))) {
    throw unsafe(`it expands to ${Math.round(total / MIB)} MiB`);
  }
  // Entries must not share their data. A malicious file could otherwise have the same megabytes decompressed thousands
  // of times.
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
    // Some programs write a part twice, which is harmless if both have the same content. Otherwise, saving would lose
    // one.
    if ((seen.get(path) ?? entry).crc !== entry.crc) throw unsafe(`it holds two different entries named ${path}`);
    seen.set(path, entry);
  }
}

export function damaged(problem: string, cause?: unknown): PackageError {
  return new PackageError("PPTX_ARCHIVE_DAMAGED", `zip: the archive can't be read: ${problem}`, { cause });
}

export function unsafe(problem: string): PackageError {
  return new PackageError("PPTX_ARCHIVE_UNSAFE", `zip: the archive is refused: ${problem}`);
}
