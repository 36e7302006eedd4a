/** The paths in a recovery folder, which has a subfolder for each opening of a document. */
import { join } from "node:path";

/** The suffix of data that are being moved from the old folder. */
export const MIGRATING_SUFFIX = ".migrating";

export interface GenerationPaths {
  readonly directory: string;
  readonly manifest: string;
  readonly journal: string;
  readonly blobs: string;
}

/** Whether an id is valid. It is the name of a folder, so it must not refer to any other place. */
export function isRecoveryId(id: unknown): id is string {
  return typeof id === "string" && /^[A-Za-z0-9._-]{1,128}$/.test(id) && id !== "." && id !== "..";
}

export function generationPaths(rootDirectory: string, name: string): GenerationPaths {
  const directory = join(rootDirectory, name);
  return {
    directory,
    manifest: join(directory, "manifest.json"),
    journal: join(directory, "journal.log"),
    blobs: join(directory, "blobs"),
  };
}
