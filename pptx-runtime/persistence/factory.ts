import type { DocumentOwnershipGuard, SaveGrant, StepHooks } from "../../machine/index.ts";
import { FileReplaceGuard, type FileReplaceStep } from "../../machine/index.ts";
import { ended } from "../../shared/index.ts";
import { retainedBytes } from "./document-state.ts";
import { SaveQueueError } from "./errors.ts";
import type { PathBindingCommit, PersistencePort, PersistentDocument, WorkspacePersistenceFactory } from "./port.ts";
import { migrateRecoveryNamespaceV3 } from "./recovery/migration/migration.ts";
import { FileRecoveryStore, type RecoveryStoreHooks } from "./recovery/store/store.ts";
import { SaveQueue } from "./save-queue.ts";
import { DocumentPersistenceCoordinator } from "./saving/coordinator.ts";
import type { CoordinatorHooks } from "./saving/save-attempt.ts";

export interface PersistenceFactoryOptions {
  readonly rootDirectory: string;
  readonly legacyRootDirectory?: string;
  /** The guard that issues the workspace's leases. */
  readonly ownership: DocumentOwnershipGuard;
  /** The grant under which a file may be saved, which is stored with the recovery data. */
  readonly saveGrantOf?: (path: string) => SaveGrant | undefined;
  readonly saveQueue?: SaveQueue;
  readonly recoveryHooks?: RecoveryStoreHooks;
  readonly replaceHooks?: StepHooks<FileReplaceStep>;
  readonly coordinatorHooks?: CoordinatorHooks;
}

/** Gives each opened document its recovery store and its coordinator. All of them share a save queue. */
export class FileWorkspacePersistenceFactory implements WorkspacePersistenceFactory {
  readonly #options: PersistenceFactoryOptions;
  readonly #queue: SaveQueue;

  constructor(options: PersistenceFactoryOptions) {
    this.#options = options;
    this.#queue = options.saveQueue ?? new SaveQueue();
  }

  async create(document: PersistentDocument): Promise<PersistencePort> {
    const { ownership, replaceHooks, coordinatorHooks: hooks } = this.#options;
    const { documentId, recoveryId } = document;
    const recovery = await this.#openStore(document);
    const replaceGuard = new FileReplaceGuard(replaceHooks);
    const coordinator = new DocumentPersistenceCoordinator({ recovery, replaceGuard, ownership, hooks });
    const queued = <T>(write: () => Promise<T>) => {
      const run = async () => {
        const result = await write();
        // This runs in the document's turn of the queue, when no blob is waiting for its record.
        await ended(recovery.collectOrphanBlobs());
        return result;
      };
      return this.#queue.enqueue({ sessionId: documentId, retainedBytes: retainedBytes(document.state), run });
    };

    return {
      durability: recovery,
      checkpoint: (snapshot) => queued(() => coordinator.checkpoint(document, snapshot)),
      save: (snapshot) => queued(() => coordinator.save(document, snapshot)),
      async saveAs(target, snapshot) {
        const oldKey = document.canonicalPathKey;
        try {
          const { saveId, ...saved } = await queued(() => coordinator.saveAs(document, target, snapshot));
          return { ...saved, pathBinding: { saveId, recoveryId, oldKey, newKey: target.targetKey } };
        } catch (error) {
          if (error instanceof SaveQueueError) await ownership.release(target.targetLease).catch(() => {});
          throw error;
        }
      },
      listPathBindingCommits: () => pathBindingCommits(recovery, recoveryId),
      discard: () => queued(() => coordinator.discard(document)),
      writeCleanClose: () => queued(() => coordinator.writeCleanClose(document)),
    };
  }

  async #openStore({ recoveryId, canonicalPathKey, path }: PersistentDocument): Promise<FileRecoveryStore> {
    const { rootDirectory, legacyRootDirectory, recoveryHooks, saveGrantOf } = this.#options;
    await migrateRecoveryNamespaceV3({ rootDirectory, legacyRootDirectory, recoveryId });
    const store = new FileRecoveryStore(rootDirectory, recoveryId, recoveryHooks);
    await store.initialize({ binding: { kind: "bound", canonicalPathKey }, saveGrant: saveGrantOf?.(path) });
    return store;
  }
}

async function pathBindingCommits(store: FileRecoveryStore, recoveryId: string): Promise<PathBindingCommit[]> {
  const { records } = await store.scan();
  return records.flatMap(({ kind, saveId, oldKey, newKey }) => {
    const complete = typeof saveId === "string" && typeof oldKey === "string" && typeof newKey === "string";
    return kind === "path-rekey-committed" && complete ? { saveId, recoveryId, oldKey, newKey } : [];
  });
}
