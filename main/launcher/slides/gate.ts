/**
 * Prepares the presentations for the end of the process: each is saved or deliberately discarded, and no work is
 * running on any.
 */
import { ended, errorMessage } from "../../../shared/index.ts";
import type { DeferredUpdateEffect } from "../../services/index.ts";
import {
  type AttemptResult,
  busyQuestion,
  type LifecycleIntent,
  type NativeSlidesLifecyclePort,
  type Question,
  unsavedAtQuit,
} from "../../slides/host/index.ts";
import { logMain } from "../log.ts";

type Ask = <Answer>(question: Question<Answer>) => Promise<Answer>;
type OpenResult = Extract<AttemptResult, { kind: "blocked" | "decision-required" }>;

type ShutdownOutcome =
  | { readonly ok: true; readonly isUpdateCommitted: boolean }
  /** Unless editing can resume, the permit is kept, and the next shutdown continues from there. */
  | { readonly ok: false; readonly message: string; readonly isResumable: boolean };

interface Prepared {
  readonly attemptId: string;
  readonly permit: string;
  /** The handle of an update executor that waits for the shutdown. */
  armedUpdate?: string | undefined;
  isUpdateCommitted?: boolean;
  /** Whether an attempt to make the documents editable again has begun and not succeeded yet. */
  isRollingBack?: boolean;
}

/** The names of the documents in the question. */
interface DocumentNames {
  deck(documentId: string): string;
  unsavedWorkbooks(): Promise<readonly string[]>;
}

export class SlidesGate {
  readonly #port: NativeSlidesLifecyclePort<DeferredUpdateEffect, string>;
  readonly #ask: Ask;
  readonly #names: DocumentNames;
  /** The person's decision for unsaved workbooks, if the question included them. */
  workbookDecision: "save" | "discard" | undefined;
  #prepared: Prepared | undefined;
  #running: Promise<boolean> | undefined;

  constructor(port: NativeSlidesLifecyclePort<DeferredUpdateEffect, string>, ask: Ask, names: DocumentNames) {
    this.#port = port;
    this.#ask = ask;
    this.#names = names;
  }

  /**
   * Prepares the presentations. Returns whether there is a permit afterwards. Never fails. Simultaneous calls share one
   * attempt.
   */
  async drivePptxLifecycle(intent: LifecycleIntent): Promise<boolean> {
    if (this.#prepared && !this.#prepared.isRollingBack) return true;
    this.#running ??= this.#run(intent).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  /**
   * Makes the documents editable again. If that fails, the permit is kept, and the next attempt begins with this step.
   */
  async cancelPrepared(): Promise<void> {
    if (!this.#prepared) return;
    this.#prepared.isRollingBack = true;
    await this.#port.cancel(this.#prepared.attemptId);
    this.#prepared = undefined;
  }

  /** Closes the workspace for good, using the permit. Only then may the update's executor install. */
  async shutDown(update?: DeferredUpdateEffect): Promise<ShutdownOutcome> {
    if (!this.#prepared) throw new Error("The slides gate holds no permit");
    const prepared = this.#prepared;
    const { attemptId, permit } = prepared;
    const port = this.#port;
    try {
      if (port.getRecoveryState(permit) !== "committed") {
        if (update) prepared.armedUpdate ??= await port.armUpdateExecutor(permit, update);
        const { armedUpdateCommitted } = await port.commit(permit, prepared.armedUpdate);
        prepared.isUpdateCommitted = armedUpdateCommitted;
      }
      const { isUpdateCommitted = false } = prepared;
      await port.shutdown({ permit, armedUpdateCommitted: isUpdateCommitted });
      return { ok: true, isUpdateCommitted };
    } catch (error) {
      logMain(`PPT native host shutdown failed: ${errorMessage(error)}`, "ERROR");
      if (port.getRecoveryState(permit) === "active") {
        await port.cancel(attemptId).catch((cause) => logMain(`PPT shutdown rollback failed: ${cause}`, "ERROR"));
      }
      const isResumable = port.getRecoveryState(permit) === "cancelled";
      if (isResumable) this.#prepared = undefined;
      return { ok: false, message: errorMessage(error), isResumable };
    }
  }

  async #run(intent: LifecycleIntent): Promise<boolean> {
    let result: AttemptResult | undefined;
    this.workbookDecision = undefined;
    try {
      await this.cancelPrepared();
      result = await this.#port.begin(intent);
      while (result.kind === "blocked" || result.kind === "decision-required") {
        // While the system ends the session, the person can't be asked.
        const next: AttemptResult | undefined =
          intent === "os-shutdown" ? undefined : await this.#consult(result, intent);
        result = next ?? (await this.#port.cancel(result.attemptId));
      }
      if (result.kind === "ready") this.#prepared = result;
      return result.kind === "ready";
    } catch (error) {
      if (result) await ended(this.#port.cancel(result.attemptId));
      logMain(`PPT quit gate failed: ${errorMessage(error)}`, "ERROR");
      return false;
    }
  }

  /** Asks the person. Undefined if they cancel the quit. */
  async #consult(result: OpenResult, intent: LifecycleIntent): Promise<AttemptResult | undefined> {
    if (result.kind === "blocked") {
      const action = await this.#ask(busyQuestion("quit", result.operations));
      return action === "cancel" ? undefined : this.#port.continue(result.handle, action);
    }
    const workbooks = await this.#names.unsavedWorkbooks();
    const decks = result.dirtyDocumentIds.map((documentId) => this.#names.deck(documentId));
    const decision = await this.#ask(unsavedAtQuit(decks, intent !== "install-update", workbooks));
    if (decision === "cancel") return undefined;
    if (workbooks.length > 0) this.workbookDecision = decision;
    return this.#port.resolve(
      result.handle,
      result.dirtyDocumentIds.map((documentId) => ({ documentId, decision })),
    );
  }
}
