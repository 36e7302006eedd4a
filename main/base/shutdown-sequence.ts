import { errorMessage, withDeadline } from "../../shared/index.ts";

/**
 * The error of a shutdown that failed after the point of no return: nothing can be reopened, and the shutdown can only
 * be repeated.
 */
export class CommittedShutdownError extends Error {
  constructor(cause: unknown) {
    super(errorMessage(cause), { cause });
    this.name = "CommittedShutdownError";
  }
}

export interface ShutdownStep {
  readonly key: string;
  run(): unknown;
}

interface ClosingWorkspace {
  close(): Promise<unknown>;
  /** Whether a failed close had already passed its point of no return. */
  isCommitted(): boolean;
}

/** How long a step may take. A step that hangs would otherwise keep the program running for ever. */
const STEP_MS = 30_000;

/** Closes the workspace once and then runs named steps. After a failure, another run continues with the failed step. */
export class ShutdownSequence {
  readonly #completed = new Set<string>();
  #permit: string | undefined;
  #running: Promise<void> | undefined;
  #isWorkspaceClosed = false;
  #isCommitted = false;

  get irreversible(): boolean {
    return this.#isCommitted;
  }

  run(permit: string, workspace: ClosingWorkspace, steps: readonly ShutdownStep[]): Promise<void> {
    if ((this.#permit ?? permit) !== permit) return Promise.reject(new Error("Shutdown permit changed during cleanup"));
    this.#permit = permit;
    this.#running ??= this.#run(workspace, steps).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  async #run(workspace: ClosingWorkspace, steps: readonly ShutdownStep[]): Promise<void> {
    try {
      if (!this.#isWorkspaceClosed) await workspace.close();
      this.#isWorkspaceClosed = true;
      this.#isCommitted = true;
      for (const step of steps) {
        if (this.#completed.has(step.key)) continue;
        await withDeadline(Promise.resolve(step.run()), STEP_MS, () => {
          throw new Error(`Shutdown step ${step.key} did not end`);
        });
        this.#completed.add(step.key);
      }
    } catch (failure) {
      this.#isCommitted ||= workspace.isCommitted();
      if (this.#isCommitted) throw new CommittedShutdownError(failure);
      this.#permit = undefined;
      throw failure;
    }
  }
}
