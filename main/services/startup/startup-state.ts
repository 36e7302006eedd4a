import { randomUUID } from "node:crypto";
import type { StartupStateSnapshot } from "../../../shared/desktop/index.ts";

type StartupStateUpdate = Pick<StartupStateSnapshot, "phase" | "message" | "errorCode" | "rootCauseCode" | "logPath">;

/** Records the progress of this launch. READY and FAILED are final. */
export class StartupStateController {
  readonly #launchId: string;
  readonly #createdAt = Date.now();
  readonly #publish: (snapshot: StartupStateSnapshot) => void;
  #snapshot: StartupStateSnapshot;

  /** `publish` is called with every state except the first. */
  constructor(publish: (snapshot: StartupStateSnapshot) => void, launchId: string = randomUUID()) {
    this.#publish = publish;
    this.#launchId = launchId;
    this.#snapshot = this.#make({ phase: "BOOTSTRAPPING", message: "正在初始化桌面启动器..." }, 1);
  }

  getSnapshot(): StartupStateSnapshot {
    return this.#snapshot;
  }

  update(update: StartupStateUpdate): StartupStateSnapshot {
    if (this.#snapshot.terminal) return this.#snapshot;
    const snapshot = this.#make(update, this.#snapshot.sequence + 1);
    this.#snapshot = snapshot;
    this.#publish(snapshot);
    return snapshot;
  }

  #make(update: StartupStateUpdate, sequence: number): StartupStateSnapshot {
    const { phase, message, errorCode, rootCauseCode, logPath } = update;
    return {
      schemaVersion: 1,
      launchId: this.#launchId,
      sequence,
      phase,
      terminal: phase === "READY" || phase === "FAILED",
      updatedAt: new Date().toISOString(),
      elapsedMs: Date.now() - this.#createdAt,
      message,
      ...(errorCode && { errorCode }),
      ...(rootCauseCode && { rootCauseCode }),
      ...(logPath && { logPath }),
    };
  }
}
