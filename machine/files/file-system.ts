import { access, chmod, constants, mkdir, rm, stat } from "node:fs/promises";
import { dirname, posix, win32 } from "node:path";
import { errorCode } from "../../shared/index.ts";

export const PRIVATE_FILE_MODE = 0o600;
export const PRIVATE_FOLDER_MODE = 0o700;

/**
 * Sets the permissions of a file or folder. The mode in a call that creates it is limited by the umask, and has no
 * effect if it already exists. Windows has no such permissions.
 */
export async function setMode(path: string, mode: number): Promise<void> {
  if (process.platform !== "win32") await chmod(path, mode);
}

export async function makePrivateFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: PRIVATE_FOLDER_MODE });
  await setMode(path, PRIVATE_FOLDER_MODE);
}

/**
 * Whether a file is read-only. Renaming another file over it would ignore that, and so would writing as an
 * administrator.
 */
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

/**
 * Whether the folder of a file no longer exists, because it was renamed, moved or deleted, or its drive was removed.
 */
export async function hasLostFolder(path: string): Promise<boolean> {
  return (await unlessMissing(stat(dirname(path)))) === undefined;
}

/** Removes a file and ignores errors, which must not hide the result of the work before. */
export async function removeQuietly(path: string): Promise<void> {
  await rm(path, { force: true }).catch(() => {});
}

/** The result of a file operation, or undefined if the file doesn't exist. Other errors are thrown. */
export async function unlessMissing<T>(operation: Promise<T>): Promise<T | undefined> {
  try {
    return await operation;
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

/**
 * The names on the way from a folder to a path. Empty if both are equal, and undefined if the path is outside of the
 * folder, such as on another drive. Links are not resolved. On macOS and Windows, upper and lower case are the same, as
 * in `Output` and `output`.
 */
export function wayFrom(folder: string, path: string, system = process.platform): string[] | undefined {
  const { relative, isAbsolute, sep } = system === "win32" ? win32 : posix;
  const way = system === "darwin" ? relative(folder.toLowerCase(), path.toLowerCase()) : relative(folder, path);
  if (way === "") return [];
  const names = way.split(sep);
  return names[0] === ".." || isAbsolute(way) ? undefined : path.split(sep).slice(-names.length);
}

/** Whether a path is inside a folder or the folder itself. */
export function liesIn(folder: string, path: string, system = process.platform): boolean {
  return wayFrom(folder, path, system) !== undefined;
}
