/** Records the calls that a quit has to wait for. */
import { randomUUID } from "node:crypto";
import type { BlockingOperation, ContinueAction } from "../../../../pptx-runtime/workspace/index.ts";
import { deferred, waitForAll } from "../../../../shared/index.ts";

const MAX_WAIT_MS = 60_000;

interface Operation {
  readonly viewId: number;
  readonly settled: Promise<void>;
  readonly cancel?: (() => void) | undefined;
}

export class AiOperations {
  readonly #running = new Map<string, Operation>();

  async track<Result>(operation: Omit<Operation, "settled">, work: () => Result): Promise<Awaited<Result>> {
    const operationId = `pptx-ai:${randomUUID()}`;
    const { promise: settled, resolve } = deferred();
    this.#running.set(operationId, { ...operation, settled });
    try {
      return await work();
    } finally {
      this.#running.delete(operationId);
      resolve();
    }
  }

  list(): BlockingOperation[] {
    return [...this.#running].map(([operationId, { cancel, settled }]) => ({
      operationId,
      cancellable: cancel !== undefined,
      done: settled,
    }));
  }

  /** Cancels the operations of one view, or all. */
  cancelAll(ofView?: number): void {
    for (const { viewId, cancel } of this.#running.values()) if (viewId === (ofView ?? viewId)) cancel?.();
  }

  async perform(action: ContinueAction): Promise<void> {
    if (action.kind === "wait") await this.#wait(action.timeoutMs);
    if (action.kind === "cancel-operations") await this.#cancel(action.operationIds);
  }

  #wait(timeoutMs: number): Promise<void> {
    if (!(timeoutMs >= 0 && timeoutMs <= MAX_WAIT_MS)) {
      throw new RangeError(`wait timeout must be between 0 and ${MAX_WAIT_MS} milliseconds`);
    }
    return waitForAll(
      [...this.#running.values()].map(({ settled }) => settled),
      timeoutMs,
    );
  }

  async #cancel(operationIds: readonly string[]): Promise<void> {
    if (operationIds.length === 0 || new Set(operationIds).size < operationIds.length) {
      throw new TypeError("AI operation cancellation set must be non-empty and unique");
    }
    // Operations that ended while the person was reading the question don't prevent the quit.
    const chosen = [...this.#running].filter(([operationId]) => operationIds.includes(operationId));
    const [stubborn] = chosen.find(([, { cancel }]) => !cancel) ?? [];
    if (stubborn) throw new Error(`AI operation ${stubborn} is not cancellable`);
    for (const [, { cancel }] of chosen) cancel?.();
    await Promise.all(chosen.map(([, { settled }]) => settled));
  }
}
