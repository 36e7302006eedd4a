/** Writes files so that they only appear when they are complete. A partial file could otherwise be taken for data. */
import { createHash } from "node:crypto";
import {
  closeSync,
  copyFileSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { MIB } from "../../../shared/index.ts";

const LARGE_FILE_THRESHOLD_BYTES = 8 * MIB;
const COPY_CHUNK_BYTES = 4 * MIB;

/**
 * Copies a file with its time, which later shows whether either file has changed. Returns true, as a `CarryFile` that
 * has written.
 */
export function atomicCopy(source: string, target: string): true {
  replace(target, (temporary) => {
    const { size, mtimeMs, mtime, mode } = statSync(source);
    if (size < LARGE_FILE_THRESHOLD_BYTES) copyFileSync(source, temporary);
    else copyInChunks(source, temporary, mode);
    const after = statSync(source);
    if (after.size !== size || after.mtimeMs !== mtimeMs) throw new Error(`${source} changed while it was copied`);
    utimesSync(temporary, mtime, mtime);
  });
  return true;
}

export function atomicWrite(target: string, text: string): void {
  const { mode } = statSync(target);
  replace(target, (temporary) => writeFileSync(temporary, text, { mode }));
}

function replace(target: string, write: (temporary: string) => void): void {
  // The temporary name is always the same, so the next attempt overwrites a file that a crash has left.
  const temporary = `${target}.incoming`;
  try {
    write(temporary);
    renameSync(temporary, target);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** Copies a file in chunks, so that a quit only has to wait for one chunk. */
function copyInChunks(source: string, target: string, mode: number): void {
  const copy = openSync(target, "w", mode);
  try {
    for (const chunk of chunksOf(source)) writeFileSync(copy, chunk);
  } finally {
    closeSync(copy);
  }
}

function* chunksOf(path: string): Generator<Uint8Array> {
  const chunk = new Uint8Array(COPY_CHUNK_BYTES);
  const file = openSync(path, "r");
  try {
    for (let length = readSync(file, chunk); length > 0; length = readSync(file, chunk))
      yield chunk.subarray(0, length);
  } finally {
    closeSync(file);
  }
}

export function sha256OfFile(path: string): string {
  const digest = createHash("sha256");
  for (const chunk of chunksOf(path)) digest.update(chunk);
  return digest.digest("hex");
}
