import { errorCode } from "../../shared/index.ts";
import type { CompoundTerminalReceipt, NativeSlidesWorkspace } from "../workspace/index.ts";

/**
 * The result of a batch. Its `snapshotId` is that of the state before. It is only set if the batch has changed the
 * document.
 */
export type HistoryBatchReceipt = CompoundTerminalReceipt & { readonly snapshotId?: number };

/**
 * The open history batch of each access. Its edits become a single step of the history. The API service and the
 * router's direct edits share these records, so edits of both kinds join the same batch.
 */
export class HistoryBatches {
  readonly #workspace: NativeSlidesWorkspace;
  readonly #compoundIds = new Map<string, string>();
  #nextId = 1;

  constructor(workspace: NativeSlidesWorkspace) {
    this.#workspace = workspace;
  }

  /** The run id by which a write joins the access's batch. Undefined if none is open. */
  runId(accessToken: string): string | undefined {
    return this.#compoundIds.get(accessToken);
  }

  /**
   * Begins a batch. Returns false if the access already has one, or another access holds the document. If a person
   * edits during an agent's run, each edit is therefore a step of its own.
   */
  async begin(accessToken: string): Promise<boolean> {
    if (this.#compoundIds.has(accessToken)) return false;
    const compoundId = `compound:history-batch-${this.#nextId++}`;
    const expectedRevision = this.#workspace.documentMetrics(accessToken).revision;
    try {
      await this.#workspace.beginCompoundOperation(accessToken, { compoundId, expectedRevision });
    } catch (error) {
      if (errorCode(error) === "DOCUMENT_BUSY") return false;
      throw error;
    }
    this.#compoundIds.set(accessToken, compoundId);
    return true;
  }

  /**
   * Ends the batch. Null if there is none. `beforeCommit` runs in the document's turn, and its errors are passed on.
   * The batch is closed in any case, since it would lock the document otherwise.
   */
  async end(accessToken: string, beforeCommit?: () => unknown): Promise<HistoryBatchReceipt | null> {
    const compoundId = this.#take(accessToken);
    if (!compoundId) return null;
    let refusal: { readonly cause: unknown } | undefined;
    const completing = this.#workspace.completeCompoundOperation(accessToken, compoundId, async () => {
      try {
        await beforeCommit?.();
      } catch (cause) {
        // The page was told that the edits of the batch succeeded, so they are kept in any case.
        refusal = { cause };
      }
    });
    // The cancellation needs its own turn, and the caller may already have it, so this doesn't wait.
    completing.catch(() => this.#cancel(accessToken, compoundId));
    const receipt = await completing;
    if (refusal) throw refusal.cause;
    return receipt;
  }

  /** Undoes an unfinished batch of a page that was closed. Never fails. */
  async release(accessToken: string): Promise<void> {
    const compoundId = this.#take(accessToken);
    if (compoundId) await this.#cancel(accessToken, compoundId);
  }

  /** Ends the batch synchronously, since an edit that is sent right after its end doesn't belong to it. */
  #take(accessToken: string): string | undefined {
    const compoundId = this.#compoundIds.get(accessToken);
    this.#compoundIds.delete(accessToken);
    return compoundId;
  }

  async #cancel(accessToken: string, compoundId: string): Promise<void> {
    // This only fails if a close or a crash has already cancelled the batch.
    await this.#workspace.cancelCompoundOperation(accessToken, compoundId).catch(() => undefined);
  }
}
