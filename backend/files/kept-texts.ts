/** Caches the texts of files that agents read piece by piece, so that they aren't extracted again for each piece. */
import type { Stats } from "node:fs";
import { readFile } from "node:fs/promises";
import { sha256 } from "../../machine/index.ts";
import { LruCache } from "../../shared/index.ts";
import { reachesTo, type TextPart, textPart, textUpTo } from "./document-text.ts";
import { PIECE_LENGTH } from "./text-piece.ts";

export interface FileText extends TextPart {
  /** The hash of the file from which this text was extracted. */
  readonly sha256: string;
}

/**
 * Agents read only a few files side by side. A text over `MAX_KEPT_LENGTH`, as long as a shelf of books, isn't cached.
 */
const cache = new LruCache<string, FileText>(4);
const MAX_KEPT_LENGTH = 4_000_000;

/** Reads a long PDF only as far as necessary to know what is at `offset`. Later calls continue from there. */
export async function fileText(
  path: string,
  { size, mtimeMs, ino }: Pick<Stats, "size" | "mtimeMs" | "ino">,
  offset: number,
  signal: AbortSignal,
): Promise<FileText> {
  const key = [path, size, mtimeMs, ino].join("\n");
  const known = cache.get(key);
  if (known && reachesTo(known, offset)) return known;
  const bytes = await readFile(path, { signal });
  const part = await textUpTo(offset, known, (rest) => textPart(path, bytes, rest, signal));
  const read = { ...part, sha256: sha256(bytes) };
  const length = read.text?.length ?? 0;
  if ((read.rest || length > PIECE_LENGTH) && length <= MAX_KEPT_LENGTH) cache.set(key, read);
  return read;
}
