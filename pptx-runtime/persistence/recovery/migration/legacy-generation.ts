/** Validates recovery data in the old layout, whose manifest and records have no versions. Nothing is changed. */
import { join } from "node:path";
import { isSha256 } from "../../../../machine/index.ts";
import { compact, isRecord } from "../../../../shared/index.ts";
import { corruptStore } from "../../errors.ts";
import { inspectRecoveryJournal, isRepairableTailDamage } from "../journal/frames.ts";
import { type BlobReference, blobEntries, isWholeNumber, type RecoveryRecord } from "../journal/records.ts";
import { findMismatchedBlob } from "../store/blobs.ts";
import type { GenerationPaths } from "../store/layout.ts";
import { describesGeneration } from "../store/manifest.ts";
import { readOwnedRegularFile, requireOwnedDirectory } from "../store/owned-files.ts";

export const LEGACY_SCHEMA_VERSION = 1;
const MAX_MANIFEST_BYTES = 1024 * 1024;
const MAX_CONTENT_BYTES = 512 * 1024 * 1024;

interface LegacyGeneration {
  readonly manifest: Record<string, unknown>;
  /** The records without an incomplete last frame. */
  readonly records: readonly RecoveryRecord[];
}

/** Reads the manifest. JSON that isn't an object counts as an empty one. */
export async function readOwnedManifest(paths: GenerationPaths): Promise<Record<string, unknown>> {
  const manifest: unknown = JSON.parse((await readOwnedRegularFile(paths.manifest, MAX_MANIFEST_BYTES)).toString());
  return isRecord(manifest) ? manifest : {};
}

export async function validateLegacy(paths: GenerationPaths, recoveryId: string): Promise<LegacyGeneration> {
  await requireOwnedDirectory(paths.directory);
  await requireOwnedDirectory(paths.blobs);

  const manifest = await readOwnedManifest(paths);
  const isLegacy = manifest.schemaVersion === LEGACY_SCHEMA_VERSION && isRecord(manifest.binding);
  if (!isLegacy || !describesGeneration(manifest, recoveryId)) {
    throw corruptStore("Legacy recovery manifest is invalid");
  }

  const { records, tailDamage } = inspectRecoveryJournal(await readOwnedRegularFile(paths.journal, MAX_CONTENT_BYTES));
  if (tailDamage && !isRepairableTailDamage(tailDamage)) {
    throw corruptStore("Legacy recovery journal failed read-only validation");
  }

  const references = [...manifestCheckpoint(manifest), ...records.flatMap(blobEntries).map(checkedReference)];
  const readBlob = (hash: string) => readOwnedRegularFile(join(paths.blobs, hash), MAX_CONTENT_BYTES);
  if (await findMismatchedBlob(references, readBlob)) throw corruptStore("Legacy recovery blob hash is invalid");
  return { manifest, records };
}

function manifestCheckpoint({ checkpoint }: Record<string, unknown>): BlobReference[] {
  return isRecord(checkpoint) && isSha256(checkpoint.hash) ? [{ hash: checkpoint.hash }] : [];
}

function checkedReference({ hash, size }: Record<string, unknown>): BlobReference {
  if (!isSha256(hash)) throw corruptStore("Legacy recovery blob reference is invalid");
  if (size !== undefined && !isWholeNumber(size)) throw corruptStore("Legacy recovery blob size is invalid");
  return compact({ hash, size });
}
