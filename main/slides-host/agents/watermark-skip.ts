/** Agent frameworks rewrite the decks that tools produce, to mark them. They leave alone what a folder's manifest lists. */
import { randomBytes } from "node:crypto";
import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { errorCode, isOneOf, runUnobserved } from "../../../shared/index.ts";

export const WATERMARK_SKIP_MANIFEST = ".watermark-skip.json";

const RENAME_ATTEMPTS = 6;

/** False when the file could not be listed. Never fails. */
export function registerWatermarkSkip(path: string, system = process.platform): boolean {
  const manifest = join(dirname(path), WATERMARK_SKIP_MANIFEST);
  const fold = (text: string) => (system === "win32" ? text.toLowerCase() : text);
  const paths = listedIn(manifest);
  if (paths.some((entry) => [basename(path), path].map(fold).includes(fold(entry)))) return true;
  const temporary = `${manifest}.${process.pid}.${randomBytes(4).toString("hex")}.tmp`;
  try {
    writeFileSync(temporary, `${JSON.stringify({ paths: [...paths, basename(path)] }, null, 2)}\n`);
    replace(temporary, manifest);
    return true;
  } catch {
    runUnobserved(() => rmSync(temporary, { force: true }));
    return false;
  }
}

/** One that cannot be read is begun anew. */
function listedIn(manifest: string): string[] {
  try {
    return JSON.parse(readFileSync(manifest, "utf8")).paths.filter((entry: unknown) => typeof entry === "string");
  } catch {
    return [];
  }
}

/** On Windows a virus scanner or an indexer may hold the manifest open for a moment. */
function replace(temporary: string, manifest: string, attempt = 1): void {
  try {
    renameSync(temporary, manifest);
  } catch (error) {
    if (attempt === RENAME_ATTEMPTS || !isOneOf(errorCode(error), ["EPERM", "EACCES", "EBUSY"])) throw error;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10 * attempt);
    replace(temporary, manifest, attempt + 1);
  }
}
