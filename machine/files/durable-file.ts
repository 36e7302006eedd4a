import { type FileHandle, open } from "node:fs/promises";
import { rename } from "@quorvel/service-host/held-files";
import { errorCode } from "../../shared/index.ts";
import { PRIVATE_FILE_MODE, removeQuietly, setMode } from "./file-system.ts";

/** `before` is awaited ahead of each durable step, and its failure counts as the step's. The application sets none. */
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

/** Makes the names in a directory durable, and fails where that cannot be done. */
export function syncDirectoryStrictly(path: string): Promise<void> {
  return withOpenFile(open(path, "r"), (directory) => directory.sync());
}

/** Makes the names in a directory durable where the platform can. */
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

/** Chunks are written one after another, and none is held longer. */
export type FileContent = Uint8Array | string | readonly Uint8Array[] | AsyncIterable<Uint8Array>;

interface PrivateFileWrite {
  readonly path: string;
  readonly tempPath: string;
  readonly content: FileContent;
  readonly beforeSync?: () => Promise<void> | undefined;
  readonly beforeRename?: () => Promise<void> | undefined;
}

/** Gives `path` its new content in one step, readable by the user alone. Flushing the folder is left to the caller. */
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
