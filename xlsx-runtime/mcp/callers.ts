/** Agents that have been let in. What they show is good for one thread, and lapses when it is not used. */
import { randomBytes } from "node:crypto";
import type { SeenWorkbook, XlsxAgentIdentity } from "./host.ts";

/** Longer than a model may take for one step. */
const IDLE_MS = 2 * 60 * 60_000;

export interface Caller {
  readonly agent: XlsxAgentIdentity;
  seen?: SeenWorkbook;
}

export class Callers {
  readonly #callers = new Map<string, Caller & { lastUsedAt: number }>();
  readonly #now: () => number;

  constructor(now = Date.now) {
    this.#now = now;
  }

  admit(agent: XlsxAgentIdentity): string {
    for (const capability of this.#callers.keys()) this.find(capability, false);
    const capability = randomBytes(32).toString("base64url");
    this.#callers.set(capability, { agent, lastUsedAt: this.#now() });
    return capability;
  }

  find(capability = "", isUse = true): Caller | undefined {
    const caller = this.#callers.get(capability);
    if (!caller) return undefined;
    if (this.#now() - caller.lastUsedAt > IDLE_MS) {
      this.#callers.delete(capability);
      return undefined;
    }
    if (isUse) caller.lastUsedAt = this.#now();
    return caller;
  }

  dismiss(capability: string): void {
    this.#callers.delete(capability);
  }
}
