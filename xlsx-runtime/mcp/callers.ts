/** The agents that have access to the server. Their tokens are for one thread, and expire when they are not used. */
import { randomBytes } from "node:crypto";
import type { SeenWorkbook, XlsxAgentIdentity } from "./host.ts";

/** Longer than any step of a model. */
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
