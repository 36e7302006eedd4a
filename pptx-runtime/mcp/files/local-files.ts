import { readFile, realpath, stat } from "node:fs/promises";
import { extname } from "node:path";
import { unlessMissing } from "../../../machine/index.ts";
import { MIB } from "../../../shared/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { type FileScope, withinAuthorizedScope } from "./authorized-scope.ts";

/** The size limit for images, media and templates. */
export const MAX_IMAGE_BYTES = 20 * MIB;

export interface FileBytes {
  readonly bytes: Uint8Array;
  /** In lower case, without the dot. */
  readonly ext: string;
}

/** Reads a file that the invocation can use. `label` describes the file in errors. */
export async function readAuthorizedFileBytes(
  path: string,
  scope: FileScope,
  extensions: readonly string[],
  label: string,
): Promise<FileBytes> {
  const canonical = await unlessMissing(realpath(path));
  if (!canonical) throw new GuidedError("the local file does not exist");
  if (!withinAuthorizedScope(scope, canonical)) {
    throw new GuidedError("the local path is outside the authorized filesystem scope");
  }
  const status = await stat(canonical);
  if (!status.isFile()) throw new GuidedError("the local path is not a regular file");
  if (status.size > MAX_IMAGE_BYTES) throw new GuidedError(`${label} exceeds 20MB cap`);
  if (status.size === 0) throw new GuidedError(`${label} is empty`);
  const ext = extname(canonical).slice(1).toLowerCase();
  if (!extensions.includes(ext)) {
    throw new GuidedError(`unsupported ${label} extension "${ext || "(none)"}" (${extensions.join("/")})`);
  }
  return { bytes: await readFile(canonical), ext };
}
