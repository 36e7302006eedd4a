import { randomBytes } from "node:crypto";
import type { LoginCallback, LoginCode } from "../../shared/conversation/index.ts";

const CODE_LIFETIME_MS = 10 * 60_000;

export function newSecret(): string {
  return randomBytes(32).toString("base64url");
}

declare module "../base/state.ts" {
  interface Backend {
    readonly loginCodes: LoginCodes;
  }
}

/** The login codes that can still be exchanged for a session. Each can be used once. */
export class LoginCodes {
  readonly #open = new Map<string, { readonly state: string; readonly expiresAt: number }>();

  issue(): LoginCode {
    for (const [code, { expiresAt }] of this.#open) if (expiresAt <= Date.now()) this.#open.delete(code);
    const [code, state] = [newSecret(), newSecret()];
    this.#open.set(code, { state, expiresAt: Date.now() + CODE_LIFETIME_MS });
    return { code, state };
  }

  redeem({ code = "", state }: LoginCallback): boolean {
    const issued = this.#open.get(code);
    this.#open.delete(code);
    return issued !== undefined && issued.state === state && issued.expiresAt > Date.now();
  }
}
