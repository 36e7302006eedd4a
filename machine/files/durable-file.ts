import { type FileHandle, open } from "node:fs/promises";
import { rename } from "@quorvel/service-host/held-files";
import { errorCode } from "../../shared/index.ts";
import { PRIVATE_FILE_MODE, removeQuietly, setMode } from "./file-system.ts";

/** `before` is called before each step, and its error counts as that of the step. Only tests use it. */
export interface StepHooks<Step extends string> {
  readonly before?: (step: Step) => Promise<void>;
}

/** The errors of platforms and file systems that can't flush a folder, such as Windows. */
const FLUSH_UNSUPPORTED = new Set<string | undefined>(["EINVAL", "ENOTSUP", "EISDIR", "EPERM"]);

export async function withOpenFile<T>(opening: Promise<FileHandle>, use: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await opening;
  try {
    return await use(file);
  } finally {
    await file.close();
  }
}

/** Flushes a folder to the disk. Throws if the system can't do that. */
export function syncDirectoryStrictly(path: string): Promise<void> {
  return withOpenFile(open(path, "r"), (directory) => directory.sync());
}

/** Flushes a folder to the disk, if the system can do that. */
export async function syncDirectory(path: string): Promise<void> {
  try {
    await syncDirectoryStrictly(path);
  } catch (error) {
    if (!FLUSH_UNSUPPORTED.has(errorCode(error))) throw error;
  }
}

export function truncateDurably(path: string, length: number): Promise<void> {
  return withOpenFile(open(path, "r+"), async (file) => {
    await file.truncate(length);
    await file.sync();
  });
}

/** The chunks are written one after another, so that only one is in memory. */
export type FileContent = Uint8Array | string | readonly Uint8Array[] | AsyncIterable<Uint8Array>;

interface PrivateFileWrite {
  readonly path: string;
  readonly tempPath: string;
  readonly content: FileContent;
  readonly beforeSync?: () => Promise<void> | undefined;
  readonly beforeRename?: () => Promise<void> | undefined;
}

/**
 * Replaces the content of a file in a single step. Only the user can read the file. The caller has to flush the folder.
 */
export async function writePrivateFile(write: PrivateFileWrite): Promise<void> {
  const { content } = write;
  const chunks = typeof content === "string" || content instanceof Uint8Array ? [content] : content;
  try {
    await withOpenFile(open(write.tempPath, "wx", PRIVATE_FILE_MODE), async (file) => {
      for await (const chunk of chunks) await file.appendFile(chunk);
      await write.beforeSync?.();
      await file.sync();
    });
    await write.beforeRename?.();
    await rename(write.tempPath, write.path);
  } catch (error) {
    await removeQuietly(write.tempPath);
    throw error;
  }
  await setMode(write.path, PRIVATE_FILE_MODE);
}
