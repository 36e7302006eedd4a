/** Writes complete files. */
import { randomBytes } from "node:crypto";
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { type FileContent, syncDirectory, writePrivateFile } from "./durable-file.ts";

/** Writes a file, and creates missing folders. If this is interrupted, the file still has its old content. */
export async function writeBytesAtomically(path: string, content: FileContent): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writePrivateFile({ path, tempPath: `${path}.${process.pid}.${randomBytes(8).toString("hex")}.tmp`, content });
  await syncDirectory(dirname(path));
}

export function writeDurableJson(path: string, value: unknown): Promise<void> {
  return writeBytesAtomically(path, `${JSON.stringify(value, null, 2)}\n`);
}
