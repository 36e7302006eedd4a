import { randomUUID } from "node:crypto";
import type { SaveAsTarget } from "../../../machine/index.ts";
import { newStateId } from "../document-state.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import type {
  CheckpointResult,
  DiscardResult,
  PersistentDocument,
  RecoverySnapshot,
  SaveResult,
  SaveSnapshot,
} from "../port.ts";
import { referenceTo, serializePptx } from "./checkpoint-blob.ts";
import { appendFor } from "./document-journal.ts";
import { saveAndRekey } from "./save-as.ts";
import type { PreparedSave, SaveServices } from "./save-attempt.ts";
import { commitOptionsOf, placeOf, saveInPlace } from "./save-in-place.ts";
import { applyDiscard, nextDiscard } from "./unjournaled.ts";

const SUPERSEDED: CheckpointResult = { kind: "superseded" };

/** Writes the state of open presentations to disk. This is the only class that does so. */
export class DocumentPersistenceCoordinator {
  readonly #services: SaveServices;
  readonly #newStateId: (revision: number) => string;
  #busy = false;
  #sealed = false;

  constructor({ stateId = newStateId, ...services }: SaveServices & { stateId?: (revision: number) => string }) {
    this.#services = services;
    this.#newStateId = stateId;
  }

  /** Stores unsaved work. This also works for a document in quarantine, whose edits can't be saved in any other way. */
  async checkpoint(document: PersistentDocument, snapshot: RecoverySnapshot): Promise<CheckpointResult> {
    const { recovery } = this.#services;
    const { revision, stateId } = snapshot;
    const isCurrent = () =>
      [document, document.transactionStart].some(
        (version) => version?.state.dirty && version.revision === revision && version.stateId === stateId,
      );

    if (!isCurrent()) return SUPERSEDED;
    await this.#unseal();
    const { blob } = await serializePptx(snapshot.state);
    if (!isCurrent()) return SUPERSEDED;
    await recovery.persistBlobs([blob]);
    if (!isCurrent()) return SUPERSEDED;
    const journalSequence = await appendFor(document, recovery, {
      kind: "checkpoint",
      checkpointMode: "background",
      documentId: document.documentId,
      revision,
      stateId,
      // Recovery needs this to find out how the file has changed since.
      diskStamp: document.diskStamp,
      blobs: [referenceTo(blob)],
    });
    return isCurrent() ? { kind: "checkpointed", journalSequence } : SUPERSEDED;
  }

  save(document: PersistentDocument, snapshot: SaveSnapshot): Promise<SaveResult> {
    return this.#exclusive(document, async () => {
      const prepared = await this.#prepare(document, snapshot);
      const place = await placeOf(document, snapshot);
      return saveInPlace(this.#services, document, prepared, place, commitOptionsOf(snapshot));
    });
  }

  async saveAs(document: PersistentDocument, target: SaveAsTarget, snapshot: SaveSnapshot): Promise<SaveResult> {
    let leaseHandedOn = false;
    try {
      return await this.#exclusive(document, async () => {
        const save = await this.#prepare(document, snapshot);
        leaseHandedOn = true;
        return saveAndRekey(this.#services, document, save, target);
      });
    } finally {
      if (!leaseHandedOn) await this.#services.ownership.release(target.targetLease).catch(() => {});
    }
  }

  discard(document: PersistentDocument): Promise<DiscardResult> {
    return this.#exclusive(document, async () => {
      const { recovery } = this.#services;
      const result = nextDiscard(document, this.#newStateId);
      const { persisted: restored, blob } = await serializePptx(document.savedState);
      await recovery.persistBlobs([blob]);
      const { hash, size, role } = referenceTo(blob);
      await appendFor(document, recovery, {
        kind: "reset",
        reason: "discard",
        documentId: document.documentId,
        ...result,
        blobs: [{ hash, size, role }],
      });
      return applyDiscard(document, restored, result);
    });
  }

  writeCleanClose(document: PersistentDocument): Promise<void> {
    return this.#exclusive(document, async () => {
      const { recovery } = this.#services;
      const { documentId, revision, stateId, state } = document;
      if (state.dirty) throw failed("Dirty recovery cannot be marked clean");
      await appendFor(document, recovery, { kind: "clean-close", documentId, revision, stateId });
      this.#sealed = true;
      await recovery.updateManifest((manifest) => ({ ...manifest, clean: true }));
    });
  }

  /** Marks recovery data as needed again. A failed quit may have marked them as clean, although editing continues. */
  async #unseal(): Promise<void> {
    if (!this.#sealed) return;
    await this.#services.recovery.updateManifest(({ clean: _, ...manifest }) => manifest);
    this.#sealed = false;
  }

  async #prepare(document: PersistentDocument, snapshot: SaveSnapshot): Promise<PreparedSave> {
    if (snapshot.documentId !== document.documentId) throw failed("Save snapshot belongs to another document");
    await this.#services.hooks?.afterSnapshot?.(document);
    const { revision: sourceRevision, stateId: sourceStateId, state } = snapshot;
    const serialized = await serializePptx(state);
    await this.#unseal();
    return { saveId: `save:${randomUUID()}`, sourceRevision, sourceStateId, ...serialized };
  }

  /**
   * Runs an operation. Only one can run at a time, and only without earlier problems. Otherwise, it fails instead of
   * waiting.
   */
  async #exclusive<T>({ persistenceHealth }: PersistentDocument, operation: () => Promise<T>): Promise<T> {
    if (this.#busy) throw failed("A save operation is active");
    if (persistenceHealth !== "healthy") {
      throw new PersistenceCoordinatorError("PERSISTENCE_QUARANTINED", `Persistence is ${persistenceHealth}`);
    }
    this.#busy = true;
    try {
      return await operation();
    } finally {
      this.#busy = false;
    }
  }
}

function failed(message: string): PersistenceCoordinatorError {
  return new PersistenceCoordinatorError("PERSISTENCE_FAILED", message);
}
