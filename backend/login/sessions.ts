/** Manages sessions. Only the hashes of their tokens are stored, and only the page has the tokens themselves. */
import { sha256 } from "../../machine/index.ts";
import type { Backend } from "../base/index.ts";
import { newSecret } from "./codes.ts";

export const LOCAL_USER_ID = "local-user";
export const SESSION_LIFETIME_SECONDS = 180 * 86_400;

/** Creates a session and returns its token. */
export function openSession({ store }: Backend): string {
  const token = newSecret();
  store.run("DELETE FROM sessions WHERE expires_at <= ?", Date.now());
  store.run("INSERT INTO sessions VALUES (?, ?)", sha256(token), Date.now() + SESSION_LIFETIME_SECONDS * 1000);
  return token;
}

export function findSession({ store }: Backend, token: string): string | undefined {
  const hash = sha256(token);
  return store.values("SELECT 1 FROM sessions WHERE token_hash = ? AND expires_at > ?", hash, Date.now()).length > 0
    ? hash
    : undefined;
}

export function endSession({ store, pages }: Backend, session: string): void {
  store.run("DELETE FROM sessions WHERE token_hash = ?", session);
  pages.in(sessionRoom(session)).disconnectSockets(true);
}

export function sessionRoom(session: string): string {
  return `session:${session}`;
}
