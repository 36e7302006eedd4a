import { access, chmod, constants, mkdir, rm, stat } from "node:fs/promises";
import { isAbsolute, relative, sep } from "node:path";
import { errorCode } from "../../shared/index.ts";

export const PRIVATE_FILE_MODE = 0o600;
export const PRIVATE_FOLDER_MODE = 0o700;

/** The mode given at creation is cut by the umask and misses what already exists. Windows has no such bits. */
export async function setMode(path: string, mode: number): Promise<void> {
  if (process.platform !== "win32") await chmod(path, mode);
}

export async function makePrivateFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: PRIVATE_FOLDER_MODE });
  await setMode(path, PRIVATE_FOLDER_MODE);
}

/** A rename would replace it all the same, and so would an administrator. Whoever protects a file means it. */
export async function isWriteProtected(path: string): Promise<boolean> {
  const status = await unlessMissing(stat(path));
  if (!status) return false;
  return (
    (status.mode & 0o222) === 0 ||
    access(path, constants.W_OK).then(
      () => false,
      () => true,
    )
  );
}

/** For clean-up, whose failure must not hide the outcome of the work before it. */
export async function removeQuietly(path: string): Promise<void> {
  await rm(path, { force: true }).catch(() => {});
}

/** The result of a file operation, or nothing when the file does not exist; other failures pass. */
export async function unlessMissing<T>(operation: Promise<T>): Promise<T | undefined> {
  try {
    return await operation;
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

/**
 * A folder lies in itself. Links are not followed. On macOS, as on Windows, the `Output` that a person made is the folder
 * that we call `output`.
 */
export function liesIn(folder: string, path: string, system = process.platform): boolean {
  const way = system === "darwin" ? relative(folder.toLowerCase(), path.toLowerCase()) : relative(folder, path);
  return way.split(sep)[0] !== ".." && !isAbsolute(way);
}
