/** Runs the workbooks' part of a quit: no new ones are opened, and everything is given back if the quit is cancelled. */
import type { CloseDecision } from "../../../../xlsx-runtime/host/index.ts";
import { CommittedShutdownError } from "../../../base/index.ts";
import type { HostedSurfaceManager } from "../../../editor-surface/index.ts";
import type { XlsxNativeHost } from "../native-host.ts";

type Owner = Pick<XlsxNativeHost, "stop" | "pauseForQuit" | "resumeAfterQuitCancellation">;
type Admission = Pick<HostedSurfaceManager, "beginQuiesce" | "cancelQuiesce" | "commitQuiesce">;

export class XlsxQuitLifecycle {
  readonly #owner: Owner;
  readonly #manager: Admission;
  #state: "idle" | "quiescing" | "cleanup-pending" | "committed" = "idle";
  #stopping: Promise<void> | undefined;

  constructor(owner: Owner, manager: Admission) {
    this.#owner = owner;
    this.#manager = manager;
  }

  /** The last stop has passed the point of no return without finishing. Only another stop can follow. */
  get cleanupPending(): boolean {
    return this.#state === "cleanup-pending";
  }

  beginQuiesce(): void {
    if (this.#state !== "idle") return;
    this.#state = "quiescing";
    this.#owner.pauseForQuit();
    this.#manager.beginQuiesce();
  }

  cancelQuiesce(): void {
    if (this.#stopping || this.#state === "committed" || this.cleanupPending) {
      throw new Error("Committed or in-flight Xlsx cleanup cannot be cancelled");
    }
    if (this.#state === "quiescing") this.#rollBack();
  }

  /** Stops the host. Fails if a person decides to stay, and all workbooks are then as they were. */
  stop(decision?: CloseDecision): Promise<void> {
    if (this.#state === "committed") return Promise.resolve();
    this.#stopping ??= this.#stop(decision).finally(() => {
      this.#stopping = undefined;
    });
    return this.#stopping;
  }

  async #stop(decision?: CloseDecision): Promise<void> {
    this.beginQuiesce();
    try {
      await this.#owner.stop(decision);
      this.#manager.commitQuiesce();
      this.#state = "committed";
    } catch (error) {
      if (error instanceof CommittedShutdownError) this.#state = "cleanup-pending";
      else this.#rollBack();
      throw error;
    }
  }

  #rollBack(): void {
    this.#manager.cancelQuiesce();
    this.#owner.resumeAfterQuitCancellation();
    this.#state = "idle";
  }
}
