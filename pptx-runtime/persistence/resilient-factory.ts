/**
 * Keeps documents usable if the recovery store fails. It is there to protect work, and must never prevent people from
 * saving. The ports of this factory use the journal while it works, and write without it otherwise. They also lock the
 * recovery data while their document is open, and delete them when it is closed cleanly.
 */

import {
  captureDiskStamp,
  type OwnershipLease,
  removeAbandonedReplacements,
  type SaveAsTarget,
  sameStamp,
} from "../../machine/index.ts";
import { AsyncMutex, ended } from "../../shared/index.ts";
import { persistedState } from "./document-state.ts";
import { PersistenceCoordinatorError, RecoveryStoreError } from "./errors.ts";
import { FileWorkspacePersistenceFactory, type PersistenceFactoryOptions } from "./factory.ts";
import type {
  PathBindingCommit,
  PersistencePort,
  PersistentDocument,
  RecoverySnapshot,
  SaveAsResult,
  SaveSnapshot,
  WorkspacePersistenceFactory,
} from "./port.ts";
import {
  type Generations,
  hasGeneration,
  holdGeneration,
  RECOVERY_OWNER,
  removeGeneration,
} from "./recovery/generations.ts";
import type { DurabilityPort } from "./recovery/store/store.ts";
import { commitOptionsOf, placeOf } from "./saving/save-in-place.ts";
import { applyDiscard, nextDiscard, targetAfterAttempt, writeUnjournaled } from "./saving/unjournaled.ts";

interface Options extends PersistenceFactoryOptions, Generations {
  /** Called for each failure of the store. */
  readonly onProtectionLost: (cause: unknown) => void;
}

export class ResilientPersistenceFactory implements WorkspacePersistenceFactory {
  readonly #options: Options;
  readonly #journaled: WorkspacePersistenceFactory;

  constructor(options: Options) {
    this.#options = options;
    this.#journaled = new FileWorkspacePersistenceFactory(options);
  }

  async create(document: PersistentDocument): Promise<PersistencePort> {
    const port = new ResilientPort(this.#options, this.#journaled, document);
    await Promise.all([ended(port.journal()), ended(removeAbandonedReplacements(document.path))]);
    return port;
  }
}

class ResilientPort implements PersistencePort {
  readonly #turn = new AsyncMutex();
  readonly #moves: PathBindingCommit[] = [];
  #journal: PersistencePort | undefined;
  #hold: OwnershipLease | undefined;
  #storeHasFailed = false;
  /** Whether the remaining recovery data are older than the file. */
  #isObsolete = false;

  readonly durability: DurabilityPort = {
    persistBlobs: async (blobs) => (await this.journal()).durability.persistBlobs(blobs),
    appendRecord: async (record) => (await this.journal()).durability.appendRecord(record),
  };

  constructor(
    private readonly options: Options,
    private readonly journaled: WorkspacePersistenceFactory,
    private readonly document: PersistentDocument,
  ) {}

  /**
   * Returns the port with the journal. If there are no recovery data, they are created, so that protection is available
   * again as soon as the store works.
   */
  async journal(): Promise<PersistencePort> {
    if (this.#journal) return this.#journal;
    const { options, document } = this;
    try {
      this.#hold ??= await holdGeneration(options, document.recoveryId);
      if (this.#isObsolete) await removeGeneration(options, document.recoveryId);
      this.#journal = await this.journaled.create(document);
    } catch (cause) {
      options.onProtectionLost(cause);
      throw cause;
    }
    this.#isObsolete = false;
    this.#storeHasFailed = false;
    return this.#journal;
  }

  checkpoint(snapshot: RecoverySnapshot) {
    return this.#turn.run(async () => {
      const journal = await this.journal();
      return journal.checkpoint(snapshot).catch(async (error) => {
        // An older checkpoint is better than none, so new data are only created if the old ones no longer exist.
        if (this.#blamesStore(error) && !(await hasGeneration(this.options, this.document.recoveryId))) {
          await this.#dropGeneration();
        }
        throw error;
      });
    });
  }

  save(snapshot: SaveSnapshot) {
    return this.#turn.run(async () => {
      const { document } = this;
      // Only a quarantine that the store has caused is ended here. After any other, it is unknown what the file
      // contains.
      const isStuck = this.#storeHasFailed && document.persistenceHealth !== "healthy";
      const saved = isStuck ? undefined : await this.#unlessStoreFails((journal) => journal.save(snapshot));
      if (saved) return saved;
      const target = await placeOf(document, snapshot);
      const publish = await this.#orStayEditable(writeUnjournaled(snapshot, target, commitOptionsOf(snapshot)));
      await this.#dropGeneration();
      return publish(document);
    });
  }

  saveAs(target: SaveAsTarget, snapshot: SaveSnapshot) {
    return this.#turn.run(async () => {
      const saved = await this.#saveAs(target, snapshot);
      this.#moves.push(saved.pathBinding);
      return saved;
    });
  }

  async listPathBindingCommits() {
    return [...this.#moves];
  }

  discard() {
    return this.#turn.run(async () => {
      const { document } = this;
      const discarded = this.#isHealthy && (await this.#unlessStoreFails((journal) => journal.discard()));
      if (discarded) return discarded;
      await this.#dropGeneration();
      return applyDiscard(document, persistedState(document.savedState), nextDiscard(document));
    });
  }

  writeCleanClose() {
    return this.#turn.run(async () => {
      if (this.document.state.dirty) throw new Error("Dirty recovery cannot be marked clean");
      // The mark is necessary in case the data can't be deleted completely.
      if (this.#journal) await ended(this.#journal.writeCleanClose());
      await this.#dropGeneration();
      if (this.#hold) await ended(this.options.holds.release(this.#hold));
      this.#hold = undefined;
    });
  }

  get #isHealthy(): boolean {
    return this.document.persistenceHealth === "healthy";
  }

  async #saveAs(target: SaveAsTarget, snapshot: SaveSnapshot): Promise<SaveAsResult> {
    const { document } = this;
    const { ownership } = this.options;
    let lease = target.targetLease;
    let attemptedOutput: string | undefined;
    if (this.#isHealthy) {
      let isHandedOn = false;
      const saved = await this.#unlessStoreFails((journal) => {
        isHandedOn = true;
        return journal.saveAs(target, snapshot).catch((error) => {
          if (error instanceof PersistenceCoordinatorError) attemptedOutput = error.outputHash;
          throw error;
        });
      });
      if (saved) return saved;
      // The failed save has released the lease, unless there is a quarantine.
      if (isHandedOn && this.#isHealthy) lease = await ownership.acquire(target.targetKey, RECOVERY_OWNER);
    }
    try {
      const publish = await this.#orStayEditable(
        writeUnjournaled(snapshot, await targetAfterAttempt(target, attemptedOutput)),
      );
      await this.#dropGeneration();
      const { recoveryId, canonicalPathKey: oldKey } = document;
      document.ownershipLease = await ownership.commitRekey(document.ownershipLease, lease);
      document.path = target.targetPath;
      document.canonicalPathKey = target.targetKey;
      const { saveId, ...saved } = publish(document);
      return { ...saved, pathBinding: { saveId, recoveryId, oldKey, newKey: target.targetKey } };
    } catch (error) {
      await ended(ownership.release(lease));
      throw error;
    }
  }

  /**
   * Keeps the document editable after a failed save. On a full disk, the failure can't be recorded in the journal
   * either, so the file's content is uncertain. If it is still the known one, the person can continue, and save again
   * once there is space.
   */
  async #orStayEditable<T>(writing: Promise<T>): Promise<T> {
    try {
      return await writing;
    } catch (error) {
      const { document } = this;
      const found = await captureDiskStamp(document.path).catch(() => undefined);
      if (this.#storeHasFailed && found && sameStamp(found, document.diskStamp)) document.persistenceHealth = "healthy";
      throw error;
    }
  }

  async #unlessStoreFails<T>(write: (journal: PersistencePort) => Promise<T>): Promise<T | undefined> {
    const journal = await this.journal().catch(() => undefined);
    try {
      return journal && (await write(journal));
    } catch (error) {
      if (this.#blamesStore(error)) return undefined;
      throw error;
    }
  }

  #blamesStore(error: unknown): boolean {
    for (let cause = error; cause instanceof Error; cause = cause.cause) {
      const isInStore = "path" in cause && String(cause.path).startsWith(this.options.rootDirectory);
      if (!(cause instanceof RecoveryStoreError) && !isInStore) continue;
      this.#storeHasFailed = true;
      this.options.onProtectionLost(cause);
      return true;
    }
    return false;
  }

  async #dropGeneration(): Promise<void> {
    this.#journal = undefined;
    this.#isObsolete = true;
    await ended(removeGeneration(this.options, this.document.recoveryId));
  }
}
