import type { BigIntStats } from "node:fs";
import { type FileHandle, open, realpath } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { errorCode } from "../../shared/index.ts";
import { cfbKind } from "./compound-file.ts";
import { type DiskStamp, diskStamp, sameStamp, statusAsOpen, volumeIdOf } from "./disk-stamp.ts";
import { DocumentSourceError } from "./errors.ts";

/** The identity of a document. Two paths refer to the same document if their keys are equal. */
export interface DocumentIdentity {
  readonly requestedPath: string;
  /** The path without symbolic links, in the spelling of the file system. */
  readonly canonicalPath: string;
  /** The volume and the canonical path in Unicode NFC. */
  readonly key: string;
  readonly volumeId: string;
}

interface VerifiedRead {
  readonly identity: DocumentIdentity;
  readonly bytes: Uint8Array;
  readonly diskStamp: DiskStamp;
}

interface SaveTargetIdentity {
  readonly identity: DocumentIdentity;
  /** The stamp of the existing file. Undefined if there is none. */
  readonly expectedStamp?: DiskStamp;
}

const DEFAULT_MAX_BYTES = 2 * 1024 ** 3;
/** The maximum size of a read call, which must be less than 2 GiB. */
const MAX_READ_CALL_BYTES = 1024 ** 3;

/** Identifies presentation files and reads them. The content is always a consistent version of a single file. */
export class StableDocumentSource {
  readonly #maxBytes: number;

  constructor({ maxBytes = DEFAULT_MAX_BYTES }: { maxBytes?: number } = {}) {
    this.#maxBytes = maxBytes;
  }

  async identify(path: string): Promise<DocumentIdentity> {
    try {
      const canonicalPath = await realpath(path);
      return identityOf(path, canonicalPath, await statusAsOpen(canonicalPath));
    } catch (cause) {
      throw new DocumentSourceError("SOURCE_UNAVAILABLE", "The source path is unavailable", { cause });
    }
  }

  /** Identifies a file, which may not exist yet. Nothing is created. */
  async identifySaveTarget(path: string): Promise<SaveTargetIdentity> {
    const requestedPath = resolve(path);
    try {
      const identity = await this.identify(requestedPath);
      return { identity, expectedStamp: diskStamp(await statusAsOpen(identity.canonicalPath)) };
    } catch (error) {
      if (errorCode(error instanceof DocumentSourceError ? error.cause : error) !== "ENOENT") throw error;
      return { identity: await identifyNewFile(requestedPath) };
    }
  }

  /** Reads the whole file. Throws if the file was changed or replaced meanwhile. */
  async readVerified(path: string, expected: DocumentIdentity): Promise<VerifiedRead> {
    let file: FileHandle | undefined;
    try {
      file = await open(path, "r");
      const content = await this.#readUnchanged(file, expected);
      const identity = await this.identify(path);
      if (identity.key !== expected.key) {
        throw new DocumentSourceError("SOURCE_IDENTITY_CHANGED", "The source path changed identity during the read");
      }
      return { identity, ...content };
    } catch (cause) {
      if (cause instanceof DocumentSourceError) throw cause;
      throw new DocumentSourceError("SOURCE_UNAVAILABLE", "The source could not be read safely", { cause });
    } finally {
      await file?.close().catch(() => {});
    }
  }

  async #readUnchanged(file: FileHandle, expected: DocumentIdentity): Promise<Omit<VerifiedRead, "identity">> {
    const before = await file.stat({ bigint: true });
    if (canonicalKey(expected.canonicalPath, before) !== expected.key) {
      const message = "The opened file does not match the reserved canonical path";
      throw new DocumentSourceError("SOURCE_IDENTITY_CHANGED", message);
    }
    if (before.size > this.#maxBytes) {
      throw new DocumentSourceError("SOURCE_TOO_LARGE", `The source exceeds the ${this.#maxBytes} byte read limit`);
    }
    const bytes = await readUpTo(file, Number(before.size));
    refuseCompoundFile(bytes);
    const after = diskStamp(await file.stat({ bigint: true }));
    if (!sameStamp(diskStamp(before), after)) {
      throw new DocumentSourceError("SOURCE_CHANGED", "The source changed during the stable-handle read");
    }
    return { bytes, diskStamp: after };
  }
}

function canonicalKey(canonicalPath: string, status: BigIntStats): string {
  return `${volumeIdOf(status)}:${canonicalPath.normalize("NFC")}`;
}

function identityOf(requestedPath: string, canonicalPath: string, status: BigIntStats): DocumentIdentity {
  return { requestedPath, canonicalPath, key: canonicalKey(canonicalPath, status), volumeId: volumeIdOf(status) };
}

/** Only the new name is normalised. On case-sensitive systems, a normalised folder name could be another folder. */
async function identifyNewFile(requestedPath: string): Promise<DocumentIdentity> {
  try {
    const folder = await realpath(dirname(requestedPath));
    const canonicalPath = join(folder, basename(requestedPath).normalize("NFC"));
    return identityOf(requestedPath, canonicalPath, await statusAsOpen(folder));
  } catch (cause) {
    throw new DocumentSourceError("SOURCE_UNAVAILABLE", "The Save As target directory is unavailable", { cause });
  }
}

async function readUpTo(file: FileHandle, size: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(size);
  let length = 0;
  while (length < size) {
    const { bytesRead } = await file.read(bytes, length, Math.min(size - length, MAX_READ_CALL_BYTES), length);
    if (bytesRead === 0) break;
    length += bytesRead;
  }
  return bytes.subarray(0, length);
}

function refuseCompoundFile(bytes: Uint8Array): void {
  const kind = cfbKind(bytes);
  if (kind === "encrypted") {
    throw new DocumentSourceError("SOURCE_ENCRYPTED", "Password-protected presentations are not supported");
  }
  if (kind === "legacy") {
    const message = "Legacy .ppt presentations must be converted to .pptx before opening";
    throw new DocumentSourceError("SOURCE_LEGACY_FORMAT", message);
  }
}
