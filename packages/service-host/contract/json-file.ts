/** Reads and writes files that another process may change or delete at any time. */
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

/** Replaces a file in a single step, so that others read either the old or the new content. */
export function replaceJsonFile(path: string, record: JsonRecord): void {
  writeFileSync(`${path}.tmp`, JSON.stringify(record, null, 2), { mode: 0o600 });
  renameSync(`${path}.tmp`, path);
}

/** Deletes a file. Returns whether it is gone. */
export function removeFile(path: string): boolean {
  try {
    retryWhileHeldSync(() => rmSync(path, { force: true }));
    return true;
  } catch {
    return false;
  }
}
