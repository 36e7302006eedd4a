/** Reads recovery data without opening a store, so nothing is created, repaired or changed. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { unlessMissing } from "../../../../machine/index.ts";
import { corruptStore, RecoveryStoreError } from "../../errors.ts";
import { inspectRecoveryJournal, isRepairableTailDamage, type JournalInspection } from "../journal/frames.ts";
import { type BlobReference, checkpointOf, type RecoveryRecord, referencedBlobs } from "../journal/records.ts";
import { analyzeContentRecords } from "../replay/replay.ts";
import { corruptBlob, findMismatchedBlob } from "./blobs.ts";
import { generationPaths, isRecoveryId } from "./layout.ts";
import { type RecoveryManifest, validateManifest } from "./manifest.ts";

/**
 * The result of reading a journal. `tailDamage` can only be an incomplete last frame, since reading fails with any
 * other damage.
 */
export interface RecoveryScan extends JournalInspection {
  readonly manifest: RecoveryManifest;
}

export async function inspectRecoveryGeneration(
  rootDirectory: string,
  recoveryId: string,
  { verifyBlobs = false } = {},
): Promise<RecoveryScan> {
  if (!isRecoveryId(recoveryId)) throw corruptStore("Unsafe RecoveryId");
  const paths = generationPaths(rootDirectory, recoveryId);
  try {
    const manifest = validateManifest(JSON.parse(await readFile(paths.manifest, "utf8")), recoveryId);
    const journal = (await unlessMissing(readFile(paths.journal))) ?? new Uint8Array();
    const scan = { manifest, ...inspectRepairableJournal(journal) };
    if (verifyBlobs) {
      const mismatch = await findMismatchedBlob(blobsInUse(scan), (hash) => readFile(join(paths.blobs, hash)));
      if (mismatch) throw corruptBlob(mismatch.hash);
    }
    return scan;
  } catch (cause) {
    if (cause instanceof RecoveryStoreError) throw cause;
    throw corruptStore("The recovery generation cannot be inspected safely", { cause });
  }
}

export function inspectRepairableJournal(bytes: Uint8Array): JournalInspection {
  const inspection = inspectRecoveryJournal(bytes, { requireRecordVersions: true });
  const damage = inspection.tailDamage;
  if (damage && !isRepairableTailDamage(damage)) {
    throw corruptStore(`Recovery journal contains non-repairable ${damage.kind} damage`);
  }
  return inspection;
}

export function blobsInUse({ manifest, records }: RecoveryScan): BlobReference[] {
  const carriedOver = manifest.checkpoint ? [{ hash: manifest.checkpoint.hash }] : [];
  return [...carriedOver, ...recordsInForce(records).flatMap(referencedBlobs)];
}

/**
 * The records that are needed for recovery. Each checkpoint is a whole deck, so blobs of earlier records aren't read.
 */
export function recordsInForce(records: readonly RecoveryRecord[]): readonly RecoveryRecord[] {
  try {
    const { state, activeCompound } = analyzeContentRecords(records);
    if (activeCompound || !state.checkpoint) return records;
    return records.slice(
      Math.max(
        records.findLastIndex((record) => checkpointOf(record) === state.checkpoint),
        0,
      ),
    );
  } catch {
    // If a journal contradicts itself, all of its records may be needed.
    return records;
  }
}
