import { promisify } from "node:util";
import { crc32, inflateRaw, inflateRawSync } from "node:zlib";
import { errorMessage, turnTaker } from "../../shared/index.ts";
import { chunksOf } from "./bytes.ts";
import type { PackageError } from "./errors.ts";
import { rememberForm } from "./packed-forms.ts";
import { damaged, listEntries } from "./zip-directory.ts";
import type { ListedEntry } from "./zip-format.ts";

/** Smaller entries are decompressed directly, which is faster than using the thread pool. */
const INLINE_SIZE = 256 * 1024;
/** The number of entries that are read at the same time, which is that of the thread pool. */
const READERS = 4;

const inflateRawAsync = promisify(inflateRaw);

/**
 * Reads all files of a ZIP archive by name, in their order. Writing them to another archive doesn't compress them
 * again.
 */
export async function readZip(file: Uint8Array): Promise<Map<string, Uint8Array>> {
  const entries = listEntries(file);
  const contents = new Map<string, Uint8Array>(entries.map(({ path }) => [path, new Uint8Array()]));
  const waiting = entries.values();
  const takeTurns = turnTaker();
  const read = async () => {
    for (const entry of waiting) {
      const content = await contentOf(entry, takeTurns);
      rememberForm(content, entry);
      contents.set(entry.path, content);
      await takeTurns();
    }
  };
  await Promise.all(Array.from({ length: READERS }, read));
  return contents;
}

export function readZipSync(file: Uint8Array): Map<string, Uint8Array> {
  return new Map(listEntries(file).map((entry) => [entry.path, contentOfSync(entry)]));
}

/**
 * Reads a large entry. It is decompressed in the thread pool, or shares the memory of the archive if it is
 * uncompressed.
 */
export async function contentOf(entry: ListedEntry, takeTurns = turnTaker()): Promise<Uint8Array> {
  if (entry.size <= INLINE_SIZE) return contentOfSync(entry);
  const content = entry.deflated ? await inflated(entry) : entry.data.subarray(0, entry.size);
  let crc = 0;
  for (const chunk of chunksOf(content)) {
    crc = crc32(chunk, crc);
    await takeTurns();
  }
  return verified(entry, content, crc);
}

async function inflated(entry: ListedEntry): Promise<Uint8Array> {
  try {
    return await inflateRawAsync(entry.data, inflateOptions(entry));
  } catch (error) {
    throw unreadable(entry, error);
  }
}

export function contentOfSync(entry: ListedEntry): Uint8Array {
  let content: Uint8Array;
  try {
    // An uncompressed entry is copied, so that a single part doesn't keep the whole file in memory.
    content =
      entry.deflated && entry.size > 0
        ? inflateRawSync(entry.data, inflateOptions(entry))
        : new Uint8Array(entry.data.subarray(0, entry.size));
  } catch (error) {
    throw unreadable(entry, error);
  }
  return verified(entry, content, crc32(content));
}

/** Decompresses data to exactly the stated size, on which the limits are based. */
function inflateOptions({ size }: ListedEntry) {
  return { maxOutputLength: size, chunkSize: Math.max(64, size + 1) };
}

function verified(entry: ListedEntry, content: Uint8Array, crc: number): Uint8Array {
  if (content.length !== entry.size || crc !== entry.crc) throw damaged(`${entry.path} fails its checksum`);
  return new Uint8Array(content.buffer, content.byteOffset, content.length);
}

function unreadable(entry: ListedEntry, cause: unknown): PackageError {
  return damaged(`${entry.path} does not inflate (${errorMessage(cause)})`, cause);
}
