/** Checks files before their content is trusted: they have to belong to the user, and can't be links. */
import type { Stats } from "node:fs";
import { lstat, readFile } from "node:fs/promises";
import { corruptStore } from "../../errors.ts";

export async function requireOwnedDirectory(
  path: string,
  unsafeMessage = "Recovery generation is not a safe directory",
): Promise<void> {
  const status = await lstat(path);
  if (!status.isDirectory() || status.nlink < 1) throw corruptStore(unsafeMessage);
  if (!isOwnedByUser(status)) throw corruptStore("Recovery generation has the wrong owner");
}

export async function readOwnedRegularFile(path: string, maxBytes: number): Promise<Buffer> {
  const status = await lstat(path);
  if (!status.isFile() || status.nlink !== 1 || status.size > maxBytes) {
    throw corruptStore("Recovery file is not a safe regular file");
  }
  if (!isOwnedByUser(status)) throw corruptStore("Recovery file has the wrong owner");
  return readFile(path);
}

/** Tells whether the user owns a file. Windows has no numeric user ids. */
function isOwnedByUser(status: Stats): boolean {
  return !process.getuid || status.uid === process.getuid();
}
