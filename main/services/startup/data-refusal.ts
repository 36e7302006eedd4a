/**
 * Finds out whether the program's data could be written. If not, this is why a start has failed, whatever went wrong
 * first.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PRIVATE_FOLDER_MODE, removeQuietly, writeObstacle } from "../../../machine/index.ts";
import { CodedError, errorMessage, MIB } from "../../../shared/index.ts";

/** The free space that a start needs. A full disk often has a little left, but not enough for the database. */
const TRIAL = new Uint8Array(MIB);

/** Why the first of these folders that can't be written to refuses it. `cause` is the failure of the start. */
export async function findDataRefusal(folders: readonly string[], cause: unknown): Promise<CodedError | undefined> {
  for (const folder of folders) {
    const path = join(folder, `.trial-${process.pid}`);
    try {
      await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE });
      await writeFile(path, TRIAL);
    } catch (refusal) {
      const code = writeObstacle(refusal) === "NO_SPACE" ? "DATA_DISK_FULL" : "DATA_FOLDER_REFUSED";
      return new CodedError(code, `${folder}: ${errorMessage(refusal)}`, { cause });
    } finally {
      await removeQuietly(path);
    }
  }
  return undefined;
}
