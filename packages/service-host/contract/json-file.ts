/** Files that another process may be writing or removing at any moment. */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { renameSync, retryWhileHeldSync } from "./held-files.ts";

export type JsonRecord = Readonly<Record<string, unknown>>;

export function parseJsonRecord(text: string): JsonRecord | undefined {
  try {
    const value = JSON.parse(text);
    return typeof value === "object" && value !== null && !Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Reads a JSON object. Undefined if the file is missing, unreadable or has other content. */
export function readJsonRecord(path: string): JsonRecord | undefined {
  try {
    return parseJsonRecord(readFileSync(path, "utf8"));
  } catch {
    return undefined;
  }
}

/** Readers see the old content or the new, never a part. */
export function replaceJsonFile(path: string, record: JsonRecord): void {
  writeFileSync(`${path}.tmp`, JSON.stringify(record, null, 2), { mode: 0o600 });
  renameSync(`${path}.tmp`, path);
}

/** Returns whether the file is gone. */
export function removeFile(path: string): boolean {
  try {
    retryWhileHeldSync(() => rmSync(path, { force: true }));
    return true;
  } catch {
    return false;
  }
}
