/**
 * Reads and writes small files as a whole. Only a missing file counts as empty. If an unreadable file counted as empty,
 * too, the next change would replace its whole content.
 */
import { readFileSync, renameSync } from "node:fs";
import { readFile, rename } from "node:fs/promises";
import { retryWhileHeld, retryWhileHeldSync } from "./held-files.ts";

/** The suffix of a damaged file that was put aside. Nobody reads it, but it may be the only copy. */
const DAMAGED = ".damaged";

/**
 * Reads a JSON file. Undefined if it is missing, or damaged, in which case it is renamed. Throws if it can't be read.
 */
export async function readJson(path: string): Promise<unknown> {
  try {
    return parsed(await retryWhileHeld(() => readFile(path, "utf8")));
  } catch (error) {
    if (isMissing(error)) return undefined;
    if (!(error instanceof SyntaxError)) throw error;
    await retryWhileHeld(() => rename(path, path + DAMAGED));
    return undefined;
  }
}

export function readJsonSync(path: string): unknown {
  try {
    return parsed(retryWhileHeldSync(() => readFileSync(path, "utf8")));
  } catch (error) {
    if (isMissing(error)) return undefined;
    if (!(error instanceof SyntaxError)) throw error;
    retryWhileHeldSync(() => renameSync(path, path + DAMAGED));
    return undefined;
  }
}

function parsed(text: string): unknown {
  return JSON.parse(text.replace(/^\uFEFF/, ""));
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "ENOENT";
}
