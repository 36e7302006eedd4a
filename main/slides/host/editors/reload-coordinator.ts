/** Delays rebuilds of an editor's page while a close, a Save As, a document switch or a quit is running. */
import { type Deferred, deferred, ended } from "../../../../shared/index.ts";

export class PptxReloadCancelledError extends Error {
  constructor() {
    super("The PPTX View closed before reload recovery");
    this.name = "PptxReloadCancelledError";
  }
}

interface Task<Result> {
  readonly rebuild: () => Promise<Result>;
  readonly outcome: Deferred<Result>;
  running: boolean;
}

export class PptxReloadCoordinator<Result = void> {
  /** The holds that delay rebuilds. A hold without a view delays those of all views. */
  readonly #holds = new Set<{ readonly viewId: number | undefined }>();
  readonly #tasks = new Map<number, Task<Result>>();

  /**
   * Delays rebuilds, and returns a function that ends this. If a new hold begins in the same step, no rebuild starts in
   * between.
   */
  hold(viewId?: number): () => void {
    const hold = { viewId };
    this.#holds.add(hold);
    return () => {
      if (this.#holds.delete(hold)) queueMicrotask(() => this.#drain());
    };
  }

  /** Rebuilds a view's page. If a rebuild is waiting or running already, its result is returned. */
  restore(viewId: number, rebuild: () => Promise<Result>): Promise<Result> {
    const task = this.#tasks.get(viewId) ?? { rebuild, outcome: deferred<Result>(), running: false };
    this.#tasks.set(viewId, task);
    this.#drain();
    return task.outcome.promise;
  }

  async waitForRunning(viewId?: number): Promise<void> {
    const running = [...this.#tasks].filter(([id, task]) => task.running && (viewId ?? id) === id);
    await Promise.all(running.map(([, task]) => ended(task.outcome.promise)));
  }

  async runBlocking<T>(viewId: number, operation: () => Promise<T>): Promise<T> {
    const release = this.hold(viewId);
    try {
      await this.waitForRunning(viewId);
      return await operation();
    } finally {
      release();
    }
  }

  /** Drops a view's waiting rebuild. A running one continues. */
  discard(viewId: number): void {
    const task = this.#tasks.get(viewId);
    if (!task || task.running) return;
    this.#tasks.delete(viewId);
    task.outcome.reject(new PptxReloadCancelledError());
  }

  #drain(): void {
    for (const [id, task] of this.#tasks) {
      if (task.running || [...this.#holds].some(({ viewId }) => (viewId ?? id) === id)) continue;
      task.running = true;
      Promise.resolve()
        .then(task.rebuild)
        .finally(() => this.#tasks.delete(id))
        .then(task.outcome.resolve, task.outcome.reject);
    }
  }
}
