import { access, chmod, constants, mkdir, rm, stat } from "node:fs/promises";
import { dirname, posix, win32 } from "node:path";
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
 * The names that lead from the folder to the path: none to itself, and nothing to what lies elsewhere, such as on another
 * drive. Links are not followed. On macOS, as on Windows, the `Output` that a person made is the folder that we call
 * `output`.
 */
export function wayFrom(folder: string, path: string, system = process.platform): string[] | undefined {
  const { relative, isAbsolute, sep } = system === "win32" ? win32 : posix;
  const way = system === "darwin" ? relative(folder.toLowerCase(), path.toLowerCase()) : relative(folder, path);
  if (way === "") return [];
  const names = way.split(sep);
  return names[0] === ".." || isAbsolute(way) ? undefined : path.split(sep).slice(-names.length);
}

/** A folder lies in itself. */
export function liesIn(folder: string, path: string, system = process.platform): boolean {
  return wayFrom(folder, path, system) !== undefined;
}
