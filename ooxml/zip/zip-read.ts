import { promisify } from "node:util";
import { crc32, inflateRaw, inflateRawSync } from "node:zlib";
import { errorMessage } from "../../shared/index.ts";
import type { PackageError } from "./errors.ts";
import { damaged, listEntries } from "./zip-directory.ts";
import type { ListedEntry } from "./zip-format.ts";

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

function unreadable(entry: ListedEntry, cause: unknown): PackageError {
  return damaged(`${entry.path} does not inflate (${errorMessage(cause)})`, cause);
}
