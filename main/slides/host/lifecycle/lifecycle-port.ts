/**
 * The interface by which the launcher controls a quit. It stores the handle and the permit of the current attempt, and
 * coordinates three participants: the admission of new surfaces, the slides host, and an update that may only start
 * when the other two have committed.
 */
import { randomUUID } from "node:crypto";
import type { BlockingOperation, QuiesceDecision } from "../../../../pptx-runtime/workspace/index.ts";
import { CommittedShutdownError } from "../../../base/index.ts";
import {
  type AttemptResult,
  type LifecycleAction,
  type LifecycleIntent,
  type SlidesLifecycleResult,
  toAttemptResult,
} from "./records.ts";

interface LifecycleHostAdapter {
  begin(intent: LifecycleIntent): Promise<SlidesLifecycleResult>;
  continue(handle: string, action: LifecycleAction): Promise<SlidesLifecycleResult>;
  resolve(handle: string, decisions: readonly QuiesceDecision[]): Promise<SlidesLifecycleResult>;
  cancel(handle: string): Promise<void>;
  commit(permit: string): Promise<void>;
  shutdown(): void | Promise<void>;
}

export type SurfaceAdmission = Record<"beginQuiesce" | "cancelQuiesce" | "commitQuiesce", () => void | Promise<void>>;

interface UpdateController<Effect, Armed> {
  arm(effect: Effect): Promise<Armed>;
  /** Commits the update. False if that wasn't possible, in which case the update was aborted. */
  commit(armed: Armed): Promise<boolean>;
  abort(armed: Armed): Promise<void>;
}

interface LifecycleCommit {
  readonly permit: string;
  readonly armedUpdateCommitted: boolean;
}

const RECOVERY_STATES = {
  active: "active",
  arming: "pending",
  committing: "pending",
  "rolling-back": "pending",
  committed: "committed",
  terminated: "cancelled",
} as const;

type Phase = keyof typeof RECOVERY_STATES;

interface Attempt<Armed> {
  readonly intent: LifecycleIntent;
  readonly committed: Set<"host" | "admission">;
  result: AttemptResult;
  /** The host's handle, which isn't part of a result that is ready. */
  handle: string;
  permit: string | undefined;
  phase: Phase;
  armed?: Armed | undefined;
}

const MAX_WAIT_MS = 60_000;

export class NativeSlidesLifecyclePort<Effect = never, Armed = never> {
  readonly #host: LifecycleHostAdapter;
  readonly #admission: SurfaceAdmission;
  readonly #updates: UpdateController<Effect, Armed> | undefined;
  #attempt: Attempt<Armed> | undefined;
  #isInTransition = false;

  constructor(host: LifecycleHostAdapter, admission: SurfaceAdmission, updates?: UpdateController<Effect, Armed>) {
    this.#host = host;
    this.#admission = admission;
    this.#updates = updates;
  }

  begin(intent: LifecycleIntent): Promise<AttemptResult> {
    return this.#exclusively(async () => {
      const earlier = this.#attempt;
      if (earlier?.phase === "rolling-back") await this.#rollBack(earlier);
      if (earlier && earlier.phase !== "terminated") return earlier.result;
      await this.#admission.beginQuiesce();
      const gate = await this.#host.begin(intent).catch(async (failure) => {
        await this.#admission.cancelQuiesce();
        throw failure;
      });
      this.#attempt = { intent, committed: new Set(), phase: "active", ...standing(`lifecycle:${randomUUID()}`, gate) };
      return this.#endIfOver(this.#attempt);
    });
  }

  continue(handle: string, action: LifecycleAction): Promise<AttemptResult> {
    return this.#exclusively(() => {
      const attempt = this.#activeWith(handle);
      if (attempt?.result.kind !== "blocked") throw new Error("Stale lifecycle handle");
      assertOffered(action, attempt.result.operations);
      return this.#advance(attempt, () => this.#host.continue(handle, action));
    });
  }

  resolve(handle: string, decisions: readonly QuiesceDecision[]): Promise<AttemptResult> {
    return this.#exclusively(() => {
      const attempt = this.#activeWith(handle);
      if (attempt?.result.kind !== "decision-required") throw new Error("Stale lifecycle handle");
      const dirty = attempt.result.dirtyDocumentIds;
      const decided = decisions.map(({ documentId }) => documentId);
      if (decided.length !== dirty.length || !dirty.every((id) => decided.includes(id))) {
        throw new Error("Lifecycle decisions must cover the current dirty documents exactly once");
      }
      return this.#advance(attempt, () => this.#host.resolve(handle, decisions));
    });
  }

  cancel(attemptId: string): Promise<AttemptResult> {
    return this.#exclusively(async () => {
      const attempt = this.#attempt;
      if (attempt?.result.attemptId !== attemptId || attempt.phase === "terminated") {
        throw new Error("Stale lifecycle attempt");
      }
      if (attempt.phase !== "active") throw new Error("Lifecycle attempt is already arming or committing");
      if (isOver(attempt.result)) throw new Error("Lifecycle attempt is not cancellable");
      await this.#host.cancel(attempt.handle);
      attempt.result = { attemptId, kind: "cancelled" };
      return this.#endIfOver(attempt);
    });
  }

  armUpdateExecutor(permit: string, effect: Effect): Promise<Armed> {
    return this.#exclusively(async () => {
      const attempt = this.#requireReady(permit, ["active"]);
      if (attempt.intent !== "install-update") throw new Error("Only an update lifecycle may arm an update executor");
      attempt.phase = "arming";
      try {
        attempt.armed ??= await this.#requireUpdates().arm(effect);
        return attempt.armed;
      } finally {
        attempt.phase = "active";
      }
    });
  }

  suppressArmedUpdate(permit: string): Promise<void> {
    return this.#exclusively(() => this.#disarm(this.#requireReady(permit, ["active"])));
  }

  /** Commits the quit. If that fails halfway, the same call continues with the step that failed. */
  commit(permit: string, armed?: Armed): Promise<LifecycleCommit> {
    return this.#exclusively(async () => {
      if (this.#attempt?.permit === permit && this.#attempt.phase === "rolling-back") {
        await this.#rollBack(this.#attempt);
        throw new Error("The previous shutdown attempt was rolled back; prepare again");
      }
      const attempt = this.#requireReady(permit, ["active", "committing"]);
      if (armed !== attempt.armed) throw new Error("The armed update handle does not match this lifecycle permit");
      attempt.phase = "committing";
      if (!attempt.committed.has("host")) {
        await this.#host.commit(permit).catch(async (failure) => {
          if (!(failure instanceof CommittedShutdownError)) await this.#rollBack(attempt);
          throw failure;
        });
      }
      attempt.committed.add("host");
      if (!attempt.committed.has("admission")) await this.#admission.commitQuiesce();
      attempt.committed.add("admission");
      const armedUpdateCommitted = armed !== undefined && (await this.#requireUpdates().commit(armed));
      attempt.phase = "committed";
      return { permit, armedUpdateCommitted };
    });
  }

  shutdown({ permit }: LifecycleCommit): Promise<void> {
    return this.#exclusively(async () => {
      const attempt = this.#attempt;
      if (attempt?.phase !== "committed" || attempt.permit !== permit) {
        throw new Error("Lifecycle shutdown requires the committed permit");
      }
      await this.#host.shutdown();
      attempt.phase = "terminated";
    });
  }

  /** The state after a failed commit. Editing may resume only if this is "active" (once cancelled) or "cancelled". */
  getRecoveryState(permit: string): (typeof RECOVERY_STATES)[Phase] {
    return this.#attempt?.permit === permit ? RECOVERY_STATES[this.#attempt.phase] : "pending";
  }

  async #exclusively<T>(transition: () => Promise<T>): Promise<T> {
    if (this.#isInTransition) throw new Error("Another lifecycle transition is in progress");
    this.#isInTransition = true;
    try {
      return await transition();
    } finally {
      this.#isInTransition = false;
    }
  }

  #activeWith(handle: string): Attempt<Armed> | undefined {
    return this.#attempt?.phase === "active" && this.#attempt.handle === handle ? this.#attempt : undefined;
  }

  #requireReady(permit: string, phases: readonly Phase[]): Attempt<Armed> {
    const attempt = this.#attempt;
    if (attempt?.permit !== permit || !phases.includes(attempt.phase)) throw new Error("Stale lifecycle permit");
    return attempt;
  }

  #requireUpdates(): UpdateController<Effect, Armed> {
    if (!this.#updates) throw new Error("Update executor controller is unavailable");
    return this.#updates;
  }

  async #advance(attempt: Attempt<Armed>, ask: () => Promise<SlidesLifecycleResult>): Promise<AttemptResult> {
    const gate = await ask().catch(async (failure) => {
      await this.#rollBack(attempt);
      throw failure;
    });
    return this.#endIfOver(Object.assign(attempt, standing(attempt.result.attemptId, gate)));
  }

  async #endIfOver(attempt: Attempt<Armed>): Promise<AttemptResult> {
    if (isOver(attempt.result)) {
      await this.#disarm(attempt);
      await this.#admission.cancelQuiesce();
      attempt.phase = "terminated";
    }
    return attempt.result;
  }

  async #disarm(attempt: Attempt<Armed>): Promise<void> {
    if (attempt.armed !== undefined) await this.#requireUpdates().abort(attempt.armed);
    attempt.armed = undefined;
  }

  /** Undoes an attempt. New surfaces are only admitted when the host has undone everything. */
  async #rollBack(attempt: Attempt<Armed>): Promise<void> {
    attempt.phase = "rolling-back";
    await this.#disarm(attempt);
    await this.#host.cancel(attempt.handle);
    const { attemptId } = attempt.result;
    attempt.result = { attemptId, kind: "failed", reason: "Native lifecycle transition failed" };
    await this.#endIfOver(attempt);
  }
}

function standing(attemptId: string, gate: SlidesLifecycleResult) {
  const permit = gate.status === "ready" ? gate.permit : undefined;
  return { result: toAttemptResult(attemptId, gate), handle: gate.handle, permit };
}

function isOver({ kind }: AttemptResult): boolean {
  return kind === "cancelled" || kind === "failed";
}

function assertOffered(action: LifecycleAction, operations: readonly BlockingOperation[]): void {
  if (action.kind === "wait") {
    if (action.timeoutMs >= 0 && action.timeoutMs <= MAX_WAIT_MS) return;
    throw new Error(`wait timeout must be between 0 and ${MAX_WAIT_MS} milliseconds`);
  }
  const offered = new Set(operations.filter(({ cancellable }) => cancellable).map(({ operationId }) => operationId));
  if (action.operationIds.length === 0 || !action.operationIds.every((id) => offered.delete(id))) {
    throw new Error("Only operations advertised by the current blocked handle may be cancelled");
  }
}
