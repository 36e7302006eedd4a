/**
 * Allows one slide show at a time in the process. A show holds a lease until both its page and its windows have
 * released it.
 */
import { AsyncMutex, type Deferred, deferred, ended } from "../../../../shared/index.ts";

const STOP_TIMEOUT_MS = 8000;

export interface PresentationLease {
  readonly owner: number;
  readonly id: string;
  /** Asks the page to stop. The page then ends the lease. */
  stop(): void;
  cleanup(): Promise<void>;
}

interface Held {
  readonly lease: PresentationLease;
  readonly starting: Promise<unknown>;
  /** Whether the page has ended its show. Cleaning up may have failed. */
  isEnding?: true;
  release?: Promise<void> | undefined;
  successor?: Deferred<void> | undefined;
}

export class PptxPresentationCoordinator {
  readonly #starts = new AsyncMutex();
  #active: Held | undefined;

  owns(owner: number, id?: string): boolean {
    const lease = this.#active?.lease;
    return lease?.owner === owner && (id === undefined || lease.id === id);
  }

  start<Result>(lease: PresentationLease, start: () => Promise<Result>): Promise<Result> {
    return this.#starts.run(async () => {
      await this.#makeRoom();
      const starting = Promise.resolve().then(start);
      this.#active = { lease, starting };
      try {
        return await starting;
      } catch (error) {
        await this.end(lease.owner, lease.id);
        throw error;
      }
    });
  }

  async end(owner: number, id?: string): Promise<void> {
    const held = this.#active;
    if (!held || !this.owns(owner, id)) return;
    held.isEnding = true;
    held.release ??= this.#release(held);
    await held.release;
  }

  async #release(held: Held): Promise<void> {
    try {
      await ended(held.starting);
      await held.lease.cleanup();
      this.#active = undefined;
      held.successor?.resolve();
    } catch (error) {
      held.successor?.reject(error);
      throw error;
    } finally {
      held.release = undefined;
    }
  }

  async #makeRoom(): Promise<void> {
    const held = this.#active;
    if (!held) return;
    if (held.isEnding) return this.end(held.lease.owner);
    const successor = deferred<void>();
    held.successor = successor;
    const timer = setTimeout(() => successor.reject(new Error("上一个演示尚未退出，请关闭后重试")), STOP_TIMEOUT_MS);
    try {
      held.lease.stop();
      await successor.promise;
    } finally {
      clearTimeout(timer);
      held.successor = undefined;
    }
  }
}
