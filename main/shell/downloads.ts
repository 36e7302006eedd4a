/** Saves files that a page has created in memory, under unused names. */
import { mkdir, writeFile } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import { errorCode } from "../../shared/index.ts";

/** Saves a file and returns its path. It never overwrites a file or writes outside the folder. */
export async function saveDownloadFile(folder: string, requestedName: string, bytes: Uint8Array): Promise<string> {
  const fileName = basename(requestedName.trim());
  if (["", ".", ".."].includes(fileName)) throw new Error("A valid download filename is required");
  await mkdir(folder, { recursive: true });
  const { name, ext } = parse(fileName);
  for (let variant = 0; ; variant++) {
    const path = join(folder, variant === 0 ? fileName : `${name} (${variant})${ext}`);
    try {
      await writeFile(path, bytes, { flag: "wx" });
      return path;
    } catch (error) {
      if (errorCode(error) !== "EEXIST") throw error;
    }
  }
}
