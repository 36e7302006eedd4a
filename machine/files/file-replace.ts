import { createHash, randomUUID } from "node:crypto";
import { type FileHandle, open, readdir, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { CodedError, compact } from "../../shared/index.ts";
import { captureDiskStamp, type DiskStamp, isRewritten, sameStamp } from "./disk-stamp.ts";
import { type StepHooks, syncDirectory, withOpenFile } from "./durable-file.ts";
import { isWriteProtected, PRIVATE_FILE_MODE, removeQuietly, setMode, unlessMissing } from "./file-system.ts";

export class FileReplaceError extends CodedError<
  "EXTERNAL_MODIFICATION" | "PERSISTENCE_FAILED" | "PERSISTENCE_COMMIT_UNCERTAIN"
> {
  /** Whether the file had already been renamed when the error occurred. */
  readonly replacementMayHaveOccurred = this.code === "PERSISTENCE_COMMIT_UNCERTAIN";
}

export type FileReplaceStep =
  | "temp-write"
  | "temp-fsync"
  | "before-second-check"
  | "before-rename"
  | "after-rename-before-directory-fsync"
  | "directory-fsync"
  | "after-replace-stamp";

export interface ReplaceTarget {
  readonly targetPath: string;
  /** The expected version of the file. Undefined if the file must not exist. */
  readonly expectedStamp?: DiskStamp;
}

export interface PreparedReplacement extends ReplaceTarget {
  readonly tempPath: string;
  readonly outputHash: string;
  readonly outputSize: number;
  readonly sourceMode: number;
}

export interface CommitOptions {
  /** Replaces a file that another program has changed. "overwrite-unless-rewritten" does so only if its content is the same. */
  readonly onExternalModification?: "overwrite" | "overwrite-unless-rewritten";
}

interface CommitResult {
  readonly diskStamp: DiskStamp;
  readonly outputHash: string;
  /** The value is "atomic-overwrite" if the change of another program was overwritten. */
  readonly guaranteeLevel: "stable-handle-double-check" | "atomic-overwrite";
}

type Chunks = AsyncIterable<Uint8Array> | Iterable<Uint8Array>;

const MAX_FILE_NAME_BYTES = 255;

/**
 * Replaces a file so that it always has either its old or its new content. The new content is first written to a
 * temporary file in the same folder. Then `commit` renames that file, or `discard` removes it.
 */
export class FileReplaceGuard {
  readonly #hooks: StepHooks<FileReplaceStep>;

  constructor(hooks: StepHooks<FileReplaceStep> = {}) {
    this.#hooks = hooks;
  }

  prepare({ bytes, ...target }: ReplaceTarget & { bytes: Uint8Array }): Promise<PreparedReplacement> {
    return this.prepareStream({ ...target, expectedSize: bytes.length, createStream: () => [bytes] });
  }

  async prepareStream(
    request: ReplaceTarget & { expectedSize?: number; createStream: () => Chunks },
  ): Promise<PreparedReplacement> {
    const { targetPath, expectedStamp, expectedSize } = request;
    const tempPath = tempPathFor(targetPath);
    try {
      const sourceMode = await modeFor(request);
      await this.#hooks.before?.("temp-write");
      const output = await withOpenFile(open(tempPath, "wx", sourceMode), (file) =>
        this.#writeDurably(file, request.createStream()),
      );
      await setMode(tempPath, sourceMode);
      await syncDirectory(dirname(targetPath));
      if (output.outputSize !== (expectedSize ?? output.outputSize)) throw new Error("streamed output size mismatch");
      return compact({ targetPath, tempPath, expectedStamp, ...output, sourceMode });
    } catch (cause) {
      await removeQuietly(tempPath);
      if (cause instanceof FileReplaceError) throw cause;
      throw new FileReplaceError("PERSISTENCE_FAILED", "The replacement output could not be prepared", { cause });
    }
  }

  async commit(prepared: PreparedReplacement, options: CommitOptions = {}): Promise<CommitResult> {
    const guaranteeLevel = await this.#moveIntoPlace(prepared, options);
    try {
      await this.#hooks.before?.("after-rename-before-directory-fsync");
      await this.#hooks.before?.("directory-fsync");
      await syncDirectory(dirname(prepared.targetPath));
      await this.#hooks.before?.("after-replace-stamp");
      const diskStamp = await captureDiskStamp(prepared.targetPath);
      return { diskStamp, outputHash: prepared.outputHash, guaranteeLevel };
    } catch (cause) {
      const message = "The target may have been replaced but commit could not be confirmed";
      throw new FileReplaceError("PERSISTENCE_COMMIT_UNCERTAIN", message, { cause });
    }
  }

  discard(prepared: PreparedReplacement): Promise<void> {
    return rm(prepared.tempPath, { force: true });
  }

  async #writeDurably(file: FileHandle, chunks: Chunks): Promise<{ outputHash: string; outputSize: number }> {
    const digest = createHash("sha256");
    let outputSize = 0;
    for await (const chunk of chunks) {
      digest.update(chunk);
      outputSize += chunk.length;
      await file.appendFile(chunk);
    }
    await this.#hooks.before?.("temp-fsync");
    await file.sync();
    if ((await file.stat()).size !== outputSize) throw new Error("short temp write");
    return { outputHash: digest.digest("hex"), outputSize };
  }

  async #moveIntoPlace(prepared: PreparedReplacement, options: CommitOptions): Promise<CommitResult["guaranteeLevel"]> {
    try {
      await this.#hooks.before?.("before-second-check");
      const guaranteeLevel = await checkTarget(prepared, options);
      await this.#hooks.before?.("before-rename");
      await rename(prepared.tempPath, prepared.targetPath);
      return guaranteeLevel;
    } catch (cause) {
      await removeQuietly(prepared.tempPath);
      if (cause instanceof FileReplaceError) throw cause;
      throw new FileReplaceError("PERSISTENCE_FAILED", "The target was not replaced", { cause });
    }
  }
}

/**
 * Removes the temporary files of saves that were killed. The caller must own the target, so that no save is running.
 */
export async function removeAbandonedReplacements(targetPath: string): Promise<void> {
  const folder = dirname(targetPath);
  const stemOf = (name: string) => /^(.*)\.[0-9a-f-]{36}\.saving$/.exec(name)?.[1];
  const stem = stemOf(basename(tempPathFor(targetPath)));
  // If a name was shortened, the file may belong to another presentation.
  if (stem !== `.${basename(targetPath)}`) return;
  for (const name of await readdir(folder)) if (stemOf(name) === stem) await removeQuietly(join(folder, name));
}

/** The name of the target is shortened if the name of the temporary file would become too long. */
function tempPathFor(targetPath: string): string {
  const suffix = `.${randomUUID()}.saving`;
  const name = `.${basename(targetPath)}`;
  const { read } = new TextEncoder().encodeInto(name, new Uint8Array(MAX_FILE_NAME_BYTES - suffix.length));
  return join(dirname(targetPath), name.slice(0, read) + suffix);
}

/** If the file has disappeared, `commit` reports that as a change by another program. */
async function modeFor({ targetPath, expectedStamp }: ReplaceTarget): Promise<number> {
  const status = expectedStamp && (await unlessMissing(stat(targetPath)));
  if (!status) return PRIVATE_FILE_MODE;
  if (await isWriteProtected(targetPath)) throw new CodedError("EACCES", "The target is write-protected");
  return status.mode & 0o777;
}

async function checkTarget(target: ReplaceTarget, options: CommitOptions): Promise<CommitResult["guaranteeLevel"]> {
  const { targetPath, expectedStamp } = target;
  if (!expectedStamp) {
    if (!(await unlessMissing(stat(targetPath)))) return "stable-handle-double-check";
    throw new FileReplaceError("EXTERNAL_MODIFICATION", "The Save As target appeared after reservation");
  }
  const stamp = await captureDiskStamp(targetPath).catch((cause) => {
    throw new FileReplaceError("EXTERNAL_MODIFICATION", "The source disappeared before replacement", { cause });
  });
  if (sameStamp(stamp, expectedStamp)) return "stable-handle-double-check";
  const { onExternalModification: way } = options;
  if (way === "overwrite" || (way && !isRewritten(expectedStamp, stamp))) return "atomic-overwrite";
  throw new FileReplaceError("EXTERNAL_MODIFICATION", "The source changed after save preparation");
}
