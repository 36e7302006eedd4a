import type {
  CommitOptions,
  FileReplaceGuard,
  PreparedReplacement,
  ReplaceTarget,
  StepHooks,
} from "../../../machine/index.ts";
import {
  captureDiskStamp,
  type DiskStamp,
  type DocumentOwnershipGuard,
  FileReplaceError,
  sha256OfFile,
} from "../../../machine/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import type { PersistentDocument, SaveResult } from "../port.ts";
import type { NewRecoveryRecord } from "../recovery/journal/records.ts";
import { sizeOf } from "../recovery/store/blobs.ts";
import type { FileRecoveryStore } from "../recovery/store/store.ts";
import { referenceTo, type SerializedState } from "./checkpoint-blob.ts";
import { appendFor } from "./document-journal.ts";

type CoordinatorStep =
  | "after-save-intent"
  | "after-path-rekey-pending-record"
  | "after-pending-manifest"
  | "after-save-prepared"
  | "after-replace"
  | "after-save-committed"
  | "after-manifest-switch"
  | "after-path-rekey-committed"
  | "before-ownership-transfer";

export interface CoordinatorHooks extends StepHooks<CoordinatorStep> {
  /** Called when a save has its snapshot, before it is serialised. */
  readonly afterSnapshot?: (document: PersistentDocument) => Promise<void>;
}

export interface SaveServices {
  readonly recovery: FileRecoveryStore;
  readonly replaceGuard: FileReplaceGuard;
  readonly ownership: DocumentOwnershipGuard;
  readonly hooks?: CoordinatorHooks;
}

/** The content of a save, which is prepared before anything is written. */
export interface PreparedSave extends SerializedState {
  readonly saveId: string;
  readonly sourceRevision: number;
  readonly sourceStateId: string;
}

/** The destination of a save. It only has a `targetKey` for a Save As. */
type Destination = ReplaceTarget & { readonly targetKey?: string };

/**
 * The common steps of a save and a Save As. The records are written in an order by which the journal and the file's
 * digest tell after a crash whether the file was replaced: intent, prepared, the rename, committed.
 */
export class SaveAttempt {
  readonly #destination: Destination;
  readonly #saveAsMark: { saveAs?: true };
  #replacement: PreparedReplacement | undefined;
  #replaced = false;
  #committedStamp: DiskStamp | undefined;
  #recovered = false;

  constructor(
    readonly services: SaveServices,
    readonly document: PersistentDocument,
    readonly save: PreparedSave,
    destination: Destination,
  ) {
    this.#destination = destination;
    this.#saveAsMark = destination.targetKey === undefined ? {} : { saveAs: true };
  }

  /** The new file's stamp, once the commit is in the journal. Later failures don't undo the save. */
  get committedStamp(): DiskStamp | undefined {
    return this.#committedStamp;
  }

  async step(name: CoordinatorStep): Promise<void> {
    await this.services.hooks?.before?.(name);
  }

  async append({ kind, ...members }: NewRecoveryRecord): Promise<void> {
    await appendFor(this.document, this.services.recovery, { kind, saveId: this.save.saveId, ...members });
  }

  /**
   * Records the beginning of a save. Recovery finds its blob by `outputHash`, which isn't a normal reference, since the
   * blob may never be written.
   */
  async recordIntent(): Promise<void> {
    const { sourceRevision, sourceStateId, blob } = this.save;
    const { targetPath, targetKey, expectedStamp: expectedDiskStamp } = this.#destination;
    const intent = { sourceRevision, sourceStateId, targetPath, targetKey, expectedDiskStamp, ...this.#saveAsMark };
    await this.append({ kind: "save-intent", ...intent, outputHash: blob.hash });
    await this.step("after-save-intent");
  }

  async replaceFile(options?: CommitOptions): Promise<DiskStamp> {
    const { diskStamp } = await this.services.replaceGuard.commit(await this.#prepareReplacement(), options);
    this.#replaced = true;
    await this.step("after-replace");
    await this.#recordCommit("save-committed", diskStamp);
    await this.step("after-save-committed");
    return diskStamp;
  }

  mayHaveReplacedFile(failure: unknown): boolean {
    return this.#replaced || (failure instanceof FileReplaceError && failure.replacementMayHaveOccurred);
  }

  /** Checks by the file's content whether it was replaced, and records the result. */
  async confirmOutput(): Promise<DiskStamp> {
    const { targetPath } = this.#destination;
    if ((await sha256OfFile(targetPath)) !== this.save.blob.hash) {
      const message = "The target does not match the prepared output";
      throw new PersistenceCoordinatorError("PERSISTENCE_COMMIT_UNCERTAIN", message);
    }
    const diskStamp = await captureDiskStamp(targetPath);
    await this.#recordCommit("save-recovered-commit", diskStamp);
    this.#recovered = true;
    return diskStamp;
  }

  publish(diskStamp: DiskStamp): SaveResult {
    return publishSave(this.document, this.save, diskStamp, this.#recovered);
  }

  async discardReplacement(): Promise<void> {
    if (this.#replacement) await this.services.replaceGuard.discard(this.#replacement).catch(() => {});
  }

  async recordAbort(failure: unknown): Promise<void> {
    try {
      const { sourceRevision } = this.save;
      await this.append({ kind: "save-aborted", sourceRevision, reason: errorMessage(failure) });
    } catch (cause) {
      this.document.persistenceHealth = "quarantined";
      const message = "The aborted save could not be closed durably";
      throw new PersistenceCoordinatorError("PERSISTENCE_QUARANTINED", message, { cause });
    }
  }

  /**
   * Runs the steps that determine the result of a failed save. If these fail, too, the document is put into quarantine.
   */
  async settleOrQuarantine<T>(settle: () => Promise<T>): Promise<T> {
    try {
      return await settle();
    } catch (cause) {
      this.document.persistenceHealth = "quarantined";
      const message = "The target may have changed and recovery could not determine a safe final state";
      const error = new PersistenceCoordinatorError("PERSISTENCE_COMMIT_UNCERTAIN", message, { cause });
      error.outputHash = this.save.blob.hash;
      throw error;
    }
  }

  /**
   * Prepares the replacement. The new content is in the recovery store before any file next to the presentation is
   * changed.
   */
  async #prepareReplacement(): Promise<PreparedReplacement> {
    const { blob, sourceRevision } = this.save;
    const { targetPath, expectedStamp } = this.#destination;
    await this.services.recovery.persistBlobs([blob]);
    const expectedSize = sizeOf(blob);
    const createStream = () => blob.chunks;
    const request = { targetPath, expectedStamp, expectedSize, createStream };
    this.#replacement = await this.services.replaceGuard.prepareStream(request);
    const { outputHash, outputSize } = this.#replacement;
    if (outputHash !== blob.hash || outputSize !== expectedSize) {
      const message = "The primary-file stream diverged from its recovery checkpoint";
      throw new PersistenceCoordinatorError("PERSISTENCE_FAILED", message);
    }
    await this.append({ kind: "save-prepared", sourceRevision, outputHash, outputSize });
    await this.step("after-save-prepared");
    return this.#replacement;
  }

  async #recordCommit(kind: "save-committed" | "save-recovered-commit", diskStamp: DiskStamp): Promise<void> {
    const { sourceRevision, sourceStateId, blob } = this.save;
    const blobs = [referenceTo(blob)];
    await this.append({
      kind,
      sourceRevision,
      outputHash: blob.hash,
      diskStamp,
      sourceStateId,
      blobs,
      ...this.#saveAsMark,
    });
    this.#committedStamp = diskStamp;
  }
}

/** Updates the document after a save. Edits that were made meanwhile are still unsaved. */
export function publishSave(
  document: PersistentDocument,
  save: PreparedSave,
  diskStamp: DiskStamp,
  recovered: boolean,
): SaveResult {
  const { saveId, sourceRevision, sourceStateId, persisted, blob } = save;
  const unedited = document.revision === sourceRevision && document.stateId === sourceStateId;
  document.state = unedited ? persisted : { ...document.state, dirty: true };
  document.savedState = persisted;
  document.diskStamp = diskStamp;
  document.persistenceHealth = "healthy";
  return { saveId, sourceRevision, outputHash: blob.hash, diskStamp, recovered };
}
