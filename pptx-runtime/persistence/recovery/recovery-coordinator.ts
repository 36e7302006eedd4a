import {
  type DocumentOwner,
  type DocumentOwnershipGuard,
  type OwnershipLease,
  sha256,
  unlessMissing,
} from "../../../machine/index.ts";
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import { RecoveryCoordinatorError, RecoveryStoreError } from "../errors.ts";
import { isText, type RecoveryRecord } from "./journal/records.ts";
import { closingRecord } from "./replay/compounds.ts";
import { analyzeContentRecords, replayRecord } from "./replay/replay.ts";
import { incompleteSaveIds, savesAttemptedAfter } from "./replay/save-history.ts";
import type { CompoundTerminal, Replay, ReplayState } from "./replay/state.ts";
import { inspectRecoveryGeneration } from "./store/inspection.ts";
import type { RecoveryBinding, RecoveryManifest } from "./store/manifest.ts";
import { FileRecoveryStore } from "./store/store.ts";

/**
 * A recovered document. The caller owns its leases and its store, and releases the leases when it no longer needs the
 * document.
 */
export interface RecoveredDocument {
  readonly kind: "recovered";
  readonly recoveryId: string;
  readonly opened: OpenedPptx;
  readonly revision: number;
  readonly stateId: string;
  readonly journalSequence: number;
  readonly ownershipLeases: readonly OwnershipLease[];
  readonly store: FileRecoveryStore;
  readonly incompleteSaveIds: readonly string[];
  readonly recoveredCompoundTerminals: readonly CompoundTerminal[];
}

export type RecoveryResult = { readonly kind: "clean" } | RecoveredDocument;

interface RecoveryCoordinatorOptions {
  readonly rootDirectory: string;
  readonly ownership: DocumentOwnershipGuard;
  readonly owner: DocumentOwner;
}

/** Recovers the deck from data that weren't closed cleanly. It locks all files to which they may belong. */
export class RecoveryCoordinator {
  readonly #options: RecoveryCoordinatorOptions;

  constructor(options: RecoveryCoordinatorOptions) {
    this.#options = options;
  }

  /** Recovers a document. If this fails, all leases are released. */
  async recover(recoveryId: string): Promise<RecoveryResult> {
    const leases: OwnershipLease[] = [];
    try {
      const { manifest } = await inspectRecoveryGeneration(this.#options.rootDirectory, recoveryId);
      if (manifest.clean === true) return { kind: "clean" };
      for (const key of ownershipKeys(manifest)) leases.push(await this.#acquire(key));
      return await this.#rebuild(recoveryId, manifest.binding, leases);
    } catch (error) {
      for (const lease of leases.toReversed()) await this.#options.ownership.release(lease).catch(() => {});
      throw asRecoveryError(error);
    }
  }

  async #acquire(key: string): Promise<OwnershipLease> {
    try {
      return await this.#options.ownership.acquire(key, this.#options.owner);
    } catch (cause) {
      const message = `Recovery could not acquire ownership of ${key}`;
      throw new RecoveryCoordinatorError("RECOVERY_OWNERSHIP_CONFLICT", message, { cause });
    }
  }

  async #rebuild(recoveryId: string, binding: RecoveryBinding, leases: OwnershipLease[]): Promise<RecoveredDocument> {
    const store = new FileRecoveryStore(this.#options.rootDirectory, recoveryId);
    await store.initialize({ binding });
    const scan = await store.scan({ verifyBlobs: true });
    await store.repairTail(scan);
    const replay = analyzeContentRecords(scan.records);
    await closeOpenCompound(replay, store);

    const { revision, stateId, checkpoint } = await newestStoredState(replay.state, scan.records, store);
    if (!checkpoint) {
      throw new RecoveryCoordinatorError("RECOVERY_CHECKPOINT_MISSING", "No recoverable document checkpoint exists");
    }
    return {
      kind: "recovered",
      recoveryId,
      opened: await openPptx(await store.readBlob(checkpoint)),
      revision,
      stateId,
      journalSequence: (replay.terminals.at(-1) ?? scan.records.at(-1))?.journalSequence ?? 0,
      ownershipLeases: leases,
      store,
      incompleteSaveIds: incompleteSaveIds(scan.records),
      recoveredCompoundTerminals: replay.terminals,
    };
  }
}

/**
 * The keys of the files to lock. They are sorted, so that two recoveries that need the same files meet at the first
 * one.
 */
function ownershipKeys({ binding, pendingRekey }: RecoveryManifest): string[] {
  const boundKey = binding.kind === "bound" ? binding.canonicalPathKey : undefined;
  return [...new Set([boundKey, pendingRekey?.oldKey, pendingRekey?.newKey].filter(isText))].sort();
}

/**
 * Ends an interrupted compound operation. The record is appended to the journal, and so also counts for later readings.
 */
async function closeOpenCompound(replay: Replay, store: FileRecoveryStore): Promise<void> {
  const compound = replay.activeCompound;
  if (!compound) return;
  const record = closingRecord(compound, replay.state);
  replayRecord(replay, { ...record, journalSequence: await store.appendRecord(record) });
  replay.state = { checkpoint: compound.beforeCheckpoint, ...replay.state };
}

/**
 * The newest stored state. A save that was interrupted before its commit may have later edits than any record, and may
 * even have replaced the file.
 */
async function newestStoredState(
  replayed: ReplayState,
  records: readonly RecoveryRecord[],
  store: FileRecoveryStore,
): Promise<ReplayState> {
  for (const state of savesAttemptedAfter(records, replayed.revision)) {
    const bytes = await unlessMissing(store.readBlob(state.checkpoint));
    if (bytes && sha256(bytes) === state.checkpoint) return state;
  }
  return replayed;
}

function asRecoveryError(cause: unknown): RecoveryCoordinatorError {
  if (cause instanceof RecoveryCoordinatorError) return cause;
  const message =
    cause instanceof RecoveryStoreError ? cause.message : "Recovery could not establish a deterministic state";
  return new RecoveryCoordinatorError("RECOVERY_STORE_CORRUPT", message, { cause });
}
