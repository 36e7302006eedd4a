import { randomUUID } from "node:crypto";
import { lstat, mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import {
  PRIVATE_FOLDER_MODE,
  syncDirectoryStrictly,
  unlessMissing,
  writePrivateFile,
} from "../../../../machine/index.ts";
import { corruptStore, RecoveryStoreError } from "../../errors.ts";
import { encodeRecoveryJournal } from "../journal/frames.ts";
import { RECORD_VERSIONS, type RecoveryRecord } from "../journal/records.ts";
import { type GenerationPaths, generationPaths, isRecoveryId, MIGRATING_SUFFIX } from "../store/layout.ts";
import { formatManifest, hasCurrentVersions, MANIFEST_VERSIONS } from "../store/manifest.ts";
import { requireOwnedDirectory } from "../store/owned-files.ts";
import { LEGACY_SCHEMA_VERSION, readOwnedManifest, validateLegacy } from "./legacy-generation.ts";

/**
 * Moves recovery data from the old folder to the present one. They are validated first, and converted under a temporary
 * name. If this is interrupted, the next call completes it.
 */
export async function migrateRecoveryNamespaceV3(options: {
  rootDirectory: string;
  legacyRootDirectory?: string;
  recoveryId: string;
}): Promise<void> {
  const { rootDirectory, legacyRootDirectory, recoveryId } = options;
  if (!legacyRootDirectory || legacyRootDirectory === rootDirectory) return;
  if (!isRecoveryId(recoveryId)) throw corruptStore("Unsafe RecoveryId");
  const roots = [legacyRootDirectory, rootDirectory];
  for (const root of roots) await mkdir(root, { recursive: true, mode: PRIVATE_FOLDER_MODE });

  const legacy = generationPaths(legacyRootDirectory, recoveryId);
  const working = generationPaths(rootDirectory, recoveryId + MIGRATING_SUFFIX);
  const target = generationPaths(rootDirectory, recoveryId);
  const [hasLegacy, hasWorking, hasTarget] = await Promise.all([legacy, working, target].map(exists));
  if (!hasLegacy && !hasWorking) return;
  if (hasTarget) throw conflict("RECOVERY_GENERATION_CONFLICT: v2 and v3 generations both exist");
  if (hasLegacy && hasWorking) throw conflict("RECOVERY_GENERATION_CONFLICT");

  if (hasLegacy) {
    await validateLegacy(legacy, recoveryId);
    await rename(legacy.directory, working.directory);
    for (const root of roots) await syncFolder(root);
  }
  await convertInPlace(working, recoveryId);
  await rename(working.directory, target.directory);
  await syncFolder(rootDirectory);
}

/** The manifest's version marks the conversion as done, so it is written last. */
async function convertInPlace(paths: GenerationPaths, recoveryId: string): Promise<void> {
  await requireOwnedDirectory(paths.directory);
  const found = await readOwnedManifest(paths);
  if (hasCurrentVersions(found)) return;
  if (found.schemaVersion !== LEGACY_SCHEMA_VERSION) {
    throw new RecoveryStoreError("RECOVERY_READER_UNSUPPORTED", "Migrating recovery manifest is unsupported");
  }
  const { manifest, records } = await validateLegacy(paths, recoveryId);
  await rewriteJournalV3(paths, records);
  await writeManifestV3(paths, manifest);
}

function rewriteJournalV3(paths: GenerationPaths, records: readonly RecoveryRecord[]): Promise<void> {
  const journal = encodeRecoveryJournal(records.map((record) => ({ ...record, ...RECORD_VERSIONS })));
  return replaceFile(paths.journal, ".journal-v3-", journal);
}

function writeManifestV3(paths: GenerationPaths, legacy: Record<string, unknown>): Promise<void> {
  const manifest = { ...legacy, ...MANIFEST_VERSIONS, updatedAt: new Date().toISOString() };
  return replaceFile(paths.manifest, ".manifest-v3-", formatManifest(manifest));
}

async function replaceFile(path: string, tempPrefix: string, content: Uint8Array | string): Promise<void> {
  await writePrivateFile({ path, tempPath: join(dirname(path), `${tempPrefix}${randomUUID()}.tmp`), content });
  await syncFolder(dirname(path));
}

async function syncFolder(path: string): Promise<void> {
  if (process.platform !== "win32") await syncDirectoryStrictly(path);
}

async function exists({ directory }: GenerationPaths): Promise<boolean> {
  return (await unlessMissing(lstat(directory))) !== undefined;
}

function conflict(message: string): RecoveryStoreError {
  return new RecoveryStoreError("RECOVERY_GENERATION_CONFLICT", message);
}
