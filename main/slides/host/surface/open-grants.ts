import { type PathGrant, randomToken } from "../../ipc/index.ts";

const TTL_MS = 60_000;
const MAX_OUTSTANDING = 1024;

/** Issues tokens for paths that the main process has checked. Each permits one open within a minute. */
export class PptOpenGrantBroker {
  readonly #grants = new Map<string, Omit<PathGrant, "token">>();

  issue(path: string, now = Date.now()): string {
    for (const [id, { expiresAt }] of this.#grants) if (expiresAt < now) this.#grants.delete(id);
    if (this.#grants.size >= MAX_OUTSTANDING) throw new Error("PPT open grant capacity reached");
    const id = randomToken("host-grant", 24);
    this.#grants.set(id, { path, expiresAt: now + TTL_MS });
    return id;
  }

  /** Uses up a token, and returns its path. */
  consume(id: string, now = Date.now()): string {
    const grant = this.#grants.get(id);
    this.#grants.delete(id);
    if (!grant || grant.expiresAt < now) throw new Error("PPT open grant is invalid, expired, or already consumed");
    return grant.path;
  }
}
