/** The folder of blobs. Each is a whole presentation in a file, which is named after the SHA-256 of its bytes. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import {
  isSha256,
  type StepHooks,
  sha256,
  sha256OfFile,
  syncDirectory,
  unlessMissing,
  writePrivateFile,
} from "../../../../machine/index.ts";
import { sumOf } from "../../../../shared/index.ts";
import { corruptStore, RecoveryStoreError } from "../../errors.ts";
import type { BlobReference } from "../journal/records.ts";

export type BlobStep =
  "blob-temp-write" | "blob-file-fsync" | "blob-hash-verify" | "blob-rename" | "blob-directory-fsync";

export interface PersistedBlob {
  /** The hash, which the store checks. */
  readonly hash: string;
  /** The content as consecutive pieces. */
  readonly chunks: readonly Uint8Array[];
  readonly role?: string;
  readonly mediaType?: string;
}

export function sizeOf({ chunks }: Pick<PersistedBlob, "chunks">): number {
  return sumOf(chunks.map(({ length }) => length));
}

/** Writes a blob. If this fails, there is no incomplete file under its name. */
export async function writeBlob(folder: string, blob: PersistedBlob, hooks: StepHooks<BlobStep>): Promise<void> {
  const { hash } = blob;
  try {
    if (!isSha256(hash)) throw new Error("The claimed hash is none");
    const existing = await unlessMissing(sha256OfFile(join(folder, hash)));
    if (!existing) await writeNewBlob(folder, blob, hooks);
    else if (existing !== hash) throw corruptStore(`Existing recovery blob ${hash} is corrupt`);
  } catch (cause) {
    if (cause instanceof RecoveryStoreError) throw cause;
    const message = `Recovery blob ${hash} could not be made durable`;
    throw new RecoveryStoreError("RECOVERY_BLOB_WRITE_FAILED", message, { cause });
  }
}

async function writeNewBlob(
  folder: string,
  { hash, chunks }: PersistedBlob,
  hooks: StepHooks<BlobStep>,
): Promise<void> {
  const tempPath = join(folder, `.${hash}.${randomUUID()}.tmp`);
  await hooks.before?.("blob-temp-write");
  await writePrivateFile({
    path: join(folder, hash),
    tempPath,
    content: chunks,
    beforeSync: () => hooks.before?.("blob-file-fsync"),
    beforeRename: async () => {
      await hooks.before?.("blob-hash-verify");
      if ((await sha256OfFile(tempPath)) !== hash) throw new Error("The blob does not have the claimed hash on disk");
      await hooks.before?.("blob-rename");
    },
  });
  await hooks.before?.("blob-directory-fsync");
  await syncDirectory(folder);
}

/** Finds the first reference whose blob has other content. `read` is only called once for each blob. */
export async function findMismatchedBlob(
  references: readonly BlobReference[],
  read: (hash: string) => Promise<Uint8Array>,
): Promise<BlobReference | undefined> {
  const verifiedSizes = new Map<string, number>();
  for (const reference of references) {
    const { hash, size } = reference;
    if (!isSha256(hash)) throw new Error("Invalid recovery blob hash");
    if (!verifiedSizes.has(hash)) {
      const bytes = await read(hash);
      if (sha256(bytes) !== hash) return reference;
      verifiedSizes.set(hash, bytes.length);
    }
    if (size !== undefined && size !== verifiedSizes.get(hash)) return reference;
  }
  return undefined;
}

export function corruptBlob(hash: string, options?: ErrorOptions): RecoveryStoreError {
  return corruptStore(`Recovery record references missing or corrupt blob ${hash}`, options);
}
