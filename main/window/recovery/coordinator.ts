/**
 * Manages the recovery state, which nothing else changes. It decides when a recovery is complete and when the person
 * has to act, but doesn't use the window. Recoveries of the backend have ids and events of their own, and never change
 * the phase.
 */
import { randomUUID } from "node:crypto";
import type {
  HandshakeSnapshot,
  RecoveryPhase,
  RecoverySnapshot,
  WebResumeOutcome,
} from "../../../shared/desktop/index.ts";
import { compact } from "../../../shared/index.ts";
import {
  buildRecoveryEventEnvelope,
  RECOVERY_CAUSE_CODES as CAUSES,
  type RecoveryEvent,
  type ReliabilityEnvelope,
} from "../../services/index.ts";
import { addToHandshake, type HandshakeElements } from "./handshake.ts";
import { logRecovery, observed } from "./log.ts";
import { ALLOWED_TRANSITIONS, isRecovering } from "./phases.ts";

type Cause = RecoveryEvent["causeCode"];
type Fields = Readonly<Record<string, unknown>>;

export interface RecoveryReporting {
  readonly launchId: string;
  readonly buildVersion: string;
  readonly emitEvent: (envelope: ReliabilityEnvelope) => unknown;
}

export interface CoordinatorOptions extends RecoveryReporting {
  /** Called at each entry into ACTION_REQUIRED. */
  readonly onTerminal?: (reasonCode: string) => void;
  /** Called at the end of each recovery cycle of the renderer, however it ended. */
  readonly onRendererRecoveryTerminal?: (trigger: string, desktopRecoveryId: string | null) => void;
  readonly now?: () => Date;
  readonly newId?: () => string;
}

const BACKEND_CAUSES = {
  "controlled-succeeded": CAUSES.backendControlledSucceeded,
  "full-stack": CAUSES.backendFullStackFallback,
  "budget-exhausted": CAUSES.backendBudgetExhausted,
} as const;

/** The methods of the coordinator neither throw nor wait. */
export class DesktopRecoveryCoordinator {
  readonly #options: CoordinatorOptions;
  readonly #newId: () => string;
  #phase: RecoveryPhase = "RUNNING";
  #id: string | null = null;
  #generation = 0;
  #delivery: RecoverySnapshot["webResumeDelivery"] = "not-sent";
  #trigger = "none";
  #attempt = 0;
  #reasonCode: string | undefined;
  #handshake: HandshakeSnapshot | null = null;
  #backendAttempt = 0;
  #backendId: string | null = null;

  constructor(options: CoordinatorOptions) {
    this.#options = options;
    this.#newId = options.newId ?? randomUUID;
  }

  onSuspend(): void {
    if (this.#phase === "SUSPENDED") logRecovery("[recovery] duplicate suspend ignored (already SUSPENDED)");
    else if (this.#transition("SUSPENDED", "suspend")) this.#emit("recovery.suspend", CAUSES.suspendEntered);
  }

  /**
   * Handles the end of a sleep. Returns the id of the new recovery, or null if the beginning of the sleep wasn't
   * reported.
   */
  onResume(): string | null {
    if (this.#phase === "SUSPENDED") {
      this.#beginCycle("RESUMING", "resume");
      this.#emit("recovery.resume", CAUSES.resumeEntered);
    } else if (this.#phase === "RESUMING") {
      logRecovery("[recovery] duplicate resume ignored (already RESUMING)");
    } else {
      logRecovery(`[recovery] late resume dropped (phase=${this.#phase})`, "WARN");
      return null;
    }
    return this.#id;
  }

  markWebResumeSent(): void {
    if (this.#phase === "RESUMING" && this.#delivery === "not-sent") this.#delivery = "sent";
  }

  onWebResumeAck(desktopRecoveryId: string, outcome: WebResumeOutcome): boolean {
    if (this.#phase === "ACTION_REQUIRED" || desktopRecoveryId !== this.#id) {
      logRecovery(`[recovery] resume ack dropped (phase=${this.#phase})`, "WARN");
      return false;
    }
    this.#delivery = outcome === "deferred" ? "deferred" : "acknowledged";
    this.#emit("recovery.resume", CAUSES.webResumeAck, { outcome });
    return true;
  }

  onRendererGone(reason: string, exitCode?: number): void {
    this.#recordRendererFailure("renderer-crash", CAUSES.rendererGone, compact({ reason, exitCode }));
  }

  onLoadFailure(errorCode: number, errorDescription: string): void {
    this.#recordRendererFailure("load-failure", CAUSES.loadFailure, { errorCode, errorDescription });
  }

  onBlankScreen(reason: string): void {
    this.#recordRendererFailure("blank-screen", CAUSES.blankScreen, { reason });
  }

  onLoadFinished(): void {
    if (isRecovering(this.#phase)) logRecovery("[recovery] page load finished; awaiting handshake");
  }

  onHandshake(generation: number, elements: HandshakeElements): { accepted: boolean; complete: boolean } {
    const refusal =
      this.#phase === "ACTION_REQUIRED"
        ? "handshake observed after ACTION_REQUIRED — diagnostic only"
        : generation !== this.#generation && `stale handshake dropped (gen=${generation}, current=${this.#generation})`;
    if (refusal) {
      logRecovery(`[recovery] ${refusal}`, "WARN");
      return { accepted: false, complete: false };
    }
    this.#handshake = addToHandshake(this.#handshake, generation, elements);
    const { complete, clientVersion, mainContentReady, socketState } = this.#handshake;
    if (!complete) {
      logRecovery(`[recovery] handshake progress (version=${clientVersion ?? "-"} ready=${mainContentReady})`);
    } else if (isRecovering(this.#phase)) {
      this.#emit("recovery.renderer", CAUSES.handshakeComplete, { clientVersion, socketState });
      this.#completeRecovery("handshake");
    } else {
      logRecovery("[recovery] handshake complete while not recovering — recorded only");
    }
    return { accepted: true, complete };
  }

  onHandshakeTimeout(): void {
    if (!isRecovering(this.#phase)) return;
    this.#emit("recovery.renderer", CAUSES.handshakeTimeout, { downgraded: true });
    this.#completeRecovery("handshake-timeout");
  }

  markActionRequired(reasonCode: string): void {
    if (this.#phase === "ACTION_REQUIRED") return;
    this.#reasonCode = reasonCode;
    if (!this.#transition("ACTION_REQUIRED", "watchdog")) return;
    this.#emit("recovery.result", CAUSES.actionRequired, { reasonCode });
    observed("[recovery] onTerminal callback failed", () => this.#options.onTerminal?.(reasonCode));
    this.#notifyCycleEnded("action-required");
  }

  /** Handles the person's retry. Returns whether a new recovery has begun. */
  onManualRendererRetry(): boolean {
    if (this.#phase !== "ACTION_REQUIRED") return false;
    this.#beginCycle("RENDERER_RECOVERING", "manual-retry");
    this.#generation++;
    this.#emit("recovery.renderer", CAUSES.manualRetry);
    return true;
  }

  onRecoveryBudgetExhausted(source: string): void {
    if (this.#phase === "ACTION_REQUIRED") return;
    logRecovery(`[recovery] window recovery budget exhausted (${source}) — ACTION_REQUIRED`, "WARN");
    this.markActionRequired(CAUSES.budgetExhausted);
  }

  beginBackendRecovery(trigger: string): { desktopRecoveryId: string; attempt: number } {
    const cycle = { desktopRecoveryId: this.#newId(), attempt: ++this.#backendAttempt };
    this.#backendId = cycle.desktopRecoveryId;
    this.#emitBackend(CAUSES.backendRecoveryRequested, false, this.#backendId, { trigger, attempt: cycle.attempt });
    return cycle;
  }

  /** Handles the result of a backend recovery. Without an id, it applies to the latest one. */
  onBackendRecoveryOutcome(outcome: keyof typeof BACKEND_CAUSES, id: string | null, payload: Fields = {}): void {
    this.#emitBackend(BACKEND_CAUSES[outcome], true, id ?? this.#backendId, { outcome, ...payload });
  }

  getSnapshot(): RecoverySnapshot {
    return {
      launchId: this.#options.launchId,
      desktopRecoveryId: this.#id,
      rendererGeneration: this.#generation,
      webResumeDelivery: this.#delivery,
      phase: this.#phase,
      trigger: this.#trigger,
      attempt: this.#attempt,
      terminal: this.#phase === "ACTION_REQUIRED",
      handshake: this.#handshake && { ...this.#handshake },
      ...(this.#reasonCode !== undefined && { reasonCode: this.#reasonCode }),
      updatedAt: (this.#options.now?.() ?? new Date()).toISOString(),
    };
  }

  #recordRendererFailure(trigger: string, cause: Cause, fields: Fields): void {
    if (this.#phase === "ACTION_REQUIRED") {
      logRecovery(`[recovery] ${trigger} observed after ACTION_REQUIRED — diagnostic only`, "WARN");
      return;
    }
    if (this.#phase === "RUNNING") this.#beginCycle("RENDERER_RECOVERING", trigger);
    else if (isRecovering(this.#phase)) this.#attempt++;
    else logRecovery(`[recovery] ${trigger} observed while SUSPENDED — state unchanged`, "WARN");
    this.#generation++;
    this.#emit("recovery.renderer", cause, fields);
  }

  #beginCycle(phase: RecoveryPhase, trigger: string): void {
    this.#id = this.#newId();
    this.#attempt = 1;
    this.#delivery = "not-sent";
    this.#transition(phase, trigger);
  }

  #completeRecovery(trigger: string): void {
    this.#transition("RUNNING", trigger);
    this.#emit("recovery.result", CAUSES.recoveryComplete);
    this.#notifyCycleEnded(trigger);
  }

  #notifyCycleEnded(trigger: string): void {
    observed("[recovery] renderer recovery terminal callback failed", () =>
      this.#options.onRendererRecoveryTerminal?.(trigger, this.#id),
    );
  }

  #transition(next: RecoveryPhase, trigger: string): boolean {
    if (!ALLOWED_TRANSITIONS[this.#phase].includes(next)) {
      logRecovery(`[recovery] rejected transition ${this.#phase} → ${next} (${trigger})`, "WARN");
      return false;
    }
    this.#phase = next;
    this.#trigger = trigger;
    const cycle = `id=${this.#id ?? "none"} gen=${this.#generation} attempt=${this.#attempt}`;
    logRecovery(`[recovery] phase → ${next} (trigger=${trigger} ${cycle})`);
    return true;
  }

  #emit(stage: RecoveryEvent["stage"], causeCode: Cause, fields: Fields = {}): void {
    const { phase, trigger, rendererGeneration, attempt } = this.getSnapshot();
    const payload = { phase, trigger, rendererGeneration, attempt, ...fields };
    observed(`[recovery] event emit failed at ${stage}`, () =>
      this.#report({ stage, causeCode, terminal: stage === "recovery.result", payload }, this.#id),
    );
  }

  #emitBackend(causeCode: Cause, terminal: boolean, id: string | null, payload: Fields): void {
    observed(`[recovery] backend event emit failed (${causeCode})`, () =>
      this.#report({ stage: "recovery.backend", causeCode, terminal, payload }, id),
    );
  }

  #report(event: Omit<RecoveryEvent, "launchId" | "buildVersion">, id: string | null): void {
    const { launchId, buildVersion, emitEvent } = this.#options;
    emitEvent(buildRecoveryEventEnvelope({ ...event, launchId, buildVersion, desktopRecoveryId: id }));
  }
}
