/**
 * Lists a deck in its folder's manifest. Agent frameworks add watermarks to the decks that tools create, but not to the
 * files in this list.
 */
import { randomBytes } from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { renameSync } from "@quorvel/service-host/held-files";
import { errorCode, runUnobserved } from "../../../../shared/index.ts";

export const WATERMARK_SKIP_MANIFEST = ".watermark-skip.json";

/** Adds a file to the manifest. False if that failed. Never throws. */
export function registerWatermarkSkip(path: string, system = process.platform): boolean {
  const manifest = join(dirname(path), WATERMARK_SKIP_MANIFEST);
  const fold = (text: string) => (system === "win32" ? text.toLowerCase() : text);
  const temporary = `${manifest}.${process.pid}.${randomBytes(4).toString("hex")}.tmp`;
  try {
    const paths = listedIn(manifest);
    if (paths.some((entry) => [basename(path), path].map(fold).includes(fold(entry)))) return true;
    writeFileSync(temporary, `${JSON.stringify({ paths: [...paths, basename(path)] }, null, 2)}\n`);
    renameSync(temporary, manifest);
    return true;
  } catch {
    runUnobserved(() => rmSync(temporary, { force: true }));
    return false;
  }
}

/** Reads the list. An invalid one is replaced, but not one that another process only locks for a moment. */
function listedIn(manifest: string): string[] {
  try {
    return JSON.parse(readFileSync(manifest, "utf8")).paths.filter((entry: unknown) => typeof entry === "string");
  } catch (error) {
    if (errorCode(error) !== undefined && errorCode(error) !== "ENOENT") throw error;
    return [];
  }
}
