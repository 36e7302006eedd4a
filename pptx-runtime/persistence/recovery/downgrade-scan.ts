/**
 * Finds the work that only the recovery store has. Older versions of the application can't read the store, so this work
 * is exported before one of them is installed. Nothing is written, and no lock is taken.
 */
import type { Dirent } from "node:fs";
import { lstat, readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isSha256, sha256, unlessMissing } from "../../../machine/index.ts";
import { compact, errorMessage } from "../../../shared/index.ts";
import { corruptStore } from "../errors.ts";
import { analyzeContentRecords } from "./replay/replay.ts";
import { incompleteSaveIds, savedState } from "./replay/save-history.ts";
import type { Replay } from "./replay/state.ts";
import { inspectRecoveryGeneration, type RecoveryScan } from "./store/inspection.ts";
import { generationPaths, isRecoveryId, MIGRATING_SUFFIX } from "./store/layout.ts";
import type { RecoveryBinding } from "./store/manifest.ts";
import { requireOwnedDirectory } from "./store/owned-files.ts";

export interface RecoveryDowngradeCandidate {
  readonly recoveryId: string;
  readonly generation: number;
  readonly binding: RecoveryBinding;
  /** The result: the saved file is enough, there is unsaved content to export first, or the state is unknown. */
  readonly classification: "clean-compatible" | "dirty-export-required" | "uncertain-blocked";
  readonly revision: number;
  readonly savedRevision: number;
  readonly checkpointHash?: string;
  readonly sourceHash?: string;
  /** The reason for "blocked". */
  readonly reason?: string;
  /** The digest of the JSON of the fields above, in this order. */
  readonly fingerprint: string;
}

type Findings = Omit<RecoveryDowngradeCandidate, "fingerprint">;

/** Returns a candidate for each entry of the recovery folder, sorted by name. One that can't be read is "blocked". */
export async function scanRecoveryDowngradeCandidates(rootDirectory: string): Promise<RecoveryDowngradeCandidate[]> {
  const entries = (await unlessMissing(readdir(rootDirectory, { withFileTypes: true }))) ?? [];
  const candidates: RecoveryDowngradeCandidate[] = [];
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    candidates.push(await examineCandidate(rootDirectory, entry));
  }
  return candidates;
}

export async function examineCandidate(rootDirectory: string, entry: Dirent): Promise<RecoveryDowngradeCandidate> {
  const findings = await examine(rootDirectory, entry).catch((error) => blocked(entry.name, errorMessage(error)));
  return { ...findings, fingerprint: sha256(JSON.stringify(findings)) };
}

/** The unsaved presentation of a candidate, if its data haven't changed since the scan. */
export async function readRecoveryDowngradeCheckpoint(
  rootDirectory: string,
  candidate: RecoveryDowngradeCandidate,
): Promise<Uint8Array> {
  const { classification, recoveryId, checkpointHash } = candidate;
  if (classification !== "dirty-export-required" || !isRecoveryId(recoveryId) || !isSha256(checkpointHash)) {
    throw corruptStore("Recovery candidate does not contain an exportable checkpoint");
  }
  await requireUnchanged(rootDirectory, candidate);
  const bytes = await readCheckpoint(generationPaths(rootDirectory, recoveryId).blobs, checkpointHash);
  await requireUnchanged(rootDirectory, candidate);
  return bytes;
}

async function examine(rootDirectory: string, entry: Dirent): Promise<Findings> {
  const recoveryId = entry.name;
  if (recoveryId.endsWith(MIGRATING_SUFFIX)) return blocked(recoveryId, "migration-in-progress");
  if (!entry.isDirectory() || !isRecoveryId(recoveryId)) return blocked(recoveryId, "unsafe-root-entry");
  await requireOwnedDirectory(join(rootDirectory, recoveryId), "Unsafe recovery generation directory");

  const scan = await inspectRecoveryGeneration(rootDirectory, recoveryId, { verifyBlobs: true });
  const replay = analyzeContentRecords(scan.records);
  const { savedRevision, sourceHash, dirty } = savedState(scan.records);
  const reason = uncertainty(scan, replay);
  const settled = dirty && scan.manifest.clean !== true ? "dirty-export-required" : "clean-compatible";
  return compact<Findings>({
    recoveryId,
    generation: scan.manifest.generation,
    binding: scan.manifest.binding,
    classification: reason ? "uncertain-blocked" : settled,
    revision: replay.state.revision,
    savedRevision,
    checkpointHash: replay.state.checkpoint,
    sourceHash,
    reason,
  });
}

function uncertainty({ tailDamage, manifest, records }: RecoveryScan, replay: Replay): string | undefined {
  if (tailDamage) return `journal-${tailDamage.kind}`;
  if (manifest.pendingRekey) return "pending-rekey";
  if (replay.activeCompound) return "active-compound";
  return incompleteSaveIds(records).length > 0 ? "incomplete-save" : undefined;
}

function blocked(recoveryId: string, reason: string): Findings {
  return {
    recoveryId,
    generation: 0,
    binding: { kind: "untitled" },
    classification: "uncertain-blocked",
    revision: 0,
    savedRevision: 0,
    reason,
  };
}

async function requireUnchanged(rootDirectory: string, seen: RecoveryDowngradeCandidate): Promise<void> {
  const candidates = await scanRecoveryDowngradeCandidates(rootDirectory);
  const now = candidates.find(({ recoveryId }) => recoveryId === seen.recoveryId);
  if (now?.classification !== "dirty-export-required" || now.fingerprint !== seen.fingerprint) {
    throw corruptStore("Recovery generation changed before export");
  }
}

async function readCheckpoint(blobFolder: string, hash: string): Promise<Uint8Array> {
  const path = join(blobFolder, hash);
  const before = await lstat(path, { bigint: true });
  if (!before.isFile()) throw corruptStore("Recovery checkpoint path is unsafe");
  const bytes = await readFile(path);
  const after = await lstat(path, { bigint: true });
  const sameFile = after.isFile() && after.dev === before.dev && after.ino === before.ino && after.size === before.size;
  if (!sameFile || sha256(bytes) !== hash) throw corruptStore("Recovery checkpoint changed during export");
  return bytes;
}
