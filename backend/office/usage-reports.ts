/** Tells the desktop which surfaces the running turns use. It neither reclaims nor replaces their editors. */
import { randomUUID } from "node:crypto";
import { AsyncMutex, ended } from "../../shared/index.ts";
import type { SurfaceHandle, TaskUsageSnapshot } from "../../shared/surfaces/index.ts";

const RETRY_MS = 2000;

export class UsageReports {
  readonly #send: (usage: TaskUsageSnapshot) => Promise<unknown>;
  readonly #generation = randomUUID();
  readonly #owners = new Map<string, TaskUsageSnapshot["owners"][number]>();
  readonly #reporting = new AsyncMutex();
  #revision = 0;
  #retry: NodeJS.Timeout | undefined;
  #isClosed = false;

  /** `send` fails only when the desktop did not hear of it. */
  constructor(send: (usage: TaskUsageSnapshot) => Promise<unknown>) {
    this.#send = send;
  }

  start(): void {
    void ended(this.#report());
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#retry);
  }

  /** Without a surface, the thread's own is meant. */
  begin(ownerKey: string, threadId: string, surface?: SurfaceHandle): Promise<void> {
    this.#owners.set(ownerKey, { ownerKey, threadId, ...(surface && { surface }) });
    return this.#report();
  }

  async end(ownerKey: string): Promise<void> {
    if (this.#owners.delete(ownerKey)) await ended(this.#report());
  }

  /** Each report is the whole truth, and is tried until it arrives: at a launch, the desktop's servers start after us. */
  #report(): Promise<void> {
    return this.#reporting.run(async () => {
      clearTimeout(this.#retry);
      const owners = [...this.#owners.values()];
      try {
        await this.#send({ generation: this.#generation, revision: ++this.#revision, ready: true, owners });
      } catch (error) {
        if (!this.#isClosed) this.#retry = setTimeout(() => this.start(), RETRY_MS).unref();
        throw error;
      }
    });
  }
}
