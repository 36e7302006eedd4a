import { compact, MIB, sumOf } from "../../shared/index.ts";
import { SaveQueueError } from "./errors.ts";

interface SaveQueueLimits {
  readonly maxActiveOperations: number;
  readonly maxActiveBytes: number;
  /** The maximum size of a session's waiting tasks. This and the next limit only apply to tasks that have to wait. */
  readonly maxPendingBytesPerSession: number;
  readonly maxPendingBytesWorkspace: number;
}

const DEFAULT_LIMITS: SaveQueueLimits = {
  maxActiveOperations: 2,
  maxActiveBytes: 1024 * MIB,
  maxPendingBytesPerSession: 256 * MIB,
  maxPendingBytesWorkspace: 512 * MIB,
};

interface SaveTask<T> {
  readonly sessionId: string;
  /** The memory that the task needs until it has finished. */
  readonly retainedBytes: number;
  readonly run: () => Promise<T>;
}

interface SaveQueueSnapshot {
  readonly activeOperations: number;
  readonly activeBytes: number;
  readonly pendingOperations: number;
  readonly pendingBytes: number;
}

/** A queued task. Its `run` reports errors to its caller and never fails itself. */
type Entry = SaveTask<void>;

/** Limits the saves of all open documents. Each document has at most one running task and one waiting. */
export class SaveQueue {
  readonly #limits: SaveQueueLimits;
  readonly #running = new Map<string, Entry>();
  /** The waiting tasks in the order of their arrival. */
  readonly #waiting = new Map<string, Entry>();

  constructor(limits: Partial<SaveQueueLimits> = {}) {
    this.#limits = { ...DEFAULT_LIMITS, ...compact(limits) };
  }

  /**
   * Queues a task, and resolves with the result of its `run`. Rejects with a `SaveQueueError` if the task is refused.
   */
  enqueue<T>(task: SaveTask<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const run = async () => task.run();
      this.#admit({ ...task, run: () => run().then(resolve, reject) });
    });
  }

  inspect(): SaveQueueSnapshot {
    return {
      activeOperations: this.#running.size,
      activeBytes: retainedBy(this.#running),
      pendingOperations: this.#waiting.size,
      pendingBytes: retainedBy(this.#waiting),
    };
  }

  #admit(entry: Entry): void {
    if (!Number.isSafeInteger(entry.retainedBytes) || entry.retainedBytes < 0) {
      throw new SaveQueueError("SAVE_QUEUE_SESSION_BUDGET", "retainedBytes must be non-negative");
    }
    if (this.#waiting.has(entry.sessionId)) {
      throw new SaveQueueError("SAVE_QUEUE_SESSION_FULL", "A session may have at most one pending save");
    }
    if (this.#canStart(entry)) this.#start(entry);
    else this.#wait(entry);
  }

  #wait(entry: Entry): void {
    if (entry.retainedBytes > this.#limits.maxPendingBytesPerSession) {
      const message = "The pending save exceeds the per-session retained-byte budget";
      throw new SaveQueueError("SAVE_QUEUE_SESSION_BUDGET", message);
    }
    if (retainedBy(this.#waiting) + entry.retainedBytes > this.#limits.maxPendingBytesWorkspace) {
      const message = "The workspace pending-save retained-byte budget is exhausted";
      throw new SaveQueueError("SAVE_QUEUE_WORKSPACE_BUDGET", message);
    }
    this.#waiting.set(entry.sessionId, entry);
  }

  /** Whether a task can start. One that exceeds the memory limit runs when no other does. */
  #canStart({ sessionId, retainedBytes }: Entry): boolean {
    const { maxActiveBytes, maxActiveOperations } = this.#limits;
    if (this.#running.has(sessionId)) return false;
    if (retainedBytes > maxActiveBytes) return this.#running.size === 0;
    return this.#running.size < maxActiveOperations && retainedBy(this.#running) + retainedBytes <= maxActiveBytes;
  }

  #start(entry: Entry): void {
    this.#running.set(entry.sessionId, entry);
    void entry.run().then(() => {
      this.#running.delete(entry.sessionId);
      this.#pump();
    });
  }

  /** Starts all tasks that can run. Starting one never makes room for another, so a single pass is enough. */
  #pump(): void {
    for (const entry of this.#waiting.values()) {
      if (!this.#canStart(entry)) continue;
      this.#waiting.delete(entry.sessionId);
      this.#start(entry);
    }
  }
}

function retainedBy(entries: ReadonlyMap<string, Entry>): number {
  return sumOf(Array.from(entries.values(), ({ retainedBytes }) => retainedBytes));
}
