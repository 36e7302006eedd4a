import { randomUUID } from "node:crypto";
import { appendFile, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import {
  isSha256,
  makePrivateFolder,
  PRIVATE_FILE_MODE,
  type StepHooks,
  setMode,
  syncDirectory,
  writePrivateFile,
} from "../../../../machine/index.ts";
import { errorCode } from "../../../../shared/index.ts";
import { corruptStore, RecoveryStoreError } from "../../errors.ts";
import { type NewRecoveryRecord, referencedBlobs } from "../journal/records.ts";
import { type JournalStep, JournalWriter } from "../journal/writer.ts";
import { savesAttemptedAfter } from "../replay/save-history.ts";
import { type BlobStep, corruptBlob, findMismatchedBlob, type PersistedBlob, writeBlob } from "./blobs.ts";
import { blobsInUse, inspectRepairableJournal, type RecoveryScan, recordsInForce } from "./inspection.ts";
import { type GenerationPaths, generationPaths, isRecoveryId } from "./layout.ts";
import {
  formatManifest,
  type NewGeneration,
  newManifest,
  type RecoveryManifest,
  validateManifest,
} from "./manifest.ts";

type RecoveryStoreStep = BlobStep | JournalStep | "manifest-replace" | "manifest-directory-fsync";
export type RecoveryStoreHooks = StepHooks<RecoveryStoreStep>;

/** The part of a recovery store that writes. */
export interface DurabilityPort {
  /** Stores blobs. `context` is for implementations with several documents. */
  persistBlobs(blobs: readonly PersistedBlob[], context?: { readonly documentId: string }): Promise<void>;
  /** Appends a record. Resolves with its sequence number once it is on disk. */
  appendRecord(record: NewRecoveryRecord): Promise<number>;
}

/**
 * The recovery data of an open document: a manifest, a journal and the blobs to which its records refer. No file is
 * kept open between operations. Appends are queued, but the caller has to prevent overlapping updates of the manifest.
 */
export class FileRecoveryStore implements DurabilityPort {
  readonly #root: string;
  readonly #recoveryId: string;
  readonly #paths: GenerationPaths;
  readonly #hooks: RecoveryStoreHooks;
  #writer: JournalWriter | undefined;
  #lastAppend: Promise<unknown> = Promise.resolve();

  constructor(rootDirectory: string, recoveryId: string, hooks: RecoveryStoreHooks = {}) {
    if (!isRecoveryId(recoveryId)) throw new TypeError("recoveryId contains unsafe path characters");
    this.#root = rootDirectory;
    this.#recoveryId = recoveryId;
    this.#paths = generationPaths(rootDirectory, recoveryId);
    this.#hooks = hooks;
  }

  get directory(): string {
    return this.#paths.directory;
  }

  /** Creates the recovery data, or opens existing ones. `generation` is only used for a new manifest. */
  async initialize(generation: NewGeneration): Promise<RecoveryManifest> {
    const { directory, blobs, journal } = this.#paths;
    try {
      for (const folder of [this.#root, directory, blobs]) await makePrivateFolder(folder);
      const manifest = await this.#openManifest(generation);
      await appendFile(journal, "", { mode: PRIVATE_FILE_MODE });
      await setMode(journal, PRIVATE_FILE_MODE);
      this.#writer = new JournalWriter(journal, inspectRepairableJournal(await readFile(journal)), this.#hooks);
      return manifest;
    } catch (cause) {
      if (cause instanceof RecoveryStoreError) throw cause;
      const message = "The recovery store could not be initialized";
      throw new RecoveryStoreError("RECOVERY_STORE_UNAVAILABLE", message, { cause });
    }
  }

  async persistBlobs(blobs: readonly PersistedBlob[]): Promise<void> {
    this.#requireInitialized();
    for (const blob of blobs) await writeBlob(this.#paths.blobs, blob, this.#hooks);
  }

  appendRecord(record: NewRecoveryRecord): Promise<number> {
    const append = this.#lastAppend.then(() => this.#requireInitialized().append(record));
    this.#lastAppend = append.catch(() => {});
    return append;
  }

  /** Reads the journal. An incomplete end is reported but not repaired, since a running append can look the same. */
  async scan({ verifyBlobs = false } = {}): Promise<RecoveryScan> {
    this.#requireInitialized();
    const manifest = await this.#readManifest();
    const journal = inspectRepairableJournal(await readFile(this.#paths.journal));
    if (verifyBlobs) {
      const mismatch = await findMismatchedBlob(recordsInForce(journal.records).flatMap(referencedBlobs), (hash) =>
        this.readBlob(hash).catch((cause) => Promise.reject(corruptBlob(hash, { cause }))),
      );
      if (mismatch) throw corruptBlob(mismatch.hash);
    }
    return { manifest, ...journal };
  }

  /**
   * Removes the incomplete frame that `scan` has found. There must not have been any append during the scan or since.
   */
  async repairTail(scan: RecoveryScan): Promise<void> {
    await this.#requireInitialized().repairTail(scan);
  }

  async updateManifest(change: (manifest: RecoveryManifest) => RecoveryManifest): Promise<RecoveryManifest> {
    const { manifest } = await this.scan();
    const generation = manifest.generation + 1;
    const changed = { ...change(manifest), generation, updatedAt: new Date().toISOString() };
    return this.#writeManifest(validateManifest(changed, this.#recoveryId)).catch((cause) => {
      // A full disk's own error has no path, and so wouldn't be recognised as one of the store.
      throw new RecoveryStoreError("RECOVERY_WRITE_FAILED", "The recovery manifest could not be written", { cause });
    });
  }

  /** Deletes unused blobs. A blob is written before its record, so this must not run while the document is writing. */
  async collectOrphanBlobs(): Promise<{ deleted: string[] }> {
    const scan = await this.scan();
    const inUse = new Set(blobsInUse(scan).map(({ hash }) => hash));
    for (const { checkpoint } of savesAttemptedAfter(recordsInForce(scan.records), 0)) inUse.add(checkpoint);
    const orphans = (await readdir(this.#paths.blobs)).filter((name) => isSha256(name) && !inUse.has(name));
    if ((await this.scan()).manifest.generation !== scan.manifest.generation) return { deleted: [] };
    for (const name of orphans) await rm(join(this.#paths.blobs, name), { force: true });
    if (orphans.length > 0) await syncDirectory(this.#paths.blobs);
    return { deleted: orphans };
  }

  /** Reads a blob without checking its hash. */
  async readBlob(hash: string): Promise<Uint8Array> {
    this.#requireInitialized();
    if (!isSha256(hash)) throw corruptStore("Invalid recovery blob hash");
    return readFile(join(this.#paths.blobs, hash));
  }

  #requireInitialized(): JournalWriter {
    if (this.#writer) return this.#writer;
    throw new RecoveryStoreError("RECOVERY_STORE_UNAVAILABLE", "The recovery store has not been initialized");
  }

  async #openManifest(generation: NewGeneration): Promise<RecoveryManifest> {
    try {
      const manifest = await this.#readManifest();
      await setMode(this.#paths.manifest, PRIVATE_FILE_MODE);
      return manifest;
    } catch (error) {
      if (!(error instanceof RecoveryStoreError) || errorCode(error.cause) !== "ENOENT") throw error;
      return this.#writeManifest(newManifest(this.#recoveryId, generation));
    }
  }

  async #readManifest(): Promise<RecoveryManifest> {
    let parsed: unknown;
    try {
      parsed = JSON.parse(await readFile(this.#paths.manifest, "utf8"));
    } catch (cause) {
      throw corruptStore("The recovery manifest is invalid", { cause });
    }
    return validateManifest(parsed, this.#recoveryId);
  }

  async #writeManifest(manifest: RecoveryManifest): Promise<RecoveryManifest> {
    await writePrivateFile({
      path: this.#paths.manifest,
      tempPath: join(this.directory, `.manifest.${randomUUID()}.tmp`),
      content: formatManifest(manifest),
      beforeRename: () => this.#hooks.before?.("manifest-replace"),
    });
    await this.#hooks.before?.("manifest-directory-fsync");
    await syncDirectory(this.directory);
    return manifest;
  }
}
